#pragma once
#include "engine/graphics/Material.h"
#include "engine/render/Camera.h"
#include "engine/scene/Behaviour.h"
#include "rendering/corvane/rendering/graphics/IRuvikCamera.h"
#include "rendering/corvane/rendering/pipeline/CorvanePassEvent.h"

namespace rt {
class CommandBuffer;
class Light;
}  // namespace rt

namespace Corvane::Rendering {

// Stands beside every camera that the pipeline draws. It holds that camera's choices of how to draw, its matrices of
// the frame before, its jitter, and the copies of colour and depth that outlive a frame.
class EngineCamera : public rt::Behaviour, public ::Ruvik::IRuvikCamera {
  RT_OBJECT(EngineCamera)
  rt::Ref<rt::Camera> GetPointer() const final { return m_Camera ? m_Camera : GetComponent<rt::Camera>(); }
  const std::string& GetName() const final { return Behaviour::GetName(); }
  void SetName(const std::string& name) final { Behaviour::SetName(name); }

  float GetNearClipPlane() const final { return GetPointer()->GetNearClipPlane(); }
  void SetNearClipPlane(float value) final { GetPointer()->SetNearClipPlane(value); }
  float GetFarClipPlane() const final { return GetPointer()->GetFarClipPlane(); }
  void SetFarClipPlane(float value) final { GetPointer()->SetFarClipPlane(value); }
  bool GetOrthographic() const final { return GetPointer()->GetIsOrthographic(); }
  void SetOrthographic(bool value) final { GetPointer()->SetIsOrthographic(value); }
  float GetOrthographicSize() const final { return GetPointer()->GetOrthographicSize(); }
  void SetOrthographicSize(float value) final { GetPointer()->SetOrthographicSize(value); }
  float GetFieldOfView() const final { return GetPointer()->GetFieldOfView(); }
  void SetFieldOfView(float value) final { GetPointer()->SetFieldOfView(value); }
  float GetAspect() const final { return GetPointer()->GetAspect(); }
  void SetAspect(float value) final { GetPointer()->SetAspect(value); }
  rt::Rect GetViewport() const final { return GetPointer()->GetPixelRect(); }
  void SetViewport(rt::Rect value) final { GetPointer()->SetPixelRect(value); }
  rt::Vector3 GetPosition() const final { return GetTransform()->GetPosition(); }
  void SetPosition(rt::Vector3 value) final { GetTransform()->SetPosition(value); }

  float GetRenderScale() const override { return 1; }
  bool GetReadableBuffer() const override;
  virtual void SetReadableBuffer(bool value) { m_ReadableBuffer = value; }
  const rt::Ref<rt::DataAsset>& GetPostProcessing() const final { return m_PostProcessing; }
  void SetPostProcessing(const rt::Ref<rt::DataAsset>& group) { m_PostProcessing = group; }
  ::Ruvik::SuperResolutionMode GetSuperResolution() const final { return m_SuperResolution; }
  void SetSuperResolution(::Ruvik::SuperResolutionMode value) { m_SuperResolution = value; }
  bool GetEarlySkybox() const final { return m_EarlySkybox; }
  void SetEarlySkybox(bool value) { m_EarlySkybox = value; }
  bool GetMultiSampleAntiAliasing() const final { return m_MultiSampleAntiAliasing; }
  void SetMultiSampleAntiAliasing(bool value) { m_MultiSampleAntiAliasing = value; }
  // With HDR, this chooses the format that has an alpha channel.
  bool GetForceAlpha() const { return m_ForceAlpha; }
  void SetForceAlpha(bool value) { m_ForceAlpha = value; }
  // Returns the events at which the colour texture is made.
  std::vector<PassEventDescriptor>& GetColorEvents() { return m_ColorEvents; }

  bool GetHDR() const final;
  void SetHDR(bool value) final { m_HDR = value; }
  bool GetCreateColorTexture() const final { return m_CreateColorTexture; }
  void SetCreateColorTexture(bool value) final { m_CreateColorTexture = value; }
  bool GetColorTextureMips() const final { return m_ColorTextureMips; }
  void SetColorTextureMips(bool value) final { m_ColorTextureMips = value; }
  bool GetCreateDepthTexture() const final { return m_CreateDepthTexture && !m_MultiSampleAntiAliasing; }
  void SetCreateDepthTexture(bool value) final { m_CreateDepthTexture = value; }
  bool GetCreateMotionTexture() const final { return m_CreateMotionTexture; }
  void SetCreateMotionTexture(bool value) final { m_CreateMotionTexture = value; }
  bool GetIsStoreColorTexture() const final { return m_IsStoreColorTexture; }
  void SetIsStoreColorTexture(bool value) final { m_IsStoreColorTexture = value; }
  bool GetIsStoreDepthTexture() const final { return m_IsStoreDepthTexture; }
  void SetIsStoreDepthTexture(bool value) final { m_IsStoreDepthTexture = value; }
  bool GetPreRenderedDepth() const final { return m_PreRenderedDepth; }
  void SetPreRenderedDepth(bool value) final { m_PreRenderedDepth = value; }
  bool GetPreRenderedNormal() const final { return m_PreRenderedNormal && m_PreRenderedDepth; }
  void SetPreRenderedNormal(bool value) final { m_PreRenderedNormal = value; }

  const rt::Ref<rt::Shader>& GetCoreShader() const { return m_CoreShader; }
  void StoreColorTexture(::Ruvik::IRuvikGraphics& graphics, const rt::TargetId& source,
                         const rt::RenderTextureDescriptor& descriptor) final;
  void StoreDepthTexture(::Ruvik::IRuvikGraphics& graphics, const rt::TargetId& source,
                         const rt::RenderTextureDescriptor& descriptor) final;
  const rt::Ref<rt::RenderTexture>& GetPreviousColorTexture() const final { return m_ColorTexture; }
  const rt::Ref<rt::RenderTexture>& GetPreviousDepthTexture() const final { return m_DepthTexture; }

  // "Hidden/Corvane/Lens Flare" unless another one is given. Without a shader the camera shows no flares.
  const rt::Ref<rt::Shader>& GetLensFlareShader() const { return m_LensFlareShader; }
  void SetLensFlareShader(const rt::Ref<rt::Shader>& shader) { m_LensFlareShader = shader; }
  bool GetIsSupportsLensFlare() final;
  // Adds the flares to the source, which stays bound.
  void DrawLensFlare(rt::CommandBuffer& command, const rt::TargetId& source,
                     const rt::RenderTextureDescriptor& descriptor);
  static float GetLensFlareLightAttenuation(const rt::Ref<rt::Light>& light, const rt::Camera& camera,
                                            rt::Vector3 direction);

  bool GetJitter() const final { return m_Jitter; }
  void SetJitter(bool value) final { m_JitterBack = value; }
  rt::Vector2 GetJitterOffset() const final;

  rt::Matrix4x4 GetViewMatrix() const final { return GetPointer()->GetWorldToCameraMatrix(); }
  void SetViewMatrix(const rt::Matrix4x4& value) final { GetPointer()->SetWorldToCameraMatrix(value); }
  rt::Matrix4x4 GetProjectionMatrix() const final { return GetPointer()->GetProjectionMatrix(); }
  void SetProjectionMatrix(const rt::Matrix4x4& value) final;
  rt::Matrix4x4 GetRawProjectionMatrix() const final { return GetPointer()->GetNonJitteredProjectionMatrix(); }
  void SetRawProjectionMatrix(const rt::Matrix4x4& value) final;
  const rt::Matrix4x4& GetPreviousViewMatrix() const final { return m_PreviousViewMatrix; }
  const rt::Matrix4x4& GetPreviousProjectionMatrix() const final { return m_PreviousProjectionMatrix; }
  void SetupProjectionMatrix() final;
  void ResetProjectionMatrix() final;
  // The pipeline calls it after all cameras: this frame's matrices become the previous ones, and the jitter moves on.
  void EndFrameRendering();

 protected:
  void OnCreated() override;
  void OnEnabled() override;
  void OnFrame() override;
  void OnDestroyed() override;

 private:
  enum class CorePass { CopyColor, CopyDepth };
  void Store(::Ruvik::IRuvikGraphics& graphics, const rt::TargetId& source, CorePass pass,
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
