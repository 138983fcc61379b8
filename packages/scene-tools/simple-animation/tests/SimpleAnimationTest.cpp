/*
 * Plays small animations on a real scene object in a stepped loop and checks where the object
 * stands after each frame. The fixture loads two of them, "Walk" and "Turn", before each test;
 * "FadeIn", "FadeOut" and "Press" come from the include library, which the first Load brings in.
 * One step of Frames is one animation frame at the default rate, so expected positions can be
 * worked out by hand. Anything logged fails the test at its end unless TakeLog has taken it.
 */
#include "scene-tools/simple-animation/SimpleAnimation.h"

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Button.h"
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/UIImage.h"
#include "scene-tools/simple-animation/SimpleAnimationCurveGen.h"
#include "scene-tools/simple-animation/SimpleAnimationDatabase.h"
#include "scene-tools/simple-animation/SimpleAnimationProperty.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Nimbo::SimpleAnim {

using rt::New, rt::Ref, rt::Vector2, rt::Vector3;
using Database = SimpleAnimationDatabase;
using CurveGen = SimpleAnimationCurveGen;

// Begins at -1, a value that no test sets, so that a call of SetAlpha shows.
class AlphaAdaptor : public rt::Component, public ISimpleAnimiationAlphaAdaptor {
  RT_LOCAL_OBJECT(AlphaAdaptor, rt::Component, ISimpleAnimiationAlphaAdaptor)
  float alpha = -1;
  float GetAlpha() override { return alpha; }
  void SetAlpha(float value) override { alpha = value; }
};

// The handles of "Walk" make its easing even, so that x tells the frame.
constexpr const char* kAnimations = R"([
  {"guid": "w", "name": "Walk",
   "varList": [{"key": "far", "value": 11.5}, {"key": "@step", "value": 3.9}, {"key": "@step", "value": 7}],
   "frames": [{"propName": 0, "Items": [
     {"frameIndex": 0, "rawValue": "0|1|0", "curveHandleRight": {"x": 0.33333334, "y": 0.33333334}},
     {"frameIndex": 23, "rawValue": "far * 2|1|0", "curveHandleLeft": {"x": -0.33333334, "y": -0.33333334}}]}]},
  {"guid": 7, "name": "Turn", "length": 0.5, "frames": [
     {"propName": "Position", "Items": [{"frameIndex": 2, "rawValue": "1|0|0"}, {"frameIndex": 6, "rawValue": "9|0|0"}]},
     {"propName": "Rotation", "Items": [{"rawValue": "0|30|0"}]},
     {"propName": "Scale", "items": [{"rawValue": "5|5|5"}]}]}])";

// Shared by all tests here. The loop and the log capture are declared before the box and the
// player, so they exist when those are made and outlast them.
struct SimpleAnimationTest : testing::Test {
  rt::TestLoop loop;
  rt::LogCapture log;
  Ref<rt::SceneObject> box = New<rt::SceneObject>();
  Ref<SimpleAnimation> player = box->AddComponent<SimpleAnimation>();
  int completions = 0;
  rt::Action<> count = [this] { ++completions; };

  SimpleAnimationTest() { Database::Load(kAnimations, "test"); }
  ~SimpleAnimationTest() {
    // Checked before the scene and the resources are cleared, so only what the test itself logged
    // counts.
    EXPECT_EQ(log.Lines(), std::vector<std::string>());
    rt::SceneManager::Reset();
    rt::Resources::Clear();
  }
  float X() const { return box->GetTransform()->GetLocalPosition().x; }
  void Frames(int frames) {
    // A 24th of a second matches the default frameRate of 24.
    for (int i = 0; i < frames; ++i) loop.Step(1.0 / 24);
  }
  // Tells whether anything was logged and forgets it. A test that provokes messages must call
  // this, or the destructor fails it.
  bool TakeLog() {
    const bool any = !log.Lines().empty();
    log.Clear();
    return any;
  }
};

// "Walk" lasts 24 frames, 0 to 23, and far * 2 is 11.5 * 2 = 23, so x equals the frame. The event
// at 3.9 is heard at frame 3; played in reverse, that frame comes at step 20. Of the two "@step"
// entries only the first is heard.
TEST_F(SimpleAnimationTest, PlaysFromJsonWithItsEventAndCompletionOnTime) {
  std::vector<std::string> heard;
  player->AddFrameEvent([&](auto&, auto& name, int frame) { heard.push_back(name + std::to_string(frame)); });
  player->Complete.Add([&](auto&) { heard.push_back("end"); });
  for (bool reverse : {false, true}) {
    heard.clear();
    completions = 0;
    player->Play("Walk", "test", count, reverse);
    for (int step = 0; step < 24; ++step) {
      EXPECT_NEAR(X(), reverse ? 23 - step : step, 1e-4);
      EXPECT_EQ(completions, step == 23);
      EXPECT_EQ(heard.empty(), step < (reverse ? 20 : 3));
      Frames(1);
    }
    EXPECT_EQ(heard, (std::vector<std::string>{"step3", "end"}));
    EXPECT_FALSE(player->GetIsPlaying());
  }
}

TEST_F(SimpleAnimationTest, OptionsPauseAndLoop) {
  const auto options = New<PlayOptions>();
  options->loop = true;
  options->speedOverride = 2;
  // With far at 23 the last key lies at 46, so x is twice the frame. Five steps at double speed
  // reach frame 10 and x = 20, even with the time scale at 0.
  options->variables = Variables{{"far", 23}};
  options->ignoreTimeScale = true;
  options->updateType = SimpleAnimation::UpdateType::LateStepUpdate;
  rt::Time::SetTimeScale(0);
  player->Play("Walk", options);
  Frames(5);
  player->Pause();
  Frames(5);
  EXPECT_NEAR(X(), 20, 1e-4);
  player->Play();
  // Seven steps of two frames lead from 10 to 24. Frame 23 and frame 0 share one moment in a loop,
  // so 24 is frame 1 and x is 2.
  Frames(7);
  EXPECT_NEAR(X(), 2, 1e-4) << "frame 1 follows the last";
  // The variables of the options do not change those of the animation: far is still 11.5 there.
  EXPECT_EQ(player->GetVariable("far", true)->value, 11.5f);
  player->speedOverride = INFINITY;
  // Infinite speed must neither hang the loop nor end the play.
  Frames(1);
  EXPECT_TRUE(player->GetIsPlaying());
  EXPECT_THROW(player->Play("Walk", Ref<PlayOptions>()), rt::ArgumentNullException);
}

TEST_F(SimpleAnimationTest, AnotherAnimationBeginsAndOneThatIsTurnedRoundGoesBackFromWhereItStands) {
  player->Play("Walk");
  Frames(9);
  EXPECT_NEAR(X(), 9, 1e-4);
  // The same animation turned round goes on from frame 9, so three frames later x is 6.
  player->Play("Walk", "", nullptr, true);
  EXPECT_NEAR(X(), 9, 1e-4);
  Frames(3);
  EXPECT_NEAR(X(), 6, 1e-4);
  player->Play("Turn", "", nullptr, false);
  EXPECT_EQ(player->GetCurrentFrameIndex(), 0);
  // "Turn" was played in between, so "Walk" now begins afresh, which in reverse means at its last
  // frame.
  player->Play("Walk", "", nullptr, true);
  EXPECT_NEAR(X(), 23, 1e-4);
}

TEST_F(SimpleAnimationTest, PhysicsStepsKeepThePaceWhateverTheLengthOfAFrame) {
  player->updateType = SimpleAnimation::UpdateType::FixedStepUpdate;
  player->SetData(Database::Find("Walk"), true);
  rt::Time::SetTimeScale(0.5f);
  for (bool unscaled : {false, true}) {
    player->ignoreTimeScale = unscaled;
    player->ReStart();
    // Five steps of 0.1 s are half a second: 12 frames unscaled, 6 at half time scale. Physics
    // steps need not end together with frames, hence the tolerance of about one frame.
    for (int i = 0; i < 5; ++i) loop.Step(0.1);
    EXPECT_NEAR(X(), unscaled ? 12 : 6, 1.01);
  }
}

TEST_F(SimpleAnimationTest, EasesBetweenKeysHoldsOutsideThemAndCountsFromTheKeptPose) {
  box->GetTransform()->SetLocalPosition({100, 0, 0});
  box->GetTransform()->SetEulerAngles({0, 40, 0});
  player->keepTransformValue = KeptTransformValue::KeepType(3);
  player->KeepTransformValue();
  player->Play("Turn");
  // The kept x of 100 is the base and the keys go from 1 at frame 2 to 9 at frame 6. At frame 3 a
  // quarter of the time has passed and the easing is 0.15625, so x is 100 + 1 + 8 * 0.15625 =
  // 102.25. Before the first key and after the last, x holds.
  for (float x : {101.f, 101.f, 101.f, 102.25f, 105.f, 107.75f, 109.f, 109.f}) {
    EXPECT_NEAR(X(), x, 1e-4);
    Frames(1);
  }
  EXPECT_NEAR(box->GetTransform()->GetEulerAngles().y, 70, 1e-3);
  // The Scale track of "Turn" spells its list "items" in lower case, which is not the field Items,
  // so the track has no keys and the scale stays.
  EXPECT_EQ(box->GetTransform()->GetLocalScale(), Vector3::One());

  // The copy takes over the kept pose, so it begins at 101 and 70 again rather than adding to
  // where the original stands.
  const auto copy = rt::Copy(player);
  copy->Play("Turn");
  EXPECT_NEAR(copy->GetTransform()->GetLocalPosition().x, 101, 1e-4);
  EXPECT_NEAR(copy->GetTransform()->GetEulerAngles().y, 70, 1e-3);

  const auto table = New<rt::SceneObject>()->GetTransform();
  box->GetTransform()->SetParent(table);
  table->SetEulerAngles({0, 90, 0});
  player->Play("Turn"), Frames(8);
  // 90 from the table, 40 from the kept pose and 30 from the track: the kept rotation is relative
  // to the parent.
  EXPECT_NEAR(box->GetTransform()->GetEulerAngles().y, 160, 1e-3) << "on a table that has turned";
}

// The parameters are taken by value, because a coroutine that is suspended must own what it uses
// after it resumes.
static rt::Task<> PlayBoth(Ref<rt::SceneObject> object, Ref<PlayOptions> options) {
  co_await SimpleAnimation::PlayAsync(object, "Turn", options);
  co_await SimpleAnimation::PlayAsync(object, "Walk", options);
}

TEST_F(SimpleAnimationTest, AwaitedPlaysFollowEachOtherAndNeverHang) {
  const auto options = New<PlayOptions>();
  options->onComplete = count;
  loop.Run(PlayBoth(box, options));
  EXPECT_EQ(completions, 2);
  EXPECT_EQ(X(), 23);
  // An unknown name ends at once, without a step of the loop. On a player the callback still
  // comes; the static call gives nothing and leaves the count at 3, as the last line checks.
  loop.Run(player->PlayAsync("Unknown", options), 0);
  EXPECT_EQ(completions, 3);
  EXPECT_FALSE(loop.Run(SimpleAnimation::PlayAsync(box, "Unknown", options), 0));

  // Both are started before either is awaited, so the second cancels the first. The second is
  // cancelled in turn when its event at frame 3 destroys the box.
  const auto replaced = player->PlayAsync(), destroyed = player->PlayAsync("Walk");
  EXPECT_THROW(loop.Run(replaced, 2), rt::OperationCanceledException);
  player->AddFrameEvent([&](auto&&...) { rt::DestroyImmediate(box); });
  EXPECT_THROW(loop.Run(destroyed, 20), rt::OperationCanceledException);
  // Even on a player whose object is gone, awaiting ends with the exception instead of waiting for
  // ever.
  EXPECT_THROW(loop.Run(player->PlayAsync(), 2), rt::OperationCanceledException);
  EXPECT_EQ(completions, 3);
}

TEST_F(SimpleAnimationTest, TheStaticPlayChoosesAPlayerAndCompletesTheOthers) {
  // A player with locked data is not given "Turn", so the static call uses another one on the same
  // object, and the callback of the first comes at that moment.
  player->lockData = true;
  player->Play("Walk", "", count);
  const auto second = SimpleAnimation::Play(box, "Turn");
  EXPECT_NE(second, player);
  EXPECT_EQ(completions, 1);
  const auto options = New<PlayOptions>();
  options->loop = true;
  // The first player still holds "Walk", so it is chosen again; it takes loop from the options,
  // and the second player stops.
  EXPECT_EQ(SimpleAnimation::Play(box, "Walk", options), player);
  EXPECT_TRUE(player->loop && !second->GetIsPlaying());
}

TEST_F(SimpleAnimationTest, RelativeValuesLeaveAnObjectWhereOthersPutItAndAsLargeAsItWas) {
  // The first track names no property and so falls back to Position. The Scale track has two parts
  // instead of three and must be logged without stopping the other tracks.
  Database::Load(R"([{"name": "Hop", "frames": [
    {"Items": [{"rawValue": "0|1|0"}, {"frameIndex": 23, "rawValue": "0|2|0"}]},
    {"propName": "Rotation", "Items": [{"rawValue": "0|10|0"}]},
    {"propName": "Scale", "Items": [{"rawValue": "1|1"}]}]}])",
                 "pond");
  const auto transform = box->GetTransform();
  transform->SetLocalPosition({5, 2, 0});
  transform->SetLocalScale({2, 2, 2});
  player->keepTransformValue = KeptTransformValue::KeepType(7);
  player->triggerType = TriggerType::Created;
  player->SetData(Database::Find("Hop"), true);
  const auto copy = rt::Copy(player)->GetTransform();
  EXPECT_TRUE(TakeLog()) << "of the damaged track";
  // The copy starts as soon as it is made, and its first value is added to the kept position: 2 +
  // 1 = 3.
  EXPECT_EQ(copy->GetLocalPosition(), (Vector3{5, 3, 0}));
  copy->SetLocalPosition({9, 3, 0});
  copy->SetLocalEulerAngles({90, 10, 0});
  Frames(23);
  EXPECT_TRUE(TakeLog());
  // Something else has moved the copy to x = 9, and that stays. Only y goes on, from 3 to 4, as
  // the track rises from 1 to 2.
  EXPECT_NEAR(rt::Distance(copy->GetLocalPosition(), {9, 4, 0}), 0, 1e-4);
  // Tilted by 90 degrees from outside, the copy still looks straight down, since the track only
  // turns it about its own axis.
  EXPECT_LT(copy->GetForward().y, -0.999f);
  rt::DestroyImmediate(copy->GetSceneObject());

  for (auto keep : {KeptTransformValue::None, KeptTransformValue::Scale}) {
    player->keepTransformValue = keep;
    player->Play("Press"), Frames(2);
    EXPECT_NEAR(transform->GetLocalScale().x, 1.8f, 1e-4);
    // "FadeOut" cuts the press off while the scale is 1.8. It finds nothing here that has an
    // alpha, and what it logs is taken away.
    player->Play("FadeOut"), TakeLog();
    player->Play("Press"), Frames(6);
    // The second press must count from 2, not from the 1.8 that the first one left.
    EXPECT_EQ(transform->GetLocalScale(), (Vector3{2, 2, 2})) << "although the first press was cut off";
  }
}

TEST_F(SimpleAnimationTest, ACopyStartsByItsOwnTriggerAlone) {
  using enum TriggerType;
  box->AddComponent<rt::Button>();
  player->SetData(Database::Find("Walk"), true);
  for (TriggerType trigger : {Manual, PointerDown, PointerClick, ButtonClick, Created, Enabled}) {
    player->triggerType = trigger;
    const auto copy = rt::Copy(player);
    // Stops the copy after looking, so that each check starts from a player at rest.
    const auto started = [&] {
      const bool playing = copy->GetIsPlaying();
      copy->Stop();
      return playing;
    };
    EXPECT_EQ(copy->GetAnimName(), "Walk");
    // Copying both creates and enables the object, so these two triggers start it without further
    // input.
    EXPECT_EQ(started(), trigger == Created || trigger == Enabled);
    copy->OnPointerDown(nullptr);
    EXPECT_EQ(started(), trigger == PointerDown);
    copy->OnPointerClick(nullptr);
    EXPECT_EQ(started(), trigger == PointerClick);
    copy->GetComponent<rt::Button>()->onClick->Invoke();
    EXPECT_EQ(started(), trigger == ButtonClick);
  }
}

TEST_F(SimpleAnimationTest, TheQueueServesInOrderAndLeavesNewerCurvesAlone) {
  EXPECT_EQ(CurveGen::GeneratePartial({}, {.frameIndex = 2}),
            (EasingSamples{{0.296875f, 0.15625f}, {0.5f, 0.5f}, {0.703125f, 0.84375f}, {1, 1}}));
  CurveGen::MaxConcurrentGens = 1;
  std::string served;
  for (char mark : {'a', 'b', 'c'})
    CurveGen::Generate(New<SimpleAnimationData>(), [&, mark](auto&) { served += mark; });
  for (const char* expected : {"a", "ab", "abc"}) {
    Frames(1);
    EXPECT_EQ(served, expected);
  }
  // The queue ran empty in the third frame, and the worker removed itself in that same frame.
  EXPECT_FALSE(SimpleAnimationCurveGenScript::GetHasInstance());
  player->SetData(Database::Find("Walk"));
  player->Play("Turn");
  Frames(3);
  // 1 + 8 * 0.15625 at frame 3 is the easing of "Turn", so setting "Walk" just before must not
  // have put other curves in its place.
  EXPECT_EQ(X(), 2.25f);

  player->SetData(Database::Find("Walk"));
  SimpleAnimation::Play(New<rt::SceneObject>(), "Walk");
  Frames(2);
  // Both players use the same stored record. The first was at frame 3 when its data changed, and
  // two more steps bring it to 5.
  EXPECT_NEAR(X(), 5, 1e-4) << "it goes on although the other player has taken its place in the queue";
}

TEST_F(SimpleAnimationTest, TheDatabaseKeepsReplacesAndSurvivesDamagedTexts) {
  using enum Database::LoadStrategy;
  const auto walk = Database::Find("Walk");
  Database::Load(kAnimations, "test", DontOverride);
  // Broken JSON, an empty text and valid JSON that is no array are all refused. The strategy is
  // ClearBeforeLoad, so finding the same "Walk" below also proves that the group was not cleared.
  for (const char* text : {"", "[{\"name\": ]", "{}", "5", "<html>"}) {
    EXPECT_THROW(Database::Load(text, "test", ClearBeforeLoad), rt::InvalidDataException) << text;
    EXPECT_TRUE(TakeLog());
  }
  EXPECT_THROW(Database::Load("[]", ""), rt::ArgumentException);
  const std::string marked = "\xEF\xBB\xBF[]";
  // The mark in front of the array must not disturb the decoding. An empty array adds nothing, and
  // the default strategy removes nothing.
  Database::Load(std::span(reinterpret_cast<const uint8_t*>(marked.data()), marked.size()), "test");
  EXPECT_EQ(Database::Find("Walk"), walk);
  EXPECT_FALSE(Database::Find("Walk", "other"));
  Database::Load(kAnimations, "test", Override);
  // The new record takes the place of the old one, but the reference held here keeps the old one
  // alive for the clone below.
  EXPECT_NE(Database::Find("Walk"), walk);
  // The null and the record whose length is a text are logged and left out; the third element is
  // loaded all the same.
  Database::Load(R"([null, {"guid": 1, "length": "long"}, {"name": "FadeIn", "length": 0.0625}])", "test",
                 ClearBeforeLoad);
  EXPECT_TRUE(TakeLog());
  EXPECT_FALSE(Database::Find("Walk"));
  // Without a group name the include library is searched first, so its "FadeIn" hides the one in
  // "test".
  EXPECT_EQ(Database::Find("FadeIn")->guid, "include.fade-in");
  EXPECT_EQ(Database::Find("FadeIn", "test")->GetFramesTotal(), 2);
  const auto clone = walk->DeepClone();
  EXPECT_NE(clone, walk);
  EXPECT_EQ(clone->frames.at(0).Items.at(1).curveHandleLeft, walk->frames[0].Items[1].curveHandleLeft);
}

TEST_F(SimpleAnimationTest, DamagedAnimationsAreReportedAndLeaveTheObjectFinite) {
  // Puts the value into the second key, at frame 9. The other argument adds further fields to that
  // key, so it has to begin with a comma.
  const auto keys = [](std::string value, std::string more = "") {
    return R"("frames": [{"Items": [{"rawValue": "-3|0|0"}, {"frameIndex": 9, "rawValue": ")" + value + "\"" + more +
           "}]}]";
  };
  // The cases cover results that are not finite, missing parts, failing expressions, deep nesting,
  // a handle too large for the easing, useless frame rates, two tracks of one property, an unknown
  // property, and keys 4,000,000,000 frames apart.
  for (const std::string& fields : std::vector<std::string>{
           keys("0/0|1/0|"), keys("1|2"), keys("what|(|1"), keys(std::string(5000, '(') + "|0|0"),
           keys("900|0|0", R"(, "curveHandleLeft": {"y": 300000000000000000000000000000000000000.0})"),
           R"("frameRate": -1)", R"("frameRate": 0)", R"("frames": [{}, {}])",
           R"("frames": [{"propName": 9, "Items": [{}]}])",
           R"("frames": [{"Items": [{"frameIndex": -2000000000}, {"frameIndex": 2000000000}]}])"}) {
    Database::Load("[{\"name\": \"Bad\", " + fields + "}]", "bad", Database::LoadStrategy::ClearBeforeLoad);
    player->Stop();
    // Play may throw or merely log. The guard turns the first into the second, so one check serves
    // both.
    rt::Guarded([&] { player->Play("Bad"); });
    Frames(4);
    EXPECT_TRUE(TakeLog()) << fields;
    // The sum is finite only if both coordinates are.
    EXPECT_TRUE(std::isfinite(X() + box->GetTransform()->GetLocalPosition().y)) << fields;
  }
}

TEST_F(SimpleAnimationTest, AlphaGoesToTheAdaptorElseTheGraphicElseTheMaterial) {
  const auto& alpha = *SimpleAnimationPropertyMapping::GetMappings().at(SimpleAnimationProps::Alpha);
  // The bare box has nothing that holds an alpha, so the value is dropped with a warning.
  alpha.ApplyTo(box, 0.5f);
  EXPECT_TRUE(TakeLog());
  const auto renderer = box->AddComponent<rt::MeshRenderer>();
  const auto shared = New<rt::Material>(rt::Shader::Find("Sprites/Default"));
  renderer->SetSharedMaterial(shared);
  alpha.ApplyTo(box, 0.5f);
  EXPECT_EQ(alpha.GetRawValue(alpha.ReadFrom(box)), "0.5");
  const auto image = box->AddComponent<rt::UIImage>();
  loop.Run(player->PlayAsync("FadeOut"));
  const auto group = New<rt::SceneObject>()->AddComponent<rt::CanvasGroup>();
  alpha.ApplyTo(group->GetSceneObject(), 0.25f);
  EXPECT_EQ(alpha.GetRawValue(alpha.ReadFrom(group->GetSceneObject())), "0.25");
  const auto adaptor = box->AddComponent<AlphaAdaptor>();
  // The blend passes its end, 0 + 1 * 1.5, and the adaptor gets 1.5 unclamped.
  alpha.ApplyTo(box, 0.f, 1.f, 1.5f);
  // Each target still has what it got while it was first in line: the material of the renderer
  // 0.5, the image 0 from "FadeOut". The shared material was never written to and keeps 1.
  EXPECT_EQ(shared->GetColor().a, 1);
  EXPECT_EQ(renderer->GetMaterial()->GetColor().a, 0.5f);
  EXPECT_EQ(image->GetColor().a, 0);
  EXPECT_EQ(adaptor->alpha, 1.5f);
  // The literal 1 is boxed as an int, which a float property refuses.
  EXPECT_THROW(alpha.ApplyTo(box, 1), rt::ArgumentException);
}

}  // namespace Kestrum::Nimbo::SimpleAnim
