#pragma once
#include <string>
#include <vector>

#include "engine/core/Box.h"

namespace rt {

// The mark for RT_MARK(HearsHost): what is said to this class counts as the host app's word. Whatever a game brings
// along must not call its methods by name.
extern const Tag HearsHost;

// The phone app around the engine, reached through static methods of its Java classes.
class HostApp : public Interface {
 public:
  RT_INTERFACE(HostApp)
  // On the calling thread, which must be the main one or be attached. A missing method is an error.
  virtual Box CallStatic(const std::string& className, const std::string& method,
                         const std::vector<Box>& arguments) = 0;
  virtual void AttachThread() = 0;
  virtual void DetachThread() = 0;

  // Returns the host app, or none while there is no such app, as in the editor.
  static Ref<HostApp> Get();
  static void Set(Ref<HostApp> app);
};

// One of its classes, by full name. Without a host app every call is a NotSupportedException.
class JavaClass {
 public:
  explicit JavaClass(std::string name) : _name(std::move(name)) {}
  Box CallStatic(const std::string& method, const std::vector<Box>& arguments) const;

 private:
  std::string _name;
};

}  // namespace rt
