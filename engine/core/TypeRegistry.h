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
  static std::vector<const Type*> Of(const Module& module);
  static void Remove(const Module& module);
};

}  // namespace rt
