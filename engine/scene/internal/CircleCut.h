#pragma once
#include <unordered_set>
#include <vector>

#include "engine/core/Object.h"

namespace rt {

// Ends the circles in which destroyed objects would keep each other in memory for ever: clears the references to
// destroyed objects in their described fields and in all that they own, and takes the listeners off their own events.
// What goes with that dies together with this, when nobody looks through lists any more.
class CircleCut {
 public:
  CircleCut() = default;
  CircleCut(const CircleCut&) = delete;
  ~CircleCut();
  void Add(Object& destroyed);

 private:
  void Cut(Object& object);
  std::unordered_set<const Object*> _seen;
  std::vector<Ref<Object>> _owned;
  size_t _cut = 0;  // so many of those are through
  std::vector<Ref<Object>> _dropped;
};

}  // namespace rt
