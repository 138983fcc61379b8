#pragma once
#include "world/simworld/KnownNames.h"

namespace Kestrum::Nimbo::SimWorld {

// The names of the zones that a world has.
class TimeZoneNames : public KnownNames<TimeZoneNames> {
 public:
  static constexpr const char* Game = "Game";
  static constexpr const char* RealWorld = "RealWorld";
  static std::vector<std::string> GetDefaults() { return {Game, RealWorld}; }
};

}  // namespace Kestrum::Nimbo::SimWorld
