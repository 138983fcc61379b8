/*
 * Keeps a list of textures with their rectangles and replays it as full-screen draws that the
 * viewport limits to those rectangles. Initialize has to come before Add, because it empties the
 * list. Generating leaves the list as it is, so the same atlas can be drawn again.
 */
#include "rendering/corvane/rendering/generators/DynamicAtlas.h"

#include "engine/core/Log.h"
#include "engine/graphics/GraphicsCapabilities.h"
#include "rendering/corvane/rendering/BuiltinRenderTexture.h"
#include "rendering/corvane/rendering/generators/ExecuteAtOnce.h"
#include "rendering/corvane/rendering/graphics/CommandBufferExtension.h"

namespace Corvane::Rendering {

bool DynamicAtlas::GetSRGB() const {
  return m_SRGB && rt::GraphicsCapabilities::Get().colorSpace == rt::ColorSpace::Linear;
}

void DynamicAtlas::Initialize(const rt::Ref<rt::Material>& util) {
  m_Util = util;
  Clear();
}

void DynamicAtlas::Add(const rt::Ref<rt::Texture>& texture, rt::Rect rect) {
  if (rect.width < 1 || rect.height < 1)
    return rt::LogError("DynamicAtlas::Set(Texture,Rect),rect width or height is less than 1.");
  m_Entries.push_back({texture, rect});
}

void DynamicAtlas::RemoveAll(const rt::Ref<rt::Texture>& texture) {
  std::erase_if(m_Entries, [&](const Entry& entry) { return entry.texture == rt::TargetId(texture); });
}

void DynamicAtlas::Generate(const rt::TargetId& target) const {
  ExecuteAtOnce([&](rt::CommandBuffer& command) { Generate(command, target); });
}

void DynamicAtlas::Generate(rt::CommandBuffer& command, const rt::TargetId& target) const {
  // Thrown before BeginSample, so that no sample is left open in the caller's buffer.
  if (!m_Util) throw rt::NullReferenceException("DynamicAtlas util material was not find.");
  command.BeginSample("Generate Dynamic Atlas");
  CommandBufferExtension::SetColorTarget(command, target, false);
  command.SetViewport({0, 0, m_Width, m_Height});
  // The target is bound without loading its old content, so pixels that no rectangle covers would
  // be undefined without this clear.
  command.ClearRenderTarget(false, true, {});
  for (const auto& [texture, rect] : m_Entries) {
    // A rectangle that ends at or before zero on either axis shows nothing: x = -64 with a width
    // of 64 ends at 0 and is skipped.
    if (!(rect.x <= m_Width && rect.y <= m_Height && rect.Max().x > 0 && rect.Max().y > 0)) continue;
    command.SetGlobalTexture(CustomRenderTextures::Source, texture);
    CommandBufferExtension::DrawFullScreen(command, rect, m_Util, 0, false);
  }
  command.EndSample();
}

}  // namespace Corvane::Rendering
