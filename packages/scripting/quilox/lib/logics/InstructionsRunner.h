#pragma once
#include <variant>

#include "scripting/quilox/lib/logics/SelfRunningContainer.h"

// Lets code start single instructions on a scene object and follow each to its end:
//
//   InstructionsRunner::GetUnit(door)->AddInstruction(swing)
//       ->AddCompleteCallback({this, &Guard::OnOpen}, InstructionRunTracker::CompleteType::Success);
namespace Quillfox::Lib {

class InstructionsRunnerUnit;

// The handle on one run. A dead one stands for an instruction that could not be started. What a callback throws is
// logged.
class InstructionRunTracker : public rt::Object {
  RT_OBJECT(InstructionRunTracker)
  // Success means that the instruction has ended, whatever its result; Failure, that it met an error or was disposed.
  enum class CompleteType { Success = 1, Failure = 2, Cancelled = 4, Any = 255 };
  RT_NESTED_ENUM(CompleteType, Success, Failure, Cancelled, Any)
  friend constexpr CompleteType operator|(CompleteType a, CompleteType b) { return CompleteType(int(a) | int(b)); }

  using PlainCallback = rt::Action<>;
  using InstructionCallback = rt::Action<rt::Ref<Instruction>>;
  using Callback = std::variant<PlainCallback, InstructionCallback>;

  // Makes a dead tracker.
  InstructionRunTracker() = default;
  InstructionRunTracker(const rt::Ref<InstructionsRunnerUnit>& unit, rt::Ref<Instruction> instr);

  bool GetCompleted() const { return _completed; }
  const rt::Ref<Instruction>& GetInstruction() const { return _instr; }

  // Complete callbacks run from the last added to the first. On a dead tracker one runs at once, unless it is for
  // Success alone; on a completed tracker it never runs.
  rt::Ref<InstructionRunTracker> AddCompleteCallback(PlainCallback callback, CompleteType type);
  rt::Ref<InstructionRunTracker> AddCompleteCallback(InstructionCallback callback, CompleteType type);
  // Tick callbacks run after each evaluation. One that is added by another runs from the next tick on.
  rt::Ref<InstructionRunTracker> AddTickCallback(PlainCallback callback);
  rt::Ref<InstructionRunTracker> AddTickCallback(InstructionCallback callback);
  // Keeps a result of Failed out of the log.
  rt::Ref<InstructionRunTracker> DismissFailResult();
  // Cancels the run, and ends the instruction; during a tick of the unit, at the end of that tick.
  void Stop();

 protected:
  virtual void InvokeDelegate(const Callback& callback);

 private:
  friend class InstructionsRunnerUnit;
  struct CompleteCallbackData {
    CompleteType type;
    Callback callback;
  };
  rt::Ref<InstructionRunTracker> AddComplete(CompleteCallbackData data);
  rt::Ref<InstructionRunTracker> AddTick(Callback callback);
  void InvokeCompleteCallbacks(CompleteType kind);
  void InvokeTickCallbacks();
  void DropCallbacks();

  rt::WeakRef<InstructionsRunnerUnit> unit;
  rt::Ref<Instruction> _instr;
  std::vector<CompleteCallbackData> _completeCallbacks;
  std::vector<Callback> _tickCallbacks;
  bool dismissFailResult = false;
  bool _completed = false;
  uint64_t _firstTick = 0;  // in which it is evaluated
};

// A queue of instructions that is fed by code, in which one that meets an error stops no other. Stopping the unit
// cancels them all; disposing it drops them without a word.
class InstructionsRunnerUnit : public LogicUnitBase {
  RT_OBJECT(InstructionsRunnerUnit)
  enum class RunningMode { Sequence, Parallel };
  RT_NESTED_ENUM(RunningMode, Sequence, Parallel)
  RunningMode runningMode = RunningMode::Parallel;

  // Queues the instruction for the next tick; one that is queued keeps its tracker, and one that has ended begins anew.
  // It is initialised if need be, as soon as the unit is. For one that has failed or was disposed, an error is logged
  // and the tracker is dead.
  rt::Ref<InstructionRunTracker> AddInstruction(rt::Ref<Instruction> instr);
  rt::Ref<InstructionRunTracker> GetTracker(const rt::Ref<Instruction>& instr) const;
  // Cancels the run. A tracker of another unit is logged and left alone.
  void Remove(rt::Ref<InstructionRunTracker> tracker);
  void OnValidate() override {}

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  bool StopsOnError() const override { return false; }
  void OnRun() override { Tick({}); }
  void OnStop() override;
  void OnTick(const TimeSession& session) override;
  void OnDispose() override;

 private:
  void Prepare(Instruction& instr, const InitializeContext& ctx);
  void TickTrackers(const TimeSession& session);
  void Evaluate(InstructionRunTracker& tracker, const TimeSession& session);
  void Cancel(rt::Ref<InstructionRunTracker> tracker);
  void CancelPendingRemoves();

  std::vector<rt::Ref<InstructionRunTracker>> _trackers;
  std::vector<rt::Ref<InstructionRunTracker>> _pendingRemoves;
  uint64_t _tick = 0;
};

// The component that hosts a scene object's runner unit.
class InstructionsRunner : public SelfRunningContainer {
  RT_OBJECT(InstructionsRunner)
  // Returns the object's unit, adding the component if there is none yet; none for an absent object.
  static rt::Ref<InstructionsRunnerUnit> GetUnit(const rt::Ref<rt::SceneObject>& object);
  static rt::Ref<InstructionsRunnerUnit> GetUnit(const rt::Ref<rt::Component>& component);

  rt::Ref<IBasicLogicUnit> GetLogicUnit() const override { return _runnerUnit; }
  const rt::Ref<InstructionsRunnerUnit>& GetRunnerUnit() const { return _runnerUnit; }

 private:
  bool ResumesFrom(LogicUnitState state) const override;

  rt::Ref<InstructionsRunnerUnit> _runnerUnit = rt::New<InstructionsRunnerUnit>();
};

}  // namespace Quillfox::Lib
