#include "play/water/ReadyWater.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Layers.h"
#include "engine/scene/content/Copy.h"

namespace Kestrum::Nimbo::Water2D {

rt::Ref<WaterController> AddReadyWater(rt::Vector3 emitter) {
  const rt::Ref<rt::Camera> main = rt::Camera::GetMain();
  if (!main) throw rt::InvalidOperationException("The water needs a main camera");
  auto controller =
      rt::Copy(rt::Resources::Load<rt::SceneObject>("Water2D/Water"))->GetComponentInChildren<WaterController>();
  controller->GetTransform()->SetPosition(emitter);
  rt::Layers::SetName(kDropLayer, controller->setting.particle.layerStr);
  main->SetCullingMask((main->GetCullingMask() & ~(1 << kDropLayer)) | 1 << kSurfaceLayer);

  const ImageController& images = *controller->imageController;
  images.GetTransform()->SetPositionAndRotation(main->GetTransform()->GetPosition(),
                                                main->GetTransform()->GetRotation());
  auto fit = [&](const CameraCollection& collection, int layers) {
    collection.camera->CopyFrom(*main);
    collection.camera->SetTargetTexture(collection.RenderTexture);
    collection.camera->SetRect({0, 0, 1, 1});
    collection.camera->SetDepth(main->GetDepth() - 1);
    collection.camera->SetCullingMask(layers);
  };
  fit(*images.backgroundCollection, main->GetCullingMask() & ~(1 << kSurfaceLayer));
  fit(*images.waterCollection, 1 << kDropLayer);
  images.waterCollection->camera->SetClearFlags(rt::CameraClear::SolidColor);
  images.waterCollection->camera->SetBackgroundColor({0, 0, 0, 0});
  images.waterRenderer->GetTransform()->SetLocalPosition({0, 0, main->GetNearClipPlane() + 0.1f});
  return controller;
}

}  // namespace Kestrum::Nimbo::Water2D
