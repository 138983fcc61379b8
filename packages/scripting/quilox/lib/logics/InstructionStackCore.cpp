#include "scripting/quilox/lib/logics/InstructionStackCore.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "scripting/quilox/lib/logics/TimebasedCore.h"

namespace Quillfox::Lib {

RT_CLASS(InstructionStackClip, RT_MARK(rt::Serializable), RT_FIELD(addMode), RT_FIELD(startTime), RT_FIELD(insertTime),
         RT_FIELD(ignore), RT_FIELD(instruction).With(rt::ByReference));
RT_CLASS(IMeasuredInstruction);
RT_CLASS(InstructionStackCore, RT_MARK(rt::Serializable), RT_FIELD(duration), RT_FIELD(fullDuration),
         RT_FIELD(useUnscaledTime), RT_FIELD(reversePlay), RT_FIELD(loopMode), RT_FIELD(stopPolicy),
         RT_FIELD(failHandlePolicy), RT_FIELD(loops), RT_FIELD(stopTime), RT_FIELD(clips),
         RT_FIELD(placesClips).Hidden().With(rt::Serialized));

namespace {

// Returns where a clip stands when its time line is at that time: at its start before it, and at its end behind it. The
// clip's own measure counts too, so that none which has ended is asked to do so again.
float PositionAt(double time, double start, float length) {
  float position = std::clamp(float(time - start), 0.0f, length);
  if (TimebasedCore::IsSameTime(position, 0) || TimebasedCore::IsSameTime(time, start)) return 0;
  bool isAtEnd = TimebasedCore::IsSameTime(position, length) || TimebasedCore::IsSameTime(time, start + length);
  return isAtEnd ? length : position;
}

// Tells on which side of an instant a time is: -1 before it, 0 at it and 1 behind it.
int SideOf(double time, double instant) {
  return TimebasedCore::IsSameTime(time, instant) ? 0 : time < instant ? -1 : 1;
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
  for (const rt::Ref<InstructionStackClip>& clip : clips) {
    if (!clip->ignore) clip->instruction->OnValidate();
  }
  placesClips = true;
  UpdateData();
}

void InstructionStackCore::UpdateData(float room) {
  std::vector<float> places;
  for (const rt::Ref<InstructionStackClip>& clip : clips) places.push_back(clip->startTime);
  float end = MeasureClips(placesClips, room);
  if (placesClips && end > room) {
    for (size_t i = 0; i < places.size(); ++i) clips[i]->startTime = places[i];
    end = MeasureClips(false, room);
  }
  if (loopMode == LoopMode::Once && GetLoops() != 1) loops = VRef::Basic::Int(1);
  SetDuration(end);
}

// Returns where the last clip ends.
float InstructionStackCore::MeasureClips(bool places, float room) {
  float end = 0, previousStart = 0;
  for (size_t i = 0; i < clips.size(); ++i) {
    rt::Ref<InstructionStackClip> clip = clips[i];
    if (clip->ignore) continue;
    if (places) previousStart = clip->startTime = FindStartTime(i, end, previousStart);
    if (auto line = rt::Cast<IMeasuredInstruction>(clip->instruction)) line->Measure(room - clip->startTime);
    end = std::max(end, clip->startTime + clip->GetLength());
  }
  return end;
}

// A clip that never ends makes a pass of decades, and what takes no time worth counting makes one without length: a
// frame would else be too many passes, or no number of them.
void InstructionStackCore::SetDuration(float value) {
  int passes = CountPasses();
  duration = TimebasedCore::IsSameTime(value, 0) ? 0 : std::min(value, 1e9f);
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

void InstructionStackCore::Dispose() {
  for (const rt::Ref<InstructionStackClip>& clip : std::exchange(clips, {})) {
    if (clip && clip->instruction) clip->instruction->Dispose();
  }
}

void InstructionStackCore::Run(float room) {
  ForEachInstruction([](auto instruction) {
    if (instruction->GetDestroyed()) return;
    instruction->ResetState();
    instruction->Prewarm();
  });
  ++_lastMove;
  _run = TimebasedCore::NewRun();
  _rest.reset();
  _currentFullTime = 0;
  _currentLoopCount = 0;
  UpdateData(room);
}

bool InstructionStackCore::IsOver() const {
  int passes = CountPasses();
  return clips.empty() || (passes >= 0 && _currentLoopCount >= passes);
}

void InstructionStackCore::Tick(const TimeSession& time) {
  FullProcessClips(_currentFullTime + (useUnscaledTime ? time.GetUnscaledDeltaTime() : time.GetDeltaTime()), false,
                   {.isUnscaled = useUnscaledTime});
}

void InstructionStackCore::Stop(StopPolicy policy, float time) {
  if (policy == StopPolicy::ToStart) time = 0;
  if (policy == StopPolicy::ToEnd) time = CountPasses() < 0 ? duration * (float(_currentLoopCount) + 1) : fullDuration;
  if (policy != StopPolicy::DoNothing && std::isfinite(time))
    FullProcessClips(time, false, {.isUnscaled = useUnscaledTime});
  ForEachInstruction([](auto instruction) { instruction->End(); });
}

void InstructionStackCore::Goto(float fullTime, bool retrospect) {
  FullProcessClips(fullTime, retrospect,
                   {.isUnscaled = useUnscaledTime, .isJump = true, .isReset = fullTime < _currentFullTime});
}

bool InstructionStackCore::FullProcessClips(double fullTime, bool retrospect, const Step& step) {
  if (clips.empty()) return true;
  const Move move{step, retrospect, ++_lastMove};
  if (std::optional<Walk> rest = std::exchange(_rest, std::nullopt); rest && (!step.isJump || duration > 0)) {
    // A goto takes the clips that are left from where the time is, which they have not reached. It skips the instants.
    Move toNow = move;
    toNow.isSilent = step.isJump && !retrospect;
    ProcessClips(*rest, toNow);
    if (_rest || move.number != _lastMove || duration <= 0) return !_rest;
  }
  if (duration > 0) {
    MoveThroughPasses(fullTime, move);
  } else {
    bool isBackward = reversePlay != (loopMode == LoopMode::PingPong && _currentLoopCount % 2 != 0);
    ProcessClips({isBackward ? 1.0 : -1.0, 0, _currentLoopCount}, move);
    Arrive(int(uint32_t(_currentLoopCount) + 1), fullTime, move);
  }
  return !_rest;
}

// Takes the time over, unless a clip has moved the time line meanwhile. Returns whether the move may go on.
bool InstructionStackCore::Arrive(int pass, double fullTime, const Move& move) {
  if (move.number != _lastMove) return false;
  _currentLoopCount = pass;
  _currentFullTime = fullTime;
  return !_rest;
}

InstructionStackCore::Place InstructionStackCore::Locate(double fullTime) const {
  constexpr double kMostPasses = 1 << 30;
  int pass = int(std::clamp(fullTime / duration, 0.0, kMostPasses));
  double time = std::max(fullTime - double(duration) * pass, 0.0);
  if (TimebasedCore::IsSameTime(time, duration)) return {pass + 1, 0};
  return {pass, TimebasedCore::IsSameTime(time, 0) ? 0 : time};
}

void InstructionStackCore::MoveThroughPasses(double fullTime, const Move& move) {
  const int passes = CountPasses() < 0 ? INT32_MAX : CountPasses();
  // Behind the last pass nothing is played.
  auto bounded = [&](Place place) { return place.pass < passes ? place : Place{passes, 0}; };
  const double length = duration;
  const Place target = Locate(fullTime), to = bounded(target);
  Place at = bounded({_currentLoopCount, std::clamp(_currentFullTime - length * _currentLoopCount, 0.0, length)});
  const bool isForward = to.pass > at.pass || (to.pass == at.pass && to.time > at.time);
  while (at.pass != to.pass) {
    if (at.pass < passes) ProcessPass(at.pass, at.time, isForward ? length : 0, move);
    at = isForward ? Place{at.pass + 1, 0} : Place{at.pass - 1, length};
    if (!Arrive(at.pass, length * at.pass + at.time, move)) return;
    // Of the passes between, a goto needs only the last: that is what has led things to where they stand. A unit that
    // has stopped plays none of them.
    if (move.step.isJump || !MayPlay(move))
      at.pass = isForward ? std::max(at.pass, to.pass - 1) : std::min(at.pass, to.pass + 1);
  }
  if (to.pass < passes) ProcessPass(to.pass, at.time, to.time, move);
  if (move.step.isReset && loopMode == LoopMode::Loop && passes > 1 && to.pass < passes) Replay(to, !isForward, move);
  Arrive(target.pass, length * target.pass + target.time, move);
}

// On the way back all is put to where it begins. But in a loop each pass begins anew, so that whatever has ended by
// then, in this pass or in the one before, stands at its end: they are played again up to there, without their
// instants.
void InstructionStackCore::Replay(Place to, bool isForward, Move move) {
  move.isSilent = true;
  const double start = isForward ? 0 : duration, end = isForward ? duration : 0;
  const int before = isForward ? to.pass - 1 : to.pass + 1;
  ProcessPass(to.pass, to.time, start, move);
  move.step.isReset = false;
  if (before >= 0 && (CountPasses() < 0 || before < CountPasses())) ProcessPass(before, start, end, move);
  ProcessPass(to.pass, start, to.time, move);
}

bool InstructionStackCore::IsReversed(int pass) const {
  bool alternates = loopMode == LoopMode::PingPong || loopMode == LoopMode::PingPongEdge;
  return reversePlay != (alternates && pass % 2 != 0);
}

void InstructionStackCore::ProcessPass(int pass, double from, double to, const Move& move) {
  bool isFirst = pass == (to < from ? CountPasses() - 1 : 0);
  bool firesEdge = loopMode != LoopMode::PingPongEdge || isFirst;
  if (IsReversed(pass))
    ProcessClips({duration - from, duration - to, pass, firesEdge}, move);
  else
    ProcessClips({from, to, pass, firesEdge}, move);
}

bool InstructionStackCore::MayPlay(const Move& move) const {
  if (move.number != _lastMove) return false;
  rt::Ref<IBasicLogicUnit> unit = move.step.isJump ? nullptr : _parent.Lock();
  return !unit || unit->GetDestroyed() || unit->GetState() == LogicUnitState::Running;
}

void InstructionStackCore::ProcessClips(Walk walk, Move move) {
  bool firesInstants =
      !move.isSilent && (!move.step.isJump || move.retrospect || std::abs(walk.now - walk.last) < DELTATIME);
  move.step.isReverse = walk.now < walk.last;
  move.step.run = loopMode == LoopMode::Loop ? _run + uint32_t(walk.pass) : _run;
  if (rt::Ref<IntRef> number = MayPlay(move) ? passNumber : nullptr) number->SetValue(walk.pass);
  while (walk.done < clips.size() && MayPlay(move)) {
    rt::Ref<InstructionStackClip> clip = clips[walk.now < walk.last ? clips.size() - 1 - walk.done : walk.done];
    ++walk.done;
    // A clip that moves the time line across itself is not played inside itself.
    if (clip->ignore || clip->instruction->GetDestroyed() || std::exchange(clip->_isPlaying, true)) continue;
    EvalResult result;
    try {
      result = ProcessClip(*clip, walk, move.step, firesInstants);
      clip->_isPlaying = false;
    } catch (...) {
      clip->_isPlaying = false;
      throw;
    }
    bool needsBreak = CheckNeedsBreak(result);
    rt::Ref<IBasicLogicUnit> unit = move.step.isJump ? nullptr : _parent.Lock();
    if (unit && unit->GetState() == LogicUnitState::Paused && move.number == _lastMove) {
      // One that takes time may have clips of its own left.
      if (result == EvalResult::Running && rt::Is<ITimebasedInstruction>(clip->instruction)) --walk.done;
      _rest = walk;
      return;
    }
    if (needsBreak) return;
  }
}

// Returns Running for a clip that the walk leaves alone.
EvalResult InstructionStackCore::ProcessClip(const InstructionStackClip& clip, const Walk& walk, Step step,
                                             bool firesInstants) const {
  rt::Ref<Instruction> instruction = clip.instruction;
  auto timed = rt::Cast<ITimebasedInstruction>(instruction);
  if (!timed && !firesInstants) return EvalResult::Running;
  if (duration <= 0) return instruction->Evaluate({});

  float length = timed ? std::max(timed->GetDuration(), 0.0f) : 0;
  const float end = std::min(duration, step.room);
  step.room = TimebasedCore::IsSameTime(clip.startTime + length, end) ? length : end - clip.startTime;
  if (TimebasedCore::IsSameTime(length, 0)) {
    if (!IsDue(clip, walk)) return EvalResult::Running;
  } else {
    step.time = PositionAt(walk.now, clip.startTime, length);
    bool isInside = step.time > 0 && step.time < length;
    if (!isInside && step.time == PositionAt(walk.last, clip.startTime, length)) return EvalResult::Running;
  }
  if (timed) return timed->Evaluate(step);
  // One that the last pass has left under way begins anew: it would else do in every second pass what it is there for.
  instruction->End();
  return instruction->Evaluate({});
}

// Tells whether the walk reaches a clip without length. One at the very start or end has no time before it: its turn is
// when a walk sets out from there.
bool InstructionStackCore::IsDue(const InstructionStackClip& clip, const Walk& walk) const {
  int way = walk.now < walk.last ? -1 : 1;
  int last = way * SideOf(walk.last, clip.startTime), now = way * SideOf(walk.now, clip.startTime);
  bool leavesEdge = walk.firesEdge && TimebasedCore::IsSameTime(walk.last, way > 0 ? 0 : duration);
  return last < 0 ? now >= 0 : last == 0 && now > 0 && leavesEdge;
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
