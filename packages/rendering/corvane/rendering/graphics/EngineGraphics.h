#pragma once
#include "rendering/corvane/rendering/graphics/EngineCamera.h"
#include "rendering/corvane/rendering/graphics/IRuvikGraphics.h"

namespace Corvane::ScriptableRenderContextExtension {
// Finishes the list and tells whether it has anything to draw.
bool WaitForRendererListCompleted(rt::RendererList& list);
}  // namespace Corvane::ScriptableRenderContextExtension

namespace Corvane::Rendering {

// Records the pipeline's work into one command buffer. It knows what is bound and skips bindings that change nothing,
// pools buffers and keyed textures across frames, and publishes the constants of the camera and the frame.
class EngineGraphics final : public ::Ruvik::IRuvikGraphics {
 public:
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
  void Reset() override;
  void SubmitCommand() override;
  void Submit() override;
  // Returns what has been recorded since the last SubmitCommand. Bindings made on it directly are not noticed.
  rt::CommandBuffer& GetCommand() const { return *m_Command; }

  void BeginSample(std::string_view tag) override;
  void EndSample(std::string_view tag) override;

  void GetTemporaryRT(rt::PropertyId id, rt::RenderTextureDescriptor descriptor,
                      rt::FilterMode filter = rt::FilterMode::Point) override;
  void ReleaseTemporaryRT(rt::PropertyId id) override;
  void GenerateMips(const rt::TargetId& target) override { m_Command->GenerateMips(target); }
  Buffer GetTemporaryBuffer(rt::GraphicsBuffer::Target target, int count, int stride) override;
  void ReleaseTemporaryBuffer(const Buffer& buffer) override;
  // Returns the texture kept under the key, or a new one when its size or format differs. It keeps its content from
  // frame to frame, and is freed after four frames in which nobody asked for it.
  rt::Ref<rt::RenderTexture> PeekRenderTexture(int key, const rt::RenderTextureDescriptor& descriptor);

  using IRuvikGraphics::SetRenderTarget;
  int SetRenderTarget(std::span<const rt::command::TargetBinding> colors,
                      const rt::command::TargetBinding& depth) override;
  void SetRenderTarget(const rt::TargetId& color, rt::LoadAction colorLoad, rt::StoreAction colorStore,
                       const rt::TargetId& depth, rt::LoadAction depthLoad, rt::StoreAction depthStore) override;
  void SetViewport(rt::Rect viewport) override;
  void ClearRenderTarget(bool clearDepth, bool clearColor, rt::Color background) override;
  // Tells whether the target was bound during a clear since the last Submit.
  bool IsInitialized(const rt::TargetId& target) const;

  void SetGlobal(rt::PropertyId id, rt::ShaderValue value) override;
  void SetGlobalVectorArray(rt::PropertyId id, std::span<const rt::Vector4> values) override {
    m_Command->SetGlobalArray(id, values);
  }
  void SetGlobalMatrixArray(rt::PropertyId id, std::span<const rt::Matrix4x4> values) override {
    m_Command->SetGlobalArray(id, values);
  }
  void SetGlobalConstantBuffer(rt::PropertyId id, const Buffer& buffer) override;
  // Does nothing on a device without structured buffers.
  void SetGlobalBuffer(rt::PropertyId id, const Buffer& buffer);
  void SetShaderKeyword(rt::PropertyId keyword, bool enabled) override;
  void ClearShaderKeywords() override;

  void DrawFullScreen(const rt::Ref<rt::Material>& material, int pass) override;
  void DrawScreen(rt::Rect rect, const rt::Ref<rt::Material>& material, int pass);
  void DrawCube(const rt::Matrix4x4& localToWorld, const rt::Ref<rt::Material>& material, int pass);
  // Draws every sub-mesh.
  void DrawMesh(const rt::Ref<rt::Mesh>& mesh, const rt::Matrix4x4& matrix, const rt::Ref<rt::Material>& material,
                int pass = rt::CommandBuffer::kAllPasses);
  void DrawMeshInstanced(const rt::Ref<rt::Mesh>& mesh, int subMesh, const rt::Ref<rt::Material>& material, int pass,
                         std::span<const rt::Matrix4x4> matrices, int count);
  void DrawProcedural(const Buffer& indices, const rt::Matrix4x4& matrix, const rt::Ref<rt::Material>& material,
                      int pass, int vertexCount, int instanceCount, rt::Topology topology);
  void DrawRenderer(const rt::Ref<rt::Renderer>& renderer) {
    DrawRenderer(renderer, renderer->GetSharedMaterial(), 0, 0);
  }
  void DrawRenderer(const rt::Ref<rt::Renderer>& renderer, const rt::Ref<rt::Material>& material, int subMesh,
                    int pass);
  void Blit(const rt::TargetId& source, const rt::TargetId& destination) override;
  void CopyTexture(const rt::TargetId& source, const rt::TargetId& destination) override;
  void DrawShadows(const rt::ShadowDrawingSettings& settings) override;
  void DrawGizmos(::Ruvik::GizmoSubset) override {}
  void DrawSkybox() override;
  void DrawLensFlare(const rt::TargetId& source, const rt::RenderTextureDescriptor& descriptor) override;

  void SetComputeVectorParam(const Compute& shader, rt::PropertyId id, rt::Vector4 value) override;
  void SetComputeBufferParam(const Compute& shader, int kernel, rt::PropertyId id, const Buffer& buffer) override;
  void SetComputeTextureParam(const Compute& shader, int kernel, rt::PropertyId id,
                              const rt::TargetId& target) override;
  void DispatchCompute(const Compute& shader, int kernel, int x, int y, int z) override;

  void Cull(const rt::CullingParameters& parameters, rt::CullingResults& results) override;
  void CreateRendererLists(std::span<const rt::RendererListDesc> descriptors, Lists& lists) override;
  void PrepareRendererLists(const Lists& lists) override;
  void WaitRendererLists(Lists& lists) override;
  void DrawRendererList(const rt::Ref<rt::RendererList>& list) override;
  // Selects and draws in one step.
  void DrawRendererList(const rt::RendererListDesc& parameters);

  // The constants of the camera and the frame; their bodies are in ShaderProperties.cpp.
  rt::Ref<::Ruvik::IRuvikCamera> GetCurrentCamera() const override { return m_CurrentCamera; }
  rt::CameraKind GetCurrentCameraType() const { return m_CurrentCameraType; }
  void SetupCameraProperties(const rt::Ref<::Ruvik::IRuvikCamera>& camera) override;
  // Publishes the camera's constants again, turned over if the target that is bound now needs that. Passes call it
  // before they draw objects.
  void UploadCameraProperties();
  void CleanCameraProperties() override;
  void SetupGlobalProperties() override;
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

  void WriteBuffer(const Buffer& buffer, std::span<const std::byte> bytes, size_t byteOffset) override;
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
