#pragma once
#include "engine/render/RenderContext.h"
#include "rendering/corvane/rendering/BuiltinRenderTexture.h"
#include "rendering/corvane/rendering/graphics/IRuvikCamera.h"

namespace Corvane::Rendering {
// How the pipeline's own materials are flagged: Core::Ensure(material, shader, kHideAndDontSave).
inline const rt::HideFlags kHideAndDontSave =
    rt::HideFlags::Hidden | rt::HideFlags::NotSaved | rt::HideFlags::NotUnloaded;
}  // namespace Corvane::Rendering

namespace Ruvik {

enum class GizmoSubset { PreImageEffects, PostImageEffects };

// What passes, features and effects record their work with. Main thread only. Materials are read when the camera's work
// is submitted, so what differs between two draws of one camera is set as a global.
class IRuvikGraphics {
 public:
  using Lists = std::vector<rt::Ref<rt::RendererList>>;
  using Buffer = rt::Ref<rt::GraphicsBuffer>;
  using Compute = rt::Ref<rt::ComputeShader>;

  virtual rt::Ref<IRuvikCamera> GetCurrentCamera() const = 0;
  // A blank tag opens and closes no sample.
  virtual void BeginSample(std::string_view tag) = 0;
  virtual void EndSample(std::string_view tag) = 0;

  // The filter takes the place of the descriptor's. Shaders see the target under the same name.
  virtual void GetTemporaryRT(rt::PropertyId id, rt::RenderTextureDescriptor descriptor,
                              rt::FilterMode filter = rt::FilterMode::Point) = 0;
  virtual void ReleaseTemporaryRT(rt::PropertyId id) = 0;
  virtual void GenerateMips(const rt::TargetId& target) = 0;
  // Lends a buffer with unknown content. One that was given back is freed after four frames without use.
  virtual Buffer GetTemporaryBuffer(rt::GraphicsBuffer::Target target, int count, int stride) = 0;
  virtual void ReleaseTemporaryBuffer(const Buffer& buffer) = 0;

  // Binding what is bound already records nothing, even with other load actions, and leaves the viewport as it is.
  // This form binds nothing and returns -1 when the first colour target or the depth target is none, else 0.
  virtual int SetRenderTarget(std::span<const rt::command::TargetBinding> colors,
                              const rt::command::TargetBinding& depth) = 0;
  virtual void SetRenderTarget(const rt::TargetId& color, rt::LoadAction colorLoad, rt::StoreAction colorStore,
                               const rt::TargetId& depth, rt::LoadAction depthLoad, rt::StoreAction depthStore) = 0;
  // These three bind one target as colour and as depth.
  void SetRenderTarget(const rt::TargetId& target, rt::LoadAction colorLoad, rt::StoreAction colorStore,
                       rt::LoadAction depthLoad, rt::StoreAction depthStore) {
    SetRenderTarget(target, colorLoad, colorStore, target, depthLoad, depthStore);
  }
  void SetColorRenderTarget(const rt::TargetId& target, rt::LoadAction load, rt::StoreAction store) {
    SetRenderTarget(target, load, store, rt::LoadAction::DontCare, rt::StoreAction::DontCare);
  }
  void SetDepthRenderTarget(const rt::TargetId& target, rt::LoadAction load, rt::StoreAction store) {
    SetRenderTarget(target, rt::LoadAction::DontCare, rt::StoreAction::DontCare, load, store);
  }
  virtual void SetViewport(rt::Rect viewport) = 0;
  virtual void ClearRenderTarget(bool clearDepth, bool clearColor, rt::Color background) = 0;

  virtual void SetGlobal(rt::PropertyId id, rt::ShaderValue value) = 0;
  void SetGlobalTexture(rt::PropertyId id, const rt::TargetId& target,
                        rt::TextureElement element = rt::TextureElement::Color) {
    SetGlobal(id, rt::TextureValue{target, element});
  }
  void SetGlobalFloat(rt::PropertyId id, float value) { SetGlobal(id, value); }
  void SetGlobalVector(rt::PropertyId id, rt::Vector4 value) { SetGlobal(id, value); }
  void SetGlobalMatrix(rt::PropertyId id, const rt::Matrix4x4& value) { SetGlobal(id, value); }
  virtual void SetGlobalVectorArray(rt::PropertyId id, std::span<const rt::Vector4> values) = 0;
  virtual void SetGlobalMatrixArray(rt::PropertyId id, std::span<const rt::Matrix4x4> values) = 0;
  // Does nothing on a device without constant buffers.
  virtual void SetGlobalConstantBuffer(rt::PropertyId id, const Buffer& buffer) = 0;
  // Writes `count` elements of any array with data() and size(). The indices count elements of the array's type.
  template <class Array>
  void SetBufferData(const Buffer& buffer, const Array& data, int sourceIndex, int destinationIndex, int count) {
    if (sourceIndex < 0 || destinationIndex < 0 || count < 0 || size_t(sourceIndex) + count > std::size(data))
      throw rt::ArgumentOutOfRangeException("count");
    const std::span elements(std::data(data) + sourceIndex, count);
    WriteBuffer(buffer, std::as_bytes(elements), destinationIndex * sizeof(elements[0]));
  }
  template <class Array>
  void SetBufferData(const Buffer& buffer, const Array& data, int count) {
    SetBufferData(buffer, data, 0, 0, count);
  }
  // The keywords that are on go off when the camera has been drawn.
  virtual void SetShaderKeyword(rt::PropertyId keyword, bool enabled) = 0;
  virtual void ClearShaderKeywords() = 0;

  virtual void DrawFullScreen(const rt::Ref<rt::Material>& material, int pass) = 0;
  // The destination stays bound.
  virtual void Blit(const rt::TargetId& source, const rt::TargetId& destination) = 0;
  // On a device without texture copies this is a Blit.
  virtual void CopyTexture(const rt::TargetId& source, const rt::TargetId& destination) = 0;
  virtual void DrawShadows(const rt::ShadowDrawingSettings& settings) = 0;
  virtual void DrawGizmos(GizmoSubset subset) = 0;
  virtual void DrawSkybox() = 0;
  // The source stays bound.
  virtual void DrawLensFlare(const rt::TargetId& source, const rt::RenderTextureDescriptor& descriptor) = 0;

  virtual void SetComputeVectorParam(const Compute& shader, rt::PropertyId id, rt::Vector4 value) = 0;
  virtual void SetComputeBufferParam(const Compute& shader, int kernel, rt::PropertyId id, const Buffer& buffer) = 0;
  virtual void SetComputeTextureParam(const Compute& shader, int kernel, rt::PropertyId id,
                                      const rt::TargetId& target) = 0;
  virtual void DispatchCompute(const Compute& shader, int kernel, int x, int y, int z) = 0;

  // Makes the camera the current one and publishes its constants; none computes those of the current one again.
  virtual void SetupCameraProperties(const rt::Ref<IRuvikCamera>& camera) = 0;
  virtual void CleanCameraProperties() = 0;
  virtual void SetupGlobalProperties() = 0;

  // The results are filled anew, in the memory that they have.
  virtual void Cull(const rt::CullingParameters& parameters, rt::CullingResults& results) = 0;
  // Appends a list for each valid descriptor.
  virtual void CreateRendererLists(std::span<const rt::RendererListDesc> descriptors, Lists& lists) = 0;
  virtual void PrepareRendererLists(const Lists& lists) = 0;
  // Removes the lists that have nothing to draw.
  virtual void WaitRendererLists(Lists& lists) = 0;
  virtual void DrawRendererList(const rt::Ref<rt::RendererList>& list) = 0;
  void DrawRendererLists(const Lists& lists) {
    for (auto& list : lists) DrawRendererList(list);
  }

  // Drops what was recorded, and forgets the bound targets and the current camera.
  virtual void Reset() = 0;
  // Hands what was recorded to the engine's context, or without one to the device at once.
  virtual void SubmitCommand() = 0;
  // The same; then the context submits its work and the pools grow older.
  virtual void Submit() = 0;

 protected:
  ~IRuvikGraphics() = default;
  virtual void WriteBuffer(const Buffer& buffer, std::span<const std::byte> bytes, size_t byteOffset) = 0;
};

}  // namespace Ruvik
