/*
 * Loads toys from content text, runs their scripts, moves the test loop on by hand, and then
 * checks where objects are, what a blackboard holds or what was logged. Scripted writes the usual
 * toy, whose script waits for a tap, and Below nests such a text in another object; some tests
 * spell out a whole scene instead. Where a test goes through several cases it destroys the toy
 * after each, because the next one uses the same names.
 */
#include <fmt/format.h>

#include "engine/core/text/Text.h"
#include "engine/physics/Collider.h"
#include "engine/ui/Button.h"
#include "scripting/quilox/lib/instructions/tests/Cases.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "scripting/quilox/logics/QuillfoxStartup.h"

// What a child sees of toys that are scripted as docs/scripting.md teaches it.
namespace instructions_test {

using Quillfox::BaseLogicContainer;

class Plays : public InstructionTest {
 protected:
  // Startup is not waited for.
  Plays() { Quillfox::QuillfoxStartup::Initialize().Forget(); }
  ~Plays() override {
    // The scene goes while Quillfox is still running, so that the scripts in it can end in order.
    // The base class resets the scene once more afterwards.
    rt::SceneManager::Reset();
    Quillfox::QuillfoxStartup::Cleanup();
  }

  // Returns an object whose script runs when it is tapped. With variables, it is the &board of the short forms.
  static std::string Scripted(const std::string& name, const std::string& instructions,
                              const std::string& variables = "", const char* unit = "", bool pauses = true) {
    // From the name come three anchors: "window" gives &window for the transform, &windowScript
    // for the container and &windowObject for the object. With variables the last is &board
    // instead, so one text can hold only one such object. The text ends with a line break, on
    // which Below and appended components rely.
    return fmt::format(
        "object {0} &{1}\n  Transform &{0}\n  Quillfox.SimplyBlackboard\n    _val: {{_variables: [{2}]}}\n"
        "  Quillfox.SimpleLogicContainer &{0}Script\n    playOnEnable: false\n    pauseOnDisable: {3}\n"
        "    _logicUnit: {{{4} _instructions: [{5}]}}\n",
        name, variables.empty() ? name + "Object" : "board", variables, pauses, unit, instructions);
  }
  // Moves the text one level down, below another object.
  static std::string Below(const std::string& text) {
    // The last line break is taken off first and put back, or the text would end in two stray
    // spaces. It must therefore end with one: "a\n  b\n" becomes "  a\n    b\n".
    return "  " + rt::Replace(text.substr(0, text.size() - 1), "\n", "\n  ") + "\n";
  }
  static void Tap(const rt::Ref<rt::SceneObject>& toy) { toy->GetComponent<BaseLogicContainer>()->Run(); }
  static void Tap(const std::string& path) { Tap(Find(path)->GetSceneObject()); }
  static std::string At(const rt::Ref<rt::SceneObject>& toy) { return Show(toy->GetTransform()->GetPosition()); }
};

TEST_F(Plays, EachTapMovesTheNextStarFromItsOwnPlace) {
  // One motion writes a property through the variable that holds the star, the other moves the
  // transform itself. Both have to notice that the variable names another star at each tap.
  for (const char* motion :
       {"IN_MotionMoveStayBackVector {moveMethod: To to: <Vector3 (0 9 0)> moveDuration: <Float 0.3> "
        "result: !Quillfox.Vector3Ref {_referenceType: !Quillfox.VariablePropValVector3RefType "
        "{propertyName: localPosition variable: <Transform $star>}}}",
        "IN_MotionTransformMove {transform: <Transform $star> to: <Vector3 (9 0 0)> duration: <Float 0.6>}"}) {
    std::string sky = Scripted("sky",
                               "!Quillfox.Lib.IN_RandomValue {result: <Transform $star> randomizer: "
                               "!Quillfox.Lib.ItemFromListRandomizerTransform {mode: Ordered source: "
                               "<TransformList {items: [&a &b &c]}>}} !Quillfox.Lib." +
                                   std::string(motion),
                               "{name: star variable: !Quillfox.TransformRef {}}");
    // The stars stand at x = 1, 2 and 3, as children of the sky in that order, so that GetChild(i)
    // is the star that tap i picks.
    for (const char* star : {"a", "b", "c"})
      sky += fmt::format("  object {0}\n    Transform &{0}\n      localPosition: {1} 0 0\n", star, *star - 'a' + 1);
    auto object = LoadScript(sky);
    for (int i = 0; i < 3; ++i) {
      Tap(object);
      loop.Step(0.01);
      // Just after its tap a star has hardly moved. The second, from 2, must still be beyond 1.5;
      // had it set out from the first one's place, it would be near 1.
      EXPECT_GT(object->GetTransform()->GetChild(i)->GetPosition().x, i + 0.5f) << motion;
      // Longer than either motion lasts, so the next tap finds the last one finished.
      loop.Pass(0.7);
    }
    rt::DestroyImmediate(object);
  }
}

TEST_F(Plays, ADoorClosesOnTheWayOnWhichItHasOpened) {
  for (const char* turn : {"IN_MotionTransformRotateAngles {to: <Vector3 (0 {} 0)>",
                           "IN_MotionTransformRotateAnglesXYZ {axis: Y to: <Float {}>"}) {
    auto to = [&](const char* angle) {
      // A plain replacement, since format would take the braces of the content text for its own.
      return "!Quillfox.Lib." + rt::Replace(turn, "{}", angle) + " transform: <Transform &hinge>}";
    };
    // The three scripts lie on objects of their own and turn the same hinge, so each has to set
    // out from where another has left the door.
    auto room = LoadScript("object room\n  object door\n    Transform &hinge\n" + Below(Scripted("open", to("-90"))) +
                           Below(Scripted("close", to("0"))) + Below(Scripted("wide", to("200"))));
    auto hinge = Find("door");
    // Where the door is on its way, as a place at its edge: it must not be in the wall behind it.
    auto sweep = [&](const char* script) {
      // The x of the forward direction is the sine of the door's angle. From 0 to -90 degrees it
      // falls from 0 to -1, and the largest value stays 0. A door that went the other way round
      // would pass 90 degrees and reach 1.
      float most = 0;
      Tap(script);
      for (int i = 0; i < 12; ++i) loop.Step(0.1), most = std::max(most, hinge->GetForward().x);
      return most;
    };
    EXPECT_LT(sweep("open"), 0.01f);
    EXPECT_NEAR(hinge->GetForward().x, -1, 1e-3);
    EXPECT_LT(sweep("close"), 0.01f);
    // On the way to 200 degrees the door passes 90, where x is 1. The short way, to -160, would
    // keep x at or below 0.
    EXPECT_GT(sweep("wide"), 0.9f) << "it goes round by more than half";
    EXPECT_LT(sweep("close"), 1.01f);
    rt::DestroyImmediate(room);
  }
}

TEST_F(Plays, WhatIsLeftOutWorks) {
  // What each of them does to the toy, or to a variable, within a second and a bit.
  const std::pair<const char*, const char*> cases[] = {
      {"IN_MotionMoveStayBackFloat {method: ToOnly to: <Float 2> result: <Float $number>}", "2"},
      {"IN_MotionMoveStayBackColor {method: ToOnly to: <Color (2 0 0 1)> result: <Color $colour>}", "(2,0,0,1)"},
      {"IN_MotionColor {to: <Color (2 0 0 1)> animateAll: <Bool false> animateR: <Bool true> result: <Color $colour>}",
       "(2,0,0,1)"},
      {"IN_MotionGradient {from: !Quillfox.GradientRef {_referenceType: !Quillfox.BasicGradientRefType "
       "{val: {colorKeys: [{color: (2 0 0 1) time: 0}]}}} result: <Color $colour>}",
       "(2,0,0,1)"},
      {"IN_RandomValue {result: <Color $alpha> randomizer: !Quillfox.Lib.ColorHSVRandomizer {}}", "1"},
      {"IN_RandomValue {result: <Color $alpha> randomizer: !Quillfox.Lib.ColorRGBRandomizer {}}", "1"},
      {"IN_PhysicsRaycastAll {origin: <Vector3 (0 5 0)> direction: <Vector3 (0 -1 0)> hitsCount: <Int $hits>}", "1"},
  };
  // None of these starting values is among the expected ones, so an instruction that does nothing
  // fails its case.
  const std::string variables =
      "{name: number variable: <Float 0>} {name: colour variable: <Color (0 0 0 1)>} "
      "{name: alpha variable: <Color (0 0 0 0)>} {name: hits variable: <Int 0>}";
  for (auto [instruction, expected] : cases) {
    // The collider is there for the ray, which starts 5 above the toy and points down. Being on
    // the toy, it needs no object of its own.
    auto toy = LoadScript(Scripted("toy", std::string("!Quillfox.Lib.") + instruction, variables) + "  BoxCollider\n");
    loop.Step(0.1);
    Tap(toy);
    loop.Pass(1.2);
    const auto board = BoardOf("toy");
    // The whole board is shown and the expected text may be any of the four values, which saves
    // naming a variable in each case. Of the random colour only alpha is looked at, as the rest
    // differs from run to run.
    const std::string shown[] = {Show(board->Get("number")), Show(board->Get("colour")), Show(board->Get("hits")),
                                 Show(board->Get<rt::Color>("alpha").a)};
    EXPECT_TRUE(std::ranges::count(shown, expected)) << instruction;
    rt::DestroyImmediate(toy);
  }
  // Checked before the next script is loaded, because that one is meant to log.
  EXPECT_EQ(log.Lines(), std::vector<std::string>());

  // It asks for a random item but names no randomizer. Nothing taps the toy or steps the loop, so
  // the message has to come from loading it.
  LoadScript(Scripted("toy",
                      "!Quillfox.Lib.IN_ListGetItem {list: <FloatList {items: [1]}> randomize: <Bool true> "
                      "result: <Float 0>}"));
  EXPECT_TRUE(log.Contains("randomizer")) << "what has to be there is named";
}

TEST_F(Plays, AToyStaysWhereItIsWhenItsGoalIsDestroyed) {
  // Two moves share their goal, and a follower reads it.
  LoadScript(R"(object room
  object flag
    Transform &flag
      localPosition: 4 0 0
  object walker
    Transform &walker
    Quillfox.SimpleLogicContainer
      _logicUnit:
        _instructions:
          - !Quillfox.Lib.IN_MotionTransformMove
            transform: <Transform &walker>
            duration: <Float 0.1>
            to: !Quillfox.Vector3Ref &goal
              _referenceType: !Quillfox.CompValVector3RefType {targetObject: &flag propertyName: position}
          - !Quillfox.Lib.IN_MotionTransformMove
            transform: <Transform &walker>
            updateInitValueEverytime: true
            to: &goal
  object follower
    Transform &follower
    Quillfox.SimpleLogicContainer
      _logicUnit:
        loop: true
        _instructions:
          - !Quillfox.Lib.IN_Vector2Operation
            a: <Vector3 @flag.position>
            b: <Vector3 (0 0 0)>
            resultVec: <Vector3 @follower.position>
)");
  const auto walker = Find("walker")->GetSceneObject(), follower = Find("follower")->GetSceneObject();
  // These containers play by themselves, without a tap. By now the first move, of 0.1 seconds, is
  // over and the second has begun.
  loop.Pass(0.3);
  EXPECT_EQ(At(walker) + At(follower), "(4,0,0)(4,0,0)");
  rt::DestroyImmediate(Find("flag")->GetSceneObject());
  loop.Pass(0.5);
  // If a destroyed goal were read as zero, both would be drawn to the origin. They have to keep
  // the last place that they reached.
  EXPECT_EQ(At(walker) + At(follower), "(4,0,0)(4,0,0)");
}

TEST_F(Plays, ALoopsBodyReadsTheNumberOfItsPass) {
  // The variable starts at 7, which is no number of a pass, so a body that ran before the loop had
  // written its index would leave a 7 in the notes.
  auto room = LoadScript(
      Scripted("room",
               "!Quillfox.Lib.IN_ListForLoop {loopIndex: <Int $pass> _core: {loopMode: Loop loops: <Int 3> clips: ["
               "{instruction: !Quillfox.Lib.IN_StringConcat {str: <String $notes> target: <Int $pass> result: <String "
               "$notes>}} {instruction: !Quillfox.Lib.IN_Wait {duration: <Float 0.1>}}]}}",
               "{name: pass variable: <Int 7>} {name: notes variable: <String \"\">}"));
  for (int run = 0; run < 2; ++run) {
    Tap(room);
    // Three passes with a wait of 0.1 each fit into this time, so the second tap starts a new run.
    loop.Pass(0.5);
  }
  // The notes are not emptied between the runs, so they show that the second one counts from 0
  // again.
  EXPECT_EQ(Show(BoardOf("room")->Get("notes")), "'012012'");
}

TEST_F(Plays, ALinkFollowsAVariableWhoeverChangesIt) {
  LoadScript(R"(object room
  object purse &board
    Quillfox.SimplyBlackboard
      _val: {_variables: [{name: coins variable: <Int 0>} {name: shown variable: <Int 0>}]}
    Quillfox.Lib.MonoVariableSync
      sourceVar: <Int $coins>
      targetVar: <Int $shown>
  object bank
    Quillfox.SimplyBlackboard
      _val: {_variables: [{name: coins variable: <Int 0>}]}
)");
  loop.Step(0.1);
  auto purse = BoardOf("purse"), bank = BoardOf("bank");
  // No step lies between a change and its check: the link has to pass a value on within the call
  // that sets it.
  purse->GetVariable("coins")->SetRawValue(3);
  EXPECT_EQ(purse->Get<int>("shown"), 3);
  // From here on the purse's coins are the bank's variable, so the link has to follow the new one
  // although only the bank is written to.
  purse->Share("coins", bank->GetVariable("coins"));
  bank->Set<int>("coins", 5);
  EXPECT_EQ(purse->Get<int>("shown"), 5);
  // The listener sets 4 while the change to 9 is still being announced. The link must end with
  // what the variable holds, not with the 9 that set it off.
  bank->GetVariable("coins")->GetOnValueChanged()->AddListener([&] { bank->Set<int>("coins", 4); });
  bank->Set<int>("coins", 9);
  EXPECT_EQ(purse->Get<int>("shown"), 4) << "a listener has corrected it";
}

TEST_F(Plays, AScriptThatCannotRunYetSaysSo) {
  // The button lies on the room, which is active, and calls a script on a window that has been
  // inactive since loading. The replacement sets that by putting a line before the window's
  // Transform, which Below has moved to four spaces.
  auto room = LoadScript("object room\n  Button\n    onClick: {calls: [{target: &windowScript method: Run}]}\n" +
                         rt::Replace(Below(Scripted("window",
                                                    "!Quillfox.Lib.IN_SceneObjectSetActive {target: "
                                                    "<SceneObject &windowObject> active: <Bool true>}")),
                                     "    Transform", "    active: false\n    Transform"));
  loop.Step(0.1);
  // The window's script would show the window, but it cannot start, and the log has to say why.
  room->GetComponent<rt::Button>()->onClick->Invoke();
  EXPECT_TRUE(log.Contains("cannot run before its object has been active"));
}

// The rest of these tests holds lines of "What is meant so" in docs/scripting.md.

TEST_F(Plays, WhereAMotionSetsOutIsMeantSo) {
  // Where it is hidden on the way of its second run, which began at 5, and where it is after that.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"", "(0,0,0)", "(0,1,0)"}, {"updateInitValueEverytime: true", "(5,0,0)", "(0,1,0)"}};
  for (auto [setting, hidden, after] : cases) {
    auto toy =
        LoadScript(std::string("object toy\n  Transform &toy\n  Quillfox.OneLineLogicContainer\n    playOnEnable: "
                               "false\n    _logicUnit: {instruction: !Quillfox.Lib.IN_MotionTransformMove "
                               "{transform: <Transform &toy> to: <Vector3 (0 1 0)> duration: <Float 0.3> ") +
                   setting + "}}\n");
    for (int run = 0; run < 2; ++run) {
      // The first run sets out from 0 and has time to finish its 0.3 seconds. The second sets out
      // from 5 and is cut off halfway by the hiding below.
      toy->GetTransform()->SetPosition({run * 5.f, 0, 0});
      Tap(toy);
      loop.Pass(run ? 0.15 : 0.4);
    }
    toy->SetActive(false);
    // Hiding the toy in mid-motion puts it back where the motion set out. By default that is the
    // start of the very first run, and with the setting it is the start of the latest.
    EXPECT_EQ(At(toy), hidden) << setting;
    toy->SetActive(true);
    Tap(toy);
    loop.Pass(0.4);
    EXPECT_EQ(At(toy), after) << setting;
    // A child has carried it elsewhere by the time that it is hidden.
    toy->GetTransform()->SetPosition({8, 8, 0});
    toy->SetActive(false);
    // No motion is under way now. By default hiding still returns the toy to its first start,
    // while with the setting it stays where it was put.
    EXPECT_EQ(At(toy), *setting ? "(8,8,0)" : "(0,0,0)");
    rt::DestroyImmediate(toy);
  }
}

TEST_F(Plays, HowScriptsGoOnIsMeantSo) {
  auto wait = [](const char* seconds) {
    return fmt::format("!Quillfox.Lib.IN_Wait {{duration: <Float {}>}} ", seconds);
  };
  auto loopOf = [](const std::string& clips) {
    return "!Quillfox.Lib.IN_ListForLoop {_core: {loopMode: Loop loops: <Int 3> clips: [" + clips + "]}}";
  };
  auto activate = [](const char* active) {
    return fmt::format("!Quillfox.Lib.IN_SceneObjectSetActive {{target: <SceneObject &toyObject> active: <Bool {}>}} ",
                       active);
  };
  // Each step moves the toy by 1 along x, so its position counts the steps.
  const std::string step =
      "!Quillfox.Lib.IN_TransformTranslate {transformHolder: <Transform &toy> translation: <Vector3 (1 0 0)>} ";
  // The toy hides itself and is to show itself again after a wait. If its script pauses while it
  // is hidden, that never comes and no step is made; otherwise one is.
  const std::string blink = activate("false") + wait("0.2") + activate("true") + step;
  std::string waits;
  // Together these waits take 1.8 seconds, more than the ten frames of 0.1 last. The step behind
  // them is reached only because waits that end within a frame do not share its time.
  for (int i = 0; i < 20; ++i) waits += wait("0.09");
  // The destroying instruction has no target and fails. The loop goes on past it, and a wait of
  // 0.25 takes three frames, so steps fall in frames 1, 4, 7 and 10; with stopOnFailed there is
  // just the first. A loop of three whose body takes no time makes one step, and with a wait in
  // its body all three.
  struct Case {
    std::string instructions;
    const char* unit;
    bool pauses;
    int steps;
  };
  // How many steps the toy has made after ten frames.
  const Case cases[] = {
      {waits + step, "", true, 1},  // each gets the tick whole
      {step + "!Quillfox.Lib.IN_DestroyObject {} " + wait("0.25"), "loop: true", true, 4},
      {step + "!Quillfox.Lib.IN_DestroyObject {} " + wait("0.25"), "loop: true stopOnFailed: true", true, 1},
      {loopOf("{instruction: " + step + "}"), "", true, 1},
      {loopOf("{instruction: " + step + "} {instruction: " + wait("0.1") + "}"), "", true, 3},
      {blink, "", true, 0},
      {blink, "", false, 1},
  };
  for (const Case& each : cases) {
    auto toy = LoadScript(Scripted("toy", each.instructions, "", each.unit, each.pauses));
    Tap(toy);
    for (int i = 0; i < 10; ++i) loop.Step(0.1);
    // Whole steps of 1 add up exactly, so the floats can be compared for equality.
    EXPECT_EQ(toy->GetTransform()->GetPosition().x, each.steps) << each.instructions << each.unit << each.pauses;
    rt::DestroyImmediate(toy);
  }
}

TEST_F(Plays, WhatIsSwitchedAndWhereCopiesGoIsMeantSo) {
  auto toy = LoadScript(
      "object toy &toy\n  BoxCollider &box\n  Quillfox.SimpleLogicContainer\n    playOnEnable: false\n    _logicUnit: "
      "{_instructions: [!Quillfox.Lib.IN_ComponentSetEnable {target: <Component &box> active: <Bool false>} "
      "!Quillfox.Lib.IN_InstantiateSceneObject {source: <SceneObject &toy>}]}\n  Quillfox.OneLineLogicContainer\n    "
      "playOnEnable: false\n    _logicUnit: {instruction: !Quillfox.Lib.IN_EngineEvent {engineEvent: {calls: [{target: "
      "&box method: enabled argument: false}]}}}\n");
  // Made active after the toy was loaded, so that the toy's scene and the active one differ. The
  // copy is to be found in the active one.
  const auto street = rt::SceneManager::CreateScene("street");
  rt::SceneManager::SetActiveScene(street);
  Tap(toy);
  EXPECT_EQ(street->GetRootObjects().size(), 1u);
  auto box = toy->GetComponent<rt::BoxCollider>();
  // The first script was told to disable the box, yet a collider stays as it is under that
  // instruction. An engine event that sets the collider's own `enabled` does switch it off, as the
  // second script shows.
  EXPECT_TRUE(box->GetEnabled());
  // Named by its class, since Tap asks for any logic container and the toy has two.
  toy->GetComponent<Quillfox::OneLineLogicContainer>()->Run();
  EXPECT_FALSE(box->GetEnabled());
}

}  // namespace instructions_test
