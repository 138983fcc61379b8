#pragma once
#include "engine/graphics/Commands.h"
#include "engine/graphics/gl/Textures.h"

namespace rt::gl {

// What is being drawn into: binds textures as targets, and finishes them when others take their place.
class Targets {
 public:
  // One texture's level and slice.
  struct Part {
    Ref<Texture> texture;
    int mipLevel = 0, slice = 0;
    bool operator==(const Part&) const = default;
  };

  void Bind(const std::vector<Part>& colors, const Part& depth);
  // Several samples a pixel become one, and smaller versions are made, so that the textures can be sampled and copied.
  void Finish();
  void Unbind();
  // Back to drawing after the framebuffer was used for copies.
  void Restore();

  int GetWidth() const { return _width; }
  int GetHeight() const { return _height; }
  bool IsBound() const { return _width > 0; }
  const std::vector<Part>& GetColors() const { return _colors; }

  // Makes one part the source of reading and copying.
  void BindForReading(const Part& part);
  // Copies a part's pixels to the window.
  void CopyToWindow(const Part& part);
  // Framebuffers that refer to deleted textures go as well.
  void Forget(const std::vector<std::pair<Kind, GLuint>>& deleted);

 private:
  struct Attachment {
    GLenum point;
    Kind kind;
    GLuint name;
    GLenum target;
    int mipLevel, slice;
    auto operator<=>(const Attachment&) const = default;
  };
  static Attachment AttachmentOf(const Part& part, GLenum point, bool depth, bool samples);
  static void Attach(GLenum framebuffer, const Attachment& attachment);
  void Resolve(const Part& part);

  std::map<std::vector<Attachment>, GLuint> _framebuffers;
  std::vector<Part> _colors;
  Part _depth;
  GLuint _current = 0;
  GLuint _reading = 0, _writing = 0;
  int _width = 0, _height = 0;
};

}  // namespace rt::gl
