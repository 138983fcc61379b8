#pragma once
#include <string_view>

namespace Kestrum::Nimbo::SimWorld {

// The names of events of the type "Common": those of an entity's life, and others that the world emits.
struct EntityLifeCycleEventNames {
  static constexpr std::string_view Assembled = "Assembled", SelfInitialized = "SelfInitialized",
                                    CompletelyInitialized = "CompletelyInitialized", OnDestroy = "OnDestroy",
                                    OnSpawn = "OnSpawn";
};
struct CommonEventNames {
  static constexpr std::string_view StateTransition = "StateTransition", TimerTriggered = "TimerTriggered",
                                    OnTimeZoneChange = "OnTimeZoneChange", OnLogicRegionChange = "OnLogicRegionChange",
                                    OnStageChange = "OnStageChange", OnParentChange = "OnParentChange",
                                    OnAttach = "OnAttach", OnDettach = "OnDettach", OnChildAttach = "OnChildAttach",
                                    OnChildDettach = "OnChildDettach";
};

}  // namespace Kestrum::Nimbo::SimWorld
