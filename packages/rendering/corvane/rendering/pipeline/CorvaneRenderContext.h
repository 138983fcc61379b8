#pragma once
#include "rendering/corvane/rendering/graphics/EngineGraphics.h"
#include "rendering/corvane/rendering/pipeline/CorvaneRenderPipelineGlobalSettings.h"
#include "rendering/corvane/rendering/pipeline/ShaderIdAllocator.h"

namespace Corvane::Rendering {

// What every pass reads: the cameras of the current stack and their targets, what the current one sees, the settings,
// and the wrapper that records the work. The pipeline takes it through these stages in every frame:
//
//   Setup, for each camera { SetupRenderLoop, for each of its stack { SetupRender, CleanupRender }, CleanupRenderLoop
//   }, Cleanup
class CorvaneRenderContext : public rt::Object {
  RT_OBJECT(CorvaneRenderContext)
  // The keys of the registries, from Core::GetID.
  struct Constants {
    static const int CopyColorShaderId, CopyDepthShaderId, MotionVectorsShaderId, DepthOnlyId;
  };
  // Tells whether shaders must do without constant buffers.
  static bool IsLegacy();
  // Returns how many lights the tables of the shaders hold on this device.
  static int GetMaxLightsCount();

  EngineGraphics& GetGraphics() { return m_Graphics; }
  const rt::Ref<CorvaneRenderPipelineGlobalSettings>& GetGlobalSettings() const { return m_GlobalSettings; }
  void SetGlobalSettings(const rt::Ref<CorvaneRenderPipelineGlobalSettings>& settings) { m_GlobalSettings = settings; }

  // These are good while a camera is being drawn, and throw ArgumentOutOfRangeException at other times.
  const rt::Ref<rt::Camera>& GetBaseCamera() const { return CameraAt(0); }
  const rt::Ref<rt::Camera>& GetCurrentCamera() const { return CameraAt(m_CameraIndex); }
  // Returns the component beside the current camera.
  EngineCamera& GetEngineCamera() const { return *BufferAt(m_CameraIndex).camera; }
  bool IsBaseCamera() const { return m_CameraIndex == 0; }
  bool IsFinalCamera() const { return m_CameraIndex + 1 == m_Cameras.size(); }
  const rt::TargetId& GetColorTarget() const { return BufferAt(m_CameraIndex).colorTarget; }
  const rt::TargetId& GetDepthTarget() const { return BufferAt(m_CameraIndex).depthTarget; }
  // Tells whether the current camera draws into temporaries of its own, which nothing has been drawn into yet.
  bool OwnsTargets() const { return BufferAt(m_CameraIndex).ownsTargets; }
  int GetRenderWidth() const { return BufferAt(m_CameraIndex).width; }
  int GetRenderHeight() const { return BufferAt(m_CameraIndex).height; }
  // These describe a texture of the render size with the colour or the depth format alone.
  rt::RenderTextureDescriptor GetColorDescriptor() const;
  rt::RenderTextureDescriptor GetDepthDescriptor() const;
  // Returns the colour target of the camera before the current one, or the base camera's own.
  const rt::TargetId& GetPreviousTarget() const { return BufferAt(IsBaseCamera() ? 0 : m_CameraIndex - 1).colorTarget; }
  // The current camera's picture goes to the next camera's target, and that of the last one to the base camera's.
  rt::TargetId GetOutputTarget() const;
  int GetOutputStartX() const { return GetOutputArea().x; }
  int GetOutputStartY() const { return GetOutputArea().y; }
  int GetOutputWidth() const { return GetOutputArea().width; }
  int GetOutputHeight() const { return GetOutputArea().height; }
  rt::RectInt GetOutputArea() const;

  rt::CullingResults& GetCullingInfo() { return m_CullingInfo; }
  const rt::CullingParameters& GetCullingParameters() const { return m_CullingParameters; }
  // Returns the lights of the latest culling, in its order.
  const std::vector<rt::Ref<rt::Light>>& GetLights() const { return m_Lights; }

  rt::TextureFormat GetColorFormat() const { return m_ColorFormat; }
  void SetColorFormat(rt::TextureFormat format) { m_ColorFormat = format; }
  rt::TextureFormat GetDepthFormat() const { return m_DepthFormat; }
  void SetDepthFormat(rt::TextureFormat format) { m_DepthFormat = format; }
  // These are flags of rt::PerObjectData, set anew for each camera.
  int GetDefaultPerObjectData() const { return m_DefaultPerObjectData; }
  void SetDefaultPerObjectData(int flags) { m_DefaultPerObjectData = flags; }

  // A key of the registries: an id of Core::GetID, or the name that has it.
  struct AssetId {
    AssetId(int id) : value(id) {}
    AssetId(std::string_view name);
    AssetId(const char* name) : AssetId(std::string_view(name)) {}
    int value;
  };
  // Each replaces what its registry had under that key. The form without a key takes the asset's name.
  void SetAsset(AssetId id, const rt::Ref<rt::Shader>& asset) { m_ShaderAssets[id.value] = asset; }
  void SetAsset(AssetId id, const rt::Ref<rt::Texture>& asset) { m_TextureAssets[id.value] = asset; }
  void SetAsset(AssetId id, const rt::Ref<rt::ComputeShader>& asset) { m_ComputeShaderAssets[id.value] = asset; }
  template <class A>
  void SetAsset(const rt::Ref<A>& asset) {
    if (asset) SetAsset(std::string_view(asset->GetName()), asset);
  }
  // These return none for an unknown key and for an asset that was destroyed.
  rt::Ref<rt::Shader> GetShader(AssetId id);
  rt::Ref<rt::Texture> GetTexture(AssetId id);
  rt::Ref<rt::ComputeShader> GetComputeShader(AssetId id);

  // Returns false when there are no global settings.
  bool Setup(rt::RenderContext& context);
  // Returns false for a camera that starts no stack, and for one without pixels.
  bool SetupRenderLoop(const rt::Ref<rt::Camera>& camera);
  // Sets up and culls the next camera of the stack. Returns false at its end, and for one that cannot be culled.
  bool SetupRender();
  void CleanupRender();
  void CleanupRenderLoop();
  void Cleanup();
  bool IsDisposed() const { return m_IsDisposed; }
  void Dispose();

 protected:
  virtual void OnSetup() {}
  // Decides whether the camera starts a stack and appends the rest of it. Each of them must carry an EngineCamera.
  virtual bool OnSetupRenderLoop(const rt::Ref<rt::Camera>& camera, std::vector<rt::Ref<rt::Camera>>& cameras) = 0;
  virtual void OnSetupRender() {}
  virtual void OnCleanupRender() {}
  virtual void OnCleanupRenderLoop() {}
  virtual void OnCleanup() {}
  virtual void OnDispose() {}
  virtual bool ConfigureCullingParameters(const rt::Ref<rt::Camera>& camera, rt::CullingParameters& parameters);

 private:
  template <class A>
  using InternalAssets = std::unordered_map<int, rt::Ref<A>>;
  // Where one camera of the stack draws.
  struct RenderBuffer {
    rt::Ref<EngineCamera> camera;
    rt::TargetId colorTarget, depthTarget;
    int width = 0, height = 0;
    bool msaa = false;
    bool ownsTargets = false;  // they are temporaries, taken for this camera
  };

  const rt::Ref<rt::Camera>& CameraAt(size_t index) const;
  const RenderBuffer& BufferAt(size_t index) const;
  rt::TargetId GetDefaultTarget() const;
  void AddRenderBuffer(const rt::Ref<EngineCamera>& camera);
  void TakeTemporaries(RenderBuffer& buffer);

  InternalAssets<rt::Shader> m_ShaderAssets;
  InternalAssets<rt::Texture> m_TextureAssets;
  InternalAssets<rt::ComputeShader> m_ComputeShaderAssets;
  std::vector<rt::Ref<rt::Camera>> m_Cameras;
  std::vector<RenderBuffer> m_RenderBuffers;
  ShaderIdAllocator m_ShaderId{"RenderBuffer"};
  size_t m_CameraIndex = 0;
  int m_InitializedPerObjectData = 0, m_DefaultPerObjectData = 0;
  rt::CullingParameters m_CullingParameters;
  rt::CullingResults m_CullingInfo;
  std::vector<rt::Ref<rt::Light>> m_Lights;
  bool m_IsDisposed = false;
  EngineGraphics m_Graphics;
  rt::TextureFormat m_ColorFormat = rt::TextureFormat::RGBA8, m_DepthFormat = rt::TextureFormat::D24S8;
  rt::Ref<CorvaneRenderPipelineGlobalSettings> m_GlobalSettings;
};

}  // namespace Corvane::Rendering
