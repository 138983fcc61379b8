#pragma once
#include <algorithm>
#include <span>
#include <string>
#include <vector>

namespace Kestrum::Nimbo::SimWorld {

// The names that a world knows of one kind of thing: the usual ones, T::GetDefaults(), and those that its game adds.
// Letter case counts. Each world begins with the usual ones.
template <class T>
class KnownNames {
 public:
  static const std::vector<std::string>& GetAvailableNames() { return Names(); }
  static void ResetToDefaults() { Names() = T::GetDefaults(); }
  // A name that is there already stays where it is.
  static void AddCustomName(const std::string& name) {
    if (!IsKnown(name)) Names().push_back(name);
  }
  static void AddCustomNames(std::span<const std::string> names) {
    for (const std::string& name : names) AddCustomName(name);
  }
  static bool IsKnown(const std::string& name) { return std::ranges::count(Names(), name) > 0; }
  // Returns the first text if it is a known name, else the second.
  static std::string FixErrorName(const std::string& value, const std::string& defaultValue) {
    return !value.empty() && IsKnown(value) ? value : defaultValue;
  }

 private:
  static std::vector<std::string>& Names() {
    static std::vector<std::string> names = T::GetDefaults();
    return names;
  }
};

}  // namespace Kestrum::Nimbo::SimWorld
