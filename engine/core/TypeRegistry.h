#pragma once
#include <string_view>
#include <vector>

#include "engine/core/Type.h"

namespace rt {

// The described classes of all loaded code, in the order of their registration. Code modules enter theirs while they
// load and are taken out again before they go.
class TypeRegistry {
 public:
  static const Type* Find(std::string_view fullName);
  static std::vector<const Type*> All();
  // Those whose descriptions lie between two addresses.
  static std::vector<const Type*> Between(const void* start, const void* end);
  static void RemoveBetween(const void* start, const void* end);
};

}  // namespace rt
