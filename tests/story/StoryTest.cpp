#include "app-3d/hotfix-core/AppCore.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/device/InputFeed.h"
#include "engine/files/File.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/RectTransform.h"
#include "engine/video/tests/Films.h"
#include "play/story/LittleInteractives.h"
#include "play/story/StoryAudio.h"
#include "play/story/StoryBgmManager.h"
#include "play/story/StoryModel.h"
#include "play/story/StoryVideoPlayerEvent.h"
#include "play/story/StoryVideoPlayerManager.h"
#include "play/story/VideoPlayerManager.h"
#include "scene-tools/back-key/EscapeHandler.h"
#include "scene-tools/coding-tools/SceneTrans.h"
#include "services/zqv/temp-data/TempData.h"
#include "tests/platform/RunningApp.h"
#include "tests/support/Sweep.h"

namespace test {
namespace {

using namespace Kestrum::Nimbo::Story;
using Kestrum::Brio::Lib::SceneTrans;
using Segments = std::vector<InteractiveParameter>;

const std::string kPuzzle = "scenes/puzzle.scene";
const InteractiveParameter kFilm{.IsIdle = false}, kBig{.IsIdle = false, .BigInteractiveName = kPuzzle};

// The films of the story "tale" last a second each. They are red, green (cyan when idle), blue, yellow and white.
class StoryTest : public RunningApp {
 protected:
  explicit StoryTest(Build build = Build::Logging) : RunningApp(build, {"tale", "hall", "story"}) {
    rt::Screen::Get().SetResolution(640, 360);
  }
  // A film may begin or end on the way out, and `heard` has to be there still.
  void TearDown() override {
    if (SubAppSystem::IsCurrentValid()) Exit();
  }

  void Begin(const Segments& segments, int skip = 0) {
    const auto player = rt::SceneManager::FindComponent<StoryVideoPlayerManager>(true);
    player->InteractiveParameters = segments;
    player->SkipIndex = skip;
    StoryModel::AddTypeMapping(kPuzzle, "Hotfix_tale.Puzzle");
    StoryEvent::CustomExitEvent = [this] { Hear(ZQV::TempData::GetBool("complete_state") ? "completed" : "left"); };
    heard.clear();
    const auto hub = StoryVideoPlayerEvent::GetIns();
    hub->VideoStartPlayEvent.Add([this](int index) { Hear("film" + std::to_string(index)); });
    hub->EnterSmallInteractiveEvent.Add([this](int index) { Hear("small" + std::to_string(index)); });
    hub->EnterBigInteractiveEvent.Add([this](const std::string&) { Hear("big"); });
    hub->BigInteractiveExitEvent.Add(
        [this](const std::string& name) { Hear(name == kPuzzle ? "exit" : "exit:" + name); });
    hub->BigInteractiveCompleteEvent.Add([this](const std::string&) { Hear("done"); });
    player->GetSceneObject()->SetActive(true);
  }
  void Reload() {
    loop.Run(ZQV::Scene::DirectSwitchAsync("tale", "scenes/tale.scene"));
    loop.Pass(0.2);
  }
  void Hear(const std::string& what) { heard += (heard.empty() ? "" : " ") + what; }
  bool Await(const std::string& what) {
    return loop.RunUntil([&] { return Holds(heard, what); });
  }
  void Pass(double seconds) {
    for (const double end = rt::Time::GetRealTime() + seconds; rt::Time::GetRealTime() < end;) loop.StepWithWorkers();
  }
  void Swipe(rt::Vector2 from, rt::Vector2 to) {
    rt::InputFeed::TouchDown(0, from);
    loop.Step();
    for (float part : {0.5f, 1.0f}) {
      rt::InputFeed::TouchMove(0, from + (to - from) * part);
      loop.Step();
    }
    rt::InputFeed::TouchUp(0);
    loop.Step();
  }
  void Tap(const rt::Ref<rt::SceneObject>& object) {
    const rt::Vector3 place = object->GetTransform()->GetPosition();
    Swipe({place.x, place.y}, {place.x, place.y});
  }
  static rt::Ref<rt::SceneObject> Find(const std::string& root, const std::string& path) {
    return rt::SceneObject::Find(root)->GetTransform()->Find(path)->GetSceneObject();
  }
  static rt::Ref<StoryVideoPlayerUI> Controls() { return StoryVideoPlayerUI::GetIns(); }
  static rt::Ref<rt::VideoPlayer> Film() { return VideoPlayerManager::GetIns()->GetCurrentVideoPlayer(); }
  static ZQV::Aud::Playback Music() { return ZQV::Aud::GetChannel(StoryBgmManager::kChannelName)->GetCurrentAudio(); }
  char Look() { return ColorAt(DrawOneFrame(), 0.4f, 0.6f); }

  std::string GetHostCalls() {
    GetRecords("");
    std::string all;
    for (const auto& call : stage.GetHost().GetCalls()) all += call.arguments;
    return all;
  }

  std::string heard;
};

TEST_F(StoryTest, SegmentsFollowEachOtherWithoutABlackFrameAroundABigInteraction) {
  Enter();
  Begin({kFilm, kFilm, kBig, kFilm});
  ASSERT_TRUE(Await("film0"));
  std::string seen;
  while (!Holds(heard, "film2") || seen.back() != 'B') {
    if (const char color = Look(); !seen.ends_with(color)) seen += color;
    ASSERT_LT(seen.size(), 4u) << seen;
  }
  EXPECT_EQ(seen, "RGB");
  ASSERT_TRUE(Await("big"));
  Pass(0.6);
  EXPECT_TRUE(Look() == 'M' && !Music()->IsPlaying());
  for (int twice = 0; twice < 2; ++twice) StoryEvent::BigInteractiveBack();
  ASSERT_TRUE(Await("done"));
  Pass(0.55);
  EXPECT_TRUE(Look() == 'Y' && Music()->IsPlaying() && !rt::SceneObject::Find("PuzzleEye"));
  Pass(2);
  EXPECT_EQ(heard, "film0 film1 film2 big film3 exit done completed");
  EXPECT_EQ(StoryModel::GetProgress(), 3);
  const std::string reports = GetHostCalls();
  for (const char* value : {"opening", "reached", "6759372D"}) EXPECT_PRED2(Holds, reports, value);
}

TEST_F(StoryTest, TheControlsPauseAndALitNodeJumps) {
  Enter();
  const Segments story{kFilm, kBig, kBig, kFilm, kFilm};
  Begin(story, 2);
  ASSERT_TRUE(Await("film2"));
  EXPECT_FALSE(Controls()->GetStoryProgressBar()->GetSceneObject()->GetActiveSelf());
  Exit();

  Enter();
  Begin(story);
  ASSERT_TRUE(Await("film0"));
  Tap(Controls()->PauseButton);
  Pass(0.4);
  const int64_t frame = Film()->GetFrame();
  Pass(6);
  EXPECT_TRUE(Film()->GetFrame() == frame && Controls()->BackAndPlayContainer->GetActiveSelf());
  Draw("story-paused");
  const auto bar = Controls()->GetStoryProgressBar()->GetTransform();
  Tap(bar->Find("InteractiveNodes/2")->GetSceneObject());
  Pass(0.4);
  EXPECT_EQ(heard, "film0");
  Tap(Controls()->PlayButton);
  Pass(0.4);
  EXPECT_GT(Film()->GetFrame(), frame);
  const auto music = Music();
  ASSERT_TRUE(music);

  Tap(bar->Find("InteractiveNodes/1")->GetSceneObject());
  for (bool paused : {true, false}) rt::Application::SetPaused(paused);  // while the node bounces
  ASSERT_TRUE(Await("big"));
  EXPECT_TRUE(music->GetDisposed());
  StoryEvent::BigInteractiveBack();  // while the mask still opens
  ASSERT_TRUE(Await("done"));
  EXPECT_EQ(heard, "film0 big film2 exit done");
  ASSERT_TRUE(Music());
  EXPECT_TRUE(Music()->IsPlaying());
  EXPECT_EQ(Music()->GetKey(), "first");
  EXPECT_PRED2(Holds, GetHostCalls(), "chosen");
  ASSERT_TRUE(Await("done big"));
  StoryEvent::BigInteractiveBack();
  ASSERT_TRUE(Await("film4"));
  Pass(0.1);
  EXPECT_PRED2(Holds, Music()->GetKey(), "second");
}

TEST_F(StoryTest, AJumpLoadsTheFilmsAnewAndTheLastInteractionIsReachedToo) {
  Enter();
  Begin({kFilm, kFilm, kFilm, kBig});
  ASSERT_TRUE(Await("film0"));
  const auto player = StoryVideoPlayerManager::GetIns();
  const auto nodes = player->GetSceneObject()->GetComponentsInChildren<StoryInteractiveNode>(true);
  EXPECT_EQ(std::ranges::count_if(nodes, [](const auto& node) { return node->GetSceneObject()->GetActiveSelf(); }), 1);
  player->EnterBigInteractive(3);
  EXPECT_TRUE(player->IsFastForward());
  ASSERT_TRUE(Await("big"));
  StoryEvent::BigInteractiveBack();
  ASSERT_TRUE(Await("completed"));
  EXPECT_EQ(StoryModel::GetProgress(), 4);
}

TEST_F(StoryTest, APausedStoryStaysPausedOrItsPanelCloses) {
  Enter();
  Begin({kFilm, {}, kFilm});
  ASSERT_TRUE(Await("film0"));
  Pass(0.2);
  Tap(Controls()->PauseButton);
  Pass(0.4);
  for (bool paused : {true, false}) rt::Application::SetPaused(paused);
  Pass(0.5);
  EXPECT_TRUE(Controls()->IsPaused() && !Film()->IsPlaying());
  Tap(Controls()->PlayButton);
  ASSERT_TRUE(Await("film1"));
  Controls()->BackAndPlayContainer->SetActive(true);
  Controls()->PauseAction();
  StoryEvent::LittleInteractiveComplete();
  Pass(0.3);
  EXPECT_TRUE(!Controls()->IsPaused() && Film()->IsPlaying());
}

TEST_F(StoryTest, AStoryThatWasHiddenGoesOnWhereItWas) {
  Enter();
  Reload();
  Begin({kFilm, kFilm});
  ASSERT_TRUE(Await("film0"));
  Pass(0.4);
  double reported = 0;
  StoryVideoPlayerEvent::GetIns()->VideoPlayProgressEvent.Add([&](double time) {
    if (reported == 0) reported = time;
  });
  for (bool shown : {false, true}) {
    StoryVideoPlayerManager::GetIns()->GetSceneObject()->SetActive(shown);
    Pass(0.2);
  }
  EXPECT_TRUE(loop.RunUntil([&] { return reported > 0; }));
  EXPECT_GT(reported, 0.35);
  EXPECT_TRUE(Await("film1 completed"));
  for (bool shown : {false, true}) {
    StoryVideoPlayerManager::GetIns()->GetSceneObject()->SetActive(shown);
    Pass(0.5);
  }
  EXPECT_EQ(heard, "film0 film1 completed") << "no film is told of a story that is over";
}

TEST_F(StoryTest, AFilmThatTheBackgroundOrTheChildEndsLeavesItsMusicToTheNext) {
  Enter();
  for (const bool isIdle : {false, true}) {
    Reload();
    auto& music = StoryBgmManager::GetIns()->BgmOptions;
    for (int i : {0, 1})
      music.at(i) = {.Bgm = music[i].Bgm, .VideoIndex = isIdle, .Time = 0.3 + i * 0.3, .IsLoop = true};
    Begin({kFilm, {}, kFilm});
    ASSERT_TRUE(Await(isIdle ? "film1" : "film0"));
    while (Film()->GetFrame() < 1) loop.StepWithWorkers();
    EXPECT_FALSE(Music());
    if (isIdle) StoryEvent::LittleInteractiveComplete();
    for (bool paused : {true, false}) rt::Application::SetPaused(paused);
    ASSERT_TRUE(Await(isIdle ? "film2" : "film1"));
    EXPECT_TRUE(Music() && Music()->IsPlaying() && Music()->GetKey() == "second") << isIdle;
  }
}

TEST_F(StoryTest, ThePieceThatSoundsFadesOutAtItsLastSegment) {
  Enter();
  auto& music = StoryBgmManager::GetIns()->BgmOptions;
  for (int i : {0, 1}) {
    BgmOption& piece = music.at(i);
    piece = {.Bgm = piece.Bgm, .VideoIndex = i, .IsLoop = true, .DisappearVideoIndex = 2, .DisappearDuration = 0.3f};
  }
  Begin({kFilm, kBig, kFilm, kFilm});
  ASSERT_TRUE(Await("big"));
  Pass(0.6);
  StoryEvent::BigInteractiveBack();
  ASSERT_TRUE(Await("done"));
  Pass(0.5);
  EXPECT_FALSE(Music() && Music()->IsPlaying());
}

TEST_F(StoryTest, NoMusicBeginsInAPauseOrInABigInteraction) {
  Enter();
  auto& music = StoryBgmManager::GetIns()->BgmOptions;
  music = {{.Bgm = music[0].Bgm, .VideoIndex = 0, .IsLoop = true, .DisappearVideoIndex = 1, .DisappearDuration = 2.5f},
           {.Bgm = music[1].Bgm, .BgmIndex = 0, .IsLoop = true},
           {.Bgm = music[0].Bgm, .VideoIndex = 2, .Time = 0.5, .IsLoop = true}};
  const auto sounding = [] { return Music() && Music()->IsPlaying() ? Music()->GetKey() : ""; };
  Begin({kFilm, kBig, kFilm});
  ASSERT_TRUE(Await("big"));
  Pass(1.5);
  EXPECT_EQ(sounding(), "");
  StoryEvent::BigInteractiveBack();
  ASSERT_TRUE(Await("done"));
  EXPECT_EQ(sounding(), "second");
  while (Film()->GetTime() < 0.5) loop.StepWithWorkers();
  Controls()->PauseAction();
  Pass(1);
  EXPECT_EQ(sounding(), "");
  Controls()->PlayAction();
  Pass(0.2);
  EXPECT_EQ(sounding(), "first");
}

TEST_F(StoryTest, AJumpLeadsIntoTheMusicThatSoundsThere) {
  Enter();
  for (const int segment : {2, 0}) {
    Reload();
    auto& music = StoryBgmManager::GetIns()->BgmOptions;
    for (int i : {0, 1}) music.at(i) = {.Bgm = music[i].Bgm, .VideoIndex = 0, .Time = i * 0.5, .IsLoop = true};
    Begin({kBig, kFilm, kBig, kFilm});
    ASSERT_TRUE(Await("film0"));
    StoryVideoPlayerManager::GetIns()->EnterBigInteractive(segment);
    ASSERT_TRUE(Await("big"));
    StoryEvent::BigInteractiveBack();
    ASSERT_TRUE(Await("done"));
    ASSERT_TRUE(Music()) << segment;
    EXPECT_TRUE(Music()->IsPlaying() && Music()->GetKey() == "second") << segment;
  }
}

TEST_F(StoryTest, AnIdleFilmLoopsUntilItsInteractionIsDone) {
  Enter();
  auto begin = [&](const std::string& root, const std::string& name) {
    Reload();
    Begin({kFilm, {.LittleInteractive = Find(root, name)}, kFilm});
    EXPECT_TRUE(Await("film1"));
    Pass(0.6);
    return rt::SceneObject::Find(root)->GetTransform()->GetChildren().back()->GetSceneObject();
  };
  const auto tap = begin("/Things", "Tap");
  EXPECT_TRUE(loop.RunUntil([&] { return StoryAudio::HasAudio("sounds/second.wav"); }));
  EXPECT_TRUE(Look() == 'C' && heard == "film0 small1 film1" && Controls()->BackButton1->GetActiveSelf());
  Tap(tap);
  StoryEvent::LittleInteractiveComplete();
  EXPECT_TRUE(!tap && !StoryAudio::HasAudio("sounds/second.wav") && Await("film2 completed"));

  const auto rub = begin("/Props", "Rub");
  Swipe({200, 100}, {300, 100});
  EXPECT_TRUE(rub);
  Swipe({200, 100}, {202, 100});
  EXPECT_TRUE(!rub && Await("film2 completed"));

  const auto carry = begin("/Props", "Carry");
  const auto camera = rt::SceneObject::Find("/Eye")->GetComponent<rt::Camera>();
  auto placeOf = [&](const char* name) {
    const rt::Vector3 place = camera->WorldToScreenPoint(carry->GetTransform()->Find(name)->GetPosition());
    return rt::Vector2{place.x, place.y};
  };
  const rt::Vector2 start = placeOf("Prop");
  Swipe(start, start + rt::Vector2{0, 80});
  EXPECT_GT(placeOf("Prop").y, start.y + 40);
  Pass(0.4);
  ASSERT_TRUE(carry);
  EXPECT_NEAR(placeOf("Prop").y, start.y, 0.1);
  // The child takes it just when it bounces for the tip.
  const auto getSize = [prop = carry->GetTransform()->Find("Prop")] { return prop->GetLocalScale().x; };
  ASSERT_TRUE(loop.RunUntil([&] { return getSize() > 1.05f; }));
  rt::InputFeed::TouchDown(0, start);
  Pass(1);
  EXPECT_GT(getSize(), 1.19f);
  rt::InputFeed::TouchUp(0);
  Pass(0.4);
  camera->SetIsOrthographic(true);  // It sees the basket below the prop, however far behind that is.
  carry->GetTransform()->Find("Basket")->Translate({0, 0, 5});
  Swipe(placeOf("Prop"), placeOf("Basket"));
  EXPECT_TRUE(!carry && Await("film2 completed"));

  // A prop that outlasts its interaction no longer calls it.
  const auto kept = [&] {
    const auto prop = begin("/Props", "Carry")->GetTransform()->Find("Prop");
    prop->SetParent(nullptr);
    return prop;
  }();
  StoryEvent::LittleInteractiveComplete();
  Pass(0.1);
  Swipe(start, start + rt::Vector2{0, 80});
  Pass(0.4);
  EXPECT_GT(kept->GetPosition().y, 1);
}

TEST_F(StoryTest, TwoInteractionsInARowShareAPropAndADoubledMessageSkipsNone) {
  Enter();
  const std::string films = stage.GetInstalledGames() + "/tale/res/video/en/";
  rt::File::Copy(films + "video_2_idle.mp4", films + "video_3_idle.mp4");
  const auto carry = Find("/Props", "Carry")->GetComponent<DragInteractive>();
  const auto prop = carry->Prop->GetTransform();
  for (const auto& body : {carry->Prop, carry->Hit}) body->GetTransform()->SetParent(nullptr);
  const auto plain = rt::New<rt::SceneObject>("Plain");  // no element of the UI
  plain->SetActive(false);
  const auto drag = plain->AddComponent<DragInteractive>();
  drag->Camera = carry->Camera;
  drag->Prop = carry->Prop;
  drag->Hit = carry->Hit;
  Begin({kFilm, {.LittleInteractive = carry->GetSceneObject()}, {.LittleInteractive = plain}});
  ASSERT_TRUE(Await("film1"));
  prop->SetLocalScale({});
  rt::Tweens::Scale(prop, {1.5f, 1.5f, 1.5f}, 0.7f);  // it pops up
  for (const char* after : {"film0 small1 film1 small2 film2", "film0 small1 film1 small2 film2 completed"}) {
    Pass(0.8);
    const auto camera = rt::SceneObject::Find("/Eye")->GetComponent<rt::Camera>();
    const rt::Vector3 from = camera->WorldToScreenPoint(prop->GetPosition());
    const rt::Vector3 basket = camera->WorldToScreenPoint({2, 0, 0});
    Swipe({from.x, from.y}, {basket.x, basket.y});
    Pass(0.3);
    EXPECT_EQ(heard, after);
    EXPECT_EQ(prop->GetLocalScale().x, 1.5f);
  }

  // The story goes on while the child still holds it.
  Reload();
  const auto held = Find("/Props", "Carry")->GetComponent<DragInteractive>()->Prop->GetTransform();
  held->SetParent(nullptr);
  Begin({kFilm, {.LittleInteractive = Find("/Props", "Carry")}, kFilm});
  ASSERT_TRUE(Await("small1"));
  const rt::Vector3 size = held->GetLocalScale();
  Pass(0.8);
  const rt::Vector3 place =
      rt::SceneObject::Find("/Eye")->GetComponent<rt::Camera>()->WorldToScreenPoint(held->GetPosition());
  rt::InputFeed::TouchDown(0, {place.x, place.y});
  Pass(0.3);
  EXPECT_GT(held->GetLocalScale().x, size.x);
  StoryEvent::LittleInteractiveComplete();
  Pass(0.1);
  EXPECT_EQ(held->GetLocalScale(), size);
  rt::InputFeed::TouchUp(0);

  Reload();
  Begin({kFilm, {}, {}});
  ASSERT_TRUE(Await("film1"));
  StoryEvent::LittleInteractiveComplete();
  StoryAudio::PlayVoice("sounds/second.wav");
  StoryEvent::LittleInteractiveComplete();
  Pass(0.1);
  EXPECT_TRUE(StoryAudio::HasAudio("sounds/second.wav")) << "praise goes on over the next film";
  Pass(0.4);
  EXPECT_EQ(heard, "film0 small1 film1 small2 film2");
}

TEST_F(StoryTest, AnInteractionThatNobodyCouldPlayCountsAsDone) {
  Enter();
  for (const std::string missing : {"a Camera", "an Area", "a Prop that"}) {
    Reload();
    log.Clear();
    const auto thing = Find("/Props", missing == "an Area" ? "Rub" : "Carry");
    if (missing == "a Camera") thing->GetComponent<DragInteractive>()->Camera = nullptr;
    if (missing == "an Area") thing->GetComponent<TouchInteractive>()->IsAreaLimit = true;
    if (missing == "a Prop that") thing->GetComponent<DragInteractive>()->Prop = Find("/Things", "Tap");  // an overlay
    Begin({kFilm, {.LittleInteractive = thing}, kFilm});
    EXPECT_TRUE(Await("film2 completed")) << missing;
    EXPECT_PRED2(Holds, testing::PrintToString(log.Lines(rt::LogType::Error)), "counts as done: it needs " + missing);
  }
}

TEST_F(StoryTest, ASmallInteractionIsOneAlsoAfterABigOne) {
  Enter();
  Begin({kBig, {}});
  ASSERT_TRUE(Await("big"));
  StoryEvent::BigInteractiveBack();
  ASSERT_TRUE(Await("done"));
  Pass(0.5);
  Swipe({5, 5}, {5, 5});
  StoryVideoPlayerManager::GetIns()->EnterBigInteractive(0);
  Pass(0.5);
  EXPECT_FALSE(Controls()->PauseButton->GetActiveInHierarchy());
  StoryEvent::LittleInteractiveComplete();
  EXPECT_TRUE(Await("film1 exit done completed"));
}

TEST_F(StoryTest, HooksTakeThePlaceOfTheMaskAndTheBackKeyReturnsOnAForeignChannel) {
  stage.GetHost().Answer("base/isInternationalApp", "true");
  Enter();
  Begin({kBig, kFilm, kFilm});
  std::vector<rt::Action<>> waiting;
  const auto hub = StoryVideoPlayerEvent::GetIns();
  for (auto* hook : {&hub->EnterMaskShrinkEvent, &hub->ExitMaskShrinkEvent})
    for (int twice = 0; twice < 2; ++twice) hook->Add([&](rt::Action<> then) { waiting.push_back(then); });
  for (auto* hook : {&hub->EnterMaskExpandEvent, &hub->ExitMaskExpandEvent}) hook->Add([this] { Hear("open"); });
  const auto finishClosing = [&](const std::string& heardSoFar) {
    Pass(2.5);
    EXPECT_EQ(heard, heardSoFar);
    EXPECT_FALSE(rt::SceneObject::Find("(SceneTrans)"));
    for (const auto& then : std::exchange(waiting, {})) then();
  };
  finishClosing("film0");
  ASSERT_TRUE(Await("big"));
  Pass(0.1);
  App::Main::EscapeHandler::OnBackPress();
  finishClosing("film0 open big");
  ASSERT_TRUE(Await("completed"));
  EXPECT_EQ(heard, "film0 open big film1 open exit done film2 completed");
}

TEST_F(StoryTest, TheReenterButtonOpensOnlyAnInteractionThatTheSegmentHas) {
  Enter();
  Begin({kFilm, kBig, kFilm});
  for (const char* film : {"film0", "film1"}) {
    ASSERT_TRUE(Await(film));
    Controls()->BigInteractiveBack();
    loop.Step();
    Tap(Controls()->ReenterButton);
    EXPECT_EQ(Controls()->IsSwitching, heard.ends_with("film1"));
  }
  ASSERT_TRUE(Await("big"));
  EXPECT_EQ(heard, "film0 film1 big");
}

TEST_F(StoryTest, AGameOpensItsFilmInAMediaPlayer) {
  using Hotfix::Core::AppCore;
  Enter();
  for (const bool isAsync : {false, true}) {
    const auto player = rt::New<rt::SceneObject>("Screen")->AddComponent<rt::MediaPlayer>();
    const std::string path = "static/clip.mp4";
    ASSERT_TRUE(isAsync ? loop.Run(AppCore::OpenMediaAsync(player, path)) : AppCore::OpenMedia(player, path));
    EXPECT_TRUE(loop.RunUntil([&] { return player->GetFrame() > 3; }));
  }
}

class DebugStoryTest : public StoryTest {
 protected:
  DebugStoryTest() : StoryTest(Build::Debug) { drawsGui = true; }
};

TEST_F(DebugStoryTest, ASmallPhoneKeepsTwoFilmsAndTestersCanSkipAndUnlock) {
  Enter();
  for (const auto& [memory, films] : {std::pair{1535, 2u}, {1536, 3u}}) {
    rt::Device::Get().systemMemory = memory;
    Reload();
    Begin({kFilm, kBig, kFilm, kFilm});
    ASSERT_TRUE(Await("film0"));
    Pass(0.25);
    EXPECT_EQ(rt::SceneManager::FindComponents<rt::VideoPlayer>().size(), films);
  }
  Film()->Pause();
  Swipe({620, 220}, {620, 220});
  EXPECT_TRUE(loop.RunUntil([] { return Film()->GetFrame() == 15; }));
  Swipe({620, 100}, {620, 100});
  EXPECT_TRUE(StoryModel::GetProgress() == 100 && StoryModel::HasUnlock);
}

TEST_F(StoryTest, OnlyOneKindOfPhoneRestartsAFilmThatStandsStill) {
  Enter();
  for (const rt::Platform platform : {rt::Platform::IPhone, rt::Platform::Android}) {
    Reload();
    Begin({kFilm});
    ASSERT_TRUE(loop.RunUntil([&] { return Film() && Film()->GetFrame() > 11; }));
    rt::Application::Get().platform = platform;
    int starts = 0;
    for (const double end = rt::Time::GetRealTime() + 0.7; rt::Time::GetRealTime() < end;) {
      const bool wasPlaying = Film()->IsPlaying();
      Film()->SetFrame(12);
      loop.StepWithWorkers();
      starts += !wasPlaying && Film()->IsPlaying();
    }
    EXPECT_EQ(starts > 0, platform == rt::Platform::IPhone);
    EXPECT_TRUE(Await("film0 completed"));
  }
}

TEST_F(StoryTest, MediaPlayersPlayAStoryToo) {
  Enter();
  Begin({kFilm, {}, kFilm});
  const auto players = VideoPlayerManager::GetIns();
  players->PlayMode = PlayMode::MediaPlayer;
  players->DisplayUI =
      Find("/Things", "Tap")->GetTransform()->GetParent()->GetSceneObject()->AddComponent<rt::MediaDisplay>();
  ASSERT_TRUE(Await("film1"));
  Pass(2.5);
  EXPECT_TRUE(Look() == 'C' && players->GetCurrentMediaPlayer()->IsPlaying());
  StoryEvent::LittleInteractiveComplete();
  EXPECT_TRUE(Await("film0 small1 film1 film2 completed"));
}

TEST_F(StoryTest, WhatIsBrokenIsToldAndTheChildGetsOut) {
  Enter();
  const std::string films = stage.GetInstalledGames() + "/tale/res/video/en/";
  rt::File::WriteAllText(films + "video_4.mp4", "no film");
  const InteractiveParameter unmapped{false, nullptr, "unknown"}, absent{false, nullptr, "absent"},
      classless{false, nullptr, "scenes/hollow.scene"};
  const std::tuple<Segments, int, const char*> cases[] = {
      {{kFilm, kFilm, {}}, 1, "film1 left"},  // the third has no idle film
      {{kFilm, kFilm, kBig, kFilm}, 2, "film2 big left"},
      {{unmapped, kFilm}, 0, "film0 film1 exit:unknown completed"},
      {{absent, kFilm}, 0, "film0 film1 exit:absent completed"},
      {{classless, kFilm}, 0, "film0 film1 exit:scenes/hollow.scene completed"},
      {{}, 0, "left"}};
  for (const auto& [segments, skip, expected] : cases) {
    Begin(segments, skip);
    for (const char* name : {"absent", "scenes/hollow.scene"}) StoryModel::AddTypeMapping(name, "Hotfix_tale.Nobody");
    Pass(1);
    if (segments.empty()) Tap(Controls()->BackButton2);
    EXPECT_TRUE(loop.RunUntil([&] {
      if (heard.ends_with("big")) StoryEvent::BigInteractiveBack();
      return heard.ends_with("left") || heard.ends_with("completed");
    }));
    Pass(0.1);
    EXPECT_EQ(heard, expected);
    EXPECT_EQ(rt::SceneManager::GetScenes().size(), 1u) << expected;
    EXPECT_FALSE(log.Lines(rt::LogType::Error).empty() && log.Lines(rt::LogType::Exception).empty()) << expected;
    Reload();
    log.Clear();
    EXPECT_FALSE(rt::SceneObject::Find("(SceneTrans)")) << expected;
  }
}

// Each of these happens once, at one moment of a short story after another.
class InterruptedStory : public StoryTest, public testing::WithParamInterface<std::string> {};
INSTANTIATE_TEST_SUITE_P(Story, InterruptedStory,
                         testing::Values("pause", "background", "hiding", "jump", "back", "exit"));

TEST_P(InterruptedStory, ItEndsOnceAndLeavesNothing) {
  constexpr double kFrame = 0.1;
  Enter();
  const Sweep sweep(5);
  bool isReached = true;
  for (int moment = sweep.first; isReached; moment += sweep.stride) {
    Begin({kBig, kFilm});
    auto isOver = [&] { return heard.ends_with("completed") || heard.ends_with("left"); };
    auto step = [&] {
      if (heard.ends_with("big")) StoryEvent::BigInteractiveBack();
      if (StoryModel::ButtonState && Controls()->BackAndPlayContainer->GetActiveInHierarchy())
        Tap(Controls()->PlayButton);
      while (rt::OutsideWork::GetCount() > 0) loop.StepWithWorkers();
      loop.Step(kFrame);
    };
    for (int frame = 0; frame <= moment && (isReached = !isOver()); ++frame) step();
    ASSERT_TRUE(isReached || heard == "film0 big film1 exit done completed") << heard;
    const bool hasUnlocked = Holds(heard, "film1");
    if (GetParam() == "exit") {
      Exit();
      EXPECT_TRUE(rt::SceneManager::FindComponents<rt::FilmPlayer>(true).empty());
      Enter();
    } else {
      if (GetParam() == "pause") Tap(Controls()->PauseButton);
      if (GetParam() == "jump") StoryVideoPlayerManager::GetIns()->EnterBigInteractive(0);
      if (GetParam() == "back") Controls()->BackAction();
      if (GetParam() == "background")
        for (bool paused : {true, false}) rt::Application::SetPaused(paused), step();
      if (GetParam() == "hiding")
        for (bool shown : {false, true}) StoryVideoPlayerManager::GetIns()->GetSceneObject()->SetActive(shown), step();
      for (int frame = 0; frame < 200 && !isOver(); ++frame) step();
      // A second end would now ask the app to quit.
      for (int frame = 0; frame < 12; ++frame) loop.Step(kFrame);
      ASSERT_TRUE(isOver() && !ZQV::TempData::Has("complete_state")) << moment << ": " << heard;
      Reload();
    }
    ASSERT_TRUE(rt::SceneManager::GetScenes().size() == 1 && !rt::SceneObject::Find("(SceneTrans)") &&
                !ZQV::Aud::HasChannel(StoryAudio::SoundChannelName))
        << moment;
    EXPECT_TRUE(!hasUnlocked || StoryModel::GetProgress() == 1) << moment;
    StoryModel::GetData()->Delete(StoryModel::PROGRESS_KEY);
  }
}

TEST_F(StoryTest, TheSampleIsPlayedFromTheHallAndLeadsBackThere) {
  Enter("hall");
  EXPECT_TRUE(rt::SceneObject::Find("Door to story"));
  Launch("story");
  const double start = rt::Time::GetRealTime();
  Pass(4);
  const rt::Image sunset = Draw("story-begins");
  ASSERT_TRUE(
      loop.RunUntil([] { return rt::SceneObject::Find("/Things")->GetTransform()->GetChildCount() == 2; }, 2000));
  Pass(1);
  EXPECT_GT(Difference(sunset, Draw("story-waits"), {0, 0.6f, 1, 0.3f}), 0.9f);
  EXPECT_TRUE(Music()->IsPlaying());
  Tap(rt::SceneObject::Find("/Things")->GetTransform()->GetChild(1)->GetSceneObject());
  Pass(9);
  WaitFor("hall");
  EXPECT_NEAR(rt::Time::GetRealTime() - start, 30, 4);
}

}  // namespace
}  // namespace test
