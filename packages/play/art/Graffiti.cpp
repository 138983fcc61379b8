#include "play/art/Graffiti.h"

#include "engine/core/Describe.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/Immediate.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/AddChild.h"
#include "engine/tasks/Waits.h"

namespace Kestrum::Nimbo::Art {

RT_CLASS(GraffitiTextureAnimation, RT_BASES(rt::Behaviour), RT_FIELD(GraffitiObjects), RT_FIELD(ResultsObjects),
         RT_FIELD(Doodletime), RT_FIELD(GraffitiRT).With(rt::NotSerialized), RT_FIELD(isAnimation), RT_FIELD(CameraGo));
RT_CLASS(SaveMaterialResults, RT_BASES(rt::Behaviour), RT_FIELD(ProcessingMaterial),
         RT_FIELD(ResultsRT).With(rt::NotSerialized), RT_FIELD(SourceTex),
         RT_FIELD(ResultsTex).With(rt::NotSerialized));

void GraffitiTextureAnimation::OnEnabled() {
  // The last drawing may be there still, whole or in part.
  StopAllRoutines();
  CancelAllCalls();
  for (const auto& stroke : GraffitiObjects)
    if (stroke) stroke->SetActive(false);
  if (!CameraGo) {
    CameraGo = AddChild(*this, "GraffitiCame");
    CameraGo->GetTransform()->SetLocalPosition({0, 0, -1});
    auto camera = CameraGo->AddComponent<rt::Camera>();
    camera->SetClearFlags(rt::CameraClear::SolidColor);
    camera->SetBackgroundColor(rt::Color::White());
    camera->SetIsOrthographic(true);
  }
  SetRenterTexture();
  StartRoutine(SetMaterials());
  isAnimation = true;
}

void GraffitiTextureAnimation::OnDisabled() {
  isAnimation = false;
  BeginStrokes();
}

void GraffitiTextureAnimation::OnLateFrame() {
  constexpr float kSmallest = 0.001f;
  const rt::Vector3 scale = GetTransform()->GetLossyScale();
  const float width = std::max(std::abs(scale.x), kSmallest), height = std::max(std::abs(scale.y), kSmallest);
  const auto camera = CameraGo->GetComponent<rt::Camera>();
  camera->SetOrthographicSize(height / 2);
  camera->SetAspect(width / height);
  // A flat object may be wide and its camera near all the same.
  const rt::Vector3 way = GetTransform()->GetPosition() - CameraGo->GetTransform()->GetPosition();
  const float distance = std::max(way.Magnitude(), kSmallest);
  camera->SetNearClipPlane(distance / 10);
  camera->SetFarClipPlane(distance * 2);
}

void GraffitiTextureAnimation::SetRenterTexture() {
  GraffitiRT = rt::New<rt::RenderTexture>(rt::RenderTextureDescriptor{.width = 256, .height = 256});
  CameraGo->GetComponent<rt::Camera>()->SetTargetTexture(GraffitiRT);
}

rt::Routine GraffitiTextureAnimation::SetMaterials() {
  // Until the new drawing has been filmed, nothing is shown of the last.
  const std::array<rt::Ref<rt::Texture>, 2> masks{rt::Texture2D::White(), GraffitiRT};
  for (const auto& mask : masks) {
    for (const auto& result : ResultsObjects)
      if (result) result->GetComponent<rt::MeshRenderer>()->GetMaterial()->SetTexture("_MaskTex", mask);
    co_yield rt::New<rt::WaitForEndOfFrame>();
  }
  if (isAnimation) BeginStrokes();
}

void GraffitiTextureAnimation::BeginStrokes() {
  _step = 0;
  CancelAllCalls();
  CallLater({rt::WeakRef(this), &GraffitiTextureAnimation::TakeStep}, Doodletime);
}

void GraffitiTextureAnimation::TakeStep() {
  if (_step >= GraffitiObjects.size()) return;
  const rt::Ref<rt::SceneObject> stroke = GraffitiObjects[isAnimation ? _step : GraffitiObjects.size() - 1 - _step];
  ++_step;
  CallLater({rt::WeakRef(this), &GraffitiTextureAnimation::TakeStep}, Doodletime);
  if (stroke) stroke->SetActive(isAnimation);
}

void SaveMaterialResults::OnEnabled() {
  OnRenderTexProcessing(SourceTex);
  ResultsTex = getTexture2d(ResultsRT);
  GetComponent<rt::Renderer>()->GetMaterial()->SetMainTexture(ResultsTex);
}

void SaveMaterialResults::OnRenderTexProcessing(const rt::Ref<rt::Texture>& source) {
  ResultsRT = rt::New<rt::RenderTexture>(
      rt::RenderTextureDescriptor{.width = source->GetWidth(), .height = source->GetHeight()});
  auto commands = rt::New<rt::CommandBuffer>();
  commands->Blit(source, ResultsRT, ProcessingMaterial, 0);
  rt::GraphicsDevice::Get().Execute(*commands);
}

rt::Ref<rt::Texture2D> SaveMaterialResults::getTexture2d(const rt::Ref<rt::RenderTexture>& texture) {
  if (!texture) return nullptr;
  rt::Immediate::SetActiveTarget(texture);
  auto copy = rt::New<rt::Texture2D>(texture->GetWidth(), texture->GetHeight(), rt::TextureFormat::ARGB32);
  copy->SetPixels(rt::GraphicsDevice::Get().ReadPixels(texture).pixels);
  return copy;
}

}  // namespace Kestrum::Nimbo::Art
