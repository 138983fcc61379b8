#include "host/desktop/Look.h"

#include <cstdio>
#include <filesystem>

#include "engine/files/Directory.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/SceneWriter.h"

namespace host {
namespace {

class AssetNames : public rt::Object, public rt::AssetResolver {
  RT_LOCAL_OBJECT(AssetNames, rt::AssetResolver)
  rt::Ref<rt::EngineObject> Resolve(std::string_view, const rt::Type&) override { return nullptr; }
  std::string GetAddress(rt::EngineObject& asset) override {
    return asset.GetName().empty() ? std::string(asset.GetType().GetName()) : asset.GetName();
  }
};

}  // namespace

void WritePicture(const std::string& path, int samplesAfter) {
  rt::Directory::Create(std::filesystem::absolute(path).parent_path());
  rt::GraphicsDevice& device = rt::GraphicsDevice::Get();
  device.SetScreenSamples(kSmoothSamples);
  rt::RenderLoop::RenderFrame();
  rt::WritePng(rt::TargetId::CameraTarget(), path);
  device.SetScreenSamples(samplesAfter);
  std::printf("picture: %s\n", path.c_str());
}

void PrintTree() {
  std::puts(rt::SceneWriter(rt::New<AssetNames>()).WriteObjects(rt::SceneManager::GetAllRoots()).c_str());
}

}  // namespace host
