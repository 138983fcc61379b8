#pragma once
#include "saving/stowbin-hybrid/UnloadableUnionFormatter.h"

namespace Stowbin::Hybrid {

// Takes a game's types out of the serializer before its code is unloaded. Main thread only, except for Register.
class StowbinCleaner {
 public:
  // Asks for the type's formatter to be forgotten by the next Cleanup. There is nothing to note for that: all types of
  // code modules are forgotten, asked for or not, and the formatter of any other type would come out the same again.
  static void Register(const rt::Type&) {}

  static bool HasLoader(const rt::Type* loaderType);
  // Keeps the loader without calling it. ArgumentException where one of its class is kept already.
  static void AddLoader(const rt::Ref<IUnloadableUnionLoader>& loader);
  // Forgets the loader of that class, if there is one, and has it remove its members.
  static void RemoveLoader(const rt::Type* loaderType);

  // Has every loader remove its members, logging those that fail, and forgets the loaders. Then ForgetModuleTypes.
  static void Cleanup();
  // Leaves nothing in the serializer that refers to a code module: no formatter and no union member.
  static void ForgetModuleTypes();
};

}  // namespace Stowbin::Hybrid
