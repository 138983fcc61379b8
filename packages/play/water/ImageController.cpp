/*
 * Gets the water and the background into textures and puts these on the two quads that show them.
 * On creation both textures are made from the main camera's size, and only then bound to the
 * materials. On start the quads are scaled to what their cameras see, and the background can be
 * drawn for one frame.
 */
#include "play/water/ImageController.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Waits.h"

namespace Kestrum::Nimbo::Water2D {

RT_CLASS(CameraCollection, RT_BASES(rt::Behaviour), RT_FIELD(camera), RT_FIELD(RenderTexture).With(rt::NotSerialized));
RT_CLASS(ImageController, RT_BASES(rt::Behaviour), RT_FIELD(isFirstRender), RT_FIELD(backgroundCollection),
         RT_FIELD(backgroundRenderer), RT_FIELD(backgroundHideFlags), RT_FIELD(waterCollection),
         RT_FIELD(waterRenderer), RT_FIELD(waterHideFlags));

// A share of 0.5 turns 1920 by 1080 pixels into 960 by 540, and no side falls below 1. The main
// camera is checked before the old texture is released, so a throw leaves that one in use. Call
// SetTexture afterwards, since the materials still refer to the old texture object.
void CameraCollection::RebuildRenderTexturesAll(float ambiguity) {
  if (ambiguity == 0) return;
  rt::Ref<rt::Camera> main = rt::Camera::GetMain();
  if (!main) throw rt::InvalidOperationException("The water needs a main camera");
  auto scale = [&](int pixels) { return std::max(rt::ToInt(float(pixels) * ambiguity), 1); };
  ReleaseTexture();
  RenderTexture = rt::New<rt::RenderTexture>(scale(main->GetPixelWidth()), scale(main->GetPixelHeight()),
                                             rt::TextureFormat::RGBA4, rt::TextureFormat::D16);
  camera->forceIntoTexture = true;
  camera->SetTargetTexture(RenderTexture);
}

void CameraCollection::ReleaseTexture() {
  if (RenderTexture) RenderTexture->Release();
}

rt::Routine CameraCollection::PlayRenderer() {
  camera->GetSceneObject()->SetActive(true);
  co_yield rt::New<rt::WaitForEndOfFrame>();
  // The camera may have been destroyed during the wait.
  if (camera) camera->GetSceneObject()->SetActive(false);
}

void ImageController::OnCreated() {
  waterRenderer->GetTransform()->SetHideFlags(waterHideFlags);
  backgroundRenderer->GetTransform()->SetHideFlags(backgroundHideFlags);
  waterCollection->RebuildRenderTexturesAll(0.5f);
  backgroundCollection->RebuildRenderTexturesAll(1);
  SetTexture();
}

void ImageController::OnStarted() {
  SetRendererScale(*waterCollection->camera, *waterRenderer->GetTransform());
  SetRendererScale(*backgroundCollection->camera, *backgroundRenderer->GetTransform());
  if (isFirstRender) StartRoutine(backgroundCollection->PlayRenderer());
}

void ImageController::SetTexture() {
  waterRenderer->GetMaterial()->SetMainTexture(waterCollection->RenderTexture);
  waterRenderer->GetMaterial()->SetTexture("_BackgroundTex", backgroundCollection->RenderTexture);
  backgroundRenderer->GetMaterial()->SetMainTexture(backgroundCollection->RenderTexture);
}

// Opposite corners of the view at (-5, -3) and (5, 3) give a scale of 10 by 6. The difference is
// taken along the world's x and y, so the camera must not be turned.
void ImageController::SetRendererScale(const rt::Camera& camera, rt::Transform& transform) {
  rt::Vector3 size = camera.ViewportToWorldPoint({1, 1, 1}) - camera.ViewportToWorldPoint({0, 0, 0});
  transform.SetLocalScale({size.x, size.y, 1});
}

}  // namespace Kestrum::Nimbo::Water2D
