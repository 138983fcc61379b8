/*
 * Runs animators, playable graphs and clip events in a simulated game loop and judges them by
 * where objects stand and what their callbacks write. The clips move x evenly, so a position tells
 * both which clip plays and how far it has come. The first fixture gives a test its own folders,
 * loop and log; the second also packs clips into a catalog and loads them back. A step of no
 * length often comes before time is passed, so that a state or clip that was asked for begins at
 * 0.
 */
#include "engine/animation/Animator.h"
#include "engine/animation/SkeletonAnimation.h"
#include "engine/assets/Assets.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Text.h"
#include "foundation/union/DidavUrezi.h"
#include "games-2d/animation/AnimationPlayable.h"
#include "games-2d/animation/AnimationPreviewPlayable.h"
#include "games-2d/animation/AnimatorExtension.h"
#include "games-2d/events/AccessExtensions.h"
#include "games-2d/framework/tests/Named.h"
#include "games-2d/screens/TopTips.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/assets/AssertLoader.h"
#include "services-2d/assets/CatalogKit.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Modules::Animators {
namespace {

using AnimationPlayable::MainAnimationPlayableController;
using AnimationPreview::AnimationSyncData;
using AnimationPreview::AnimationSyncDataAsset;
using Functions = AnimatorExtension;

// Moves the object's x at a speed.
rt::Ref<rt::AnimationClip> MakeClip(const std::string& name, float speed, float length = 10) {
  // At time t the clip puts x at speed * t: with speed 3 and length 2 it ends at 6. Tests can
  // therefore read the elapsed time from the position.
  const auto clip = rt::New<rt::AnimationClip>();
  clip->SetName(name);
  clip->length = length;
  clip->tracks = {{"", "rt.Transform", "localPosition.x", rt::AnimationCurve::Linear(0, 0, length, speed * length)}};
  return clip;
}

class AnimationTest : public testing::Test {
 protected:
  ~AnimationTest() override {
    // The body runs before the members go, so the loop and the log still exist while the scene
    // objects and then the assets are taken down.
    rt::SceneManager::Reset();
    rt::Assets::TearDown();
  }
  static rt::Ref<rt::Animator> AddAnimator(const std::string& name, const rt::Ref<rt::Animator>& parent = nullptr) {
    const auto object = rt::New<rt::SceneObject>(name);
    if (parent) object->GetTransform()->SetParent(parent->GetTransform(), false);
    return object->AddComponent<rt::Animator>();
  }
  static float X(const rt::Ref<rt::Component>& part) { return part->GetTransform()->GetLocalPosition().x; }
  // An animator with the states "walk" and "jump", of two seconds each.
  static rt::Ref<rt::Animator> MakeWalker() {
    // Each walker gets a controller and clips of its own, so figures share clip events only where
    // a test hands one controller to several.
    const auto animator = AddAnimator("Hero");
    animator->controller = rt::New<rt::AnimatorController>();
    animator->controller->states = {{"walk", MakeClip("walk", 1, 2)}, {"jump", MakeClip("jump", 3, 2)}};
    return animator;
  }
  // Hears one moment of the clip, and asks for one of "jump" within that call.
  static void HearTwice(const rt::Ref<rt::Animator>& hero, const char* clip, float first, float next,
                        std::string& heard) {
    // These run after HearTwice has returned. The caller's hero and heard are held by reference
    // and must outlive the calls, while next and hearNext are copied.
    const auto hearNext = [&heard] { heard += "b"; };
    const auto hearFirst = [&hero, &heard, next, hearNext] {
      heard += "a";
      Functions::AddAnimationEvent(hero, "jump", next, hearNext, 1);
    };
    Functions::AddAnimationEvent(hero, clip, first, hearFirst, 1);
  }

  test::TempAppFolders app;
  rt::TestLoop loop;
  rt::LogCapture log;
};

TEST_F(AnimationTest, APreviewSwitchesAtTheNextEvaluation) {
  using Util = AnimationPreview::AnimationPreviewPlayableUtil;
  const auto animator = AddAnimator("figure");
  const auto graph = Util::CreateGraph("figure", rt::GraphTimeMode::Manual);
  const auto player = Util::CreatePlayAnimationPlayable(graph, {MakeClip("a", 1), MakeClip("b", 2), MakeClip("c", 3)});
  EXPECT_EQ(Util::CreatePlayableOutput(graph, player, animator, "out")->name, "out");
  Util::PlayGraph(graph);
  auto weights = [&] {
    std::string text;
    for (int i = 0; i < 3; ++i) text += std::to_string(int(player->GetMixPlayable()->GetInputWeight(i)));
    return text;
  };
  // Nothing has been asked for yet, so an evaluation leaves all three inputs without weight.
  graph->Evaluate(1);
  EXPECT_EQ(weights(), "000");
  Util::PlayAnimation(player, "b");
  EXPECT_EQ(weights(), "000");
  graph->Evaluate(1);
  EXPECT_EQ(weights(), "010");
  EXPECT_FLOAT_EQ(X(animator), 0) << "it begins now";
  // Clip b moves 2 a second, so two seconds after its start x is 4. One more second makes it 6,
  // which shows that the unknown name left it playing.
  graph->Evaluate(2);
  EXPECT_FLOAT_EQ(X(animator), 4);
  Util::PlayAnimation(player, "nothing");
  graph->Evaluate(1);
  EXPECT_FLOAT_EQ(X(animator), 6);
  Util::PlayAnimation(player, "c");
  graph->Evaluate(1);
  EXPECT_EQ(weights(), "001");
  EXPECT_EQ(player->GetClipPlayables()[1]->time, 0);
  EXPECT_FALSE(player->GetClip("nothing"));
  EXPECT_EQ(player->AddClipPlayable(nullptr), -1);
  // The graph was made with three clips and now takes a fourth. The first evaluation starts it at
  // 0, and the second moves it for 2 seconds at speed 4, to 8.
  player->AddClipPlayable(MakeClip("late", 4));
  Util::PlayAnimation(player, "late");
  graph->Evaluate(1), graph->Evaluate(2);
  EXPECT_FLOAT_EQ(X(animator), 8);
  graph->Destroy();
  // The player outlives its graph here. The request has no result to check; it just has to return.
  Util::PlayAnimation(player, "a");
}

// Clips come from the addresses in the character's data.
class CharacterTest : public AnimationTest {
 protected:
  CharacterTest() {
    Zaziv::DidavUrezi::SetAppConfig(rt::New<Zaziv::AppConfig>());
    App::SubAppManageUtil::CheckInit();
    Addressable::CatalogKit::Initialize();
    Addressable::AssertLoader::GetInstance();
    // The first pair gives the list its type. Both tangents equal the speed, so the curve is
    // straight: run goes from 0 to 20 in 10 seconds. The clip's own name is "run cycle", which
    // differs from the key "run" that the test uses.
    for (auto [name, speed] : {std::pair("walk", 1), {"run", 2}, {"tail", 5}}) {
      app.Write(std::string("content/") + name + ".asset", fmt::format(R"(rt.AnimationClip "{2} cycle"
  length: 10
  tracks:
    - component: "rt.Transform"
      property: "localPosition.x"
      curve: {{keys: [{{time: 0 value: 0 outTangent: {0}}} {{time: 10 value: {1} inTangent: {0}}}]}}
)",
                                                                       speed, speed * 10, name));
    }
    // Packing needs the files written above, and the catalog needs the pack. ASSERT cannot be used
    // in a constructor, so a failure is recorded and the test still runs.
    EXPECT_TRUE(PackModule("farm", app / "content", app / "data/farm"));
    loop.Run(Addressable::CatalogKit::LoadCatalogAsync(app / "data/farm/catalog_ab.json", "farm"));

    hero = AddAnimator("Hero");
    tail = AddAnimator("TailVariant", hero);
    AddAnimator("Shadow", hero);
    const auto data = hero->GetSceneObject()->AddComponent<AnimationSyncData>();
    data->data = rt::New<AnimationSyncDataAsset>();
    // The outer list goes by figure: the character, TailVariant, then the variant it lacks. A
    // layer picks a clip by index for each of them: "go" takes entry 0 everywhere, "hurry" takes
    // entry 1 for the character alone, and the 7 in "odd" is past the end.
    data->data->clipStates = {{{{"walk", "", "walk.asset"}, {"run", "", "run.asset"}}},
                              {{{"tail", "", "tail.asset"}}},
                              {{{"none", "", "none.asset"}}}};
    // The data knows a second variant, which this character lacks, and a clip that is not there.
    data->data->animLayers = {{"go", {{0}, {0}, {0}}}, {"hurry", {{1}}}, {"odd", {{7}}}};
  }
  rt::Ref<rt::Animator> hero, tail;
};

TEST_F(CharacterTest, ALayerPlaysOnTheCharacterAndItsVariants) {
  const auto main = Functions::AddAnimationPlayableController(hero);
  // Before there is a graph, Play has to refuse even a layer that the data knows.
  EXPECT_FALSE(main->Play("go"));
  for (const char* step : {"Init", "CreatePlayableGraph"})  // as scripts reach it
    Framework::ExtensionMethods::AccessExtensions::Invoke(main, step, {});
  EXPECT_TRUE(main->graph);
  Functions::InitGraph(hero);
  EXPECT_EQ(main->graph->name, "my_Hero");
  // Shadow is a child with an animator too, but gets no controller. The check is fatal because the
  // first entry is read further down.
  ASSERT_EQ(main->subPlayableControllers.size(), 1u);
  EXPECT_EQ(main->GetDefaultAnimationLayerName(), "go");
  EXPECT_EQ(main->GetClipNameByLayerName("hurry"), "run");
  EXPECT_EQ(main->GetLayerNameByClipName("run"), "hurry");

  EXPECT_TRUE(main->Play("go"));
  // The empty step starts both clips at 0; one second then takes walk to 1 and tail to 5.
  loop.Step(0);
  loop.Pass(1);
  EXPECT_NEAR(X(hero), 1, 0.01);
  EXPECT_NEAR(X(tail), 5, 0.01);
  int steps = 0;
  Functions::AddAnimationEvent(hero, "run", 0.5f, [&] { ++steps; });
  EXPECT_TRUE(main->Play("hurry"));
  // After this second, run has moved 2 from its own start, while tail has been going for two
  // seconds and stands at 5 * 2 = 10.
  loop.Step(0);
  loop.Pass(1);
  EXPECT_EQ(steps, 1) << "asked for before the clip was played";
  EXPECT_NEAR(X(hero), 2, 0.01);
  EXPECT_NEAR(X(tail), 10, 0.01) << "a variant without the layer goes on";
  EXPECT_TRUE(main->Play("go"));
  loop.Step(0);
  loop.Pass(1);
  EXPECT_NEAR(X(hero), 1, 0.01) << "it begins anew";
  EXPECT_EQ(main->getCurrentRunClip()->GetName(), "walk cycle");
  EXPECT_EQ(main->GetanimationClipsArray().size(), 2u);

  // Three ways to fail, told apart by their logs: a layer whose index has no clip, a key without
  // an address, and a key whose address has no asset.
  EXPECT_FALSE(main->Play("odd"));
  EXPECT_TRUE(log.Contains("播放动画失败, 找不到动画层:odd"));
  main->PlayClipAnimation("fly");
  EXPECT_TRUE(log.Contains("动画数据找不到:fly"));
  (*main->animKeyDic)["fly"] = "fly.asset";
  main->PlayClipAnimation("fly");
  EXPECT_TRUE(log.Contains("加载AnimationClip失败, fly"));
  // The stop is asked of the character, but the variant's x is watched: its graph has to halt and
  // go on together with the main one.
  Functions::GraphStop(hero);
  const float before = X(tail);
  loop.Pass(1);
  EXPECT_EQ(X(tail), before);
  Functions::GraphPlay(hero);
  loop.Pass(1);
  EXPECT_GT(X(tail), before);

  const auto label = rt::New<rt::SceneObject>("label");
  label->GetTransform()->SetParent(hero->GetTransform(), false);
  const auto name = test::Add(label, "Kestrum.Modules.Animators.ShowAnimationName");
  test::Write(name, "textCpmt", label->AddComponent<rt::Text>());
  // A negative x scale mirrors the figure. The label has to answer with a negative x of its own,
  // as -2 * -1 is positive again and the text stays readable.
  hero->GetTransform()->SetLocalScale({-2, 2, 1});
  loop.Step();
  loop.Step();
  EXPECT_EQ(label->GetTransform()->GetLocalScale(), rt::Vector3(-1, 1, 0.5f));

  // The list takes its own references before the destroy, as main cannot be asked afterwards. Once
  // the frame has ended they must test false, the variant's graph included.
  const auto graphs = {main->graph, main->subPlayableControllers[0]->graph};
  rt::Destroy(main);
  loop.Step();
  for (const auto& graph : graphs) EXPECT_FALSE(graph);
  EXPECT_FALSE(tail->GetComponent<AnimationPlayable::AnimationPlayableController>());
}

TEST_F(AnimationTest, ScriptsGoToStatesAndHearOfMoments) {
  const auto hero = MakeWalker();
  // A share of 1.5 is cut to 0.999, just short of the end, and passing time must not move it from
  // there.
  Functions::GotoAndStop(hero, "jump", 1.5f);
  loop.Pass(0.1);
  EXPECT_NEAR(hero->GetCurrentState().normalizedTime, 0.999, 1e-4);
  loop.Pass(0.1);
  EXPECT_NEAR(hero->GetCurrentState().normalizedTime, 0.999, 1e-4);
  EXPECT_TRUE(Functions::IsPlayAnimation(hero, "jump"));
  EXPECT_TRUE(Functions::GetClip(hero, "jump", 0));
  EXPECT_FALSE(Functions::GetClip(hero, "fly"));
  EXPECT_TRUE(log.Contains("找不到该动画：fly"));
  // A quarter of the 2-second clip is 0.5 seconds, and at speed 2 each half second of the loop
  // covers a whole second of the clip.
  Functions::GotoAndPlay(hero, "walk", 0.25f, -1, 2);
  loop.Step(0);

  std::string heard;
  Functions::AddAnimationEvent(hero, "walk", 1, [&] { heard += "a"; });
  Functions::AddAnimationEndEvent(hero, "walk", [&] { heard += "b"; });
  const auto listener = Functions::AddAnimationEvent(
      hero, "walk", 1, [&] { heard += "c"; }, 3, false);
  const auto walk = Functions::GetClip(hero, "walk");
  // The two registrations at 1 second share one event on the clip, and the end adds the second.
  // The static list below is not thinned out in that way: it has an entry for each of the three
  // registrations.
  EXPECT_EQ(walk->events.size(), 2u);
  EXPECT_TRUE(Functions::hasEventInClipNameAndTime(walk, 2, "DoAction"));
  EXPECT_EQ(AnimationEventListener::clips.size(), 3u);
  // The clip goes from 0.5 to 1.5 and passes 1, where "c" joins "a" instead of replacing it. The
  // next half second passes the end at 2.
  loop.Pass(0.5);
  EXPECT_EQ(heard, "ac") << "at one second";
  loop.Pass(0.5);
  EXPECT_EQ(heard, "acb") << "at the end";
  EXPECT_EQ(listener->Times, 2);

  const auto once = Functions::AddAnimationEvent(
      hero, "jump", 0.5f, [&](const std::string& text) { heard = text; }, R"({"animationName":"jump"})", 1);
  // These two put bare events on the clip. The play below passes 0.25 and 0.3 before it stops at
  // 0.4, and neither may change what was heard.
  Functions::AddAnimationEvent(hero, "jump", "DoStringAction", 0.25f, R"({"animationName":"fly"})");
  Functions::AddAnimationEvent(hero, "jump", "DoStringAction", 0.3f, "no json");
  Functions::GotoAndPlay(hero, "jump", 0);
  loop.Step(0);
  loop.Pass(0.4);
  EXPECT_EQ(heard, "acb");
  loop.Pass(0.2);
  EXPECT_EQ(heard, R"({"animationName":"jump"})");
  // The listener had one call to make and goes at the end of the frame, so its reference tests
  // false only after this step.
  loop.Step();
  EXPECT_FALSE(once);

  // The last call asks for the next moment.
  heard.clear();
  // The clip stands a little past 0.6, so 1.2 seconds take it over both 1 and 1.5. The
  // registration made inside the first call has to be in force half a second later.
  HearTwice(hero, "jump", 1, 1.5f, heard);
  loop.Pass(1.2);
  EXPECT_EQ(heard, "ab");
  // Scripts reach the functions both as methods of the animator and as statics. The actions are
  // called by hand, without passing time: "x" and "z" are written, and Once leaves Times at 1.
  const auto lua = rt::New<rt::LuaEnvironment>();
  const auto seen = lua->DoString(R"(
    local hero, functions, heard = ..., Kestrum.Modules.Animators.AnimatorExtension, ''
    hero:AddAnimationEvent('jump', 1, function() heard = heard .. 'x' end, 2).Action()
    local listener = functions.AddAnimationEvent(hero, 'jump', 1, function(text) heard = heard .. text end, 'y')
    listener.StringAction('z')
    listener:Once()
    return heard .. listener.Times)",
                                  "test", nullptr, {rt::Box(hero)});
  EXPECT_EQ(seen.at(0).ToString(), "xz1");
  const auto jump = Functions::GetClip(hero, "jump");
  // Unloading another scene runs the same cleanup, but jump still belongs to a living animator and
  // keeps its events. Once the hero's scene is replaced, the events and the static list are both
  // emptied.
  rt::SceneManager::UnloadSceneAsync(rt::SceneManager::CreateScene("popup"));
  loop.Pass(0.1);
  EXPECT_FALSE(jump->events.empty()) << "the hero is still there";
  rt::SceneManager::LoadScene("__Empty__");
  EXPECT_TRUE(jump->events.empty());
  EXPECT_TRUE(AnimationEventListener::clips.empty());
}

TEST_F(AnimationTest, AMomentGoesWithItsListener) {
  const auto hero = MakeWalker();
  const auto walk = Functions::GetClip(hero, "walk");
  walk->isLooping = true;
  // This event belongs to the clip and not to a registration. The object's AnimEventListener gets
  // it with a text that was never registered, which must not log an error, and the event has to
  // outlast the cleanup of the others.
  walk->AddEvent({1.9f, "OnAnimEvent", "its own"});
  AnimEventListener::Get(hero->GetSceneObject());
  loop.Step(0);
  std::string heard;
  Functions::AddAnimationEvent(
      hero, "walk", 0.5f, [&] { heard += "a"; }, 1);
  // The clip is 2 seconds long and loops, so it passes 0.5 once and comes to rest near 0.1 of its
  // second round.
  loop.Pass(2.1);
  Functions::AddAnimationEvent(
      hero, "walk", 1.5f, [&] { heard += "b"; }, 1);
  // From 0.1 to 1.0 the clip crosses 0.5 again. The first listener is used up and the new one
  // waits for 1.5, so nothing may be heard.
  loop.Pass(0.9);
  EXPECT_EQ(heard, "a") << "at the time of the first one";
  loop.Pass(2.5);
  EXPECT_EQ(heard, "ab");
  // Both registered moments have left the clip with their listeners; the one at 1.9 remains.
  EXPECT_EQ(walk->events.size(), 1u);

  // The call itself waits for another clip, while this one goes on.
  heard.clear();
  // Both moments are at 0.5, but of different clips. Walk crosses 0.5 more than once in the next 5
  // seconds, and after the first time it must not set off the callback that waits for jump.
  HearTwice(hero, "walk", 0.5f, 0.5f, heard);
  loop.Pass(5);
  EXPECT_EQ(heard, "a");
  Functions::GotoAndPlay(hero, "jump", 0);
  loop.Pass(0.7);
  EXPECT_EQ(heard, "ab");
  EXPECT_EQ(log.Lines(rt::LogType::Error), std::vector<std::string>());
}

TEST_F(AnimationTest, FiguresThatShareAClipHearOfTheirOwnMoments) {
  const auto bear = MakeWalker(), pig = MakeWalker(), fox = MakeWalker();
  // One controller means one walk clip, so a moment added for any of the three is passed by all of
  // them.
  pig->controller = fox->controller = bear->controller;
  // They start in jump, so that a figure passes the moments of walk only when it is its turn.
  for (const auto& each : {bear, pig, fox}) Functions::GotoAndPlay(each, "jump", 0);
  std::string heard;
  // The bear's calls are without end and the pig's come once. Both ask for 0.75, which is where
  // the end of one registration could take the other's moment along.
  for (float time : {0.25f, 0.75f})
    Functions::AddAnimationEvent(bear, "walk", time, [&heard, time] { heard += fmt::format("bear {} ", time); });
  for (float time : {0.5f, 0.75f}) {
    Functions::AddAnimationEvent(
        pig, "walk", time, [&heard, time] { heard += fmt::format("pig {} ", time); }, 1);
  }
  // Plays the first second of walk on one figure, sends it back to jump and returns what was
  // heard, leaving the text empty for the next turn.
  auto play = [&](const rt::Ref<rt::Animator>& figure) {
    Functions::GotoAndPlay(figure, "walk", 0);
    loop.Step(0);
    loop.Pass(1);
    Functions::GotoAndPlay(figure, "jump", 0);
    return std::exchange(heard, "");
  };
  // The order in which the two operands run is not fixed, but whichever comes first returns the
  // text and the other returns nothing, so the sum is the same.
  EXPECT_EQ(play(pig) + play(pig), "pig 0.5 pig 0.75 ");
  EXPECT_EQ(play(bear), "bear 0.25 bear 0.75 ") << "what the pig has heard last";
  // The fox has no listener of its own. It still passes the bear's moments on the shared clip, and
  // this must neither call anyone nor log an error.
  EXPECT_EQ(play(fox), "");
  EXPECT_EQ(log.Lines(rt::LogType::Error), std::vector<std::string>());
}

TEST_F(AnimationTest, MomentsAreKeptByClipTimeAndArgument) {
  const auto hero = MakeWalker();
  const auto walk = Functions::GetClip(hero, "walk");
  const auto listener = AnimEventListener::Get(hero->GetSceneObject());
  EXPECT_EQ(AnimEventListener::Get(hero->GetSceneObject()), listener);
  EXPECT_FALSE(AnimEventListener::Get(nullptr));
  std::string heard;
  auto hear = [&](const char* name) { return [&heard, name] { heard += name; }; };
  EXPECT_TRUE(listener->AddEvent1("walk", 0.5f, hear("a")));
  EXPECT_TRUE(listener->AddEvent1("walk", 0.5f, hear("b")));
  EXPECT_EQ(walk->events.size(), 1u);
  // Same clip and time, but two arguments, so these count as two moments: with the shared one at
  // 0.5 the clip has three events. Each callback writes "!" only if it is given its own argument.
  for (const rt::Ref<rt::Object>& each : {rt::Ref<rt::Object>(hero), rt::Ref<rt::Object>(walk)}) {
    listener->AddEvent2(
        "walk", 0.55f, [&heard, each](rt::Ref<rt::Object> given) { heard += given == each ? "!" : "?"; }, each);
  }
  EXPECT_EQ(walk->events.size(), 3u);
  EXPECT_FALSE(listener->AddEvent1("fly", 0, hear("x")));
  EXPECT_TRUE(log.Contains("not found animation clip #fly# on SceneObject #Hero#"));
  // 0.6 seconds reach past 0.55, the latest moment used here, and stay within the first round of
  // the clip.
  auto play = [&] {
    Functions::GotoAndPlay(hero, "walk", 0);
    loop.Step(0);
    loop.Pass(0.6);
    return std::exchange(heard, "");
  };
  EXPECT_EQ(play(), "ab!!");
  EXPECT_TRUE(listener->AddEvent1("walk", 0.25f, hear("c")));
  // Only 0.5 is named, yet the two callbacks at 0.55 go as well, which leaves the new one at 0.25.
  listener->RemoveEvent("walk", 0.5f);
  EXPECT_EQ(play(), "c") << "0.55 begins with 0.5";
  listener->RemoveEvent("walk");
  EXPECT_EQ(play(), "");
  // The removals took the callbacks but not the clip's events. Adding at 0.5 again must use the
  // event that is there, as a second one would give "dd".
  EXPECT_TRUE(listener->AddEvent1("walk", 0.5f, hear("d")));
  EXPECT_EQ(play(), "d") << "the clip has kept the moment";
}

TEST_F(AnimationTest, LabelsTellWhatASkeletonPlays) {
  const auto eye = rt::New<rt::SceneObject>("eye");
  eye->SetTag("MainCamera");
  const auto camera = eye->AddComponent<rt::Camera>();
  camera->SetIsOrthographic(true);
  camera->SetOrthographicSize(3);
  const auto figure = rt::New<rt::SceneObject>("figure");
  const auto skeleton = figure->AddComponent<rt::SkeletonAnimation>();
  skeleton->animations = {MakeClip("walk", 0, 0.2f), MakeClip("blink", 0, 9)};
  const auto label = rt::New<rt::SceneObject>("label");
  label->GetTransform()->SetParent(figure->GetTransform(), false);
  test::Add(label, "Kestrum.Modules.Animators.ShowAnimationInfo");
  // This first step lets the label's component start before the skeleton has anything to tell.
  loop.Step(0);
  skeleton->SetAnimation(0, "walk", true);
  skeleton->SetAnimation(1, "blink", true);
  // Walk lasts 0.2 seconds, so half a second holds 2 full rounds and a part. Blink lasts 9 and has
  // finished none, so its line has no count.
  loop.Pass(0.5);
  const auto node = label->GetComponent<TopTips::TopTipsNode>();
  EXPECT_EQ(node->Target->GetTextValue(), "Ani: walk LoopCount: 2\nAni: blink\n");
  for (auto [y, expected] : {std::pair(-2.9f, 7.0f), {2.0f, -0.1f}, {-1.0f, 0.0f}}) {
    // The label goes back to its parent's origin each time, so that the offset of one case does
    // not carry over into the next.
    label->GetTransform()->SetLocalPosition({});
    figure->GetTransform()->SetPosition({0, y, 0});
    loop.Pass(0.51);
    EXPECT_FLOAT_EQ(label->GetTransform()->GetLocalPosition().y, expected);
  }
}

}  // namespace
}  // namespace Kestrum::Modules::Animators
