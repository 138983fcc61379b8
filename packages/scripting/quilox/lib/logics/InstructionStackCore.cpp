#include "scripting/quilox/lib/logics/InstructionStackCore.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/math/Vector.h"
#include "engine/scene/content/Authored.h"

RT_CLASS(Quillfox::Lib::InstructionStackClip, RT_MARK(rt::Serializable), RT_FIELD(addMode), RT_FIELD(startTime),
         RT_FIELD(insertTime), RT_FIELD(ignore), RT_FIELD(instruction).With(rt::ByReference));
RT_CLASS(Quillfox::Lib::InstructionStackCore, RT_MARK(rt::Serializable), RT_FIELD(duration), RT_FIELD(fullDuration),
         RT_FIELD(useUnscaledTime), RT_FIELD(reversePlay), RT_FIELD(loopMode), RT_FIELD(stopPolicy),
         RT_FIELD(failHandlePolicy), RT_FIELD(loops), RT_FIELD(stopTime), RT_FIELD(clips));

namespace Quillfox::Lib {
namespace {

// Returns the local time at which a move from `last` to `now` evaluates the span, or none when it leaves it alone.
std::optional<float> TimeInSpan(float start, float length, float last, float now) {
  float end = start + length;
  if (start < now && now < end) return now - start;
  if (last < end && end <= now) return length;
  if (now <= start && start < last) return 0;
  return std::nullopt;
}

bool Crosses(float instant, float last, float now) {
  return (last < instant && instant <= now) || (now <= instant && instant < last);
}

// An instant at the very start or end has no time before it, so it fires when a move sets out from there.
bool LeavesEdge(float instant, float last, float now, float duration) {
  return now >= last ? last <= 0 && instant <= last && instant < now : last >= duration && instant >= last;
}

}  // namespace

float InstructionStackClip::GetLength() const {
  auto timed = rt::Cast<ITimebasedInstruction>(instruction);
  return timed ? timed->GetDuration() : 0;
}

template <class F>
void InstructionStackCore::ForEachInstruction(F call) {
  for (size_t i = 0; i < clips.size(); ++i) call(rt::Ref(clips[i]->instruction));
}

float InstructionStackCore::FindStartTime(size_t index, float runningEnd, float previousStart) const {
  const InstructionStackClip& clip = *clips[index];
  if (clip.addMode == AddMode::Append) return runningEnd;
  if (clip.addMode == AddMode::Join && index > 0) return clips[index - 1]->startTime;
  if (clip.addMode != AddMode::Insert) return previousStart;
  for (size_t i = index; i-- > 0;) {
    AddMode mode = clips[i]->addMode;
    if (mode == AddMode::Append || mode == AddMode::Join) return clips[i]->startTime + clip.insertTime;
  }
  return previousStart;
}

void InstructionStackCore::OnValidate() {
  float runningEnd = 0, previousStart = 0;
  for (size_t i = 0; i < clips.size(); ++i) {
    rt::Ref<InstructionStackClip> clip = clips[i];
    if (clip->ignore) continue;
    clip->instruction->OnValidate();
    previousStart = clip->startTime = FindStartTime(i, runningEnd, previousStart);
    runningEnd = std::max(runningEnd, clip->startTime + clip->GetLength());
  }
  SetDuration(runningEnd);
}

void InstructionStackCore::UpdateData() {
  float end = 0;
  for (const rt::Ref<InstructionStackClip>& clip : clips) {
    if (!clip->ignore) end = std::max(end, clip->startTime + clip->GetLength());
  }
  if (loopMode == LoopMode::Once) loops = VRef::Basic::Int(1);
  SetDuration(end);
}

void InstructionStackCore::SetDuration(float value) {
  int passes = CountPasses();
  duration = value;
  fullDuration = passes < 0 ? INFINITY : duration * float(passes);
}

// Returns a negative number for no end.
int InstructionStackCore::CountPasses() const {
  int passes = loopMode == LoopMode::Once ? 1 : GetLoops();
  return passes == 0 ? 1 : passes;
}

void InstructionStackCore::OnDrawGizmosSelected() {
  ForEachInstruction([](auto instruction) {
    if (auto drawing = rt::Cast<IDrawGizmosSelected>(instruction)) drawing->OnDrawGizmosSelected();
  });
}

void InstructionStackCore::Initialize(const rt::Ref<IBasicLogicUnit>& logicUnit, const InitializeContext& ctx,
                                      bool onlyEssentials) {
  _parent = logicUnit;
  ForEachInstruction([&](auto each) { InstructionExtensions::TryInitialize(each, logicUnit, ctx, onlyEssentials); });
  loops->Initialize(ctx, onlyEssentials);
  stopTime->Initialize(ctx, onlyEssentials);
}

void InstructionStackCore::ReInitialize(const rt::Ref<IBasicLogicUnit>& logicUnit, ReInitializeOptions options) {
  _parent = logicUnit;
  ForEachInstruction([&](auto instruction) { instruction->ReInitialize(options); });
}

void InstructionStackCore::Run(const rt::Ref<IBasicLogicUnit>&) {
  ForEachInstruction([](auto instruction) {
    instruction->ResetState();
    instruction->Prewarm();
  });
  ++_lastMove;
  _currentFullTime = 0;
  _currentLoopCount = 0;
  UpdateData();
}

void InstructionStackCore::Tick(const TimeSession& time) {
  float step = useUnscaledTime ? time.GetUnscaledDeltaTime() : time.GetDeltaTime();
  // In parts of at most one pass, so that no move crosses more than one boundary.
  int parts =
      loopMode != LoopMode::Once && duration > 0 && step >= duration ? rt::ToInt(std::ceil(step / duration)) : 1;
  float start = _currentFullTime;
  for (int done = 0; done < parts; ++done) {
    uint32_t number = _lastMove + 1;
    FullProcessClips(done + 1 == parts ? start + step : start + step / float(parts) * float(done + 1), false, false);
    if (number != _lastMove) return;
  }
}

void InstructionStackCore::Stop(StopPolicy policy, float time) {
  if (policy == StopPolicy::ToStart) time = 0;
  if (policy == StopPolicy::ToEnd) time = CountPasses() < 0 ? duration * (float(_currentLoopCount) + 1) : fullDuration;
  if (policy != StopPolicy::DoNothing) FullProcessClips(time, false, false);
  ForEachInstruction([](auto instruction) { instruction->End(); });
}

void InstructionStackCore::FullProcessClips(float fullTime, bool retrospect, bool isGoto) {
  if (clips.empty()) return;
  const Move move{retrospect, isGoto, ++_lastMove};
  int pass;
  if (loopMode == LoopMode::Once) {
    ProcessPass(0, _currentFullTime, fullTime, move);
    pass = duration <= 0 ? 1 : rt::ToInt(fullTime / duration);
  } else if (duration <= 0) {
    bool isBackward = reversePlay != (loopMode == LoopMode::PingPong && _currentLoopCount % 2 != 0);
    pass = int(uint32_t(_currentLoopCount) + 1);
    ProcessClips(isBackward ? 1 : -1, 0, move);
  } else {
    pass = MoveThroughPasses(fullTime, move);
  }
  if (move.number != _lastMove) return;
  _currentLoopCount = pass;
  _currentFullTime = fullTime;
}

// Returns the pass that the time lies in.
int InstructionStackCore::MoveThroughPasses(float fullTime, const Move& move) {
  int passes = CountPasses(), oldPass = _currentLoopCount, newPass = rt::ToInt(fullTime / duration);
  // The quotient may round to just below the last boundary.
  if (passes > 0 && fullTime >= duration * float(passes)) newPass = std::max(newPass, passes);
  auto exists = [&](int pass) { return passes < 0 || pass < passes; };
  // Not the remainder, which can belong to another pass than the rounded quotient does.
  auto within = [&](int pass, float time) {
    return float(std::clamp(time - double(duration) * pass, 0.0, double(duration)));
  };

  float from = within(oldPass, _currentFullTime);
  if (newPass != oldPass) {
    bool isForward = newPass > oldPass;
    if (exists(oldPass)) ProcessPass(oldPass, from, isForward ? duration : 0, move);
    from = isForward ? 0 : duration;
  }
  if (exists(newPass)) ProcessPass(newPass, from, within(newPass, fullTime), move);
  return newPass;
}

bool InstructionStackCore::IsReversed(int pass) const {
  bool alternates = loopMode == LoopMode::PingPong || loopMode == LoopMode::PingPongEdge;
  return reversePlay != (alternates && pass % 2 != 0);
}

void InstructionStackCore::ProcessPass(int pass, float from, float to, const Move& move) {
  bool firesEdge = loopMode != LoopMode::PingPongEdge || pass == 0;
  if (IsReversed(pass))
    ProcessClips(duration - from, duration - to, move, firesEdge);
  else
    ProcessClips(from, to, move, firesEdge);
}

bool InstructionStackCore::MayPlay(const Move& move) const {
  if (move.number != _lastMove) return false;
  rt::Ref<IBasicLogicUnit> unit = move.isGoto ? nullptr : _parent.Lock();
  return !unit || unit->GetDestroyed() || unit->GetState() == LogicUnitState::Running;
}

void InstructionStackCore::ProcessClips(float lastTime, float currentTime, const Move& move, bool firesEdge) {
  bool firesInstants = !move.isGoto || move.retrospect || std::abs(currentTime - lastTime) < DELTATIME;
  for (size_t i = 0; i < clips.size() && MayPlay(move); ++i) {
    rt::Ref<InstructionStackClip> clip = clips[currentTime < lastTime ? clips.size() - 1 - i : i];
    // A clip that moves the time line across itself is not played inside itself.
    if (clip->ignore || clip->instruction->GetDestroyed() || std::exchange(clip->_isPlaying, true)) continue;
    EvalResult result;
    try {
      result = ProcessClip(*clip, lastTime, currentTime, firesInstants, firesEdge);
      clip->_isPlaying = false;
    } catch (...) {
      clip->_isPlaying = false;
      throw;
    }
    if (CheckNeedsBreak(result)) return;
  }
}

// Returns Running for a clip that the move leaves alone.
EvalResult InstructionStackCore::ProcessClip(InstructionStackClip& clip, float lastTime, float currentTime,
                                             bool firesInstants, bool firesEdge) {
  rt::Ref<Instruction> instruction = clip.instruction;
  if (duration <= 0) return instruction->Evaluate({});
  if (auto timed = rt::Cast<ITimebasedInstruction>(instruction)) {
    timed->SetUseUnscaledDeltaTime(useUnscaledTime);
    timed->SetIsReverse(currentTime < lastTime);
    std::optional<float> time = TimeInSpan(clip.startTime, timed->GetDuration(), lastTime, currentTime);
    return time ? timed->Evaluate(*time) : EvalResult::Running;
  }
  bool isDue = Crosses(clip.startTime, lastTime, currentTime) ||
               (firesEdge && LeavesEdge(clip.startTime, lastTime, currentTime, duration));
  if (!firesInstants || !isDue) return EvalResult::Running;
  // One that the last pass has left under way begins anew: it would else do in every second pass what it is there for.
  instruction->End();
  return instruction->Evaluate({});
}

bool InstructionStackCore::CheckNeedsBreak(EvalResult result) {
  if (result != EvalResult::Failed || failHandlePolicy == FailHandlePolicy::Ignore) return false;
  if (failHandlePolicy == FailHandlePolicy::Error) throw rt::Exception("instruction failed");
  rt::Ref<IBasicLogicUnit> unit = _parent.Lock();
  if (unit && failHandlePolicy == FailHandlePolicy::Pause) unit->Pause();
  if (unit && failHandlePolicy == FailHandlePolicy::Stop) unit->Stop();
  return true;
}

}  // namespace Quillfox::Lib
