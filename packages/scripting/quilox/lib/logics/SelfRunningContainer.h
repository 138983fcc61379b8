#pragma once
#include "scripting/quilox/logics/LogicContainers.h"

namespace Quillfox::Lib {

// A component whose unit runs from the component's start on, and pauses while it is disabled. After an error the next
// enabling runs it again.
class SelfRunningContainer : public NonStandardLogicUnitContainer {
  RT_LOCAL_OBJECT(SelfRunningContainer, NonStandardLogicUnitContainer)
 protected:
  // Tells whether enabling the component runs a unit that is in this state.
  virtual bool ResumesFrom(LogicUnitState state) const {
    return state == LogicUnitState::Paused || state == LogicUnitState::ErrorEncountered;
  }

  void OnInitializeContent(const InitializeContext&, bool) override {}
  void OnStarted() override { GetLogicUnit()->Run(); }
  void OnEnabled() override {
    rt::Ref<IBasicLogicUnit> unit = GetLogicUnit();
    if (HasStarted() && ResumesFrom(unit->GetState())) unit->Run();
  }
  void OnDisabled() override {
    rt::Ref<IBasicLogicUnit> unit = GetLogicUnit();
    if (unit->GetState() == LogicUnitState::Running) unit->Pause();
  }
};

}  // namespace Quillfox::Lib
