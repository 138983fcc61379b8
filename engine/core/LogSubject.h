#pragma once
#include <utility>

namespace rt {

class Object;

// While it lives, log lines that name no object are about this one. Whoever calls a component sets it; the caller keeps
// the object alive. Of the main thread.
class LogSubject {
 public:
  explicit LogSubject(Object* object) : _outer(std::exchange(_current, object)) {}
  ~LogSubject() { _current = _outer; }
  LogSubject(const LogSubject&) = delete;
  // Returns the innermost one, or null.
  static Object* Get() { return _current; }

 private:
  static inline Object* _current = nullptr;
  Object* const _outer;
};

}  // namespace rt
