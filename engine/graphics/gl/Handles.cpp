#include "engine/graphics/gl/Handles.h"

namespace rt::gl {
namespace {

struct Pending {
  std::mutex mutex;
  std::vector<std::pair<Kind, GLuint>> names;
};
// Never destroyed: resources may outlive everything else.
Pending& GetPending() {
  static Pending& pending = *new Pending;
  return pending;
}

}  // namespace

void DeleteLater(Kind kind, GLuint name) {
  Pending& pending = GetPending();
  std::lock_guard lock(pending.mutex);
  pending.names.emplace_back(kind, name);
}

std::vector<std::pair<Kind, GLuint>> DeletePending() {
  Pending& pending = GetPending();
  std::vector<std::pair<Kind, GLuint>> names;
  {
    std::lock_guard lock(pending.mutex);
    names.swap(pending.names);
  }
  for (auto& [kind, name] : names) {
    switch (kind) {
      case Kind::Texture:
        glDeleteTextures(1, &name);
        break;
      case Kind::Renderbuffer:
        glDeleteRenderbuffers(1, &name);
        break;
      case Kind::Buffer:
        glDeleteBuffers(1, &name);
        break;
      case Kind::VertexArray:
        glDeleteVertexArrays(1, &name);
        break;
      case Kind::Program:
        glDeleteProgram(name);
        break;
    }
  }
  std::erase_if(names, [](auto& entry) { return entry.first > Kind::Renderbuffer; });
  return names;
}

}  // namespace rt::gl
