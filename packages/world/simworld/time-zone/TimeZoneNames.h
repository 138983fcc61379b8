#pragma once
#include <span>
#include <string>
#include <vector>

namespace Kestrum::Nimbo::SimWorld {

// The names of the zones that a world has. Letter case counts.
class TimeZoneNames {
 public:
  static constexpr const char* Game = "Game";
  static constexpr const char* RealWorld = "RealWorld";

  static const std::vector<std::string>& GetAvailableNames();
  static void ResetToDefaults();
  // A name that is there already stays where it is.
  static void AddCustomName(const std::string& name);
  static void AddCustomNames(std::span<const std::string> names);
  // Returns the first text if it is a known name, else the second.
  static std::string FixErrorName(const std::string& stateValue, const std::string& defaultValue);
};

}  // namespace Kestrum::Nimbo::SimWorld
