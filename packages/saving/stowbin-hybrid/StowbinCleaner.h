#pragma once
#include "saving/stowbin-hybrid/UnloadableUnionFormatter.h"

namespace Stowbin::Hybrid {

// Takes games' types out of the serializer before their code is unloaded. Main thread only, except for Register.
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

  // Happens by itself before a game's code is unloaded: has its loaders remove their members, logging those that fail,
  // and leaves nothing in the serializer that refers to the module. Other games keep theirs.
  static void ForgetModule(const rt::Module& module);
  // The same for the loaders and types of all modules.
  static void Cleanup();
};

}  // namespace Stowbin::Hybrid
