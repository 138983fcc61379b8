#pragma once
#include "engine/graphics/Material.h"
#include "engine/graphics/RenderTexture.h"
#include "engine/render/Camera.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/DataAsset.h"
#include "rendering/corvane/rendering/pipeline/CorvanePassEvent.h"

namespace rt {
class CommandBuffer;
class Light;
}  // namespace rt

namespace Ruvik {
enum class SuperResolutionMode { NONE, SGSR };
RT_ENUM(SuperResolutionMode, NONE, SGSR)
}  // namespace Ruvik

namespace Corvane::Rendering {

class EngineGraphics;

// Stands beside every camera that the pipeline draws. It holds that camera's choices of how to draw, its matrices of
// the frame before, its jitter, and the copies of colour and depth that outlive a frame.
class EngineCamera : public rt::Behaviour {
  RT_OBJECT(EngineCamera)
  // Returns the engine's camera beside it.
  rt::Ref<rt::Camera> GetPointer() const { return m_Camera ? m_Camera : GetComponent<rt::Camera>(); }

  float GetNearClipPlane() const { return GetPointer()->GetNearClipPlane(); }
  void SetNearClipPlane(float value) { GetPointer()->SetNearClipPlane(value); }
  float GetFarClipPlane() const { return GetPointer()->GetFarClipPlane(); }
  void SetFarClipPlane(float value) { GetPointer()->SetFarClipPlane(value); }
  bool GetOrthographic() const { return GetPointer()->GetIsOrthographic(); }
  void SetOrthographic(bool value) { GetPointer()->SetIsOrthographic(value); }
  float GetOrthographicSize() const { return GetPointer()->GetOrthographicSize(); }
  void SetOrthographicSize(float value) { GetPointer()->SetOrthographicSize(value); }
  float GetFieldOfView() const { return GetPointer()->GetFieldOfView(); }
  void SetFieldOfView(float value) { GetPointer()->SetFieldOfView(value); }
  float GetAspect() const { return GetPointer()->GetAspect(); }
  void SetAspect(float value) { GetPointer()->SetAspect(value); }
  rt::Rect GetViewport() const { return GetPointer()->GetPixelRect(); }
  void SetViewport(rt::Rect value) { GetPointer()->SetPixelRect(value); }
  rt::Vector3 GetPosition() const { return GetTransform()->GetPosition(); }
  void SetPosition(rt::Vector3 value) { GetTransform()->SetPosition(value); }

  // The picture is drawn at the viewport's size times this.
  virtual float GetRenderScale() const { return 1; }
  // Tells whether the camera draws into intermediate targets, which passes can read.
  virtual bool GetReadableBuffer() const;
  virtual void SetReadableBuffer(bool value) { m_ReadableBuffer = value; }
  // Returns the camera's ImageProcessorGroup, or none. That class lies in the package of the effects, above this one.
  const rt::Ref<rt::DataAsset>& GetPostProcessing() const { return m_PostProcessing; }
  void SetPostProcessing(const rt::Ref<rt::DataAsset>& group) { m_PostProcessing = group; }
  ::Ruvik::SuperResolutionMode GetSuperResolution() const { return m_SuperResolution; }
  void SetSuperResolution(::Ruvik::SuperResolutionMode value) { m_SuperResolution = value; }
  bool GetEarlySkybox() const { return m_EarlySkybox; }
  void SetEarlySkybox(bool value) { m_EarlySkybox = value; }
  bool GetMultiSampleAntiAliasing() const { return m_MultiSampleAntiAliasing; }
  void SetMultiSampleAntiAliasing(bool value) { m_MultiSampleAntiAliasing = value; }
  // With HDR, this chooses the format that has an alpha channel.
  bool GetForceAlpha() const { return m_ForceAlpha; }
  void SetForceAlpha(bool value) { m_ForceAlpha = value; }
  // Returns the events at which the colour texture is made.
  std::vector<PassEventDescriptor>& GetColorEvents() { return m_ColorEvents; }

  // These read false where the device or another switch rules them out: HDR without a half-float format, the depth
  // texture with multisampling, which gets the depth prepass in its place, and normals without that prepass.
  bool GetHDR() const;
  void SetHDR(bool value) { m_HDR = value; }
  bool GetCreateColorTexture() const { return m_CreateColorTexture; }
  void SetCreateColorTexture(bool value) { m_CreateColorTexture = value; }
  bool GetColorTextureMips() const { return m_ColorTextureMips; }
  void SetColorTextureMips(bool value) { m_ColorTextureMips = value; }
  bool GetCreateDepthTexture() const { return m_CreateDepthTexture && !m_MultiSampleAntiAliasing; }
  void SetCreateDepthTexture(bool value) { m_CreateDepthTexture = value; }
  bool GetCreateMotionTexture() const { return m_CreateMotionTexture; }
  void SetCreateMotionTexture(bool value) { m_CreateMotionTexture = value; }
  bool GetIsStoreColorTexture() const { return m_IsStoreColorTexture; }
  void SetIsStoreColorTexture(bool value) { m_IsStoreColorTexture = value; }
  bool GetIsStoreDepthTexture() const { return m_IsStoreDepthTexture; }
  void SetIsStoreDepthTexture(bool value) { m_IsStoreDepthTexture = value; }
  bool GetPreRenderedDepth() const {
    return m_PreRenderedDepth || (m_CreateDepthTexture && m_MultiSampleAntiAliasing);
  }
  void SetPreRenderedDepth(bool value) { m_PreRenderedDepth = value; }
  bool GetPreRenderedNormal() const { return m_PreRenderedNormal && GetPreRenderedDepth(); }
  void SetPreRenderedNormal(bool value) { m_PreRenderedNormal = value; }

  const rt::Ref<rt::Shader>& GetCoreShader() const { return m_CoreShader; }
  // These keep a copy of the source until the next frame, each only while its switch is on.
  void StoreColorTexture(EngineGraphics& graphics, const rt::TargetId& source,
                         const rt::RenderTextureDescriptor& descriptor);
  void StoreDepthTexture(EngineGraphics& graphics, const rt::TargetId& source,
                         const rt::RenderTextureDescriptor& descriptor);
  const rt::Ref<rt::RenderTexture>& GetPreviousColorTexture() const { return m_ColorTexture; }
  const rt::Ref<rt::RenderTexture>& GetPreviousDepthTexture() const { return m_DepthTexture; }

  // "Hidden/Corvane/Lens Flare" unless another one is given. Without a shader the camera shows no flares.
  const rt::Ref<rt::Shader>& GetLensFlareShader() const { return m_LensFlareShader; }
  void SetLensFlareShader(const rt::Ref<rt::Shader>& shader) { m_LensFlareShader = shader; }
  bool GetIsSupportsLensFlare();
  // Adds the flares to the source, which stays bound.
  void DrawLensFlare(rt::CommandBuffer& command, const rt::TargetId& source,
                     const rt::RenderTextureDescriptor& descriptor);
  static float GetLensFlareLightAttenuation(const rt::Ref<rt::Light>& light, const rt::Camera& camera,
                                            rt::Vector3 direction);

  // A request for jitter takes effect in the next frame, and lasts for that one frame.
  bool GetJitter() const { return m_Jitter; }
  void SetJitter(bool value) { m_JitterBack = value; }
  // Returns what is added to the projection, before the division by the size in pixels: -0.25 to 0.25.
  rt::Vector2 GetJitterOffset() const;

  // The raw projection is the one without jitter. A projection that is set lasts until the camera has been drawn.
  rt::Matrix4x4 GetViewMatrix() const { return GetPointer()->GetWorldToCameraMatrix(); }
  void SetViewMatrix(const rt::Matrix4x4& value) { GetPointer()->SetWorldToCameraMatrix(value); }
  rt::Matrix4x4 GetProjectionMatrix() const { return GetPointer()->GetProjectionMatrix(); }
  void SetProjectionMatrix(const rt::Matrix4x4& value);
  rt::Matrix4x4 GetRawProjectionMatrix() const { return GetPointer()->GetNonJitteredProjectionMatrix(); }
  void SetRawProjectionMatrix(const rt::Matrix4x4& value);
  const rt::Matrix4x4& GetPreviousViewMatrix() const { return m_PreviousViewMatrix; }
  const rt::Matrix4x4& GetPreviousProjectionMatrix() const { return m_PreviousProjectionMatrix; }
  void SetupProjectionMatrix();
  void ResetProjectionMatrix();
  // The pipeline calls it after all cameras: this frame's matrices become the previous ones, and the jitter moves on.
  void EndFrameRendering();

 protected:
  void OnCreated() override;
  void OnEnabled() override;
  void OnFrame() override;
  void OnDestroyed() override;

 private:
  enum class CorePass { CopyColor, CopyDepth };
  void Store(EngineGraphics& graphics, const rt::TargetId& source, CorePass pass,
             const rt::RenderTextureDescriptor& wanted);
  void KeepMatrices();

  rt::Ref<rt::Camera> m_Camera;
  bool m_EarlySkybox = false, m_ReadableBuffer = false, m_HDR = false, m_ForceAlpha = false;
  bool m_MultiSampleAntiAliasing = false, m_CreateColorTexture = false, m_ColorTextureMips = false;
  std::vector<PassEventDescriptor> m_ColorEvents;
  bool m_CreateDepthTexture = false, m_CreateMotionTexture = false;
  bool m_IsStoreColorTexture = false, m_IsStoreDepthTexture = false;
  bool m_PreRenderedDepth = false, m_PreRenderedNormal = false;
  bool m_Jitter = false, m_JitterBack = false;
  int m_JitterIndex = 0;
  rt::Ref<rt::Shader> m_CoreShader, m_LensFlareShader;
  rt::Ref<rt::Material> m_CoreMaterial, m_LensFlareMaterial;
  rt::Ref<rt::RenderTexture> m_ColorTexture, m_DepthTexture;
  rt::Matrix4x4 m_PreviousViewMatrix, m_PreviousProjectionMatrix;
  bool m_IsCustomProjection = false;
  std::optional<rt::Matrix4x4> m_OwnProjection;  // what the game had set before it was jittered
  ::Ruvik::SuperResolutionMode m_SuperResolution = ::Ruvik::SuperResolutionMode::NONE;
  rt::Ref<rt::DataAsset> m_PostProcessing;
};

}  // namespace Corvane::Rendering

namespace Ruvik {
// A camera as passes and effects name it.
using IRuvikCamera = ::Corvane::Rendering::EngineCamera;
}  // namespace Ruvik
