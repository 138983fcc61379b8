#pragma once
#include "engine/core/OrderedMap.h"
#include "engine/graphics/RenderTexture.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"

namespace Kestrum::Nimbo::Art {

// Draws what its object would reflect, before each camera that sees it, and gives that picture to the object's shared
// materials as "_Ref": mirrors that reflect different things need a material each. The picture covers the camera's
// whole view (see the shader "Kestrum/Art/Mirror").
// The simple renderer draws it, so materials of the app's pipeline are reflected in all lights, but without shadows.
class Mirror : public rt::Component, public rt::IRendererListener {
  RT_OBJECT(Mirror)
  bool m_DisablePixelLights = true;
  int m_TextureSize = 256;
  float m_ClipPlaneOffset = 0.07f;
  bool m_IsFlatMirror = true;  // it faces its object's up direction; else it lies across the line from the camera
  int m_ReflectLayers = -1;    // a bit for each layer; layer 4 is never reflected

  void OnWillRender(const rt::Ref<rt::Camera>& camera) override;

 protected:
  void OnDisabled() override;

 private:
  rt::Ref<rt::Camera> CreateMirrorObjects(const rt::Ref<rt::Camera>& camera);
  static void UpdateCameraModes(const rt::Camera& source, rt::Camera& reflection);
  void Aim(const rt::Camera& source, rt::Camera& reflection) const;

  rt::OrderedMap<rt::Ref<rt::Camera>, rt::Ref<rt::Camera>> m_ReflectionCameras;
  rt::Ref<rt::RenderTexture> m_ReflectionTexture;
  int m_OldReflectionTextureSize = 0;
};

}  // namespace Kestrum::Nimbo::Art
