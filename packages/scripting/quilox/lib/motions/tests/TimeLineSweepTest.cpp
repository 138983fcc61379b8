/*
 * Plays random lines of clips and reports where the units and a reckoning in plain seconds
 * disagree. Play builds a line from a seed and steps it to its end, while Disturb pauses, stops or
 * moves it. SetOutFrom has Expect write down what is due, Note files what the clips said in
 * `heard` under the frame it happened in, and CompareEvents sets the two side by side. After a
 * jump or a new start SetOutFrom has to be called again, as both sides are counted from there.
 */
#include <random>

#include "scripting/quilox/core/tests/Scripted.h"
#include "scripting/quilox/lib/instructions/LoopInstructions.h"
#include "scripting/quilox/lib/logics/StackLogicUnit.h"
#include "scripting/quilox/lib/motions/MotionBase.h"

// Random time lines within time lines, played by units at every frame rate, paused, stopped and put elsewhere. What
// they do is compared with a model that knows no frames: one function that says when everything is due.
namespace script {

using namespace Quillfox;
using namespace Quillfox::Lib;
using rt::New;
using rt::Ref;

// Says "m3(" when it begins and "m3)1" when it ends at the share 1 of its way.
class IN_Noted : public IN_MotionBase {
  RT_OBJECT(IN_Noted)
  std::string label;
  // The place last given by DoGoto, which OnEnd and ComparePlaces read.
  float share = 0;

 protected:
  void OnBegin() override {
    IN_MotionBase::OnBegin();
    heard.push_back(label + "(");
  }
  void DoGoto(float normalizedTime) override { share = normalizedTime; }
  void OnEnd() override { heard.push_back(fmt::format("{}){:.4g}", label, share)); }
};

class TimeLineSweep : public ScriptTest {
 protected:
  int Pick(int count) { return int(_random() % unsigned(count)); }
  // The standard fixes the numbers of the generator but leaves those of the distribution to the
  // library, so with uneven lengths a seed may name another line elsewhere.
  float Real(float low, float high) { return std::uniform_real_distribution<float>(low, high)(_random); }
  // Whole tenths of a second meet the frames again and again, and with them every error of rounding.
  float PickLength() { return _isEven ? float(1 + Pick(30)) * 0.1f : Real(0.1f, 3); }

  void Fill(InstructionStackCore& line, int depth) {
    // Makes two to four clips. Kinds 4 to 6 are lines themselves and are not drawn from depth 2
    // on, which ends the nesting.
    for (int i = 1 + Pick(3); i >= 0; --i) {
      // The last one is a motion, so that a pass is never shorter than a frame.
      int kind = i == 0 ? 2 : Pick(depth < 2 ? 7 : 4);
      // The last clip is appended and of kind 2, which has no length of 0. It lasts at least 0.1
      // s, while the longest step that Play takes is 0.09 s.
      line.clips.push_back(
          New<InstructionStackClip>(i == 0 ? AddMode::Append : AddMode(Pick(3)), 0.f, Make(kind, depth)));
      line.clips.back()->insertTime = PickLength();
    }
    line.loopMode = LoopMode(Pick(4));
    line.loops = VRef::Basic::Int(1 + Pick(3));
    line.reversePlay = Pick(4) == 0;
  }
  Ref<Instruction> Make(int kind, int depth) {
    // The running number keeps the labels apart, so that an entry in _due or _done belongs to one
    // instruction.
    std::string number = std::to_string(_labels++);
    if (kind < 2) return New<IN_Say>("i" + number);
    if (kind < 4) {
      auto motion = New<IN_Noted>();
      motion->label = "m" + number;
      motion->duration = VRef::Basic::Float(kind == 3 && Pick(3) == 0 ? 0 : PickLength());
      return motion;
    }
    Ref<Instruction> line = kind == 4   ? Ref<Instruction>(New<IN_ListForLoop>())
                            : kind == 5 ? New<IN_NestedInstructionStack>()
                                        : Ref<Instruction>(MakeForeach());
    Fill(*LineIn(line), depth + 1);
    return line;
  }
  static Ref<IN_ListForeachLoop> MakeForeach() {
    auto loop = New<IN_ListForeachLoop>();
    loop->list = VRef::Basic::IntList(NewList<int>({7, 8}));
    loop->item = VRef::Basic::Int(0);
    return loop;
  }
  // Returns null for an instruction that holds no line.
  static Ref<InstructionStackCore> LineIn(const Ref<Instruction>& instruction) {
    if (auto loop = rt::Cast<BasicLoopInstruction>(instruction)) return loop->GetCore();
    auto nested = rt::Cast<IN_NestedInstructionStack>(instruction);
    return nested ? nested->GetCore() : nullptr;
  }

  // The model: notes when all is due if that line sets out at that time, in that direction, and for so many items.
  void Expect(const InstructionStackCore& line, double at, bool forward, int items) {
    int passes = line.loopMode == LoopMode::Once ? 1 : line.GetLoops();
    for (int played = 0; played < passes; ++played) {
      // Backwards the passes are counted from the last: of two ping-pong passes the one played
      // first is number 1, which is odd and therefore turned round.
      bool isOdd = line.loopMode >= LoopMode::PingPong && (forward ? played : passes - 1 - played) % 2 != 0;
      // Two turns cancel each other: a reversed line in an odd pass of a forward run goes forward.
      bool isForward = (forward != line.reversePlay) != isOdd;
      bool firesEdge = played == 0 || line.loopMode != LoopMode::PingPongEdge;
      double start = at + double(line.duration) * played;
      for (const auto& clip : line.clips) {
        double length = clip->GetLength();
        // Start and duration come from the line itself, so the playing is checked and not the
        // layout. Backwards the clip is mirrored: in a line of 3 s, one from 1 to 1.5 runs from
        // 1.5 to 2.
        double from = start + (isForward ? clip->startTime : line.duration - clip->startTime - length);
        auto due = [&](const std::string& what, double time) { _due[what].insert(_due[what].end(), items, time); };
        // With PingPongEdge, an instant clip at the turn belongs to the pass that ends there, and
        // is not due a second time in the pass that begins.
        bool isLeft = length == 0 && from < start + 1e-5 && !firesEdge;
        if (auto say = rt::Cast<IN_Say>(clip->instruction); say && !isLeft) due(say->label, from);
        if (auto motion = rt::Cast<IN_Noted>(clip->instruction); motion && !isLeft) {
          due(motion->label + "(", from);
          due(motion->label + (isForward ? ")1" : ")0"), from + length);
          // Within a loop over items one motion has several runs at the same time, so its place is
          // not compared.
          if (items == 1) _runs[motion].push_back({from, from + length, isForward});
        }
        // An inner line sets out with its clip and in the clip's direction. A loop over the two
        // items doubles the count, so two such loops within each other make 4.
        if (auto inner = LineIn(clip->instruction))
          Expect(*inner, from, isForward, rt::Is<IN_ListForeachLoop>(clip->instruction) ? items * 2 : items);
      }
    }
  }
  // Starts the comparison anew, with what is due behind that time.
  void SetOutFrom(double time) {
    // Whatever was heard up to now is dropped too, such as what a jump has set off.
    heard.clear(), _done.clear(), _due.clear(), _runs.clear();
    Expect(*_line, 0, true, _isForeach ? 2 : 1);
    _now = time;
    // _runs keeps the past, since after a jump a motion has to stand where its last run left it.
    // When all starts at 0, what is due at 0 itself stays.
    for (auto& [what, times] : _due) std::erase_if(times, [&](double due) { return time > 0 && due <= time + 1e-4; });
  }
  void Note(double from, double to) {
    for (const std::string& what : std::exchange(heard, {})) _done[what].push_back({from, to});
  }
  // Returns what has happened too often, too seldom or in another frame.
  std::string CompareEvents() {
    std::string wrong;
    // Gives what was done without being due an empty list, so that the comparison finds it.
    for (auto& [what, frames] : _done) _due[what];
    for (auto& [what, times] : _due) {
      std::ranges::sort(times);
      auto& frames = _done[what];
      // Differing numbers of events fail here as well. The margin lets an event that is due on the
      // border of two frames happen in either.
      bool isRight = std::ranges::equal(
          times, frames, [](double due, auto frame) { return due > frame.first - 1e-4 && due < frame.second + 1e-4; });
      if (isRight) continue;
      wrong += "\n  " + what + " due at";
      for (double time : times) wrong += fmt::format(" {:.5g}", time);
      wrong += ", done in";
      for (auto [from, to] : frames) wrong += fmt::format(" {:.5g}-{:.5g}", from, to);
    }
    return wrong;
  }
  // Returns the motions that do not stand where that time wants them. Those still to come may be anywhere.
  std::string ComparePlaces(double time) {
    std::string wrong;
    for (auto& [motion, runs] : _runs) {
      std::ranges::sort(runs, {}, &Run::from);
      // The last run that has begun decides. For one from 2 to 4 s that is played backwards, the
      // time 3.5 gives 0.75 and so the place 0.25.
      auto next = std::ranges::find_if(runs, [&](const Run& run) { return run.from > time; });
      if (next == runs.begin()) continue;
      const Run& run = *(next - 1);
      double share = run.to == run.from ? 1 : std::min((time - run.from) / (run.to - run.from), 1.0);
      if (!run.isForward) share = 1 - share;
      if (std::abs(motion->share - share) > 0.01)
        wrong += fmt::format("\n  {} stands at {} instead of {}", motion->label, motion->share, share);
    }
    return wrong;
  }

  // Puts a random line into a unit.
  void Build() {
    _object = New<rt::SceneObject>("script");
    // The object is off while the line is filled, since switching it on starts the unit: Play
    // calls Run for the second run but not for the first.
    _object->SetActive(false);
    _stack = nullptr;
    int host = Pick(4);
    Ref<Instruction> line = host < 2 ? nullptr : Make(4 + Pick(3), 0);
    _isForeach = rt::Is<IN_ListForeachLoop>(line);
    Ref<BaseLogicContainer> container;
    if (host < 2) {
      container = _object->AddComponent<StackLogicContainer>();
      _stack = rt::Cast<StackLogicUnit>(container->GetLogicUnit());
      Fill(*_stack->GetCore(), 0);
    } else if (host == 2) {
      auto simple = _object->AddComponent<SimpleLogicContainer>();
      simple->GetInnerLogicUnit()->AddInstruction(line);
      container = simple;
    } else {
      container = _object->AddComponent<OneLineLogicContainer>();
      rt::Cast<OneLineInstrLogicUnit>(container->GetLogicUnit())->instruction = line;
    }
    _line = _stack ? _stack->GetCore() : LineIn(line);
    _unit = rt::Cast<LogicUnitBase>(container->GetLogicUnit());
    if (Pick(4) == 0) _unit->SetTickMode(LogicUnitTickMode::PhysicsStep);
    container->resetOnDisable = _resets = Pick(2) && host != 2;
    _object->SetActive(true);
  }
  // Does something to the unit, now and then. Returns what it did.
  std::string Disturb(double step) {
    int deed = Pick(200);
    if (deed < 10) {
      deed < 5 ? _object->SetActive(false) : _unit->Pause();
      for (int i = Pick(3); i > 0; --i) loop.Step(step);
      deed < 5 ? _object->SetActive(true) : _unit->Run();
      if (deed < 5 && _resets) SetOutFrom(0);
      // This was heard outside the steps that Play takes, so its frame has no length: it must have
      // been due at _now.
      Note(_now, _now);
      return fmt::format(" pause@{:.5g}", _now);
    }
    if (deed == 10) {
      _unit->Stop();
      _unit->Run();
      SetOutFrom(0);
      return " stop";
    }
    if (deed > 12 || !_stack) return "";
    std::string text = fmt::format(" goto@{:.5g}", _now);
    // The 0.013 keeps the target off the tenths, where it would be unclear whether an event lies
    // before or behind the jump.
    double to = _isEven ? Pick(int(_line->fullDuration * 10)) * 0.1f + 0.013f : Real(0, _line->fullDuration);
    _stack->Goto(float(to), Pick(2));
    SetOutFrom(to);
    // The places are compared before Run, so that no frame has moved the motions since the jump.
    _misplaced += ComparePlaces(to);
    _unit->Run();
    return text + fmt::format(":{:.5g}", to);
  }

  // Plays one random line twice, and returns what was wrong.
  std::string Play(int seed) {
    static const double kRates[] = {30, 50, 60, 120};
    _random.seed(seed);
    _labels = 0;
    _isEven = Pick(2);
    _misplaced.clear();
    Build();
    double rate = kRates[Pick(4)];
    std::string wrong, deeds;
    for (int run = 0; run < 2 && wrong.empty(); ++run) {
      if (run > 0) _unit->Run();
      SetOutFrom(0);
      while (_unit->GetState() == LogicUnitState::Running) {
        double step = _isEven ? 1 / rate : Real(0.004f, 0.09f);
        loop.Step(step);
        // The borders of the frame come from the line's own clock and not from the step, as a unit
        // that ticks with the physics need not advance by it.
        double then = std::exchange(_now, _line->GetCurrentFullTime());
        Note(then, _now);
        if (_unit->GetState() == LogicUnitState::Running && deeds.size() < 40) deeds += Disturb(step);
      }
      wrong = _misplaced + CompareEvents();
      if (_unit->GetState() != LogicUnitState::Ready) wrong += "\n  the unit has not ended well";
      if (std::abs(_now - _line->fullDuration) > 0.1) wrong += fmt::format("\n  it took {} s", _now);
      for (const std::string& line : log.Lines()) wrong += "\n  " + line;
    }
    log.Clear();
    rt::DestroyImmediate(_object);
    return wrong.empty() ? wrong : fmt::format("seed {}{}{}", seed, deeds, wrong);
  }

 private:
  struct Run {
    double from, to;
    bool isForward;
  };
  std::mt19937 _random;
  bool _isEven = false, _isForeach = false, _resets = false;
  int _labels = 0;
  Ref<rt::SceneObject> _object;
  Ref<LogicUnitBase> _unit;
  Ref<StackLogicUnit> _stack;  // none for a line that is an instruction of a plain unit
  Ref<InstructionStackCore> _line;
  double _now = 0;
  std::map<std::string, std::vector<double>> _due;
  std::map<std::string, std::vector<std::pair<double, double>>> _done;  // each in its frame
  std::map<Ref<IN_Noted>, std::vector<Run>> _runs;
  std::string _misplaced;
};

TEST_F(TimeLineSweep, EverythingHappensAsOftenAsItIsDueAndInItsFrame) {
  const char* seed = std::getenv("SEED");
  // A failure prints its seed, and SEED plays that one line again. Otherwise 1 to 400 are tried
  // until three have failed.
  const int first = seed ? std::atoi(seed) : 1, count = seed ? 1 : 400;
  int wrong = 0;
  for (int i = first; i < first + count && wrong < 3; ++i) {
    std::string text = Play(i);
    if (!text.empty()) ++wrong, ADD_FAILURE() << text;
  }
}

TEST_F(TimeLineSweep, APauseInOneItemCostsTheOthersNothing) {
  auto each = MakeForeach();
  auto pause = New<IN_Say>("a");
  auto motion = New<IN_Noted>();
  motion->label = "m";
  motion->duration = VRef::Basic::Float(1);
  for (Ref<Instruction> part : {Ref<Instruction>(pause), Ref<Instruction>(New<IN_Say>("b")), Ref<Instruction>(motion)})
    each->GetCore()->clips.push_back(New<InstructionStackClip>(AddMode::Append, 0.f, part));
  auto object = New<rt::SceneObject>("script");
  object->SetActive(false);
  auto unit = rt::Cast<StackLogicUnit>(object->AddComponent<StackLogicContainer>()->GetLogicUnit());
  unit->GetCore()->clips = {New<InstructionStackClip>(AddMode::Append, 0.f, each)};
  pause->onEvaluate = [&] { unit->Pause(); };
  object->SetActive(true);
  EXPECT_EQ(Frames(1), "a");
  unit->Run();
  // What the first item still owed comes in the same frame as the whole start of the second, and
  // both motions end in one frame, so neither item has fallen behind the other.
  EXPECT_EQ(Frames(4), "b m( a b m(||m)1 m)1|");
}

RT_CLASS(IN_Noted, RT_BASES(Quillfox::Lib::IN_MotionBase), RT_FIELD(label));

}  // namespace script
