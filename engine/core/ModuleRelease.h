#pragma once
#include "engine/core/Exception.h"
#include "engine/core/Module.h"
#include "engine/core/TakeOut.h"

namespace rt {

// Lets go of what a game has handed over and is of its own classes, before its code is unloaded; what stayed would hold
// that code. It stands beside what keeps such things, in its .cpp:
//
//   const rt::ModuleRelease release([](const rt::Module& module) { rt::TakeOut(converters, rt::IsOf(module)); });
//
// Delegates need none: they end with their module. What goes with every game, whoever gave it, has a StateReset.
class ModuleRelease {
 public:
  using Release = void (*)(const Module& module);
  explicit ModuleRelease(Release release) : _release(release), _older(_newest) { _newest = this; }
  ModuleRelease(const ModuleRelease&) = delete;

  // For the loader, on the main thread. The newest come first, as with resets.
  static void RunAll(const Module& module) {
    for (const ModuleRelease* each = _newest; each; each = each->_older) Guarded([&] { each->_release(module); });
  }

 private:
  const Release _release;
  const ModuleRelease* const _older;
  static inline constinit const ModuleRelease* _newest = nullptr;
};

// Tells of objects, destroyed ones too, whether their class is the module's. Null is nobody's.
inline auto IsOf(const Module& module) {
  return [&module](const auto& object) {
    return !object.IsNull() && &object.GetObject()->GetType().GetModule() == &module;
  };
}

}  // namespace rt
