/*
 * Collects the names of GL objects whose handles died and deletes them later in one go. A Handle's
 * destructor feeds the queue through DeleteLater; DeletePending empties it and has to run where
 * the GL context is current. The mutex guards the one list that both share.
 */
#include "engine/graphics/gl/Handles.h"

namespace rt::gl {
namespace {

struct Pending {
  std::mutex mutex;
  std::vector<std::pair<Kind, GLuint>> names;
};
// In the order of the kinds.
constexpr void (*kDelete[])(GLsizei, const GLuint*) = {glDeleteTextures, glDeleteRenderbuffers, glDeleteBuffers,
                                                       glDeleteVertexArrays,
                                                       [](GLsizei, const GLuint* name) { glDeleteProgram(*name); }};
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
    // The lock lasts for the swap alone, so threads that drop handles don't wait while the driver
    // deletes.
    std::lock_guard lock(pending.mutex);
    names.swap(pending.names);
  }
  for (auto& [kind, name] : names) kDelete[static_cast<int>(kind)](1, &name);
  // Relies on Texture and Renderbuffer coming first in Kind.
  std::erase_if(names, [](auto& entry) { return entry.first > Kind::Renderbuffer; });
  return names;
}

}  // namespace rt::gl
