#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/scene/Scene.h"
#include "scripting/quilox/core/ILogicUnit.h"
#include "scripting/quilox/core/TickMemory.h"

namespace Quillfox {

class LogicUnitBase;

// The one component that ticks all running logic units, each in the phase of its tick mode. LogicUnitMaster makes it
// and feeds it. Units may come and go during a pass: a new one is placed before the next pass of any phase, a removed
// one is not ticked again. A unit that is destroyed, or whose scene object is, leaves by itself.
class CentralizedLogicUnitRunnerScript : public rt::Behaviour {
  RT_OBJECT(CentralizedLogicUnitRunnerScript)
  // Takes a unit in, if it is an ILogicUnit. Throws InvalidOperationException for a context without a scene object.
  void Initialize(const rt::Ref<IBasicLogicUnit>& unit, const InitializeContext& ctx);
  void RemoveUnit(const rt::Ref<ILogicUnit>& unit);
  void PurgeEmptyList();
  // Returns how many units it holds, running or not, for diagnostics.
  size_t CountUnits() const;

 protected:
  void OnEnabled() override;
  void OnDestroyed() override;
  void OnFrame() override { RunPhase(_perFrameUnits, LogicUnitTickMode::PerFrame); }
  void OnLateFrame() override { RunPhase(_lateUnits, LogicUnitTickMode::Late); }
  void OnPhysicsStep() override { RunPhase(_physicsStepUnits, LogicUnitTickMode::PhysicsStep); }

 private:
  // An entry without a unit is a gap, which the next pass over its list closes.
  struct RunnerInfo {
    rt::Ref<ILogicUnit> unit;
    rt::Ref<rt::SceneObject> rootEngineObject;
    // The same unit if it is of the usual family, whose state is read without a call.
    LogicUnitBase* ordinary = nullptr;
    TickMemory memory;

    bool IsDead() const { return !rootEngineObject || unit->GetDestroyed(); }
    // Tells the usual case quickly: an ordinary unit that is alive, runs, and belongs to that phase.
    bool IsRunningIn(LogicUnitTickMode mode) const;
    void NoteMemory();
  };
  using Units = std::vector<RunnerInfo>;

  void OnSceneChanged(const rt::Ref<rt::Scene>&, const rt::Ref<rt::Scene>&) { PurgeEmptyList(); }
  void RunPhase(Units& list, LogicUnitTickMode mode);
  void FixOrphanUnits();
  void TickUnits(Units& list, LogicUnitTickMode mode);
  void Remove(RunnerInfo& info);
  // Returns null when the list does not hold the unit.
  RunnerInfo* Find(Units& list, const rt::Ref<ILogicUnit>& unit);
  Units* FindList(LogicUnitTickMode mode);

  Units _perFrameUnits, _lateUnits, _physicsStepUnits;
  // New units, those whose tick mode has changed, and Manual ones.
  Units _orphanUnits;
  // What left during a pass lives until its end, so that a tick need not hold its unit.
  Units _removedUnits;
  size_t _lastFound = 0;
  bool _isPassing = false;
  bool _started = false;
};

}  // namespace Quillfox
