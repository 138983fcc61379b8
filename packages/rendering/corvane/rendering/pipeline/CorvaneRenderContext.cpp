/*
 * Keeps the state of rendering on three nested levels: Setup and Cleanup enclose a frame,
 * SetupRenderLoop and CleanupRenderLoop a base camera with its stack, SetupRender and
 * CleanupRender one camera of that stack. m_Cameras and m_RenderBuffers run in parallel, and
 * m_CameraIndex points into both; CleanupRender advances it. A camera's buffer is the default
 * target, its predecessor's targets or temporaries of its own. Its output goes to the next
 * camera's colour target, or to the default target if it is the last.
 */
#include "rendering/corvane/rendering/pipeline/CorvaneRenderContext.h"

#include "engine/core/Describe.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/GraphicsInfo.h"

namespace Corvane::Rendering {

RT_CLASS(CorvaneRenderContext);
RT_CLASS(PassEventDescriptor, RT_FIELD(passEvent), RT_FIELD(offset));

namespace {

const rt::PropertyId kLegacyKeyword("ENGINE_LEGACY_PROPERTY"), kBoxProjectionKeyword("_REFLECTION_BOX_PROJECTION");

// Returns null for an unknown id and for an asset that has been destroyed since; the entry of the
// latter is erased on the way.
template <class A>
rt::Ref<A> FindLive(std::unordered_map<int, rt::Ref<A>>& assets, int id) {
  auto found = assets.find(id);
  if (found == assets.end()) return nullptr;
  if (found->second) return found->second;
  assets.erase(found);
  return nullptr;
}

// Lightmaps and light data are always asked for, probes only if the settings use them. Occlusion
// probes follow the light probe setting.
int PerObjectDataOf(const CorvaneRenderPipelineGlobalSettings& settings) {
  namespace Data = rt::PerObjectData;
  return Data::Lightmaps | Data::LightData | Data::LightIndices |
         (settings.GetUseLightProbe() ? Data::LightProbe | Data::OcclusionProbe : 0) |
         (settings.GetUseReflectionProbes() ? Data::ReflectionProbes : 0);
}

rt::TextureFormat ColorFormatOf(const EngineCamera& camera) {
  if (camera.GetHDR())
    return camera.GetForceAlpha() ? GraphicsInfo::Get().HDRFormat : GraphicsInfo::Get().HDRFormatNoAlpha;
  // In linear colour space the sRGB format has the device convert on reads and writes; in gamma
  // space values are stored as they are.
  return rt::GraphicsCapabilities::Get().colorSpace == rt::ColorSpace::Gamma ? rt::TextureFormat::RGBA8
                                                                             : rt::TextureFormat::RGBA8Srgb;
}

}  // namespace

// These ids are the keys under which Setup stores the settings' shaders, and GetShader finds them
// by the same ids.
const int CorvaneRenderContext::Constants::CopyColorShaderId = Core::GetID("Hidden/Corvane/Copy Color");
const int CorvaneRenderContext::Constants::CopyDepthShaderId = Core::GetID("Hidden/Corvane/Copy Depth");
const int CorvaneRenderContext::Constants::MotionVectorsShaderId = Core::GetID("Hidden/Corvane/Motion Vectors");
const int CorvaneRenderContext::Constants::DepthOnlyId = Core::GetID("Hidden/Corvane/Depth Only");

bool CorvaneRenderContext::IsLegacy() { return !GraphicsInfo::Get().SupportsConstantBuffer || sizeof(void*) == 4; }
// The legacy test comes first, so an OpenGL device without constant buffers gets 16 and not 32.
int CorvaneRenderContext::GetMaxLightsCount() { return IsLegacy() ? 16 : GraphicsInfo::Get().IsOpenGL ? 32 : 64; }

CorvaneRenderContext::AssetId::AssetId(std::string_view name) : value(Core::GetID(name)) {}
rt::Ref<rt::Shader> CorvaneRenderContext::GetShader(AssetId id) { return FindLive(m_ShaderAssets, id.value); }
rt::Ref<rt::Texture> CorvaneRenderContext::GetTexture(AssetId id) { return FindLive(m_TextureAssets, id.value); }
rt::Ref<rt::ComputeShader> CorvaneRenderContext::GetComputeShader(AssetId id) {
  return FindLive(m_ComputeShaderAssets, id.value);
}

// After the last camera of a stack m_CameraIndex lies past the end, so the index is checked rather
// than trusted.
const rt::Ref<rt::Camera>& CorvaneRenderContext::CameraAt(size_t index) const {
  if (index >= m_Cameras.size()) throw rt::ArgumentOutOfRangeException("index");
  return m_Cameras[index];
}
const CorvaneRenderContext::RenderBuffer& CorvaneRenderContext::BufferAt(size_t index) const {
  if (index >= m_RenderBuffers.size()) throw rt::ArgumentOutOfRangeException("index");
  return m_RenderBuffers[index];
}

rt::RenderTextureDescriptor CorvaneRenderContext::GetColorDescriptor() const {
  return {.width = GetRenderWidth(), .height = GetRenderHeight(), .color = m_ColorFormat};
}
rt::RenderTextureDescriptor CorvaneRenderContext::GetDepthDescriptor() const {
  return {
      .width = GetRenderWidth(), .height = GetRenderHeight(), .color = rt::TextureFormat::None, .depth = m_DepthFormat};
}

// The base camera decides for its whole stack; a target texture on a later camera has no say here.
rt::TargetId CorvaneRenderContext::GetDefaultTarget() const {
  const rt::Ref<rt::RenderTexture>& texture = GetBaseCamera()->GetTargetTexture();
  return texture ? rt::TargetId(texture) : BuiltinRenderTexture::CameraTarget();
}
rt::TargetId CorvaneRenderContext::GetOutputTarget() const {
  return IsFinalCamera() ? GetDefaultTarget() : BufferAt(m_CameraIndex + 1).colorTarget;
}
// Between cameras the picture fills the next buffer from its corner. The last camera writes to the
// base camera's pixel rectangle, which may start elsewhere than at 0, 0.
rt::RectInt CorvaneRenderContext::GetOutputArea() const {
  if (!IsFinalCamera()) return {0, 0, BufferAt(m_CameraIndex + 1).width, BufferAt(m_CameraIndex + 1).height};
  const rt::Rect pixels = GetBaseCamera()->GetPixelRect();
  return {rt::ToInt(pixels.x), rt::ToInt(pixels.y), rt::ToInt(pixels.width), rt::ToInt(pixels.height)};
}

bool CorvaneRenderContext::Setup(rt::RenderContext& context) {
  m_Graphics.Reset(context);
  OnSetup();
  // The settings are tested after OnSetup, so a hook that supplies them is in time. Without them
  // Setup returns false, and the caller must not go on to SetupRenderLoop, which dereferences
  // them.
  if (m_GlobalSettings) {
    SetAsset(Constants::CopyColorShaderId, m_GlobalSettings->GetCopyColorShader());
    SetAsset(Constants::CopyDepthShaderId, m_GlobalSettings->GetCopyDepthShader());
    SetAsset(Constants::MotionVectorsShaderId, m_GlobalSettings->GetMotionVectorShader());
    SetAsset(Constants::DepthOnlyId, m_GlobalSettings->GetDepthOnlyShader());
  }
  m_Graphics.SetupGlobalProperties();
  return bool(m_GlobalSettings);
}

// The state is reset before the camera is tested, so a refused one leaves no buffers of the stack
// before it. OnSetupRenderLoop receives the list with the base camera in it and can add the rest
// of the stack. The buffers are then made in list order, since each is compared with the one
// before.
bool CorvaneRenderContext::SetupRenderLoop(const rt::Ref<rt::Camera>& camera) {
  m_InitializedPerObjectData = PerObjectDataOf(*m_GlobalSettings);
  m_CameraIndex = 0;
  m_ShaderId.Reset();
  m_RenderBuffers.clear();
  m_Cameras.assign(1, camera);
  if (!camera || !OnSetupRenderLoop(camera, m_Cameras)) return false;
  // A base camera less than a pixel wide or high has nothing to show and is refused before targets
  // are taken.
  if (camera->GetPixelWidth() < 1 || camera->GetPixelHeight() < 1) return false;
  m_ColorFormat = ColorFormatOf(*camera->GetComponent<EngineCamera>());
  m_DepthFormat = rt::TextureFormat::D24S8;
  for (const rt::Ref<rt::Camera>& each : m_Cameras) AddRenderBuffer(each->GetComponent<EngineCamera>());
  return true;
}

void CorvaneRenderContext::AddRenderBuffer(const rt::Ref<EngineCamera>& camera) {
  const rt::Camera& base = *GetBaseCamera();
  // Sizes come from the base camera's pixels and this camera's own scale: 1920 by 1080 at 0.5
  // gives 960 by 540. The lower bound of 1 keeps a tiny scale from asking for a texture of size 0.
  auto scaled = [scale = camera->GetRenderScale()](int pixels) { return std::max(rt::ToInt(scale * pixels), 1); };
  RenderBuffer buffer{.camera = camera,
                      .width = scaled(base.GetPixelWidth()),
                      .height = scaled(base.GetPixelHeight()),
                      .msaa = camera->GetMultiSampleAntiAliasing()};
  // Points into the vector, so it must not be used after the push_back below, which may move the
  // elements.
  const RenderBuffer* previous = m_RenderBuffers.empty() ? nullptr : &m_RenderBuffers.back();
  // The first camera draws straight into the default target if it covers the full rectangle and
  // needs no readable buffer. A rectangle of half the width fails the test and gets temporaries.
  if (!previous && base.GetRect() == rt::Rect{0, 0, 1, 1} && !camera->GetReadableBuffer()) {
    buffer.colorTarget = buffer.depthTarget = GetDefaultTarget();
  } else if (previous && previous->width == buffer.width && previous->height == buffer.height &&
             previous->msaa == buffer.msaa) {
    // ownsTargets stays false here, so the targets are released once, by the buffer that took
    // them. Only the direct predecessor counts: with sizes full, full, half, full the second
    // shares with the first, while the fourth takes new temporaries.
    buffer.colorTarget = previous->colorTarget;
    buffer.depthTarget = previous->depthTarget;
  } else {
    TakeTemporaries(buffer);
  }
  m_RenderBuffers.push_back(std::move(buffer));
}

void CorvaneRenderContext::TakeTemporaries(RenderBuffer& buffer) {
  const rt::PropertyId color = m_ShaderId.Get(), depth = m_ShaderId.Get();
  rt::RenderTextureDescriptor descriptor{
      .width = buffer.width, .height = buffer.height, .color = m_ColorFormat, .samples = buffer.msaa ? 4 : 1};
  m_Graphics.GetTemporaryRT(color, descriptor, rt::FilterMode::Bilinear);
  // The descriptor is reused so that depth has the size and sample count of the colour, as targets
  // bound together must. Depth is filtered by point because a blend of two depths lies on neither
  // surface.
  descriptor.color = rt::TextureFormat::None;
  descriptor.depth = m_DepthFormat;
  m_Graphics.GetTemporaryRT(depth, descriptor, rt::FilterMode::Point);
  buffer.colorTarget = color;
  buffer.depthTarget = depth;
  buffer.ownsTargets = true;
}

// False ends the caller's loop, either because the stack is done or because this camera cannot be
// drawn; in the second case the cameras after it are left out too.
bool CorvaneRenderContext::SetupRender() {
  if (m_CameraIndex >= m_Cameras.size()) return false;
  const rt::Ref<rt::Camera> camera = GetCurrentCamera();
  const rt::Ref<EngineCamera> component = BufferAt(m_CameraIndex).camera;
  if (!camera || !component) return false;
  // Set again for each camera, since CleanupRender clears the keywords.
  m_Graphics.SetShaderKeyword(kLegacyKeyword, IsLegacy());
  if (m_GlobalSettings->GetUseReflectionProbes() && m_GlobalSettings->GetReflectionBoxProjection())
    m_Graphics.SetShaderKeyword(kBoxProjectionKeyword, true);
  // Starts from the stack's value before the hook runs, so what one camera changed does not carry
  // over to the next.
  m_DefaultPerObjectData = m_InitializedPerObjectData;
  OnSetupRender();
  m_Graphics.SetupCameraProperties(component);

  rt::CullingParameters parameters;
  if (!ConfigureCullingParameters(camera, parameters)) return false;
  m_Graphics.Cull(parameters, m_CullingInfo);
  m_Lights.clear();
  for (const rt::VisibleLight& visible : m_CullingInfo.lights) m_Lights.push_back(visible.light);
  // The culling above ran with the camera's own options; only the copy kept for later loses the
  // stereo flag.
  parameters.options &= ~rt::CullingParameters::kStereo;
  m_CullingParameters = parameters;
  // Whoever heard of the culling may have destroyed either.
  return camera && component;
}

bool CorvaneRenderContext::ConfigureCullingParameters(const rt::Ref<rt::Camera>& camera,
                                                      rt::CullingParameters& parameters) {
  const std::optional<rt::CullingParameters> own = rt::CullingParameters::Of(camera);
  if (own) parameters = *own;
  return own.has_value();
}

void CorvaneRenderContext::CleanupRender() {
  OnCleanupRender();
  m_Graphics.ClearShaderKeywords();
  m_Graphics.CleanCameraProperties();
  m_Graphics.SubmitCommand();
  // Comes last, so that OnCleanupRender still sees the camera that was drawn.
  ++m_CameraIndex;
}

void CorvaneRenderContext::CleanupRenderLoop() {
  OnCleanupRenderLoop();
  for (const RenderBuffer& buffer : m_RenderBuffers) {
    // Shared buffers carry the same ids as their owner, and releasing through them too would free
    // a temporary twice. The default target is not a temporary and is passed over as well.
    if (!buffer.ownsTargets) continue;
    m_Graphics.ReleaseTemporaryRT(buffer.colorTarget.property);
    m_Graphics.ReleaseTemporaryRT(buffer.depthTarget.property);
  }
  m_RenderBuffers.clear();
}

void CorvaneRenderContext::Cleanup() {
  OnCleanup();
  m_Graphics.Submit();
  // Nothing of the scene is kept until a frame that may have no camera.
  m_Cameras.clear();
  m_CullingInfo.Clear();
  m_CullingParameters.camera = nullptr;
  // Drops the destroyed lights only; the others stay listed until the next SetupRender culls and
  // fills the list anew.
  std::erase_if(m_Lights, [](const rt::Ref<rt::Light>& light) { return !light; });
}

// The hook runs before the graphics are disposed, so a derived class can still use them to free
// its own things. A second call returns at once.
void CorvaneRenderContext::Dispose() {
  if (std::exchange(m_IsDisposed, true)) return;
  OnDispose();
  m_Graphics.Dispose();
}

}  // namespace Corvane::Rendering
