#include "play/art/ParticleExporterFrame.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Screen.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Time.h"
#include "engine/tasks/Waits.h"

namespace KestrumEffectToolkit {

RT_CLASS(ParticleExporterFrame, RT_BASES(rt::Behaviour), RT_FIELD(folder), RT_FIELD(frameRate), RT_FIELD(frameCount),
         RT_FIELD(screenresolution), RT_FIELD(screenWidth), RT_FIELD(screenHeight), RT_FIELD(tagerCamera));

namespace {

// Time goes on when a capture ends, also by an error or with its object.
struct Standstill {
  explicit Standstill(float scaleAfter) : scaleAfter(scaleAfter) { rt::Time::SetTimeScale(0); }
  Standstill(const Standstill&) = delete;
  ~Standstill() { rt::Time::SetTimeScale(scaleAfter); }
  float scaleAfter;
};

// The less the background shows in a pixel, the more opaque it is.
rt::Image WithAlpha(rt::Image overBlack, const rt::Image& overWhite) {
  for (size_t i = 0; i < overBlack.pixels.size(); ++i) {
    rt::Color32& pixel = overBlack.pixels[i];
    pixel.a = std::min(pixel.r - overWhite.pixels[i].r + 255, 255);
    if (pixel.a == 0) pixel = {};
  }
  return overBlack;
}

}  // namespace

void ParticleExporterFrame::OnStarted() {
  _frameRateBefore = rt::Time::GetCaptureFrameRate();
  rt::Time::SetCaptureFrameRate(frameRate);
  originaltimescaleTime = rt::Time::GetTimeScale();
  realFolder = rt::Path::Combine(folder, GetName());
  rt::Directory::Create(realFolder);
  exportCamera = rt::Copy(tagerCamera);
  exportCamera->SetEnabled(false);  // it draws when asked, and never over the screen
  // An exporter on the camera's own object would otherwise be copied without end.
  for (const auto& twin : exportCamera->GetComponentsInChildren<ParticleExporterFrame>(true))
    rt::DestroyImmediate(twin);
  currentTime = 0;
}

void ParticleExporterFrame::OnFrame() {
  currentTime += rt::Time::GetDeltaTime();
  if (over) return;
  if (currentIndex < frameCount) {
    StartRoutine(Capture());
    return;
  }
  over = true;
  rt::DestroyImmediate(rt::Ref(GetSceneObject()));
  rt::Log("Finish");
}

void ParticleExporterFrame::OnDestroyed() {
  if (exportCamera) rt::DestroyImmediate(exportCamera->GetSceneObject());
  if (_frameRateBefore) rt::Time::SetCaptureFrameRate(*_frameRateBefore);
}

rt::Routine ParticleExporterFrame::Capture() {
  const Standstill standstill(originaltimescaleTime);
  co_yield rt::New<rt::WaitForEndOfFrame>();
  const std::string path = fmt::format("{}/{:04}.png", realFolder, ++currentIndex);
  FollowTarget();
  rt::Log(path);
  if (screenresolution) screenWidth = rt::Screen::Get().width, screenHeight = rt::Screen::Get().height;
  rt::Image overBlack = RenderOver(rt::Color::Black());
  rt::File::WriteAllBytes(path, rt::EncodePng(WithAlpha(std::move(overBlack), RenderOver(rt::Color::White()))));
}

void ParticleExporterFrame::FollowTarget() {
  const rt::Ref<rt::Transform>&from = tagerCamera->GetTransform(), &to = exportCamera->GetTransform();
  to->SetPositionAndRotation(from->GetPosition(), from->GetRotation());
  to->SetLocalScale(from->GetLocalScale());
  if (tagerCamera->GetIsOrthographic())
    exportCamera->SetOrthographicSize(tagerCamera->GetOrthographicSize());
  else
    exportCamera->SetFieldOfView(tagerCamera->GetFieldOfView());
}

rt::Image ParticleExporterFrame::RenderOver(rt::Color background) {
  rt::GraphicsDevice& device = rt::GraphicsDevice::Get();
  const auto frame = rt::RenderTexture::GetTemporary(
      {.width = screenWidth, .height = screenHeight, .depth = rt::TextureFormat::D24S8});
  exportCamera->SetClearFlags(rt::CameraClear::SolidColor);
  exportCamera->SetBackgroundColor(background);
  exportCamera->SetTargetTexture(frame);
  rt::RenderLoop::Render(exportCamera);
  exportCamera->SetTargetTexture(nullptr);
  rt::Image image = device.ReadPixels(frame);
  rt::RenderTexture::ReleaseTemporary(frame);
  return image;
}

}  // namespace KestrumEffectToolkit
