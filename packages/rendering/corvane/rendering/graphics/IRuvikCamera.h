#pragma once
#include "engine/graphics/RenderTexture.h"
#include "engine/graphics/TargetId.h"
#include "engine/math/Matrix.h"
#include "engine/scene/content/DataAsset.h"

namespace rt {
class Camera;
}

namespace Ruvik {

class IRuvikGraphics;

enum class SuperResolutionMode { NONE, SGSR };
RT_ENUM(SuperResolutionMode, NONE, SGSR)

// A camera as passes and effects see it.
class IRuvikCamera : public rt::Interface {
 public:
  RT_INTERFACE(IRuvikCamera)
  // Returns the engine's camera behind it.
  virtual rt::Ref<rt::Camera> GetPointer() const = 0;
  virtual const std::string& GetName() const = 0;
  virtual void SetName(const std::string& name) = 0;

  virtual float GetNearClipPlane() const = 0;
  virtual void SetNearClipPlane(float value) = 0;
  virtual float GetFarClipPlane() const = 0;
  virtual void SetFarClipPlane(float value) = 0;
  virtual bool GetOrthographic() const = 0;
  virtual void SetOrthographic(bool value) = 0;
  virtual float GetOrthographicSize() const = 0;
  virtual void SetOrthographicSize(float value) = 0;
  virtual float GetFieldOfView() const = 0;
  virtual void SetFieldOfView(float value) = 0;
  virtual float GetAspect() const = 0;
  virtual void SetAspect(float value) = 0;
  virtual rt::Rect GetViewport() const = 0;
  virtual void SetViewport(rt::Rect value) = 0;
  virtual rt::Vector3 GetPosition() const = 0;
  virtual void SetPosition(rt::Vector3 value) = 0;

  // The picture is drawn at the viewport's size times this.
  virtual float GetRenderScale() const = 0;
  // Returns the camera's ImageProcessorGroup, or none. That class lies in the package of the effects, above this one.
  virtual const rt::Ref<rt::DataAsset>& GetPostProcessing() const = 0;
  virtual SuperResolutionMode GetSuperResolution() const = 0;
  virtual bool GetEarlySkybox() const = 0;
  virtual bool GetMultiSampleAntiAliasing() const = 0;
  // Tells whether the camera draws into intermediate targets, which passes can read.
  virtual bool GetReadableBuffer() const = 0;
  virtual bool GetIsSupportsLensFlare() = 0;

  // These read false where the device or another switch rules them out: HDR without a half-float format, the depth
  // texture with multisampling, and normals without the depth prepass.
  virtual bool GetHDR() const = 0;
  virtual void SetHDR(bool value) = 0;
  virtual bool GetCreateColorTexture() const = 0;
  virtual void SetCreateColorTexture(bool value) = 0;
  virtual bool GetColorTextureMips() const = 0;
  virtual void SetColorTextureMips(bool value) = 0;
  virtual bool GetCreateDepthTexture() const = 0;
  virtual void SetCreateDepthTexture(bool value) = 0;
  virtual bool GetCreateMotionTexture() const = 0;
  virtual void SetCreateMotionTexture(bool value) = 0;
  virtual bool GetIsStoreColorTexture() const = 0;
  virtual void SetIsStoreColorTexture(bool value) = 0;
  virtual bool GetIsStoreDepthTexture() const = 0;
  virtual void SetIsStoreDepthTexture(bool value) = 0;
  virtual bool GetPreRenderedDepth() const = 0;
  virtual void SetPreRenderedDepth(bool value) = 0;
  virtual bool GetPreRenderedNormal() const = 0;
  virtual void SetPreRenderedNormal(bool value) = 0;

  // These keep a copy of the source until the next frame, each only while its switch is on.
  virtual void StoreColorTexture(IRuvikGraphics& graphics, const rt::TargetId& source,
                                 const rt::RenderTextureDescriptor& descriptor) = 0;
  virtual void StoreDepthTexture(IRuvikGraphics& graphics, const rt::TargetId& source,
                                 const rt::RenderTextureDescriptor& descriptor) = 0;
  virtual const rt::Ref<rt::RenderTexture>& GetPreviousColorTexture() const = 0;
  virtual const rt::Ref<rt::RenderTexture>& GetPreviousDepthTexture() const = 0;

  // A request for jitter takes effect in the next frame, and lasts for that one frame.
  virtual bool GetJitter() const = 0;
  virtual void SetJitter(bool value) = 0;
  // Returns what is added to the projection, before the division by the size in pixels: -0.25 to 0.25.
  virtual rt::Vector2 GetJitterOffset() const = 0;

  // The raw projection is the one without jitter. A projection that is set lasts until the camera has been drawn.
  virtual rt::Matrix4x4 GetViewMatrix() const = 0;
  virtual void SetViewMatrix(const rt::Matrix4x4& value) = 0;
  virtual rt::Matrix4x4 GetProjectionMatrix() const = 0;
  virtual void SetProjectionMatrix(const rt::Matrix4x4& value) = 0;
  virtual rt::Matrix4x4 GetRawProjectionMatrix() const = 0;
  virtual void SetRawProjectionMatrix(const rt::Matrix4x4& value) = 0;
  virtual const rt::Matrix4x4& GetPreviousViewMatrix() const = 0;
  virtual const rt::Matrix4x4& GetPreviousProjectionMatrix() const = 0;
  virtual void SetupProjectionMatrix() = 0;
  virtual void ResetProjectionMatrix() = 0;
};

}  // namespace Ruvik
