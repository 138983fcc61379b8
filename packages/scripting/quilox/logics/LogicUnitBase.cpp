/*
 * Carries a logic unit through its states. A command checks the current state, changes it, and
 * then calls the hook of the derived class; SetState tells listeners of the change before that
 * hook runs. Listeners and hooks may command or dispose the unit in turn, so the commands hold a
 * reference to it while they work. A fresh start inside a tick leaves its first evaluation to
 * Tick.
 */
#include "scripting/quilox/logics/LogicUnitBase.h"

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "scripting/quilox/core/Attributes.h"
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/core/TickMemory.h"
#include "scripting/quilox/signal-system/AnnounceChange.h"

namespace Quillfox {

RT_CLASS(LogicUnitStateChangeSignal, RT_FIELD(Id), RT_FIELD(State));
RT_CLASS(LogicUnitBase, RT_BASES(PossibleErrorSource<LogicUnitError>, ILogicUnit), RT_MARK(rt::Serializable),
         RT_FIELD(_useRandomId).Hidden().With(rt::Serialized).With(DescriptionAttribute, "使用随机Id"),
         RT_FIELD(_id).Hidden().With(rt::Serialized).With(DescriptionAttribute, "逻辑单元ID"),
         RT_FIELD(_allowDuplicateId)
             .Hidden()
             .With(rt::Serialized)
             .With(DescriptionAttribute, "允许重复id")
             .Formerly("allowDuplicateId"),
         RT_FIELD(_name).Hidden().With(rt::Serialized).With(DescriptionAttribute, "逻辑单元名称"),
         RT_FIELD(_tickMode).Hidden().With(rt::Serialized));

namespace {

// Follows the chain of inner errors, so that a LogicUnitError around an InstructionError also
// counts as an instruction's and falls under StopsOnError.
bool IsOfInstruction(const Error* error) {
  for (; error; error = error->GetInnerError().Get()) {
    if (rt::Is<InstructionError>(error)) return true;
  }
  return false;
}

}  // namespace

using enum LogicUnitState;

ZeroAllocTopicString LogicUnitStateChangeSignal::BuildTopic(std::string_view unitId) {
  std::string room;
  return SignalHelper::BuildTopic0Alloc("Quilox", "LogicUnit", SignalHelper::AsSegment(unitId, room), "StateChange");
}

const std::string& LogicUnitBase::GetName() const {
  if (!_name) _name = GetType().GetName();
  return *_name;
}

// The state changes before the announcement, so a listener may already have moved it on when this
// returns. IsResuming reads _lastState: Paused to Running resumes, while Paused, Stopped, Ready,
// Running starts afresh.
void LogicUnitBase::SetState(LogicUnitState value) {
  if (value == _state || _state == Destroyed) return;
  _lastState = std::exchange(_state, value);
  AnnounceChange(LogicUnitStateChangeSignal::BuildTopic(_id), LogicUnitStateChangeSignal{_id, value});
}

void LogicUnitBase::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  if (_initialized && !onlyEssentials) return;
  rt::Ref self(this);
  Guarded([&] {
    if (!onlyEssentials && _useRandomId) _id = Util::GenerateRandomId();
    if (!ctx.IsValid()) throw rt::InvalidOperationException("ctx is invalid");
    // Set before the hook, so that a hook which throws is not run by a second full initialisation.
    // An invalid context leaves it unset.
    _initialized |= !onlyEssentials;
    _rootObject = ctx.EngineObject;
    SetErrorCollector(ctx.ErrorCollector, true);
    OnInitialize({ctx.EngineObject, GetErrorCollector()}, onlyEssentials);
    // An instruction that failed meanwhile has left the unit in its error state.
    if (!onlyEssentials && _state == Created) SetState(Ready);
  });
}

void LogicUnitBase::ReInitialize(ReInitializeOptions options) {
  rt::Ref self(this);
  Guarded([&] {
    Stop();
    OnReInitialize(options);
  });
}

void LogicUnitBase::Start(bool evaluateNow) {
  if (_state == Created || _state == Running || GetDestroyed()) return;
  rt::Ref self(this);
  ForgetCollectedErrors();
  Guarded([&] {
    SetState(Running);
    if (GetDestroyed()) return;
    // Has to follow SetState(Running), which puts the state before the start into _lastState.
    bool isFresh = !IsResuming();
    if (isFresh) ++_runCount;
    OnRun();
    // Tick refuses a nested call, so the request waits for the outer Tick. Being added with |=, it
    // outlasts a pause and resume within the same tick.
    if (_isTicking)
      _isStartedAnew |= isFresh && evaluateNow;
    else if (evaluateNow)
      Tick({});
  });
}

void LogicUnitBase::Pause() {
  if (_state != Running && _state != Stopped) return;
  rt::Ref self(this);
  Guarded([&] {
    SetState(Paused);
    OnPause();
  });
}

void LogicUnitBase::Stop() {
  if (_state != Running && _state != Paused) return;
  rt::Ref self(this);
  try {
    SetState(Stopped);
    OnStop();
  } catch (...) {
    // A failing OnStop still leaves the unit ready to start. During EndPass the exception goes on
    // to TickOnce, so the loop is not started again.
    SetState(Ready);
    throw;
  }
  SetState(Ready);
}

// Takes no reference to the unit, so the caller must keep it alive throughout.
void LogicUnitBase::Tick(const TimeSession& session) {
  if (_state != Running || _isTicking) return;
  TickOnce(session);
  if (!_isStartedAnew) return;
  if (_state == Running) TickOnce({});
  // One that starts itself in every evaluation would never let the frame end.
  _isStartedAnew = false;
}

inline void LogicUnitBase::TickOnce(const TimeSession& session) {
  _isTicking = true;
  try {
    OnTick(session);
    _isTicking = false;
  } catch (...) {
    // Cleared before the error is reported, so that a listener which answers with Run gets its
    // evaluation at once.
    _isTicking = false;
    EncounterError(std::current_exception());
  }
}

void LogicUnitBase::NoteTickMemory(TickMemory& memory) const { memory.Add(*this, _state, _isTicking); }

// In the error state Stop does nothing, and Start is what leads out of it.
void LogicUnitBase::EndPass(bool loop, bool evaluateNow) {
  if (loop && _state != Running && _state != ErrorEncountered) return;
  Stop();
  if (loop) Start(evaluateNow);
}

void LogicUnitBase::Dispose() {
  if (GetDestroyed()) return;
  rt::Ref self(this);
  PossibleErrorSource::Dispose();
  DLog::Guarded([&] { SetState(Destroyed); });
}

void LogicUnitBase::OnErrorPushed(rt::Ref<Error> err) {
  if (StopsOnError() || !IsOfInstruction(err.Get())) SetState(ErrorEncountered);
}

rt::Ref<Error> LogicUnitBase::DoCreateError(Error::Cause cause) {
  return rt::New<LogicUnitError>(std::move(cause), this);
}

}  // namespace Quillfox
