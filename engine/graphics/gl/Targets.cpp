/*
 * Binds textures as drawing targets through framebuffers that are kept by their exact set of
 * attachments. Before other targets come in, Finish resolves multisampled buffers into their
 * textures and makes the smaller levels. Resolving and reading go through two further
 * framebuffers, whose attachments change with each use, so Restore has to bind the drawing one
 * again afterwards. Forget must get the names that DeletePending returns: GL can give a freed name
 * to a new object, and the old framebuffer would then be found for it.
 */
#include "engine/graphics/gl/Targets.h"

#include "engine/core/Log.h"

namespace rt::gl {
namespace {

bool IsPureDepth(const Texture& texture) { return IsDepthFormat(texture.GetFormat()); }
TextureFormat DepthFormatOf(const Texture& texture) {
  // Anything but a render texture has no depth format here, so Bind won't take it as depth.
  auto target = Cast<RenderTexture>(const_cast<Texture*>(&texture));
  return target ? target->GetDescriptor().depth : TextureFormat::None;
}
GLenum DepthPointOf(const Texture& texture) {
  return DepthFormatOf(texture) == TextureFormat::D24S8 ? GL_DEPTH_STENCIL_ATTACHMENT : GL_DEPTH_ATTACHMENT;
}

// Between the framebuffers that are bound for reading and for drawing.
void CopyPixels(int width, int height, GLbitfield what) {
  // The scissor test would clip the blit as well, so it is off for the copy and put back if it was
  // on.
  GLboolean scissor = glIsEnabled(GL_SCISSOR_TEST);
  glDisable(GL_SCISSOR_TEST);
  // Resolving needs rectangles of equal size, and depth can't be copied with any filter but
  // GL_NEAREST.
  glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, what, GL_NEAREST);
  if (scissor) glEnable(GL_SCISSOR_TEST);
}

}  // namespace

// Describes how a part is attached: as its multisampled buffer if samples are wanted and there are
// any, else as its texture. Prepare runs first, so the texture is made here if need be.
Targets::Attachment Targets::AttachmentOf(const Part& part, GLenum point, bool depth, bool samples) {
  DeviceTexture& own = Prepare(*part.texture);
  const auto& buffer = depth ? own.depthSamples : own.samples;
  if (samples && buffer) return {point, Kind::Renderbuffer, buffer, GL_RENDERBUFFER, 0, 0};
  // A pure depth texture is itself the depth. Beside colour, depth is a texture of its own with a
  // single level, hence level 0 whatever level the part has, and for a volume it is a flat 2D one.
  bool separate = depth && !IsPureDepth(*part.texture);
  GLenum target = separate && own.target == GL_TEXTURE_3D ? GLenum{GL_TEXTURE_2D} : own.target;
  return {point, Kind::Texture, separate ? own.depth : own.texture, target, separate ? 0 : part.mipLevel, part.slice};
}

void Targets::Attach(GLenum framebuffer, const Attachment& a) {
  // A negative slice attaches all layers at once. For cubes the slice is the face, as GL numbers
  // the six in a row: slice 2 is the positive Y side.
  if (a.kind == Kind::Renderbuffer)
    glFramebufferRenderbuffer(framebuffer, a.point, GL_RENDERBUFFER, a.name);
  else if (a.target == GL_TEXTURE_2D)
    glFramebufferTexture2D(framebuffer, a.point, a.target, a.name, a.mipLevel);
  else if (a.slice < 0)
    glFramebufferTexture(framebuffer, a.point, a.name, a.mipLevel);
  else if (a.target == GL_TEXTURE_CUBE_MAP)
    glFramebufferTexture2D(framebuffer, a.point, GL_TEXTURE_CUBE_MAP_POSITIVE_X + a.slice, a.name, a.mipLevel);
  else
    glFramebufferTextureLayer(framebuffer, a.point, a.name, a.mipLevel, a.slice);
}

void Targets::Bind(const std::vector<Part>& colors, const Part& depth) {
  // The same targets again need no resolving or mipmaps yet, just their framebuffer back. IsBound
  // is false after Forget has dropped it, which leads to a new one below.
  if (IsBound() && colors == _colors && depth == _depth) return Restore();
  // Works on the old targets, so it must come before they are replaced.
  Finish();
  _colors = colors;
  _depth = depth;
  _width = _height = 0;
  std::vector<Attachment> attachments;
  std::vector<GLenum> points;
  auto measure = [&](const Part& part) {
    // The first usable part sets the size for all; a width of 0 means not measured yet. A texture
    // 256 wide at level 3 gives 32, and no side falls below 1.
    if (_width) return;
    _width = std::max(part.texture->GetWidth() >> part.mipLevel, 1);
    _height = std::max(part.texture->GetHeight() >> part.mipLevel, 1);
  };
  for (auto& part : colors) {
    if (!part.texture || IsPureDepth(*part.texture)) continue;
    measure(part);
    // Skipped parts leave no gap: of {A, none, B}, A gets point 0 and B point 1.
    points.push_back(static_cast<GLenum>(GL_COLOR_ATTACHMENT0 + points.size()));
    attachments.push_back(AttachmentOf(part, points.back(), false, true));
  }
  if (depth.texture && DepthFormatOf(*depth.texture) != TextureFormat::None) {
    measure(depth);
    attachments.push_back(AttachmentOf(depth, DepthPointOf(*depth.texture), true, true));
  }
  // With nothing to draw into, the size stays 0 and IsBound says so.
  if (attachments.empty()) return;

  // A new entry starts as 0, which is no framebuffer's name here and shows that it has yet to be
  // made.
  GLuint& framebuffer = _framebuffers[attachments];
  bool made = !framebuffer;
  if (made) glGenFramebuffers(1, &framebuffer);
  _current = framebuffer;
  glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
  if (!made) return;
  for (auto& attachment : attachments) Attach(GL_FRAMEBUFFER, attachment);
  // Depth alone still needs a list of draw buffers, with GL_NONE in it. The list is part of the
  // framebuffer's state and is set once.
  if (points.empty()) points.push_back(GL_NONE);
  glDrawBuffers(static_cast<GLsizei>(points.size()), points.data());
  GLenum status = glCheckFramebufferStatus(GL_FRAMEBUFFER);
  if (status != GL_FRAMEBUFFER_COMPLETE)
    LogError(fmt::format("Graphics device: these targets don't fit together ({:#x})", status));
}

void Targets::Restore() { glBindFramebuffer(GL_FRAMEBUFFER, _current); }

void Targets::Unbind() {
  Finish();
  _colors.clear();
  _depth = {};
  _width = _height = 0;
}

void Targets::Finish() {
  for (auto& part : _colors) {
    if (!part.texture) continue;
    // Comes before the mipmaps, which are made from the resolved picture.
    Resolve(part);
    auto target = Cast<RenderTexture>(part.texture);
    if (!target || !target->GetDescriptor().autoMipMaps) continue;
    DeviceTexture& own = Prepare(*target);
    glBindTexture(own.target, own.texture);
    glGenerateMipmap(own.target);
  }
  // Mostly the colours have brought it along.
  if (_depth.texture && !std::ranges::count(_colors, _depth)) Resolve(_depth);
}

void Targets::Resolve(const Part& part) {
  DeviceTexture& own = Prepare(*part.texture);
  // Without multisampled buffers the drawing went straight into the texture.
  if (!own.samples && !own.depthSamples) return;
  if (!_writing) glGenFramebuffers(1, &_writing);
  if (!_reading) glGenFramebuffers(1, &_reading);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, _reading);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, _writing);
  GLbitfield mask = 0;
  for (bool depth : {false, true}) {
    GLenum point = depth ? DepthPointOf(*part.texture) : GLenum{GL_COLOR_ATTACHMENT0};
    if (!(depth ? own.depthSamples : own.samples)) {
      // An empty point clears away what the other side of the loop or an earlier use may have
      // left, so that both framebuffers match the mask.
      glFramebufferRenderbuffer(GL_READ_FRAMEBUFFER, point, GL_RENDERBUFFER, 0);
      glFramebufferRenderbuffer(GL_DRAW_FRAMEBUFFER, point, GL_RENDERBUFFER, 0);
      continue;
    }
    mask |= depth ? GL_DEPTH_BUFFER_BIT : GL_COLOR_BUFFER_BIT;
    Attach(GL_READ_FRAMEBUFFER, AttachmentOf(part, point, depth, true));
    Attach(GL_DRAW_FRAMEBUFFER, AttachmentOf(part, point, depth, false));
  }
  int width = part.texture->GetWidth(), height = part.texture->GetHeight();
  CopyPixels(width, height, mask);
  // These two framebuffers aren't in the map, so Forget can't see what they refer to; they let go
  // of it here. The depth-stencil point covers depth and stencil both.
  for (GLenum point : {GL_COLOR_ATTACHMENT0, GL_DEPTH_STENCIL_ATTACHMENT}) {
    glFramebufferRenderbuffer(GL_READ_FRAMEBUFFER, point, GL_RENDERBUFFER, 0);
    glFramebufferRenderbuffer(GL_DRAW_FRAMEBUFFER, point, GL_RENDERBUFFER, 0);
  }
}

void Targets::BindForReading(const Part& part) {
  if (!_reading) glGenFramebuffers(1, &_reading);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, _reading);
  // Takes the texture, not its multisampled buffer, so a target that was just drawn into must be
  // finished first, as CopyToWindow does.
  bool depth = IsPureDepth(*part.texture);
  Attach(GL_READ_FRAMEBUFFER,
         AttachmentOf(part, depth ? DepthPointOf(*part.texture) : GLenum{GL_COLOR_ATTACHMENT0}, depth, false));
}

void Targets::CopyToWindow(const Part& part) {
  Finish();
  BindForReading(part);
  // Framebuffer 0 is the window's.
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
  CopyPixels(part.texture->GetWidth(), part.texture->GetHeight(), GL_COLOR_BUFFER_BIT);
  Restore();
}

void Targets::Forget(const std::vector<std::pair<Kind, GLuint>>& deleted) {
  if (deleted.empty()) return;
  std::erase_if(_framebuffers, [&](auto& entry) {
    bool dead = std::any_of(entry.first.begin(), entry.first.end(), [&](const Attachment& a) {
      // Textures and renderbuffers are numbered separately, so the kind must match as well as the
      // name.
      return std::find(deleted.begin(), deleted.end(), std::pair(a.kind, a.name)) != deleted.end();
    });
    if (dead) glDeleteFramebuffers(1, &entry.second);
    // A width of 0 makes IsBound false, so that Bind with the same targets doesn't return to the
    // deleted framebuffer.
    if (dead && entry.second == _current) _current = 0, _width = _height = 0;
    return dead;
  });
}

}  // namespace rt::gl
