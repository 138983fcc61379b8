/*
 * Numbers names from 1 in the order they first appear, and finds a name again by its number, under
 * one lock.
 */
#include "engine/graphics/PropertyId.h"

#include "engine/core/Exception.h"

namespace rt {
namespace {

struct Names {
  std::mutex mutex;
  std::deque<std::string> names;
  std::unordered_map<std::string_view, int> ids;
};
Names& GetNames() {
  // Never destroyed, so ids still work while other statics are torn down.
  static Names& names = *new Names;
  return names;
}

}  // namespace

PropertyId::PropertyId(std::string_view name) {
  Names& all = GetNames();
  std::lock_guard lock(all.mutex);
  auto found = all.ids.find(name);
  if (found == all.ids.end()) {
    all.names.emplace_back(name);
    // The key views the string in the deque, which doesn't move its elements when it grows at the
    // end.
    found = all.ids.emplace(all.names.back(), static_cast<int>(all.names.size())).first;
  }
  value = found->second;
}

const std::string& PropertyId::GetName() const {
  Names& all = GetNames();
  std::lock_guard lock(all.mutex);
  if (value < 1 || value > static_cast<int>(all.names.size())) throw ArgumentOutOfRangeException("id");
  return all.names[value - 1];
}

}  // namespace rt
