#include "engine/core/TypeRegistry.h"

#include <mutex>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/Module.h"

namespace rt {
namespace {

struct Registry {
  std::recursive_mutex lock;
  std::vector<TypeFn> entries;
  // Full names of the first entries, as many as `indexed` says; the rest is taken in by the next look-up.
  std::unordered_map<std::string_view, const Type*> byName;
  size_t indexed = 0;
};
Registry& Instance() {
  static Registry* registry = new Registry;  // outlives everything that registers itself
  return *registry;
}

template <class F>
std::vector<const Type*> Select(F accepts) {
  std::lock_guard guard(Instance().lock);
  std::vector<const Type*> result;
  for (TypeFn entry : Instance().entries) {
    if (const Type& type = entry(); accepts(type)) result.push_back(&type);
  }
  return result;
}

}  // namespace

detail::Registration::Registration(TypeFn type) {
  std::lock_guard guard(Instance().lock);
  Instance().entries.push_back(type);
}

const Type* TypeRegistry::Find(std::string_view fullName) {
  Registry& registry = Instance();
  std::lock_guard guard(registry.lock);
  for (; registry.indexed < registry.entries.size(); ++registry.indexed) {
    const Type& type = registry.entries[registry.indexed]();
    const auto [known, isNew] = registry.byName.emplace(type.GetFullName(), &type);
    // Two games may have a class of one name, from a part that both are built with. The later one is running.
    if (!isNew && known->second->IsUnloadable()) known->second = &type;
  }
  auto found = registry.byName.find(fullName);
  return found == registry.byName.end() ? nullptr : found->second;
}

std::vector<const Type*> TypeRegistry::All() {
  return Select([](const Type&) { return true; });
}

std::vector<const Type*> TypeRegistry::Of(const Module& module) {
  return Select([&](const Type& type) { return &type.GetModule() == &module; });
}

void TypeRegistry::Remove(const Module& module) {
  Registry& registry = Instance();
  std::lock_guard guard(registry.lock);
  std::erase_if(registry.entries, [&](TypeFn entry) { return &entry().GetModule() == &module; });
  // Nothing of the module stays behind in spare memory, where a search for it would come upon it.
  registry.entries.shrink_to_fit();
  registry.byName = {};
  registry.indexed = 0;
}

void detail::CheckArguments(std::span<Box> arguments, size_t count) {
  if (arguments.size() != count)
    throw ArgumentException("the method takes " + std::to_string(count) + " arguments, not " +
                            std::to_string(arguments.size()));
}

}  // namespace rt
