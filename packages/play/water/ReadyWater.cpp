#include "play/water/ReadyWater.h"

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/scene/Layers.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Time.h"

namespace Kestrum::Nimbo::Water2D {

namespace {
int64_t shownIn = -1;  // the last frame in which a tap has shown the water
const rt::StateReset reset(rt::Until::ProcessEnds, [] { shownIn = -1; });
}  // namespace

// Keeps the two cameras of the ImageController beside it looking as the main one does, whichever that is.
class CameraFollower : public rt::Behaviour {
  RT_OBJECT(CameraFollower)
  rt::Ref<rt::Transform> tap;  // What stands before it stands before the water.

  void Follow(const rt::Ref<rt::Camera>& main) {
    if (std::exchange(_main, main) != main)
      main->SetCullingMask((main->GetCullingMask() & ~(1 << kDropLayer)) | 1 << kSurfaceLayer);
    _view = ViewOf(*main);
    const ImageController& images = *GetComponent<ImageController>();
    GetTransform()->SetPositionAndRotation(main->GetTransform()->GetPosition(), main->GetTransform()->GetRotation());
    Fit(*images.backgroundCollection, main->GetCullingMask() & ~(1 << kSurfaceLayer));
    Fit(*images.waterCollection, 1 << kDropLayer);
    images.waterCollection->camera->SetClearFlags(rt::CameraClear::SolidColor);
    images.waterCollection->camera->SetBackgroundColor({0, 0, 0, 0});
  }

 protected:
  void OnLateFrame() override {
    const rt::Ref<rt::Camera> main = rt::Camera::GetMain();
    const rt::Ref<ImageController> images = GetComponent<ImageController>();
    // A tap that hung on something else was destroyed with that. A copy of it may still pour.
    if (!tap)
      for (const auto& other : rt::SceneManager::FindComponents<WaterController>(true))
        if (other->imageController == images) tap = other->GetTransform();
    if (!tap) return rt::Destroy(GetSceneObject());

    // Each tap that has poured has all drops in its picture, also those of others, so only the first one shows it.
    const int64_t frame = rt::Time::GetFrameCount();
    const bool hasPoured = images->waterRenderer->GetMaterial()->values.Find("_cutoffs");
    images->waterRenderer->SetEnabled(hasPoured && std::exchange(shownIn, frame) != frame);

    if (!main) return;
    if (ViewOf(*main).pixels != _view.pixels) {
      images->waterCollection->RebuildRenderTexturesAll(0.5f);
      images->backgroundCollection->RebuildRenderTexturesAll(1);
      images->SetTexture();
    }
    if (main != _main || ViewOf(*main) != _view) {
      Follow(main);
      StartRoutine(images->backgroundCollection->PlayRenderer());
    }
    // The drops fall in an upright plane, also when the camera looks down on them.
    const rt::Vector3 eye = main->GetTransform()->GetPosition(), nearest{eye.x, eye.y, tap->GetPosition().z};
    images->waterRenderer->GetTransform()->SetPositionAndRotation(MoveTowards(nearest, eye, 0.1f),
                                                                  rt::Quaternion::Identity());
  }

 private:
  struct View {
    rt::Matrix4x4 toClip;
    std::pair<int, int> pixels;
    bool operator==(const View&) const = default;
  };
  static View ViewOf(const rt::Camera& camera) {
    return {camera.GetNonJitteredProjectionMatrix() * camera.GetWorldToCameraMatrix(),
            {camera.GetPixelWidth(), camera.GetPixelHeight()}};
  }
  void Fit(const CameraCollection& collection, int layers) const {
    collection.camera->CopyFrom(*_main);
    collection.camera->SetTargetTexture(collection.RenderTexture);
    collection.camera->SetRect({0, 0, 1, 1});
    collection.camera->SetDepth(_main->GetDepth() - 1);
    collection.camera->SetCullingMask(layers);
  }

  rt::Ref<rt::Camera> _main;
  View _view;
};
RT_CLASS(CameraFollower, RT_BASES(rt::Behaviour), RT_MARK(rt::ExecutionOrder, "30000"), RT_FIELD(tap));

rt::Ref<WaterController> AddReadyWater(rt::Vector3 emitter) {
  const rt::Ref<rt::Camera> main = rt::Camera::GetMain();
  if (!main) throw rt::InvalidOperationException("The water needs a main camera");
  auto controller =
      rt::Copy(rt::Resources::Load<rt::SceneObject>("Water2D/Water"))->GetComponentInChildren<WaterController>();
  controller->GetTransform()->SetPosition(emitter);
  rt::Layers::SetName(kDropLayer, controller->setting.particle.layerStr);
  const auto follower = controller->imageController->GetSceneObject()->AddComponent<CameraFollower>();
  follower->tap = controller->GetTransform();
  follower->Follow(main);
  return controller;
}

}  // namespace Kestrum::Nimbo::Water2D
