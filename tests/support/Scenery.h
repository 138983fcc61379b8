#pragma once
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/SceneManager.h"
#include "tests/support/ColorPictures.h"
#include "tests/support/KeepPicture.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace test {

// A scene with a few meshes in it, which is drawn only when a test looks at it.
class Scenery : public testing::Test {
 protected:
  ~Scenery() override { rt::SceneManager::Reset(); }

  static rt::Ref<rt::Material> MakeMaterial(rt::Color color, const char* shader = "Solid/Color") {
    const auto material = rt::New<rt::Material>(rt::Shader::Find(shader));
    material->SetColor(color);
    return material;
  }
  static rt::Ref<rt::SceneObject> AddMesh(const rt::Ref<rt::Mesh>& mesh, rt::Color color = rt::Color::White(),
                                          rt::Vector3 position = {}) {
    return Show(mesh, MakeMaterial(color), position);
  }
  // Runs a frame in which a camera looks at the origin, before black. KESTRUM_PICTURES names a folder that gets it too.
  rt::Image Look(const std::string& name, rt::Vector3 from = {0, 0, -3}) {
    const auto camera = rt::New<rt::SceneObject>("eye")->AddComponent<rt::Camera>();
    camera->GetTransform()->SetPosition(from);
    camera->GetTransform()->LookAt(rt::Vector3());
    camera->SetClearFlags(rt::CameraClear::SolidColor);
    camera->SetBackgroundColor(rt::Color::Black());
    rt::GraphicsDevice& device = rt::GraphicsDevice::Get();
    loop.Step(0);
    rt::Image image = device.ReadPixels(rt::TargetId::CameraTarget());
    camera->GetSceneObject()->DestroyImmediate();
    KeepPicture(image, name);
    return image;
  }
  // Returns the share of the picture in which a channel is bright.
  static float GetShare(const rt::Image& image, uint8_t rt::Color32::*channel) {
    return float(std::ranges::count_if(image.pixels, [&](rt::Color32 pixel) { return pixel.*channel > 100; })) /
           float(image.pixels.size());
  }

  rt::TestLoop loop;
  rt::LogCapture log;
};

}  // namespace test
