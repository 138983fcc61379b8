#include "rendering/corvane/rendering/graphics/EngineGraphics.h"

#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/tasks/Time.h"
#include "rendering/corvane/core/GraphicsInfo.h"

bool Corvane::ScriptableRenderContextExtension::WaitForRendererListCompleted(rt::RendererList& list) {
  list.Prepare();
  return list.GetStatus() == rt::RendererListStatus::Populated;
}

namespace Corvane::Rendering {
namespace {

using Binding = rt::command::TargetBinding;
constexpr const char* kNoContextForLists = "create render lists is failed. context is null.";

bool IsSame(const Binding& a, const Binding& b) { return a.target == b.target && a.store == b.store; }

}  // namespace

EngineGraphics::EngineGraphics()
    : m_CameraProperties(rt::New<rt::GraphicsBuffer>(rt::GraphicsBuffer::Target::Constant, 54, 16)),
      m_GlobalProperties(rt::New<rt::GraphicsBuffer>(rt::GraphicsBuffer::Target::Constant, 9, 16)) {
  Reset();
}

void EngineGraphics::Dispose() {
  Reset();
  rt::DestroyImmediate(m_CameraProperties);
  rt::DestroyImmediate(m_GlobalProperties);
  for (auto& entry : std::exchange(m_GraphicsBufferPool, {})) rt::DestroyImmediate(entry.buffer);
  for (auto& [key, entry] : std::exchange(m_RenderTexturePool, {})) entry.buffer->Release();
  for (int id : m_GlobalResources.GetIds()) rt::ShaderGlobals::GetValues().Remove(id);
  m_GlobalResources.Clear();
  m_StateMap.clear();
}

void EngineGraphics::Reset(rt::RenderContext& context) {
  Reset();
  m_Context = &context;
}

void EngineGraphics::Reset() {
  m_Command->Clear();
  NoteBound({});
  m_CurrentCamera = nullptr;
}

void EngineGraphics::SubmitCommand() {
  if (m_Context) return m_Context->Take(*m_Command);
  if (rt::GraphicsDevice::Exists()) rt::GraphicsDevice::Get().Execute(*m_Command);
  m_Command->Clear();
}

void EngineGraphics::Submit() {
  SubmitCommand();
  if (m_Context) m_Context->Submit();
  const int64_t frame = rt::Time::GetFrameCount();
  if (m_LastSubmitFrame >= 0 && frame > m_LastSubmitFrame) AgePools(frame - m_LastSubmitFrame);
  m_StateMap.clear();
  m_LastSubmitFrame = frame;
}

void EngineGraphics::AgePools(int64_t frames) {
  for (auto& entry : m_GraphicsBufferPool) {
    entry.counter += frames;
    if (entry.counter > MAX_CACHE_COUNTER) rt::DestroyImmediate(entry.buffer);
  }
  std::erase_if(m_GraphicsBufferPool, [](auto& entry) { return !entry.buffer; });
  std::erase_if(m_RenderTexturePool, [](auto& keyed) {
    const bool isOld = keyed.second.counter >= MAX_CACHE_COUNTER;
    if (isOld) keyed.second.buffer->Release();
    return isOld;
  });
  for (auto& [key, entry] : m_RenderTexturePool) entry.counter += frames;
}

bool EngineGraphics::HasContext(const char* error) const {
  if (!m_Context) rt::LogError(error);
  return m_Context;
}

void EngineGraphics::BeginSample(std::string_view tag) {
  if (!rt::IsBlank(tag)) m_Command->BeginSample(tag);
}
void EngineGraphics::EndSample(std::string_view tag) {
  if (!rt::IsBlank(tag)) m_Command->EndSample();
}

void EngineGraphics::GetTemporaryRT(rt::PropertyId id, rt::RenderTextureDescriptor descriptor, rt::FilterMode filter) {
  descriptor.filterMode = filter;
  m_Command->GetTemporaryRT(id, descriptor);
  ForgetIfBound(id);
  std::erase(m_StateMap, rt::TargetId(id));  // what an earlier camera cleared under this name is gone
}

EngineGraphics::Buffer EngineGraphics::GetTemporaryBuffer(rt::GraphicsBuffer::Target target, int count, int stride) {
  for (size_t i = m_GraphicsBufferPool.size(); i-- > 0;) {
    Buffer buffer = m_GraphicsBufferPool[i].buffer;
    if (!buffer || buffer->GetTarget() != target || buffer->GetCount() != count || buffer->GetStride() != stride)
      continue;
    m_GraphicsBufferPool.erase(m_GraphicsBufferPool.begin() + i);
    return buffer;
  }
  return rt::New<rt::GraphicsBuffer>(target, count, stride);
}
void EngineGraphics::ReleaseTemporaryBuffer(const Buffer& buffer) {
  if (buffer) m_GraphicsBufferPool.push_back({buffer});
}

rt::Ref<rt::RenderTexture> EngineGraphics::PeekRenderTexture(int key, const rt::RenderTextureDescriptor& wanted) {
  auto found = m_RenderTexturePool.find(key);
  rt::Ref<rt::RenderTexture> texture = found == m_RenderTexturePool.end() ? nullptr : found->second.buffer;
  if (texture && (texture->GetWidth() != wanted.width || texture->GetHeight() != wanted.height ||
                  texture->GetDescriptor().color != wanted.color))
    std::exchange(texture, nullptr)->Release();
  if (!texture) texture = rt::New<rt::RenderTexture>(wanted);
  m_RenderTexturePool[key] = {texture};
  return texture;
}

int EngineGraphics::SetRenderTarget(std::span<const Binding> colors, const Binding& depth) {
  if (colors.empty() || colors.size() > MAX_RENDER_TARGETS) throw rt::ArgumentOutOfRangeException("colors");
  if (colors[0].target == BuiltinRenderTexture::None() || depth.target == BuiltinRenderTexture::None()) return -1;
  Bind(colors, depth);
  return 0;
}

void EngineGraphics::SetRenderTarget(const rt::TargetId& color, rt::LoadAction colorLoad, rt::StoreAction colorStore,
                                     const rt::TargetId& depth, rt::LoadAction depthLoad, rt::StoreAction depthStore) {
  Bind(std::array{Binding{color, colorLoad, colorStore}}, {depth, depthLoad, depthStore});
}

void EngineGraphics::Bind(std::span<const Binding> colors, const Binding& depth) {
  if (std::ranges::equal(colors, m_ColorTargets, IsSame) && IsSame(depth, m_DepthTarget)) return;
  m_ColorTargets.assign(colors.begin(), colors.end());
  m_DepthTarget = depth;
  m_Command->SetRenderTarget(m_ColorTargets, depth);
}

void EngineGraphics::NoteBound(const rt::TargetId& target) {
  m_DepthTarget = {
      .target = target,
      .store = target == BuiltinRenderTexture::None() ? rt::StoreAction::DontCare : rt::StoreAction::Store};
  m_ColorTargets.assign(1, m_DepthTarget);
}

// A name that is taken anew may stand for another texture.
void EngineGraphics::ForgetIfBound(const rt::TargetId& target) {
  if (m_DepthTarget.target == target || std::ranges::count(m_ColorTargets, target, &Binding::target)) NoteBound({});
}

void EngineGraphics::ClearRenderTarget(bool clearDepth, bool clearColor, rt::Color background) {
  if (!clearDepth && !clearColor) return;
  m_Command->ClearRenderTarget(clearDepth, clearColor, background);
  for (const Binding& color : m_ColorTargets) m_StateMap.push_back(color.target);
  m_StateMap.push_back(m_DepthTarget.target);
}
bool EngineGraphics::IsInitialized(const rt::TargetId& target) const { return std::ranges::count(m_StateMap, target); }

void EngineGraphics::SetGlobal(rt::PropertyId id, rt::ShaderValue value) {
  if (std::holds_alternative<rt::TextureValue>(value) || std::holds_alternative<Buffer>(value))
    m_GlobalResources.Enable(id);
  m_Command->SetGlobal(id, std::move(value));
}
void EngineGraphics::SetGlobalConstantBuffer(rt::PropertyId id, const Buffer& buffer) {
  if (GraphicsInfo::Get().SupportsConstantBuffer) SetGlobal(id, buffer);
}
void EngineGraphics::SetGlobalBuffer(rt::PropertyId id, const Buffer& buffer) {
  if (GraphicsInfo::Get().GraphicsLevel > 44) SetGlobal(id, buffer);
}

void EngineGraphics::SetShaderKeyword(rt::PropertyId keyword, bool enabled) {
  if (enabled) {
    m_Command->EnableShaderKeyword(keyword);
    m_ShaderKeywords.Enable(keyword);
  } else {
    m_Command->DisableShaderKeyword(keyword);
    m_ShaderKeywords.Disable(keyword);
  }
}
void EngineGraphics::ClearShaderKeywords() {
  for (int keyword : m_ShaderKeywords.GetIds()) m_Command->DisableShaderKeyword(keyword);
  m_ShaderKeywords.Clear();
}

void EngineGraphics::DrawMesh(const rt::Ref<rt::Mesh>& mesh, const rt::Matrix4x4& matrix,
                              const rt::Ref<rt::Material>& material, int pass) {
  for (int i = 0; i < mesh->GetSubMeshCount(); ++i) m_Command->DrawMesh(mesh, matrix, material, i, pass);
}
void EngineGraphics::DrawMeshInstanced(const rt::Ref<rt::Mesh>& mesh, int subMesh,
                                       const rt::Ref<rt::Material>& material, int pass,
                                       std::span<const rt::Matrix4x4> matrices, int count) {
  if (count < 0 || count > std::ssize(matrices)) throw rt::ArgumentOutOfRangeException("count");
  m_Command->DrawMeshInstanced(mesh, subMesh, material, pass, matrices.first(count));
}

void EngineGraphics::DrawRenderer(const rt::Ref<rt::Renderer>& renderer, const rt::Ref<rt::Material>& material,
                                  int subMesh, int pass) {
  if (!renderer) return;
  std::vector<rt::RendererDraw> draws;
  renderer->CollectDraws(draws);
  for (const rt::RendererDraw& draw : draws) {
    if (draw.subMesh == subMesh) m_Command->DrawMesh(draw.mesh, draw.matrix, material, subMesh, pass, draw.values);
  }
}

void EngineGraphics::Blit(const rt::TargetId& source, const rt::TargetId& destination) {
  m_Command->Blit(source, destination);
  NoteBound(destination);
}
void EngineGraphics::CopyTexture(const rt::TargetId& source, const rt::TargetId& destination) {
  if (!GraphicsInfo::Get().SupportedCopyTexture) return Blit(source, destination);
  m_Command->CopyTexture(source, destination);
}

void EngineGraphics::DrawShadows(const rt::ShadowDrawingSettings& settings) {
  if (!HasContext("draw shadow is failed, because context is null.")) return;
  SubmitCommand();
  m_Context->DrawShadows(settings);
}
void EngineGraphics::DrawSkybox() {
  SubmitCommand();
  if (m_Context && m_CurrentCamera) m_Context->DrawSkybox(*m_CurrentCamera->GetPointer());
}
void EngineGraphics::DrawLensFlare(const rt::TargetId& source, const rt::RenderTextureDescriptor& descriptor) {
  if (!m_CurrentCamera || !m_CurrentCamera->GetIsSupportsLensFlare()) return;
  m_CurrentCamera->DrawLensFlare(*m_Command, source, descriptor);
  NoteBound(source);
}

void EngineGraphics::Cull(const rt::CullingParameters& parameters, rt::CullingResults& results) {
  if (!HasContext("cull is failed,because context is null.")) return results.Clear();
  SubmitCommand();
  m_Context->Cull(parameters, results);
}

void EngineGraphics::CreateRendererLists(std::span<const rt::RendererListDesc> descriptors, Lists& lists) {
  if (!HasContext(kNoContextForLists)) return;
  for (const rt::RendererListDesc& descriptor : descriptors) {
    if (descriptor.IsValid()) lists.push_back(m_Context->CreateRendererList(descriptor));
  }
}
void EngineGraphics::PrepareRendererLists(const Lists& lists) {
  // The lists are finished when they are waited for: by then every pass has had its word on the lights.
  if (!lists.empty()) HasContext(kNoContextForLists);
}
void EngineGraphics::WaitRendererLists(Lists& lists) {
  if (!HasContext(kNoContextForLists)) return;
  std::erase_if(lists,
                [](auto& list) { return !ScriptableRenderContextExtension::WaitForRendererListCompleted(*list); });
}
void EngineGraphics::DrawRendererList(const rt::Ref<rt::RendererList>& list) {
  if (HasContext(kNoContextForLists)) list->Record(*m_Command);
}
void EngineGraphics::DrawRendererList(const rt::RendererListDesc& parameters) {
  if (!HasContext(kNoContextForLists) || !parameters.IsValid()) return;
  SubmitCommand();
  m_Context->DrawRenderers(*parameters.visible, parameters.settings);
}

}  // namespace Corvane::Rendering
