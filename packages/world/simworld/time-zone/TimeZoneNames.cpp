/*
 * Keeps one process-wide list of zone names, seeded with two built-in ones, and forwards every
 * call to it. A reset hook registered during static initialisation holds the function that brings
 * the list back to its start.
 */
#include "world/simworld/time-zone/TimeZoneNames.h"

#include "engine/core/StateReset.h"
#include "world/simworld/internal/KnownNames.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

// Being local to the function, the list is built on first use, whatever the order of static
// initialisation.
KnownNames& Names() {
  static KnownNames names({TimeZoneNames::Game, TimeZoneNames::RealWorld});
  return names;
}
const rt::StateReset reset(rt::Until::ProcessEnds, &TimeZoneNames::ResetToDefaults);

}  // namespace

const std::vector<std::string>& TimeZoneNames::GetAvailableNames() { return Names().Get(); }

void TimeZoneNames::ResetToDefaults() { Names().Reset(); }

void TimeZoneNames::AddCustomName(const std::string& name) { Names().Add(name); }

void TimeZoneNames::AddCustomNames(std::span<const std::string> names) {
  for (const std::string& name : names) AddCustomName(name);
}

std::string TimeZoneNames::FixErrorName(const std::string& stateValue, const std::string& defaultValue) {
  return Names().Fix(stateValue, defaultValue);
}

}  // namespace Kestrum::Nimbo::SimWorld
