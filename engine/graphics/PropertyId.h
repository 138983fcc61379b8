#pragma once
#include <compare>
#include <string>
#include <string_view>

namespace rt {

// The name of a shader's property or keyword as a number, the same in the whole process. Functions that take one are
// called with a name as well: material->SetFloat("_Cutoff", 0.5f).
struct PropertyId {
  PropertyId(int value) : value(value) {}
  PropertyId(std::string_view name);
  PropertyId(const char* name) : PropertyId(std::string_view(name)) {}
  PropertyId(const std::string& name) : PropertyId(std::string_view(name)) {}
  const std::string& GetName() const;
  auto operator<=>(const PropertyId&) const = default;

  int value;
};

}  // namespace rt
