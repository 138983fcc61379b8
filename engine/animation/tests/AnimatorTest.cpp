#include "engine/animation/Animator.h"
#include "engine/animation/Director.h"
#include "engine/animation/SkeletonAnimation.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/ContentText.h"
#include "engine/scene/content/Copy.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace rt {

static std::vector<std::string> heard;

class Hearer : public Behaviour, public NotificationReceiver {
  RT_OBJECT(Hearer)
  void Plain() { heard.push_back("plain"); }
  void Number(int n) { heard.push_back(fmt::format("int {}", n)); }
  void Text(std::string text) {
    heard.push_back("text " + text);
    if (text == "stop") SetAnimatorEnabled(false);
    if (text == "fail") throw InvalidOperationException("heard");
  }
  void Whole(AnimationEvent event) { heard.push_back("record " + event.functionName); }
  void SetAnimatorEnabled(bool on) { GetComponent<Animator>()->SetEnabled(on); }
  void OnNotify(const Ref<Playable>& origin, const Ref<PlayableNotification>& notification,
                const Box& context) override {
    const std::string with = context.GetType() ? " with " + context.ToString() : "";
    heard.push_back(fmt::format("{} at {}{}", notification->GetNotificationID(), origin->time, with));
    if (jumpTo) origin->time = *std::exchange(jumpTo, std::nullopt);
  }
  std::optional<double> jumpTo;
};

class StateTracker : public StateMachineBehaviour {
  RT_OBJECT(StateTracker)
  std::string name;
  void Note(const char* what, int32_t hash) {
    for (const char* path : {"Base Layer.Open", "Base Layer.Door.Shut", "Base Layer.Door"})
      if (AnimatorController::HashPath(path) == hash) heard.push_back(name + " " + what + " " + (path + 11));
  }
  void OnStateEnter(Animator&, const AnimatorStateInfo& info) override { Note("enters", info.pathHash); }
  void OnStateUpdate(Animator&, const AnimatorStateInfo& info) override { Note("updates", info.pathHash); }
  void OnStateExit(Animator&, const AnimatorStateInfo& info) override { Note("leaves", info.pathHash); }
  void OnStateMachineEnter(Animator&, int32_t hash) override { Note("enters group", hash); }
  void OnStateMachineExit(Animator&, int32_t hash) override { Note("leaves group", hash); }
};

// Switches the animator off in one of its calls.
class Saboteur : public StateMachineBehaviour {
  RT_OBJECT(Saboteur)
  bool atExit = false;
  void OnStateUpdate(Animator& animator, const AnimatorStateInfo&) override { animator.SetEnabled(atExit); }
  void OnStateExit(Animator& animator, const AnimatorStateInfo&) override { animator.SetEnabled(false); }
};

class Marker : public TimelineMarker, public PlayableNotification {
  RT_LOCAL_OBJECT(Marker, TimelineMarker, PlayableNotification)
  std::string GetNotificationID() const override { return fmt::format("marker {}", time); }
};

RT_CLASS(Hearer, RT_BASES(Behaviour, NotificationReceiver), RT_METHOD(Plain), RT_METHOD(Number),
         RT_METHOD(Text).Hidden(), RT_METHOD(Whole));
RT_CLASS(StateTracker, RT_BASES(StateMachineBehaviour), RT_FIELD(name));
RT_CLASS(Saboteur, RT_BASES(StateMachineBehaviour), RT_FIELD(atExit));

struct AnimatorTest : testing::Test {
  using Heard = std::vector<std::string>;
  TestLoop loop;
  Ref<AnimationClip> clip = New<AnimationClip>();
  Ref<Animator> animator;
  AnimatorTest() {
    heard.clear();
    clip->length = 1;
    auto object = New<SceneObject>("fan");
    New<SceneObject>("blade")->GetTransform()->SetParent(object->GetTransform());
    object->AddComponent<Hearer>();
    animator = object->AddComponent<Animator>();
    animator->controller = New<AnimatorController>();
    animator->controller->states = {{"Open", clip}, {"Door.Shut", clip}};
  }
  ~AnimatorTest() { SceneManager::Reset(); }
  // A loop of one second that holds the object at that x.
  static Ref<AnimationClip> Holding(float x) {
    auto held = New<AnimationClip>();
    held->length = 1;
    held->isLooping = true;
    held->tracks = {{"", "rt.Transform", "localPosition.x", AnimationCurve::Constant(0, 1, x)}};
    return held;
  }
  float XAfter(double seconds) {
    loop.Step(seconds);
    return animator->GetTransform()->GetLocalPosition().x;
  }
  Heard Take() { return std::exchange(heard, {}); }
};

TEST_F(AnimatorTest, MovesPropertiesOfTheObjectsBelow) {
  clip->tracks = {{"", "Transform", "localPosition.x", AnimationCurve::Linear(0, 10, 1, 20)},
                  {"blade", "", "active", AnimationCurve::Constant(0, 1, 0)}};
  Ref<Transform> transform = animator->GetTransform();
  loop.Step(0.1);
  EXPECT_EQ(transform->GetLocalPosition(), (Vector3{10, 0, 0}));
  EXPECT_FALSE(transform->GetChild(0)->GetSceneObject()->GetActiveSelf());
  loop.Step(0.25);
  EXPECT_FLOAT_EQ(transform->GetLocalPosition().x, 12.5f);
  loop.Pass(2);
  EXPECT_EQ(transform->GetLocalPosition().x, 20);
  EXPECT_EQ(animator->GetCurrentState().normalizedTime, 1);
}

TEST_F(AnimatorTest, TheFourNumbersOfARotationBelongTogether) {
  const Quaternion upright = Quaternion::Euler({0, 70, 90});
  for (auto [name, value] : {std::pair{"x", upright.x}, {"y", upright.y}, {"z", upright.z}, {"w", upright.w}})
    clip->tracks.push_back(
        {"", "rt.Transform", std::string("localRotation.") + name, AnimationCurve::Constant(0, 1, value)});
  loop.Step();
  EXPECT_LT(Angle(animator->GetTransform()->GetLocalRotation(), upright), 0.1f);
}

TEST_F(AnimatorTest, ATrackWithoutATargetIsReportedOnce) {
  clip->tracks = {{"", "rt.Transform", "localPosition.q", {}}, {"nobody", "", "active", {}}, {"", "rt.None", "x", {}}};
  LogCapture log;
  loop.Pass(0.5);
  Copy(animator);
  EXPECT_EQ(log.Lines(LogType::Error).size(), 3u);
}

TEST_F(AnimatorTest, EventsCallMethodsWithWhatTheyTake) {
  clip->AddEvent({0.5f, "Text", "b"});
  clip->AddEvent({0, "Plain"});
  clip->AddEvent({0.25f, "Number", "", 7});
  clip->AddEvent({1, "Whole"});
  loop.Step(0.1);
  EXPECT_EQ(Take(), (Heard{"plain"}));
  loop.Step(0.3);
  loop.Step(0.3);
  EXPECT_EQ(Take(), (Heard{"int 7", "text b"}));
  loop.Pass(3);
  EXPECT_EQ(Take(), (Heard{"record Whole"})) << "the end is played, once";

  clip->events = {{0, "Nobody"}, {0, "Text", "fail"}};
  animator->Play("Open");
  LogCapture log;
  loop.Pass(0.1);
  EXPECT_EQ(log.Lines(LogType::Error).size(), 1u);
  EXPECT_EQ(log.Lines(LogType::Exception).size(), 1u);
}

TEST_F(AnimatorTest, EveryPassOfALoopHasItsEvents) {
  clip->isLooping = true;
  clip->length = 0.1f;
  clip->events = {{0, "Number", "", 0}, {0.05f, "Number", "", 1}, {0.1f, "Number", "", 2}};
  loop.Step(0.01);
  Take();
  loop.Step(0.26);
  EXPECT_EQ(Take(), (Heard{"int 1", "int 2", "int 0", "int 1", "int 2", "int 0", "int 1"}));
}

TEST_F(AnimatorTest, AListenerMaySwitchTheAnimatorOff) {
  clip->events = {{0, "Text", "stop"}, {0, "Plain"}};
  loop.Pass(0.1);
  EXPECT_EQ(Take(), (Heard{"text stop"}));
  animator->SetEnabled(true);
  clip->events = {{0, "Plain"}};
  loop.Pass(0.1);
  EXPECT_EQ(Take(), (Heard{"plain"})) << "begins with the first state again";
}

TEST_F(AnimatorTest, StatesAndGroupsTellTheirListeners) {
  auto all = New<StateTracker>(), group = New<StateTracker>();
  all->name = "all";
  group->name = "door";
  animator->controller->listeners = {{"", all}, {"Door", group}};
  loop.Step(0.1);
  all->name = "original";  // The animator has a copy of its own.
  loop.Step(0.1);
  EXPECT_EQ(Take(), (Heard{"all enters Open", "all updates Open"}));
  animator->Play("Shut");
  loop.Step(0.1);
  EXPECT_EQ(Take(),
            (Heard{"all leaves Open", "all enters Door.Shut", "door enters group Door", "door enters Door.Shut"}));
  animator->Play("Base Layer.Open");
  loop.Step(0.1);
  EXPECT_EQ(Take(),
            (Heard{"all leaves Door.Shut", "door leaves Door.Shut", "door leaves group Door", "all enters Open"}));
  LogCapture log;
  animator->Play("Nowhere");
  EXPECT_EQ(log.Lines(LogType::Warning), (Heard{"The animator has no state Nowhere"}));
}

TEST_F(AnimatorTest, APathComesBeforeTheNameOfAStateInAGroup) {
  animator->controller->states = {{"Door.Open", clip}, {"Open", clip}};
  EXPECT_EQ(animator->controller->FindState("Open")->path, "Open");
}

TEST_F(AnimatorTest, PlayingFromTheMiddleLeavesOutEarlierEvents) {
  clip->events = {{0.25f, "Number", "", 1}, {0.5f, "Number", "", 2}, {0.75f, "Number", "", 3}};
  animator->Play("Open", 0.5f);
  loop.Pass(1);
  EXPECT_EQ(Take(), (Heard{"int 2", "int 3"}));
}

TEST_F(AnimatorTest, AnotherControllerBeginsWithItsFirstState) {
  loop.Step(0.1);
  animator->controller = New<AnimatorController>();
  animator->controller->states = {{"Spin", clip}};
  loop.Step(0.1);
  EXPECT_EQ(animator->GetCurrentState().pathHash, AnimatorController::HashPath("Base Layer.Spin"));
}

TEST_F(AnimatorTest, DamagedClipsNameTheirFileAndKeepWhatIsSound) {
  struct {
    const char *fields, *reason;
  } cases[] = {
      {"length: nan", "its length"},
      {"length: -1", "its length"},
      {"events: [{time: nan functionName: Plain}]", "event Plain"},
      {"tracks: [{property: active curve: {keys: [{time: 1} {time: 0}]}}]", "track active"},
      {"tracks: [{property: active curve: {keys: [{time: 0 value: nan}]}}]", "track active"},
  };
  auto load = [](const std::string& fields) {
    return Cast<AnimationClip>(DataAsset::Load(ContentText("AnimationClip c\n  " + fields, "c.asset"), nullptr));
  };
  for (auto& c : cases) {
    LogCapture log;
    Ref<AnimationClip> loaded = load(c.fields);
    EXPECT_TRUE(log.Contains("c.asset:1: ") && log.Contains(c.reason)) << c.fields;
    EXPECT_TRUE(loaded->length == 0 && loaded->tracks.empty() && loaded->events.empty()) << c.fields;
  }
  EXPECT_EQ(load("events: [{time: 2} {time: 1}]")->events[0].time, 1) << "authors need not sort them";
  EXPECT_EQ(load("events: [{time: 2}]\n  tracks: [{property: active curve: {keys: [{time: 3}]}}]")->length, 3);
}

TEST_F(AnimatorTest, AStatesListenerMaySwitchTheAnimatorOff) {
  clip->events = {{0, "Plain"}};
  for (bool atExit : {true, false}) {
    auto saboteur = New<Saboteur>();
    saboteur->atExit = atExit;
    const char* path = "A state whose name needs memory of its own";
    animator->controller = New<AnimatorController>();
    animator->controller->states = {{path}, {"Open", clip}};
    animator->controller->listeners = {{path, saboteur}, {path, New<StateTracker>()}};
    animator->SetEnabled(true);
    loop.Step(0.1);
    if (atExit) animator->Play("Open");
    loop.Step(0.1);
    EXPECT_EQ(animator->GetCurrentState().pathHash, 0);
    EXPECT_EQ(Take(), Heard());
  }
}

TEST_F(AnimatorTest, ControllersAreAuthored) {
  ContentText text(R"(rt.AnimatorController fan
  states:
    - {path: Open speed: 2}
  listeners:
    - {path: Open behaviour: !rt.StateTracker {name: authored}}
)",
                   "fan.asset");
  LogCapture log;
  animator->controller = Cast<AnimatorController>(DataAsset::Load(text, nullptr));
  EXPECT_EQ(log.Lines(), Heard());
  loop.Step(0.1);
  EXPECT_EQ(Take(), (Heard{"authored enters Open"}));
}

TEST_F(AnimatorTest, ACrossFadeIsEvenAndAnotherOneGoesOnFromWhereItStands) {
  animator->controller->states = {{"A", Holding(0)}, {"B", Holding(8)}, {"C", Holding(100)}};
  loop.Step(0.25);
  animator->CrossFade("B", 1);
  EXPECT_EQ(XAfter(0.25), 0);
  EXPECT_EQ(XAfter(0.25), 2);
  EXPECT_TRUE(animator->IsInTransition(0) && animator->IsInTransition(-1) && !animator->IsInTransition(1));
  auto clips = animator->GetCurrentClips();
  ASSERT_EQ(clips.size(), 2u);
  EXPECT_TRUE(clips[0].clip == animator->controller->states[1].clip && clips[0].weight == 0.25f);
  EXPECT_EQ(clips[1].weight, 0.75f);
  animator->CrossFade("C", 0.5f, -1, 0.5f);
  EXPECT_EQ(XAfter(0.25), 2);
  EXPECT_EQ(XAfter(0.25), 52);
  EXPECT_EQ(XAfter(0.25), 100);
  EXPECT_FALSE(animator->IsInTransition(0));
  EXPECT_EQ(animator->GetCurrentState().normalizedTime, 1);
}

TEST_F(AnimatorTest, AnglesFadeAlongTheShorterWay) {
  Ref<Transform> arm = animator->GetTransform();
  arm->SetLocalEulerAngles({0, -10, 0});
  auto raised = New<AnimationClip>(), wound = New<AnimationClip>();
  raised->length = wound->length = 1;
  raised->tracks = {{"", "rt.Transform", "localEulerAngles.y", AnimationCurve::Constant(0, 1, 30)}};
  wound->tracks = {{"", "rt.Transform", "localEulerAngles.y", AnimationCurve::Constant(0, 1, 730)}};
  animator->controller->states = {{"Rest", clip}, {"Raised", raised}, {"Wound", wound}};
  loop.Step(0.1);
  for (auto [state, angle] : {std::pair{"Raised", 10.f}, {"Wound", 20.f}}) {
    animator->CrossFade(state, 0.5f);
    loop.Step(0);
    loop.Step(0.25);
    EXPECT_NEAR(arm->GetLocalEulerAngles().y, angle, 0.01f) << state;
    loop.Step(0.25);
  }
}

TEST_F(AnimatorTest, WhatNoStateMovesGoesBackToItsRest) {
  animator->controller->upperLayers = {{"Arms", 0.5f}};
  animator->controller->states = {
      {"Hop", Holding(4)}, {"Wave", clip}, {"Rest", nullptr, 1, 1}, {"Lift", Holding(8), 1, 1}};
  const Ref<Transform> hero = animator->GetTransform();
  hero->SetLocalPosition({2, 0, 0});
  EXPECT_EQ(XAfter(0.25), 4);
  animator->Play("Lift");
  EXPECT_EQ(XAfter(0.25), 6);
  animator->CrossFade("Wave", 0.5f);
  XAfter(0);
  EXPECT_EQ(XAfter(0.25), 5.5f) << "half-way back to 2, and half covered by 8";
  animator->Play("Rest");
  EXPECT_EQ(XAfter(0.25), 2);
  hero->SetLocalPosition({3, 0, 0});
  EXPECT_EQ(XAfter(0.25), 3) << "now it belongs to others";

  // Off in the middle of a hop, it still knows where it was, unless somebody moves it meanwhile. So does its copy.
  for (float x : {3.f, 7.f}) {
    animator->Play("Hop");
    XAfter(0.25);
    hero->GetSceneObject()->SetActive(false);
    XAfter(0.25);
    hero->GetSceneObject()->SetActive(true);
    const Ref<Animator> copy = Copy(animator);
    for (const Ref<Animator>& each : {animator, copy}) {
      if (x != 3) each->GetTransform()->SetLocalPosition({x, 0, 0});
      each->Play("Wave");
    }
    EXPECT_EQ(XAfter(0.25), x);
    EXPECT_EQ(copy->GetTransform()->GetLocalPosition().x, x);
  }
  animator->Play("Hop");
  XAfter(0.25);
  hero->GetSceneObject()->SetActive(false);
  hero->SetLocalPosition({9, 0, 0});
  const Ref<Animator> copy = Copy(animator);
  copy->GetSceneObject()->SetActive(true);
  copy->Play("Wave");
  XAfter(0.25);
  EXPECT_EQ(copy->GetTransform()->GetLocalPosition().x, 9) << "moved while it was off, then copied";
}

TEST_F(AnimatorTest, AStateThatOnlyLeadsOnIsPlayedToItsEnd) {
  animator->controller->states = {{"Wave", clip}, {"Idle", Holding(5)}};
  animator->controller->transitions = {{"Wave", "Idle"}};
  loop.Pass(0.9);
  EXPECT_EQ(XAfter(0), 0);
  loop.Pass(0.2);
  EXPECT_EQ(XAfter(0), 5);
}

TEST_F(AnimatorTest, AStateOfNegativeSpeedIsPlayedFromTheEndOfItsClip) {
  clip->tracks = {{"", "rt.Transform", "localPosition.x", AnimationCurve::Linear(0, 0, 1, 8)}};
  animator->controller->states = {{"Open", clip}, {"Shut", clip, -1}, {"Rest", Holding(20)}};
  animator->controller->transitions = {{"Open", "Shut"}, {"Shut", "Rest"}};
  for (float x : {0, 2, 4, 6, 8, 8, 6, 4, 2, 0, 20}) EXPECT_EQ(XAfter(0.25), x);
  animator->Play("Shut", -1, 1);  // from the clip's end, as without a place
  for (float x : {8, 6}) EXPECT_EQ(XAfter(0.25), x);
}

TEST_F(AnimatorTest, AFadeFromAStateWithoutAClipTakesItsShareOfASecond) {
  animator->controller->states = {{"Still"}, {"Up", Holding(4)}};
  XAfter(0);
  animator->CrossFade("Up", 0.5f);
  for (float x : {0, 2, 4}) EXPECT_EQ(XAfter(0.25), x);
}

TEST_F(AnimatorTest, AFlagTurnsAtItsKeysAndInTheMiddleOfAFade) {
  auto object = animator->GetTransform()->GetChild(0)->GetSceneObject();
  clip->tracks = {{"blade", "", "active", AnimationCurve::Linear(0, 1, 0.5f, 0)}};
  animator->controller->states[1].clip = New<AnimationClip>();
  auto isOnAfter = [&](double seconds) { return loop.Step(seconds), object->GetActiveSelf(); };
  isOnAfter(0);
  EXPECT_TRUE(isOnAfter(0.25) && isOnAfter(0.2));
  EXPECT_FALSE(isOnAfter(0.1));
  animator->CrossFade("Shut", 0.5f);
  isOnAfter(0);
  EXPECT_FALSE(isOnAfter(0.2));
  EXPECT_TRUE(isOnAfter(0.1));
}

TEST_F(AnimatorTest, UpperLayersCoverTheBaseByTheirWeight) {
  animator->controller->upperLayers = {{"Arms", 0.25f}};
  animator->controller->states = {{"Stand", Holding(4)}, {"Rest", nullptr, 1, 1}, {"Wave", Holding(12), 1, 1}};
  EXPECT_EQ(XAfter(0.1), 4);
  animator->Play("Wave", -1, 0);
  EXPECT_EQ(XAfter(0.1), 6);
  EXPECT_EQ(XAfter(0.1), 6);
  EXPECT_EQ(animator->GetCurrentState(1).pathHash, AnimatorController::HashPath("Arms.Wave"));
  LogCapture log;
  animator->Play("Wave", 0, 0);
  animator->Play("Wave", 7, 0);
  EXPECT_EQ(log.Lines(LogType::Warning).size(), 2u);
}

TEST_F(AnimatorTest, ParametersChooseTransitions) {
  animator->controller = Cast<AnimatorController>(DataAsset::Load(ContentText(R"(rt.AnimatorController c
  parameters: [{name: hop sort: Trigger} {name: pace} {name: tired sort: Bool value: 1}]
  transitions:
    - {to: Hop conditions: [{parameter: hop}]}
    - {from: Hop to: Stand exitTime: 0.5}
    - {from: Stand to: Run conditions: [{parameter: pace mode: Greater threshold: 2} {parameter: tired mode: IfNot}]}
)",
                                                                              "c.asset"),
                                                                  nullptr));
  animator->controller->states = {{"Stand", Holding(1)}, {"Hop", Holding(2)}, {"Run", Holding(3)}};
  animator->SetFloat("pace", 2.5f);
  animator->SetTrigger("hop");
  for (float x : {1, 2, 2, 2, 1, 1}) EXPECT_EQ(XAfter(0.25), x) << "the trigger is used once";
  animator->SetTrigger("hop");
  animator->ResetTrigger("hop");
  animator->SetBool("tired", false);
  EXPECT_EQ(XAfter(0.25), 3);
  EXPECT_EQ(animator->controller->parameters[1].value, 0) << "values are the animator's own";
  LogCapture log;
  EXPECT_EQ(animator->GetInteger("pace"), 0);
  EXPECT_EQ(log.Lines(LogType::Warning), (Heard{"The animator has no Int parameter pace"}));
}

TEST_F(AnimatorTest, ATriggerReachesEachLayerAndAnyStateLeadsIntoAGroup) {
  clip->tracks = {{"", "rt.Transform", "localPosition.x", AnimationCurve::Linear(0, 0, 1, 8)}};
  AnimatorController& rules = *animator->controller;
  rules.upperLayers = {{"Face", 0}};
  rules.parameters = {{"sit", AnimatorParameter::Sort::Bool}, {"hello", AnimatorParameter::Sort::Trigger}};
  rules.states = {{"Stand"}, {"Wave"}, {"Moves.Sit", clip}, {"Calm", nullptr, 1, 1}, {"Smile", nullptr, 1, 1}};
  rules.transitions = {{"Stand", "Wave", {{"hello"}}}, {"", "Sit", {{"sit"}}}, {"Calm", "Smile", {{"hello"}}, 0, 0, 1}};
  XAfter(0);
  animator->SetTrigger("hello");
  XAfter(0);
  EXPECT_EQ(animator->GetCurrentState(0).pathHash, AnimatorController::HashPath("Base Layer.Wave"));
  EXPECT_EQ(animator->GetCurrentState(1).pathHash, AnimatorController::HashPath("Face.Smile"));
  animator->SetBool("sit", true);
  for (float x : {0, 2, 4}) EXPECT_EQ(XAfter(0.25), x);
}

TEST_F(AnimatorTest, TheHeadLooksAsFarAsItsWeightsAllow) {
  Ref<Transform> head = animator->lookAt.head = animator->GetTransform()->GetChild(0);
  animator->SetLookAtPosition({5, 0, 0});
  for (auto [weight, clamp, angle] : {std::array{1.f, 0.f, 90.f}, {0.5f, 0, 45}, {1, 0.875f, 22.5f}, {0, 0, 0}}) {
    animator->SetLookAtWeight(weight, 0, 1, 0, clamp);
    loop.Pass(0.1);
    EXPECT_NEAR(head->GetEulerAngles().y, angle, 0.05f);
    const Ref<Animator> copy = Copy(animator);
    loop.Step();
    EXPECT_EQ(copy->lookAt.head->GetEulerAngles().y, 0) << "The copy looks nowhere.";
  }
  animator->SetLookAtWeight(1);
  for (float x : {-0.5f, 0.5f}) {
    animator->SetLookAtPosition({x, -0.5f, -5});
    loop.Step();
    EXPECT_GT(head->GetForward().x * x, 0.49f) << "over its shoulder, and not overhead";
  }
}

TEST_F(AnimatorTest, WhatNoCameraSeesIsCulledAsAsked) {
  animator->controller->states = {{"A", Holding(4)}};
  animator->GetSceneObject()->AddComponent<SpriteRenderer>();
  animator->cullingMode = AnimatorCullingMode::CullCompletely;
  EXPECT_EQ(XAfter(0.25), 0);
  EXPECT_EQ(animator->GetCurrentState().pathHash, 0);
  animator->cullingMode = AnimatorCullingMode::CullUpdateTransforms;
  EXPECT_EQ(XAfter(0.25) + XAfter(0.25), 0);
  EXPECT_EQ(animator->GetCurrentState().normalizedTime, 0.25f);
  animator->cullingMode = AnimatorCullingMode::AlwaysAnimate;
  EXPECT_EQ(XAfter(0.25), 4);
}

TEST_F(AnimatorTest, ASkeletonsTracksCoverEachOtherAndTellOfTheirLoops) {
  auto skeleton = animator->GetSceneObject()->AddComponent<SkeletonAnimation>();
  skeleton->animations = {Holding(1), Holding(2)};
  skeleton->animations[0]->SetName("walk");
  skeleton->animations[1]->SetName("blink");
  skeleton->completed.Add([](const Ref<SkeletonTrackEntry>& entry) { heard.push_back(entry->animation->GetName()); });
  skeleton->SetAnimation(2, "blink", false);
  skeleton->SetAnimation(0, "walk", true);
  EXPECT_THROW(skeleton->SetAnimation(0, "fly", true), ArgumentException);
  loop.Pass(2.1);
  EXPECT_EQ(Take(), (Heard{"walk", "blink", "walk"}));
  EXPECT_EQ(XAfter(0.1), 2);
  skeleton->ClearTrack(2);
  EXPECT_EQ(XAfter(0.1), 1);
}

TEST_F(AnimatorTest, TheDirectorTellsReceiversAndKeepsTime) {
  auto director = animator->GetSceneObject()->AddComponent<Director>();
  director->GetRoot()->duration = 1;
  loop.Step(0.25);
  loop.Step(0.25);
  director->Notify(New<Marker>(), 5);
  EXPECT_EQ(Take(), (Heard{"marker 0 at 0.5 with 5"}));
  animator->GetComponent<Hearer>()->SetEnabled(false);
  director->Notify(New<Marker>());
  EXPECT_EQ(Take(), Heard());
  loop.Pass(1);
  EXPECT_EQ(director->GetRoot()->time, 1);
  EXPECT_FALSE(director->IsPlaying());
}

TEST_F(AnimatorTest, TheDirectorSendsWhatThePlayPasses) {
  auto director = animator->GetSceneObject()->AddComponent<Director>();
  director->timeline = DataAsset::Create<TimelineAsset>();
  for (double time : {0.625, 0.0, 0.25}) {
    director->timeline->markers.push_back(New<Marker>());
    director->timeline->markers.back()->time = time;
  }
  auto play = [&](int frames) {
    while (frames-- > 0) loop.Step(0.25);
    return Take();
  };
  EXPECT_EQ(play(5), (Heard{"marker 0 at 0.25", "marker 0.25 at 0.5", "marker 0.625 at 0.625"}));

  director->Play();
  EXPECT_EQ(play(2).size(), 2u) << "from the beginning";
  animator->GetComponent<Hearer>()->jumpTo = 0.25;
  EXPECT_EQ(play(2), (Heard{"marker 0.625 at 0.625", "marker 0.25 at 0.5"})) << "a jump at the end goes on playing";

  director->isLooping = true;
  EXPECT_EQ(play(1), (Heard{"marker 0.625 at 0.125", "marker 0 at 0.125"}));
}

}  // namespace rt
