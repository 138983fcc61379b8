#pragma once
#include <GLES3/gl32.h>

#include <utility>
#include <vector>

// The names that OpenGL gives to its objects, deleted with their owners. Owners may die on any thread; the names are
// deleted on the device's own, when it next works.
namespace rt::gl {

enum class Kind { Texture, Renderbuffer, Buffer, VertexArray, Program };

void DeleteLater(Kind kind, GLuint name);
// Deletes what has piled up; gives the textures and renderbuffers among them, which framebuffers may still refer to.
std::vector<std::pair<Kind, GLuint>> DeletePending();

template <Kind K>
class Handle {
 public:
  Handle() = default;
  explicit Handle(GLuint name) : _name(name) {}
  Handle(Handle&& other) noexcept : _name(std::exchange(other._name, 0)) {}
  Handle& operator=(Handle&& other) noexcept {
    std::swap(_name, other._name);
    return *this;
  }
  ~Handle() {
    if (_name) DeleteLater(K, _name);
  }
  operator GLuint() const { return _name; }

  static Handle Make() {
    GLuint name = 0;
    if constexpr (K == Kind::Texture) glGenTextures(1, &name);
    if constexpr (K == Kind::Renderbuffer) glGenRenderbuffers(1, &name);
    if constexpr (K == Kind::Buffer) glGenBuffers(1, &name);
    if constexpr (K == Kind::VertexArray) glGenVertexArrays(1, &name);
    if constexpr (K == Kind::Program) name = glCreateProgram();
    return Handle(name);
  }

 private:
  GLuint _name = 0;
};

}  // namespace rt::gl
