#pragma once
#include <optional>

#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/variables/VRef.h"

namespace Quillfox::Lib {

// Where validation puts a clip: behind all before it; beside the one before it; or `insertTime` after the start of the
// nearest one before it that is not inserted itself.
enum class AddMode { Append, Join, Insert };
RT_ENUM(AddMode, Append, Join, Insert)

// Both ping-pong modes play every second pass backwards. An instant at a turning point fires twice in PingPong, on
// arriving and on leaving, and once in PingPongEdge.
enum class LoopMode { Once, Loop, PingPong, PingPongEdge };
RT_ENUM(LoopMode, Once, Loop, PingPong, PingPongEdge)

// Where stopping moves the time. The end of an endless loop is that of its current pass.
enum class StopPolicy { DoNothing, ToStart, ToEnd, ToStopTime };
RT_ENUM(StopPolicy, DoNothing, ToStart, ToEnd, ToStopTime)

// What a clip whose result is Failed does to the unit.
enum class FailHandlePolicy { Ignore, Pause, Stop, Error };
RT_ENUM(FailHandlePolicy, Ignore, Pause, Stop, Error)

// One instruction at a start time. A time-based one covers its duration, any other is an instant. An instant that takes
// longer is evaluated when its time comes and no more; it is ended when its turn comes again, and with the time line.
class InstructionStackClip : public rt::Object {
  RT_OBJECT(InstructionStackClip)
  InstructionStackClip() = default;
  InstructionStackClip(AddMode addMode, float startTime, rt::Ref<Instruction> instruction)
      : addMode(addMode), startTime(startTime), instruction(std::move(instruction)) {}
  float GetLength() const;

  AddMode addMode = AddMode::Append;
  float startTime = 0;
  float insertTime = 0;
  // An ignored clip is neither placed nor played.
  bool ignore = false;
  rt::Ref<Instruction> instruction;

 private:
  friend class InstructionStackCore;
  bool _isPlaying = false;
};

// An instruction whose duration follows from the instructions in it.
class IMeasuredInstruction : public rt::Interface {
  RT_INTERFACE(IMeasuredInstruction)
  // Works the duration out anew, as UpdateData does. It stays the same during a run.
  virtual void Measure(bool mayPlace) = 0;
};

// A time line of clips. Moving its time evaluates the clips on the way, in either direction. The "full" times count
// through all passes, the others within one. Its owner keeps a Ref to it during every call.
//
// The outermost line alone places its clips anew, and those of the lines within it, when it starts. If a clip then
// changes how long another takes, what comes behind that keeps its time.
class InstructionStackCore : public rt::Object {
  RT_OBJECT(InstructionStackCore)
  // A goto without retrospect fires the instants on its way only when it is shorter than this, in seconds.
  static constexpr float DELTATIME = 0.034f;

  float duration = 0;
  float fullDuration = 0;
  bool useUnscaledTime = false;
  bool reversePlay = false;
  LoopMode loopMode = LoopMode::Once;
  StopPolicy stopPolicy = StopPolicy::DoNothing;
  FailHandlePolicy failHandlePolicy = FailHandlePolicy::Ignore;
  // The number of passes: negative for no end, and 0 counts as 1.
  rt::Ref<IntRef> loops = VRef::Basic::Int(1);
  rt::Ref<FloatRef> stopTime = VRef::Basic::Float(0);
  std::vector<rt::Ref<InstructionStackClip>> clips;
  // Receives the number of each pass before its clips play, unless it is none. It is not authored.
  rt::Ref<IntRef> passNumber;
  // Whether the add modes give the start times, anew in each run. It is not authored: validation sets it, and copies
  // have it too.
  bool placesClips = false;

  float GetCurrentFullTime() const { return float(_currentFullTime); }
  void SetCurrentFullTime(float value) { _currentFullTime = value; }
  int GetCurrentLoopCount() const { return _currentLoopCount; }
  void SetCurrentLoopCount(int value) { _currentLoopCount = value; }
  // Returns the value of `loops`, or 1 when that is not valid.
  int GetLoops() const { return loops->GetIsValid() ? loops->GetValue() : 1; }
  // Tells whether all passes are over. Time does not pass on a time line without clips, so it has none to wait for.
  bool IsOver() const;

  // Has the add modes give the start times from now on, also in the lines within it, and works out all data.
  void OnValidate();
  // Works out the durations, those of the lines within it first, and with `mayPlace` the start times if the add modes
  // give them.
  void UpdateData(bool mayPlace);
  void OnDrawGizmosSelected();

  void Initialize(const rt::Ref<IBasicLogicUnit>& logicUnit, const InitializeContext& ctx, bool onlyEssentials);
  void ReInitialize(const rt::Ref<IBasicLogicUnit>& logicUnit, ReInitializeOptions options);
  // Disposes the instructions and lets go of them: they may refer to the component that owns the time line.
  void Dispose();
  // Makes it ready for a run of its own: prepares it, and works out all data.
  void Run();
  // Resets and prewarms the clips, and goes back to time 0.
  void Prepare();
  void Tick(const TimeSession& time);
  // Moves as the policy says, then ends every clip's instruction.
  void Stop(StopPolicy policy, float time);
  void Goto(float fullTime, bool retrospect);
  // Moves to the time, and hands the step's settings down. Unless it is a jump, which leaves out passes, all passes on
  // the way are played, and clips play only while the unit is running. When a clip runs or moves the time line itself,
  // that holds, and the rest of this move is dropped. When the unit is paused on the way, false is returned, and the
  // next call begins with the clips that are left.
  bool FullProcessClips(double fullTime, bool retrospect, const Step& step);

 private:
  struct Move {
    Step step;
    bool retrospect;
    uint32_t number;
    bool isSilent = false;  // fires no instant
  };
  // A moment in a pass: the time since it began, whichever way it is played.
  struct Place {
    int pass;
    double time;
  };
  // A way along the time line within one pass, and how many clips have been asked about it.
  struct Walk {
    double last, now;
    int pass;
    bool firesEdge = true;
    size_t done = 0;
  };
  template <class F>
  void ForEachInstruction(F call);
  float FindStartTime(size_t index, float runningEnd, float previousStart) const;
  void SetDuration(float value);
  int CountPasses() const;
  bool IsReversed(int pass) const;
  Place Locate(double fullTime) const;
  void MoveThroughPasses(double fullTime, const Move& move);
  void Replay(Place to, bool isForward, Move move);
  bool Arrive(int pass, double fullTime, const Move& move);
  void ProcessPass(int pass, double from, double to, const Move& move);
  void ProcessClips(Walk walk, Move move);
  EvalResult ProcessClip(const InstructionStackClip& clip, const Walk& walk, Step step, bool firesInstants) const;
  bool IsDue(const InstructionStackClip& clip, const Walk& walk) const;
  bool MayPlay(const Move& move) const;
  bool CheckNeedsBreak(EvalResult result);

  rt::WeakRef<IBasicLogicUnit> _parent;
  double _currentFullTime = 0;
  int _currentLoopCount = 0;
  uint32_t _lastMove = 0;
  RunId _run = 0;
  std::optional<Walk> _rest;  // of a move on which the unit was paused
};

}  // namespace Quillfox::Lib
