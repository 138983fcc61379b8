#pragma once
#include "engine/graphics/RenderTexture.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::Water2D {

// A camera with the texture that it draws into.
class CameraCollection : public rt::Behaviour {
  RT_OBJECT(CameraCollection)
  rt::Ref<rt::Camera> camera;
  rt::Ref<rt::RenderTexture> RenderTexture;

  // Makes a new texture of that share of the main camera's size; nothing happens for 0.
  void RebuildRenderTexturesAll(float ambiguity);
  // Activates the camera's object for one frame. Another object has to run it.
  rt::Routine PlayRenderer();

 protected:
  void OnDestroyed() override { ReleaseTexture(); }

 private:
  void ReleaseTexture();
};

// Brings the pictures of the particles and of the background onto the two quads that show them.
class ImageController : public rt::Behaviour {
  RT_OBJECT(ImageController)
  bool isFirstRender = true;  // takes the picture of the background once, at the start
  rt::Ref<CameraCollection> backgroundCollection;
  rt::Ref<rt::Renderer> backgroundRenderer;
  rt::HideFlags backgroundHideFlags = rt::HideFlags::Hidden;
  rt::Ref<CameraCollection> waterCollection;
  rt::Ref<rt::Renderer> waterRenderer;
  rt::HideFlags waterHideFlags = rt::HideFlags::Hidden;

  void SetTexture();
  // Makes a quad of size 1 as large as what an orthographic camera sees.
  static void SetRendererScale(const rt::Camera& camera, rt::Transform& transform);

 protected:
  void OnCreated() override;
  void OnStarted() override;
};

}  // namespace Kestrum::Nimbo::Water2D
