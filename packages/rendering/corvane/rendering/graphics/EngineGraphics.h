#pragma once
#include "engine/render/RenderContext.h"
#include "rendering/corvane/rendering/BuiltinRenderTexture.h"
#include "rendering/corvane/rendering/graphics/CommandBufferExtension.h"
#include "rendering/corvane/rendering/graphics/EngineCamera.h"

namespace Corvane::ScriptableRenderContextExtension {
// Finishes the list and tells whether it has anything to draw.
bool WaitForRendererListCompleted(rt::RendererList& list);
}  // namespace Corvane::ScriptableRenderContextExtension

namespace Ruvik {
enum class GizmoSubset { PreImageEffects, PostImageEffects };
}

namespace Corvane::Rendering {

// How the pipeline's own materials are flagged: Core::Ensure(material, shader, kHideAndDontSave).
inline const rt::HideFlags kHideAndDontSave =
    rt::HideFlags::Hidden | rt::HideFlags::NotSaved | rt::HideFlags::NotUnloaded;

// What passes, features and effects record their work with, into one command buffer. It knows what is bound and skips
// bindings that change nothing, pools buffers and keyed textures across frames, and publishes the constants of the
// camera and the frame. Main thread only. Materials are read when the camera's work is submitted, so what differs
// between two draws of one camera is set as a global.
class EngineGraphics final {
 public:
  using Lists = std::vector<rt::Ref<rt::RendererList>>;
  using Buffer = rt::Ref<rt::GraphicsBuffer>;
  using Compute = rt::Ref<rt::ComputeShader>;
  static constexpr int MAX_RENDER_TARGETS = 4;
  static constexpr int MAX_CACHE_COUNTER = 4;

  // Without a context, commands go to the device at once and nothing can be culled.
  EngineGraphics();
  explicit EngineGraphics(rt::RenderContext& context) : EngineGraphics() { m_Context = &context; }
  EngineGraphics(const EngineGraphics&) = delete;
  ~EngineGraphics() { Dispose(); }
  // Frees the pools and takes back the textures and buffers that it has set as globals.
  void Dispose();
  // The context must stay for as long as the wrapper is used.
  void Reset(rt::RenderContext& context);
  // Drops what was recorded, and forgets the bound targets and the current camera.
  void Reset();
  // Hands what was recorded to the engine's context, or without one to the device at once.
  void SubmitCommand();
  // The same; then the context submits its work and the pools grow older.
  void Submit();
  // Returns what has been recorded since the last SubmitCommand. Bindings made on it directly are not noticed.
  rt::CommandBuffer& GetCommand() const { return *m_Command; }

  // A blank tag opens and closes no sample.
  void BeginSample(std::string_view tag);
  void EndSample(std::string_view tag);

  // The filter takes the place of the descriptor's. Shaders see the target under the same name.
  void GetTemporaryRT(rt::PropertyId id, rt::RenderTextureDescriptor descriptor,
                      rt::FilterMode filter = rt::FilterMode::Point);
  void ReleaseTemporaryRT(rt::PropertyId id) { m_Command->ReleaseTemporaryRT(id); }
  void GenerateMips(const rt::TargetId& target) { m_Command->GenerateMips(target); }
  // Lends a buffer with unknown content. One that was given back is freed after four frames without use.
  Buffer GetTemporaryBuffer(rt::GraphicsBuffer::Target target, int count, int stride);
  void ReleaseTemporaryBuffer(const Buffer& buffer);
  // Returns the texture kept under the key, or a new one when its size or format differs. It keeps its content from
  // frame to frame, and is freed after four frames in which nobody asked for it.
  rt::Ref<rt::RenderTexture> PeekRenderTexture(int key, const rt::RenderTextureDescriptor& descriptor);

  // Binding what is bound already records nothing, even with other load actions, and leaves the viewport as it is.
  // This form binds nothing and returns -1 when the first colour target or the depth target is none, else 0.
  int SetRenderTarget(std::span<const rt::command::TargetBinding> colors, const rt::command::TargetBinding& depth);
  void SetRenderTarget(const rt::TargetId& color, rt::LoadAction colorLoad, rt::StoreAction colorStore,
                       const rt::TargetId& depth, rt::LoadAction depthLoad, rt::StoreAction depthStore);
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
  void SetViewport(rt::Rect viewport) { CommandBufferExtension::SetViewport(*m_Command, viewport); }
  void ClearRenderTarget(bool clearDepth, bool clearColor, rt::Color background);
  // Tells whether the target was bound during a clear since the last Submit.
  bool IsInitialized(const rt::TargetId& target) const;

  void SetGlobal(rt::PropertyId id, rt::ShaderValue value);
  void SetGlobalTexture(rt::PropertyId id, const rt::TargetId& target,
                        rt::TextureElement element = rt::TextureElement::Color) {
    SetGlobal(id, rt::TextureValue{target, element});
  }
  void SetGlobalFloat(rt::PropertyId id, float value) { SetGlobal(id, value); }
  void SetGlobalVector(rt::PropertyId id, rt::Vector4 value) { SetGlobal(id, value); }
  void SetGlobalMatrix(rt::PropertyId id, const rt::Matrix4x4& value) { SetGlobal(id, value); }
  void SetGlobalVectorArray(rt::PropertyId id, std::span<const rt::Vector4> values) {
    m_Command->SetGlobalArray(id, values);
  }
  void SetGlobalMatrixArray(rt::PropertyId id, std::span<const rt::Matrix4x4> values) {
    m_Command->SetGlobalArray(id, values);
  }
  // Does nothing on a device without constant buffers.
  void SetGlobalConstantBuffer(rt::PropertyId id, const Buffer& buffer);
  // Does nothing on a device without structured buffers.
  void SetGlobalBuffer(rt::PropertyId id, const Buffer& buffer);
  // Writes `count` elements of any array with data() and size(). The indices count elements of the array's type.
  template <class Array>
  void SetBufferData(const Buffer& buffer, const Array& data, int sourceIndex, int destinationIndex, int count) {
    if (sourceIndex < 0 || destinationIndex < 0 || count < 0 || size_t(sourceIndex) + count > std::size(data))
      throw rt::ArgumentOutOfRangeException("count");
    const std::span elements(std::data(data) + sourceIndex, count);
    m_Command->SetBufferData(buffer, std::as_bytes(elements), destinationIndex * sizeof(elements[0]));
  }
  template <class Array>
  void SetBufferData(const Buffer& buffer, const Array& data, int count) {
    SetBufferData(buffer, data, 0, 0, count);
  }
  // The keywords that are on go off when the camera has been drawn.
  void SetShaderKeyword(rt::PropertyId keyword, bool enabled);
  void ClearShaderKeywords();

  void DrawFullScreen(const rt::Ref<rt::Material>& material, int pass) {
    CommandBufferExtension::DrawFullScreen(*m_Command, material, pass, IsBackBuffer(), IsReversed());
  }
  void DrawScreen(rt::Rect rect, const rt::Ref<rt::Material>& material, int pass) {
    CommandBufferExtension::DrawScreen(*m_Command, rect, material, pass, IsBackBuffer(), IsReversed());
  }
  void DrawCube(const rt::Matrix4x4& localToWorld, const rt::Ref<rt::Material>& material, int pass) {
    CommandBufferExtension::DrawCube(*m_Command, localToWorld, material, pass);
  }
  // Draws every sub-mesh.
  void DrawMesh(const rt::Ref<rt::Mesh>& mesh, const rt::Matrix4x4& matrix, const rt::Ref<rt::Material>& material,
                int pass = rt::CommandBuffer::kAllPasses);
  void DrawMeshInstanced(const rt::Ref<rt::Mesh>& mesh, int subMesh, const rt::Ref<rt::Material>& material, int pass,
                         std::span<const rt::Matrix4x4> matrices, int count);
  void DrawProcedural(const Buffer& indices, const rt::Matrix4x4& matrix, const rt::Ref<rt::Material>& material,
                      int pass, int vertexCount, int instanceCount, rt::Topology topology) {
    m_Command->DrawProcedural(indices, matrix, material, pass, topology, vertexCount, instanceCount);
  }
  void DrawRenderer(const rt::Ref<rt::Renderer>& renderer) {
    DrawRenderer(renderer, renderer->GetSharedMaterial(), 0, 0);
  }
  void DrawRenderer(const rt::Ref<rt::Renderer>& renderer, const rt::Ref<rt::Material>& material, int subMesh,
                    int pass);
  // The destination stays bound.
  void Blit(const rt::TargetId& source, const rt::TargetId& destination);
  // On a device without texture copies this is a Blit.
  void CopyTexture(const rt::TargetId& source, const rt::TargetId& destination);
  void DrawShadows(const rt::ShadowDrawingSettings& settings);
  void DrawGizmos(::Ruvik::GizmoSubset) {}
  void DrawSkybox();
  // The source stays bound.
  void DrawLensFlare(const rt::TargetId& source, const rt::RenderTextureDescriptor& descriptor);

  void SetComputeVectorParam(const Compute& shader, rt::PropertyId id, rt::Vector4 value) {
    m_Command->SetComputeParam(shader, id, value);
  }
  void SetComputeBufferParam(const Compute& shader, int kernel, rt::PropertyId id, const Buffer& buffer) {
    m_Command->SetComputeParam(shader, kernel, id, buffer);
  }
  void SetComputeTextureParam(const Compute& shader, int kernel, rt::PropertyId id, const rt::TargetId& target) {
    m_Command->SetComputeParam(shader, kernel, id, rt::TextureValue{target});
  }
  void DispatchCompute(const Compute& shader, int kernel, int x, int y, int z) {
    m_Command->DispatchCompute(shader, kernel, x, y, z);
  }

  // The results are filled anew, in the memory that they have.
  void Cull(const rt::CullingParameters& parameters, rt::CullingResults& results);
  // Appends a list for each valid descriptor.
  void CreateRendererLists(std::span<const rt::RendererListDesc> descriptors, Lists& lists);
  void PrepareRendererLists(const Lists& lists);
  // Removes the lists that have nothing to draw.
  void WaitRendererLists(Lists& lists);
  void DrawRendererList(const rt::Ref<rt::RendererList>& list);
  void DrawRendererLists(const Lists& lists) {
    for (auto& list : lists) DrawRendererList(list);
  }
  // Selects and draws in one step.
  void DrawRendererList(const rt::RendererListDesc& parameters);

  // The constants of the camera and the frame; their bodies are in ShaderProperties.cpp.
  const rt::Ref<EngineCamera>& GetCurrentCamera() const { return m_CurrentCamera; }
  rt::CameraKind GetCurrentCameraType() const { return m_CurrentCameraType; }
  // Makes the camera the current one and publishes its constants; none computes those of the current one again.
  void SetupCameraProperties(rt::Ref<EngineCamera> camera);
  // Publishes the camera's constants again, turned over if the target that is bound now needs that. Passes call it
  // before they draw objects.
  void UploadCameraProperties();
  void CleanCameraProperties();
  void SetupGlobalProperties();
  const rt::Matrix4x4& GetViewMatrix() const { return m_Constants.view.matrix; }
  // This is the device's projection; the camera's own is GetCameraProjectionMatrix.
  const rt::Matrix4x4& GetProjectionMatrix() const { return m_Constants.projection.matrix; }
  const rt::Matrix4x4& GetViewProjectionMatrix() const { return m_Constants.viewProjection.matrix; }
  const rt::Matrix4x4& GetCameraProjectionMatrix() const { return m_Constants.cameraProjection.matrix; }

  static rt::Vector4 GetZBufferParams(float near, float far);
  static rt::Vector4 GetProjectionParams(float near, float far, bool renderToTexture);
  static rt::Vector4 GetOrthoParams(bool orthographic, float size, float aspect);
  // Returns the scale and offset from texture coordinates to the view's x and y at the distance 1.
  static rt::Vector4 GetRebuildParams(bool orthographic, float size, float fieldOfView, float aspect);
  static rt::Matrix4x4 GetGPUProjectionMatrix(rt::Matrix4x4 projection, bool flip);
  // Faces count +x, -x, +y, -y, +z, -z; any other number gives the identity.
  static rt::Matrix4x4 GetCubemapViewMatrix(int face, rt::Vector3 position);
  // Maps clip space into one tile of an atlas whose coordinates run from 0 to 1. The offset counts tiles.
  static rt::Matrix4x4 ConvertVPToAtlasVP(rt::Matrix4x4 viewProjection, rt::Vector2 offset,
                                          rt::Vector2 reciprocalCount);

 private:
  template <class T>
  struct CacheElement {
    rt::Ref<T> buffer;
    int64_t counter = 0;  // the frames for which it has been idle
  };
  struct Invertible {
    rt::Matrix4x4 matrix, inverse;
  };
  // The block "CameraProperties", as shaders read it.
  struct CameraConstants {
    rt::Vector4 position, screenParams, zBufferParams, projectionParams, orthoParams, rebuildParams;
    Invertible cameraProjection, view, projection, viewProjection, previousViewProjection, noJitterViewProjection;
  };

  void Bind(std::span<const rt::command::TargetBinding> colors, const rt::command::TargetBinding& depth);
  // Notes that something else has bound this target, or none, as colour and depth.
  void NoteBound(const rt::TargetId& target);
  void ForgetIfBound(const rt::TargetId& target);
  bool IsBackBuffer() const { return m_ColorTargets[0].target == rt::TargetId::CameraTarget(); }
  bool IsReversed() const { return IsBackBuffer() && m_CurrentCameraType == rt::CameraKind::Reflection; }
  bool HasContext(const char* error) const;
  void AgePools(int64_t frames);
  void ComputeCameraConstants();

  rt::Ref<rt::CommandBuffer> m_Command = rt::New<rt::CommandBuffer>();
  rt::RenderContext* m_Context = nullptr;
  std::vector<rt::command::TargetBinding> m_ColorTargets;  // what is believed bound; never empty
  rt::command::TargetBinding m_DepthTarget;
  std::vector<rt::TargetId> m_StateMap;  // the targets that were cleared
  rt::KeywordSet m_ShaderKeywords;
  rt::KeywordSet m_GlobalResources;  // the names of the textures and buffers that were set as globals
  rt::Ref<EngineCamera> m_CurrentCamera;
  rt::CameraKind m_CurrentCameraType = rt::CameraKind::Game;
  CameraConstants m_Constants;
  Buffer m_CameraProperties, m_GlobalProperties;
  std::vector<CacheElement<rt::GraphicsBuffer>> m_GraphicsBufferPool;
  std::map<int, CacheElement<rt::RenderTexture>> m_RenderTexturePool;
  int64_t m_LastSubmitFrame = -1;
};

// Converts a colour as authors give it into the colour space that the app draws in.
rt::Color ToActiveColorSpace(rt::Color srgb);

}  // namespace Corvane::Rendering

namespace Ruvik {
// The recorder as passes and effects name it.
using IRuvikGraphics = ::Corvane::Rendering::EngineGraphics;
}  // namespace Ruvik
