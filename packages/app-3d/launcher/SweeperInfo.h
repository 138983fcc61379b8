#pragma once
#include "engine/core/Delegate.h"
#include "engine/core/Enum.h"
#include "engine/tasks/Task.h"

namespace Tovu::E3D::Sweepers {

enum class Phase { Front = 0, Middle = 1, Back = 2, Final = 3 };
RT_ENUM(Phase, Front, Middle, Back, Final)

// One step of a clean-up: an action, or a function whose task is waited for.
struct SweeperInfo {
  std::string Name;
  Sweepers::Phase Phase = Phase::Front;
  int Priority = -1;  // -1: before all others of the phase, in the order of adding; else the lower ones first
  rt::Action<> Action;
  rt::Delegate<rt::Task<>()> TaskFunc;

  bool operator==(const SweeperInfo&) const = default;
  size_t GetHashCode() const;
};

// The mark on a reset method for which the code that adds it can be generated, with name, phase and priority as its
// text: "CoreToken, Front, -1".
inline constexpr rt::Tag SweeperCodeGeneratorAttribute{"SweeperCodeGeneratorAttribute"};

}  // namespace Tovu::E3D::Sweepers
