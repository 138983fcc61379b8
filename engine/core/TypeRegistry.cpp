#include "engine/core/TypeRegistry.h"

#include <mutex>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace rt {
namespace {

struct Entry {
  TypeFn type;
  const char* name;  // as written, in the code that brought it
};
struct Registry {
  std::recursive_mutex lock;
  std::vector<Entry> entries;
  // Dotted names of the entries so far seen; made on the first look-up after a change.
  std::unordered_map<std::string, TypeFn> byName;
  size_t indexed = 0;
};
Registry& Instance() {
  static Registry* registry = new Registry;  // outlives everything that registers itself
  return *registry;
}

bool Lies(TypeFn type, const void* start, const void* end) {
  auto* code = reinterpret_cast<const char*>(type);
  return code >= start && code < end;
}

}  // namespace

detail::Registration::Registration(TypeFn type, const char* name) {
  std::lock_guard guard(Instance().lock);
  Instance().entries.push_back({type, name});
}

const Type* TypeRegistry::Find(std::string_view fullName) {
  Registry& registry = Instance();
  std::lock_guard guard(registry.lock);
  for (; registry.indexed < registry.entries.size(); ++registry.indexed) {
    const Entry& entry = registry.entries[registry.indexed];
    registry.byName.emplace(std::string(entry.type().GetFullName()), entry.type);
  }
  auto found = registry.byName.find(std::string(fullName));
  return found == registry.byName.end() ? nullptr : &found->second();
}

std::vector<const Type*> TypeRegistry::All() { return Between(nullptr, reinterpret_cast<const void*>(UINTPTR_MAX)); }

std::vector<const Type*> TypeRegistry::Between(const void* start, const void* end) {
  std::lock_guard guard(Instance().lock);
  std::vector<const Type*> result;
  for (const Entry& entry : Instance().entries) {
    if (Lies(entry.type, start, end)) result.push_back(&entry.type());
  }
  return result;
}

void TypeRegistry::RemoveBetween(const void* start, const void* end) {
  Registry& registry = Instance();
  std::lock_guard guard(registry.lock);
  std::erase_if(registry.entries, [&](const Entry& entry) { return Lies(entry.type, start, end); });
  registry.byName.clear();
  registry.indexed = 0;
}

void detail::CheckArguments(std::span<Box> arguments, size_t count) {
  if (arguments.size() != count)
    throw ArgumentException("the method takes " + std::to_string(count) + " arguments, not " +
                            std::to_string(arguments.size()));
}

}  // namespace rt
