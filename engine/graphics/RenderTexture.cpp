/*
 * Turns a descriptor into a checked texture, and keeps a process-wide list of textures that were
 * given back. A request takes a match out of that list or makes a new texture, giving back puts
 * one in, and a regular call drops those that have waited too long. The list has no lock, so calls
 * that use it must not overlap.
 */
#include "engine/graphics/RenderTexture.h"

#include "engine/core/Describe.h"
#include "engine/core/DescribeCalls.h"
#include "engine/core/Exception.h"
#include "engine/core/TakeOut.h"

namespace rt {
namespace {

struct Idle {
  Ref<RenderTexture> texture;
  int frames = 0;
};
std::vector<Idle> idle;
constexpr int kIdleFrames = 4;

}  // namespace

RenderTexture::RenderTexture(const RenderTextureDescriptor& descriptor) : _descriptor(descriptor) {
  RenderTexture::AfterLoad();
}
void RenderTexture::AfterLoad() {
  bool colored = _descriptor.color != TextureFormat::None;
  if (IsDepthFormat(_descriptor.color) || (!colored && !IsDepthFormat(_descriptor.depth)))
    throw ArgumentException("A render texture needs a colour or a depth format", "descriptor");
  if (_descriptor.slices < 1 || _descriptor.samples < 1 || _descriptor.mipCount < 1)
    throw ArgumentOutOfRangeException("descriptor");
  // The number of levels down to 1x1: a longer side of 256 gives 9, and a larger mipCount is cut
  // to that.
  int levels = std::bit_width(static_cast<unsigned>(std::max(_descriptor.width, _descriptor.height)));
  SetSize(_descriptor.width, _descriptor.height, colored ? _descriptor.color : _descriptor.depth,
          _descriptor.autoMipMaps ? levels : std::min(_descriptor.mipCount, levels));
  SetFilterMode(_descriptor.filterMode);
  SetWrapMode(_descriptor.wrapMode);
}
RenderTexture::RenderTexture(int width, int height, TextureFormat color, TextureFormat depth)
    : RenderTexture(RenderTextureDescriptor{.width = width, .height = height, .color = color, .depth = depth}) {}

Ref<RenderTexture> RenderTexture::GetTemporary(const RenderTextureDescriptor& descriptor) {
  // Searches from the end, so the match that was given back last is lent first.
  for (size_t i = idle.size(); i-- > 0;) {
    Ref<RenderTexture> texture = idle[i].texture;
    if (!texture || !(texture->GetDescriptor() == descriptor)) continue;
    idle.erase(idle.begin() + i);
    // The last borrower may have set other modes on the texture, which comparing the descriptors
    // doesn't show.
    texture->SetFilterMode(descriptor.filterMode);
    texture->SetWrapMode(descriptor.wrapMode);
    return texture;
  }
  return New<RenderTexture>(descriptor);
}
void RenderTexture::ReleaseTemporary(const Ref<RenderTexture>& texture) {
  // A texture given back twice must be in the list only once, or two borrowers would get the same
  // one.
  bool there = std::any_of(idle.begin(), idle.end(), [&](const Idle& entry) { return entry.texture == texture; });
  if (texture && !there) idle.push_back({texture});
}
void RenderTexture::ReleaseUnlessHeld(Ref<RenderTexture> texture) {
  if (texture && !texture->IsShared()) ReleaseTemporary(texture);
}
void RenderTexture::AgeTemporaries() {
  for (Idle& entry : idle) ++entry.frames;
  // An entry starts at 0 and leaves on the fifth call, when its count passes 4. Lending takes the
  // entry out, so the count starts again at the next return.
  TakeOut(idle, [](const Idle& entry) { return !entry.texture || entry.frames > kIdleFrames; });
}

RT_CLASS(RenderTexture, RT_BASES(Texture, ISaveCallbacks), RT_CONSTRUCTOR(int, int),
         RT_FIELD(_descriptor.width).As("width").Hidden().With(Serialized),
         RT_FIELD(_descriptor.height).As("height").Hidden().With(Serialized));

}  // namespace rt
