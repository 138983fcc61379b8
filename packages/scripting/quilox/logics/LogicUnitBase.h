#pragma once
#include "scripting/quilox/core/ILogicUnit.h"
#include "scripting/quilox/core/Util.h"
#include "scripting/quilox/core/errors/PossibleErrorSource.h"
#include "scripting/quilox/signal-system/SignalTopic.h"

namespace Quillfox {

// The payload of "Quilox/LogicUnit/<unit id>/StateChange", which every change of a unit's state emits.
struct LogicUnitStateChangeSignal {
  RT_RECORD(LogicUnitStateChangeSignal)
  std::string Id;
  LogicUnitState State = LogicUnitState::Created;

  static ZeroAllocTopicString BuildTopic(std::string_view unitId);
};

// The life of every logic unit; a class of units fills in the hooks. Its owner initialises it once, registers it with
// LogicUnitMaster, commands it at will and disposes it. What a hook throws, and usually every error of its
// instructions, puts the unit into its error state, which only Run leaves.
//
// Instructions and listeners may give the unit any command from inside its own tick, but it is never ticked inside one.
class LogicUnitBase : public PossibleErrorSource<LogicUnitError>, public virtual ILogicUnit {
  RT_OBJECT(LogicUnitBase)
  const std::string& GetId() const override { return _id; }
  // Returns the name that the author gave it, or else its class name.
  const std::string& GetName() const override;
  bool GetIsIdRandomized() const override { return _useRandomId; }
  bool GetAllowDuplicateId() const override { return _allowDuplicateId; }
  rt::Ref<rt::EngineObject> GetRootObject() const override { return _rootObject.Lock(); }
  LogicUnitState GetState() const final { return _state; }
  rt::Ref<ITimeSettings> GetTimeSettings() const override { return nullptr; }
  LogicUnitTickMode GetTickMode() const final { return _tickMode; }
  void SetTickMode(LogicUnitTickMode value) { _tickMode = value; }

  // Makes it Ready, under a new id if it asks for a random one. After a full initialisation, further ones are ignored.
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void ReInitialize(ReInitializeOptions options) override;
  // Starts it or resumes it, and ticks it once with no time passing. Inside its own tick, one that starts afresh gets
  // that evaluation when the tick is over, and one that is resumed just goes on.
  void Run() override { Start(true); }
  void Pause() override;
  // Leaves a running or paused unit Ready. What OnStop throws reaches the caller.
  void Stop() override;
  void Tick(const TimeSession& session) override;
  void OnValidate() override = 0;
  void Dispose() override;
  // Notes what its next ticks will probably read. It is a matter of speed alone: no class has to add to it.
  virtual void NoteTickMemory(TickMemory& memory) const;

 protected:
  LogicUnitBase() = default;

  virtual void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {}
  virtual void OnReInitialize(ReInitializeOptions options) {}
  virtual void OnRun() {}
  virtual void OnPause() {}
  virtual void OnStop() {}
  virtual void OnTick(const TimeSession& session) {}
  void OnDispose() override {}

  rt::Ref<Error> DoCreateError(Error::Cause cause) override;
  void OnErrorPushed(rt::Ref<Error> err) override;
  // Tells whether an error of one of its instructions puts it into its error state. Any other error does so anyway.
  virtual bool StopsOnError() const { return true; }

  // Emits the change, whose listeners may command the unit. A destroyed unit stays destroyed.
  void SetState(LogicUnitState value);
  bool IsRunning() const { return _state == LogicUnitState::Running; }
  // Tells OnRun whether the unit goes on after a pause, as opposed to starting afresh.
  bool IsResuming() const { return _lastState == LogicUnitState::Paused; }
  bool IsTicking() const { return _isTicking; }
  // Returns how often it was started afresh. A tick that finds the number changed was overtaken by a new run.
  uint32_t GetRunCount() const { return _runCount; }
  // Stops a unit whose instructions are over and, for a loop, runs it again: with its first evaluation now, or in the
  // next tick. A loop that one of those instructions has stopped or paused stays so. One that has met an error goes on, for
  // what it misses may come later.
  void EndPass(bool loop, bool evaluateNow);

  bool _useRandomId = true;
  bool _allowDuplicateId = true;
  std::string _id = Util::GenerateId();
  mutable std::optional<std::string> _name;
  rt::WeakRef<rt::EngineObject> _rootObject;
  LogicUnitState _lastState = LogicUnitState::Created;

 private:
  void Start(bool evaluateNow);
  void TickOnce(const TimeSession& session);

  LogicUnitState _state = LogicUnitState::Created;
  LogicUnitTickMode _tickMode = LogicUnitTickMode::PerFrame;
  uint32_t _runCount = 0;
  bool _isTicking = false;
  bool _isStartedAnew = false;  // inside the tick under way, so that its first evaluation comes after that
  bool _initialized = false;
};

}  // namespace Quillfox
