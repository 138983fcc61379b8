/*
 * Keeps the loaders that games have added, and takes their union members and formatters out of the
 * serializer again. Removal runs in two steps: the loaders unregister their members, then the
 * registry forgets the formatters of the module, or of all modules. The same path serves Cleanup
 * and the release of a single module.
 */
#include "saving/stowbin-hybrid/StowbinCleaner.h"

#include <algorithm>

#include "engine/core/Log.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "engine/core/TakeOut.h"
#include "saving/stowbin-hybrid/internal/FormatterRegistry.h"

namespace Stowbin::Hybrid {
namespace {

using Loader = rt::Ref<IUnloadableUnionLoader>;

// Holds at most one loader of each class, which AddLoader sees to.
std::vector<Loader> unionLoaders;

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  unionLoaders.clear();
  Internal::FormatterRegistry::ResetUnions();
});

// Forgets the loaders of which that holds, once they have removed their members.
template <class F>
void RemoveLoaders(F goes) {
  // The loaders leave the list before the first is called, so one that adds or removes loaders
  // meanwhile does not disturb this loop. Guarded lets the rest run when one throws.
  for (const Loader& loader : rt::TakeOut(unionLoaders, goes)) rt::Guarded([&] { loader->UnRegisterTypes(); });
}

const rt::ModuleRelease release(&StowbinCleaner::ForgetModule);

// Compares the exact class; a loader of a derived class is a different one.
auto FindLoader(const rt::Type* type) {
  return std::ranges::find(unionLoaders, type, [](const Loader& loader) { return &loader.GetObject()->GetType(); });
}

}  // namespace

bool StowbinCleaner::HasLoader(const rt::Type* loaderType) { return FindLoader(loaderType) != unionLoaders.end(); }

void StowbinCleaner::AddLoader(const Loader& loader) {
  if (!loader) throw rt::ArgumentNullException("loader");
  const rt::Type& type = loader.GetObject()->GetType();
  if (HasLoader(&type))
    throw rt::ArgumentException(fmt::format("a loader of the type {} was added already", type.GetFullName()), "loader");
  unionLoaders.push_back(loader);
}

void StowbinCleaner::RemoveLoader(const rt::Type* loaderType) {
  auto found = FindLoader(loaderType);
  if (found == unionLoaders.end()) return;
  // Held here and erased first, so the loader outlives its own call and is gone from the list even
  // if that throws. Unlike in RemoveLoaders, the exception reaches the caller.
  Loader loader = std::move(*found);
  unionLoaders.erase(found);
  loader->UnRegisterTypes();
}

void StowbinCleaner::Cleanup() {
  rt::Log("StowbinCleaner.Cleanup start");
  RemoveLoaders([](const Loader&) { return true; });
  // This comes last because a loader may well use the serializer.
  Internal::FormatterRegistry::ForgetModules(nullptr);
  rt::Log("StowbinCleaner.Cleanup end");
}

void StowbinCleaner::ForgetModule(const rt::Module& module) {
  RemoveLoaders(rt::IsOf(module));
  Internal::FormatterRegistry::ForgetModules(&module);
}

}  // namespace Stowbin::Hybrid
