#pragma once
#include "rendering/corvane/core/Enumerations.h"
#include "rendering/corvane/rendering/graphics/EngineCamera.h"
#include "rendering/corvane/rendering/passes/ScreenSpaceAmbientOcclusionPass.h"

namespace Marpin::Rendering {

enum class RenderType { Base, Overlay };
RT_ENUM(RenderType, Base, Overlay)

// The pipeline's component beside a camera. A base camera draws by itself, and after it the overlay cameras that it
// lists; an overlay camera draws nowhere else.
class MarpinRenderCamera : public ::Corvane::Rendering::EngineCamera {
  RT_OBJECT(MarpinRenderCamera)
  // Returns the camera's component. One that has none gets one, as a base camera.
  static rt::Ref<MarpinRenderCamera> Of(const rt::Camera& camera);

  // A change sets the camera's clear flags too: depth alone for an overlay, the sky for a base camera.
  RenderType GetRenderType() const { return m_RenderType; }
  void SetRenderType(RenderType type);
  std::vector<rt::Ref<rt::Camera>>& GetOverlays() { return m_Overlays; }
  // Appends the active overlays of a base camera, and gives them its rectangle and its HDR.
  void GetCameraStack(std::vector<rt::Ref<rt::Camera>>& cameras);

  // The shorter side of the picture is drawn with at least and at most this many pixels.
  int GetMinimumResolution() const { return m_MinimumResolution; }
  void SetMinimumResolution(int pixels) { m_MinimumResolution = std::clamp(pixels, 0, 8192); }
  int GetMaximumResolution() const { return m_MaximumResolution; }
  void SetMaximumResolution(int pixels) { m_MaximumResolution = std::clamp(pixels, 64, 8192); }
  float GetRenderScale() const override;
  // It is true as well when one of the active overlays needs intermediate targets.
  bool GetReadableBuffer() const override;

  float GetShadowClipPlane() const { return m_ShadowClipPlane; }
  void SetShadowClipPlane(float distance) { m_ShadowClipPlane = std::max(distance, 0.0f); }
  // Opaque objects are drawn with this shader in place of their own.
  const rt::Ref<rt::Shader>& GetOverrideShader() const { return m_OverrideShader; }
  void SetOverrideShader(const rt::Ref<rt::Shader>& shader) { m_OverrideShader = shader; }
  ::Corvane::AMBIENT_TYPES GetAmbientType() const { return m_AmbientType; }
  // Returns the pass that runs while the ambient type is SCREEN_SPACE.
  const rt::Ref<::Corvane::Rendering::ScreenSpaceAmbientOcclusionPass>& GetSSAO() const { return m_SSAO; }

 private:
  RenderType m_RenderType = RenderType::Base;
  int m_MaximumResolution = 1080, m_MinimumResolution = 0;
  float m_ShadowClipPlane = std::numeric_limits<float>::max();
  std::vector<rt::Ref<rt::Camera>> m_Overlays;
  rt::Ref<rt::Shader> m_OverrideShader;
  ::Corvane::AMBIENT_TYPES m_AmbientType = ::Corvane::AMBIENT_TYPES::NONE;
  rt::Ref<::Corvane::Rendering::ScreenSpaceAmbientOcclusionPass> m_SSAO =
      rt::New<::Corvane::Rendering::ScreenSpaceAmbientOcclusionPass>();
  mutable bool m_IsAskingOverlays = false;  // ends the walk where overlays list each other
};

}  // namespace Marpin::Rendering
