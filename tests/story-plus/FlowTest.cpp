#include "engine/device/Application.h"
#include "engine/ui/CanvasGroup.h"
#include "play/story-plus/Transitions.h"
#include "play/story-plus/controls/JumpPrefabs.h"
#include "play/story-plus/controls/StoryLessonsProgress.h"
#include "play/story-plus/routines/CoroutineManage.h"
#include "tests/story-plus/Fable.h"

namespace test {
namespace {

using FlowTest = Fable;

TEST_F(FlowTest, AllKindsOfSegmentsRunThroughWithTheirMusicAndAreRecorded) {
  StoryModel::GetData()->SetValue("fable进入数", "15");
  Begin();
  ASSERT_TRUE(Await("0"));
  EXPECT_EQ(Look(), 'R');
  EXPECT_EQ(Shown() + ", " + Music(), "Back Pause Slide Lessons, morning");
  ASSERT_TRUE(Await("1"));
  EXPECT_EQ(Look(), 'G');
  EXPECT_EQ(Shown() + ", " + Music(), "Back Pause Slide Lessons, morning");

  ASSERT_TRUE(AwaitScene());
  Pass(0.6);
  EXPECT_EQ(Shown(), "Back Lessons");
  EXPECT_FLOAT_EQ(Find("Dimmer")->GetComponent<rt::UIImage>()->GetColor().a, 0.8f);
  EXPECT_FALSE(Find("Ear")->GetActiveSelf());
  EXPECT_FALSE(IsSaved(kPuddle));
  for (int twice = 0; twice < 2; ++twice) MaskStoryEvent::MaskInteractiveBack(1);
  EXPECT_EQ(Shown(), "Back Lessons") << "a little interaction comes";
  EXPECT_GT(DrawOneFrame().pixels[100 * 320 + 60].b, 30) << "the preloaded film shows at once, still dimmed";
  Pass(0.9);
  EXPECT_TRUE(Find("Puddle") && Controls()->DisableAllButtonClick && Find("PuddleLit")->GetActiveSelf());
  Pass(1.5);
  EXPECT_TRUE(!Find("Puddle") && !Controls()->DisableAllButtonClick && !Find("Dimmer")->GetActiveSelf());
  EXPECT_EQ(Look(), 'B');
  EXPECT_EQ(Shown() + ", " + Music(), "Back Lessons, noon");

  for (int twice = 0; twice < 2; ++twice) StoryEvent::LittleInteractiveComplete();
  for (int frame = 0; frame < 12; ++frame) EXPECT_EQ(Look(), 'Y');
  EXPECT_EQ(Music(), "noon");
  Pass(0.35);
  EXPECT_EQ(Music(), "evening");
  ASSERT_TRUE(AwaitScene());
  Pass(2.2);
  EXPECT_EQ(Look(), 'W');
  EXPECT_EQ(Shown() + ", " + Music(), "Back, ");
  EXPECT_EQ(rt::SceneManager::FindComponents<Plus::MaskQipaoTrans>().size(), 0u);

  for (int twice = 0; twice < 2; ++twice) StoryEvent::BigInteractiveBack();
  std::string seen;
  for (int frame = 0; frame < 40; ++frame)
    if (const char color = Look(); !seen.ends_with(color)) seen += color;
  EXPECT_EQ(seen, "WM");
  EXPECT_EQ(rt::SceneManager::FindComponents<rt::VideoPlayer>().size(), 1u);
  Pass(2);
  EXPECT_EQ(heard, "0 1 2 3 4 completed ");
  EXPECT_PRED2(Holds, Sent("entered").at(0), "15+");
  EXPECT_PRED2(Holds, Sent("completed").at(0), "\"1\"");
  EXPECT_EQ(Sent("6759372D-68CD-9768-9C78-B9E1DAF8AADB").size(), 1u);
  EXPECT_EQ(log.Lines(rt::LogType::Error), Lines());

  Plus::DontDestorySceneCorotineManage::GetIns();  // goes with the game too
  Exit();
  Enter();
  EXPECT_TRUE(IsSaved(kPuddle) && IsSaved(kMeadow) && IsSaved("故事完成"));
  EXPECT_EQ(StoryModel::GetData()->GetValue<std::string>("fable进入数"), "16");
}

TEST_F(FlowTest, NoBlackPictureComesBetweenTwoFilms) {
  Keep({0, 4, 0});
  Begin();
  for (const auto& [film, colors] : {std::pair{0, "RM"}, {1, "MR"}}) {
    ASSERT_TRUE(
        loop.RunUntil([&] { return Index() == film && Films()->currentVideoData->VideoPlayer->GetTime() > 0.5; }));
    if (film == 1) Films()->ReleseVideoPlayer(Films()->VideoDataList[2]);  // as if it were slow to open
    std::string seen;
    for (int frame = 0; frame < 40; ++frame)
      if (const char color = Look(); !seen.ends_with(color)) seen += color;
    EXPECT_EQ(seen, colors);
  }
}

TEST_F(FlowTest, TheStorysOwnCodeMayChooseWhatFollowsAFilm) {
  Keep({0, 4, 0, 4});
  Begin();
  MaskStoryEvent::VideoEndPlayAction.Add([] {
    if (Index() == 0) Controls()->switchVideoData(Films()->VideoDataList[1]);
  });
  ASSERT_TRUE(Await("completed"));
  EXPECT_EQ(heard, "0 2 3 completed ");
}

TEST_F(FlowTest, AStoryThatWasHiddenGoesOnWhereItWas) {
  Keep({0, 4});
  Begin();
  ASSERT_TRUE(Await("0"));
  Pass(0.4);
  for (bool shown : {false, true}) {
    Story()->GetSceneObject()->SetActive(shown);
    Pass(0.2);
  }
  const auto film = Films()->currentVideoData->VideoPlayer;
  EXPECT_TRUE(loop.RunUntil([&] { return film->GetTime() > 0; }));
  EXPECT_GT(film->GetTime(), 0.4);
  EXPECT_EQ(Music(), "morning");
  ASSERT_TRUE(Await("completed"));
  EXPECT_EQ(heard, "0 1 completed ");
}

TEST_F(FlowTest, TheMusicOfAHiddenStoryRestsWithItAndThatOfAPausedOneStaysSilent) {
  Keep({0, 4});
  auto& first = The<Plus::MaskStoryBgmManager>()->BgmOptions.at(0);
  std::tie(first.StartType, first.StartDelayTime) = std::pair(Plus::StartType::延时, 0.3f);
  const auto hide = [this] {
    for (bool shown : {false, true}) {
      Story()->GetSceneObject()->SetActive(shown);
      Pass(0.35);
    }
  };
  Begin();
  ASSERT_TRUE(Await("0"));
  hide();
  EXPECT_EQ(Music(), "morning");
  ASSERT_TRUE(Await("1"));
  Tap("Pause");
  hide();
  EXPECT_EQ(Music(), "");
  Tap("Play");
  EXPECT_EQ(Music(), "morning");
}

TEST_F(FlowTest, AFilmsMusicThatIsStoppedFadesOutAndStartsNothingAnymore) {
  Keep({0, 4});
  auto& music = The<Plus::MaskStoryBgmManager>()->BgmOptions;
  music.at(0).StopType = Plus::StopType::停止;
  music[0].PlayComponent = music[0].Disappear = true;
  music[0].DisappearDuration = 0.3f;
  music[0].BgmOverlayOptionslist.resize(1);
  music[0].BgmOverlayOptionslist[0].Bgm = music.at(1).Bgm;
  Begin();
  ASSERT_TRUE(Await("0"));
  Pass(0.1);
  EXPECT_EQ(Music(), "morning");
  ASSERT_TRUE(Await("1"));
  for (bool shown : {false, true}) {
    Story()->GetSceneObject()->SetActive(shown);
    loop.Step();
  }
  Pass(0.45);
  EXPECT_EQ(Music(), "");

  Reload();
  Keep({0, 4});
  auto& late = The<Plus::MaskStoryBgmManager>()->BgmOptions.at(0);
  std::tie(late.StartType, late.StartDelayTime) = std::pair(Plus::StartType::延时, 1);
  late.StopType = Plus::StopType::停止;
  Begin();
  ASSERT_TRUE(Await("1"));
  Pass(0.45);
  EXPECT_EQ(Music(), "") << "the film was over before its music began";
}

TEST_F(FlowTest, MusicThatPausesAtAFilmsEndGoesOnWithTheNext) {
  Keep({0, 4});
  auto& music = The<Plus::MaskStoryBgmManager>()->BgmOptions;
  music.resize(1);
  music[0].StopType = Plus::StopType::暂停;
  Begin();
  ASSERT_TRUE(Await("1"));
  EXPECT_EQ(Music(), "morning");
}

TEST_F(FlowTest, MusicForTheWholeStorySoundsAgainAfterAReplay) {
  Unlock();
  auto& music = The<Plus::MaskStoryBgmManager>()->BgmOptions;
  music.at(1) = {};
  std::tie(music[1].VideoIndex, music[1].StopType) = std::pair(1, Plus::StopType::暂停);
  music.at(2).VideoIndex = 2;  // begins a little later
  Begin();
  ASSERT_TRUE(Await("0"));
  Tap("PuddleMarker");
  ASSERT_TRUE(AwaitScene());
  Pass(0.7);
  EXPECT_EQ(Music(), "");
  Tap("Back");
  ASSERT_TRUE(Await("2"));
  Pass(0.1);
  EXPECT_EQ(Music(), "morning");
  Pass(0.4);
  EXPECT_EQ(Music(), "evening");
}

TEST_F(FlowTest, ALittleInteractionEndsOnceAndATileLeavesItWithoutTheNextSegment) {
  Keep({0, 2, 2});
  Segment(0)->IsUseLessonsJump = true;
  Begin();
  ASSERT_TRUE(Await("1"));
  Pass(0.3);
  for (int twice = 0; twice < 2; ++twice) StoryEvent::LittleInteractiveComplete();
  ASSERT_TRUE(Await("2"));
  Pass(1.2);
  Tap("LearnTile");
  Pass(0.5);
  EXPECT_EQ(heard, "0 1 2 ");
  EXPECT_TRUE(Find("LearnPanel")->GetActiveSelf());
}

TEST_F(FlowTest, ALittleInteractionThatIsDoneAtOnceIsOnlyShort) {
  Keep({0, 2, 4});
  The<Plus::MaskStoryInteractiveBase>()->OnEnableAc.Add([] { StoryEvent::LittleInteractiveComplete(); });
  Begin();
  ASSERT_TRUE(Await("2"));
  EXPECT_EQ(Shown(), "Back Pause Slide Lessons");
  ASSERT_TRUE(Await("completed"));
  EXPECT_EQ(heard, "0 1 2 completed ");
}

TEST_F(FlowTest, TheBackButtonEndsAnInteractionAndInAFilmQuits) {
  Begin();
  for (const char* next : {"2", "3", "4"}) {
    ASSERT_TRUE(loop.RunUntil([] { return Story()->Ininteraction && Shown().starts_with("Back"); }));
    Pass(0.1);
    Tap("Back");
    ASSERT_TRUE(Await(next)) << heard;
  }
  ASSERT_EQ(Sent("back").size(), 3u);
  EXPECT_PRED2(Holds, Sent("back")[2], "in an interaction");

  const auto lasting = Plus::DontDestorySceneCorotineManage::GetIns();
  StoryEvent::CustomExitEvent = nullptr;
  Tap("Back");
  EXPECT_FALSE(lasting);
  ASSERT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
  EXPECT_PRED2(Holds, Sent("back").at(3), "in a film");
  EXPECT_EQ(Sent("completed"), Lines());
  Enter();
}

TEST_F(FlowTest, ABackPressThatAnInteractionsEndOvertakesStaysInTheStory) {
  Begin();
  ASSERT_TRUE(AwaitScene());
  Pass(0.6);
  for (const auto end : {+[] { MaskStoryEvent::MaskInteractiveBack(0); }, &StoryEvent::LittleInteractiveComplete}) {
    Touch("Back");
    Pass(0.15);
    end();
    Pass(0.5);
  }
  EXPECT_EQ(heard, "0 1 2 3 ");
}

TEST_F(FlowTest, PauseHoldsFilmAndMusicButNotNearTheEndAndTheBackgroundEndsAFilm) {
  Keep({0, 4, 2, 3});
  Begin();
  ASSERT_TRUE(Await("0"));
  Tap("Pause");
  const int frame = ReadCounter(DrawOneFrame());
  for (bool paused : {true, false}) rt::Application::SetPaused(paused);
  Pass(4);
  EXPECT_EQ(ReadCounter(DrawOneFrame()), frame);
  EXPECT_EQ(Shown() + ", " + Music(), "Back Play Slide Lessons, ");
  Tap("Play");
  EXPECT_EQ(Music(), "morning");
  Tap("Pause");
  ASSERT_TRUE(Await("1"));

  for (int twice = 0; twice < 2; ++twice) {
    for (bool paused : {true, false}) rt::Application::SetPaused(paused);
    EXPECT_EQ(Index(), 2);
    ASSERT_TRUE(Await("2"));
  }
}

TEST_F(FlowTest, AFilmBeginsAtItsBeginningThoughTheAppIsSlow) {
  int64_t frame = -1;
  Films()->PrepareCompletedAction.Add([&] { frame = Films()->VideoDataList[0]->VideoPlayer->GetFrame(); });
  Begin();
  while (frame < 0) {
    loop.StepWithWorkers();
    loop.Step(0.3);
  }
  EXPECT_EQ(frame, 2);
}

TEST_F(FlowTest, APausedStoryKeepsItsPlayButton) {
  Keep({0, 4});
  Begin();
  ASSERT_TRUE(Await("0"));
  Tap("Pause");
  Tap("PracticeTile");  // this story has no such part
  EXPECT_EQ(Shown(), "Back Play Slide Lessons");
  const auto film = Films()->currentVideoData->VideoPlayer;
  film->SetTime(film->GetLength() - 0.1);
  Pass(0.1);
  EXPECT_EQ(Shown(), "Back Play Slide Lessons");
}

TEST_F(FlowTest, TheFilmFitsAnUnfoldedPhoneAndNoMarkersLieOverItBeforeOneIsLit) {
  Keep({0, 1, 4});
  Begin();
  ASSERT_TRUE(Await("1"));
  EXPECT_EQ(Controls()->CanvasGroupNormal->alpha, 0);
  rt::Screen::Get().SetResolution(240, 180);
  loop.Step();
  EXPECT_EQ(Films()->currentVideoData->VideoPlayer->fit, rt::VideoFit::Horizontally);
}

TEST_F(FlowTest, TapsShowAndHideTheControlsWhichAlsoHideByThemselves) {
  Keep({2, 1});
  Unlock();
  Begin();
  ASSERT_TRUE(Await("0"));
  EXPECT_EQ(Shown(), "Back Lessons");
  Controls()->StartOnClikShow();
  const auto alphas = [] {
    return Controls()->CanvasGroupNormal->alpha + Controls()->CanvasGroupForward->alpha +
           Controls()->CanvasGroupForWardThree->alpha;
  };
  for (float expected : {0.f, 3.f}) {
    Tap("Middle");
    Pass(0.1);
    EXPECT_EQ(alphas(), expected);
  }
  Pass(2.5);
  EXPECT_EQ(alphas(), 3);
  Pass(0.6);
  EXPECT_EQ(alphas(), 0);
}

TEST_F(FlowTest, ALitMarkerReplaysItsInteractionWithoutItsPanelAndALockedOneDoesNothing) {
  StoryModel::GetData()->SetValue("fable" + kPuddle, true);
  Segment(1)->IsUseLessonsJump = true;
  Segment(1)->LessonsJumpsceneObject = Find("LearnPanel");
  for (int digit = 0; digit < 10; ++digit) Controls()->NumberImage.push_back(rt::New<rt::Sprite>());
  Begin();
  ASSERT_TRUE(Await("0"));
  EXPECT_EQ(Find("PuddleMarker")->GetTransform()->GetPosition().x, 60);
  EXPECT_EQ(Find("MeadowMarker")->GetTransform()->GetPosition().x, 260);
  EXPECT_FLOAT_EQ(Controls()->CalculateCompleteValue(), 0.75f);
  Touch("MeadowMarker");
  Pass(0.05);
  EXPECT_FALSE(Controls()->DisableAllButtonClick);
  Tap("PuddleMarker");
  EXPECT_TRUE(Find("Percent")->GetActiveSelf());
  ASSERT_TRUE(AwaitScene());
  EXPECT_EQ(Music(), "morning") << "as the first time";
  EXPECT_FALSE(Find("LearnPanel")->GetActiveSelf());
  Pass(0.7);
  EXPECT_TRUE(Segment(1)->IsUseLessonsJump && !Find("Percent")->GetActiveSelf());
  EXPECT_EQ(Controls()->NumberTen->GetSprite(), Controls()->NumberImage[9]);
  Tap("Back");
  ASSERT_TRUE(Await("2"));
  EXPECT_EQ(heard, "0 2 ");
  EXPECT_FALSE(Films()->VideoDataList[0]->VideoPlayer);
}

class ChineseTest : public Fable {
 protected:
  ChineseTest() : Fable(Build::Logging, "zh") {}
};

TEST_F(ChineseTest, TheLessonsPanelsContinueTheStoryAndTheirTilesJump) {
  const auto waitForPanel = [&](const std::string& name) {
    const auto panel = Find(name)->GetComponent<Plus::JumpPrefabBase>();
    EXPECT_TRUE(loop.RunUntil([&] { return bool(panel->ExitAc); }));
    const double start = Now();
    EXPECT_TRUE(loop.RunUntil([&] { return !panel->ExitAc; }));
    return Now() - start;
  };
  for (int index : {0, 3}) Segment(index)->IsUseLessonsJump = true;
  Segment(0)->ClickLessonsJumpMaidian = true;
  Segment(0)->ClickLessonsJumpKey = "chosen";
  Begin();
  EXPECT_NEAR(waitForPanel("LearnPanel"), 4.6, 0.06);
  EXPECT_EQ(Index(), 1);
  ASSERT_TRUE(AwaitScene());
  Pass(0.5);
  EXPECT_TRUE(Find("LearnChosen")->GetActiveSelf() && !Find("LearnPanel")->GetActiveSelf());

  Tap("PracticeTile");
  EXPECT_TRUE(!Find("Puddle") && !IsSaved(kPuddle) && !IsSaved("学习时间"));
  ASSERT_TRUE(AwaitScene());
  Pass(0.9);
  EXPECT_TRUE(Find("Meadow") && IsSaved("学习时间") && !Find("LearnLock")->GetActiveSelf());
  StoryEvent::BigInteractiveBack();
  ASSERT_TRUE(Await("4"));
  EXPECT_FALSE(IsSaved("练习时间"));

  Touch("LearnTile");
  EXPECT_NEAR(waitForPanel("LearnPanel"), 4.6, 0.06);
  EXPECT_EQ(Sent("chosen").size(), 1u);
  EXPECT_TRUE(IsSaved("练习时间"));
  ASSERT_TRUE(Await("1"));
}

TEST_F(FlowTest, InEnglishTheLearningPanelIsShorterAndAStoryWithoutLengthCompletesNoPractice) {
  Keep({0, 3, 2});
  for (int index : {0, 1}) {
    Segment(index)->IsUseLessonsJump = true;
    Segment(index)->VideoLenth = 0;
  }
  const auto caption = The<Plus::StoryLessonsProgress>()->LearnSmallerText_en = rt::New<rt::SceneObject>();
  caption->SetActive(false);
  Begin();
  ASSERT_TRUE(Await("0"));
  EXPECT_TRUE(caption->GetActiveSelf());
  for (const auto& [part, seconds] : {std::pair<std::string, double>{"Learn", 4.1}, {"Practice", 4.6}}) {
    ASSERT_TRUE(loop.RunUntil([&] { return Find(part + "Panel")->GetActiveSelf(); }));
    const double start = Now();
    if (part == "Practice") Controls()->ExitGame();  // a press whose bounce ends now
    ASSERT_TRUE(loop.RunUntil([&] { return Find(part + "Card")->GetActiveSelf(); }));
    EXPECT_NEAR(Now() - start, seconds, 0.06);
  }
  ASSERT_TRUE(AwaitScene());
  EXPECT_FALSE(IsSaved("练习时间"));
}

TEST_F(FlowTest, ACardWhoseFlightATileBreaksOffIsAwayAndGlowsNoMore) {
  for (const std::string tile : {"LearnTile", "PracticeTile"}) {
    Reload();
    Keep({0, 3, 4});
    for (int index : {0, 1}) Segment(index)->IsUseLessonsJump = true;
    Begin();
    ASSERT_TRUE(loop.RunUntil([] { return Find("LearnCard")->GetActiveInHierarchy(); }));
    Pass(0.15);
    Tap(tile);
    EXPECT_FALSE(Find("LearnCard")->GetActiveInHierarchy() || Find("LearnGlow")->GetActiveInHierarchy()) << tile;
  }
}

TEST_F(FlowTest, APanelDoesNotCompleteAStoryThatTheChildHasLeft) {
  Keep({0});
  Segment(0)->IsUseLessonsJump = true;
  Begin();
  ASSERT_TRUE(loop.RunUntil([] { return Find("LearnPanel")->GetActiveSelf(); }));
  Controls()->ExitGame();  // a press whose bounce ends now
  Pass(5);
  EXPECT_EQ(heard, "0 left ");
}

TEST_F(FlowTest, APanelThatTheStorysOwnCodePutsAwayLeavesTheNextStepToIt) {
  Keep({0, 4});
  Segment(0)->IsUseLessonsJump = true;
  Begin();
  const auto panel = Find("LearnPanel");
  ASSERT_TRUE(loop.RunUntil([&] { return panel->GetActiveSelf(); }));
  Pass(1);
  panel->SetActive(false);
  Pass(5);
  EXPECT_EQ(heard, "0 ");
  panel->GetComponent<Plus::JumpPrefabBase>()->ExitAc();
  ASSERT_TRUE(Await("completed"));
  EXPECT_EQ(heard, "0 1 completed ");
}

TEST_F(FlowTest, ASceneThatIsStillThereIsEnteredAgainAfterItHasGone) {
  Keep({1, 1, 4});
  Begin();
  ASSERT_TRUE(AwaitScene());
  const auto first = Find("Puddle");
  MaskStoryEvent::MaskInteractiveBack(2);
  ASSERT_TRUE(AwaitScene());
  EXPECT_TRUE(!first && Find("Puddle") && Index() == 1);
  MaskStoryEvent::MaskInteractiveBack(0);
  ASSERT_TRUE(Await("completed"));
}

TEST_F(FlowTest, TwoSegmentsThatLeadIntoOneSceneLightAMarkerEach) {
  Segment(1)->InteractiveType = Plus::kBigInteraction;
  Segment(1)->BigInteractiveName = kMeadow;
  Segment(3)->IsUseTransiction = false;
  Keep({1, 3, 4});
  Begin();
  for (const bool isSecond : {false, true}) {
    ASSERT_TRUE(AwaitScene());
    StoryEvent::BigInteractiveBack();
    ASSERT_TRUE(Await(isSecond ? "2" : "1"));
    EXPECT_TRUE(Find("PuddleLit")->GetActiveSelf());
    EXPECT_EQ(Find("MeadowLit")->GetActiveSelf(), isSecond);
  }
}

TEST_F(FlowTest, AReturnThatKillsABounceLeavesTheButtonsFree) {
  Keep({3, 0, 4});
  Segment(0)->IsUseTransiction = false;
  Begin();
  ASSERT_TRUE(AwaitScene());
  Touch("Back");
  Pass(0.1);
  ASSERT_TRUE(Controls()->DisableAllButtonClick);
  StoryEvent::BigInteractiveBack();
  EXPECT_FALSE(Controls()->DisableAllButtonClick);
  EXPECT_EQ(Find("Back")->GetTransform()->GetLocalScale(), rt::Vector3::One());
}

TEST_F(FlowTest, ASceneThatCannotBeEnteredIsLeftOut) {
  for (const int index : {1, 3}) {
    for (const std::string fault : {"no mapping", "no class", "no scene"}) {
      SCOPED_TRACE(fault + " " + std::to_string(index));
      Reload();
      Keep({index, 4});
      const std::string scene = fault == "no scene" ? "scenes/nowhere.scene" : kMeadow;
      Segment(0)->MaskSceneName = Segment(0)->BigInteractiveName = scene;
      StoryModel::ClearTypeMapping();
      if (fault != "no mapping")
        StoryModel::AddTypeMapping(scene, fault == "no class" ? "Hotfix_fable.Nobody" : "Hotfix_fable.PlainScene");
      Begin();
      ASSERT_TRUE(Await("1"));
      Pass(0.3);
      EXPECT_EQ(Shown(), "Back Pause Slide Lessons");
      EXPECT_EQ(rt::SceneManager::GetScenes().size(), 1u);
      EXPECT_TRUE(log.Contains(fault == "no class" ? "Nobody" : scene) && !IsSaved(scene));
      Pass(2);
      EXPECT_EQ(heard, "0 1 completed ");
      EXPECT_FALSE(rt::SceneManager::FindComponent<Plus::MaskQipaoTrans>());
      log.Clear();
    }
  }
}

TEST_F(FlowTest, WithoutAFilmOrWithoutSegmentsTheChildCanLeave) {
  for (const auto& [index, film] :
       {std::pair{0, "missing.mp4"}, {0, "damaged.mp4"}, {1, "missing.mp4"}, {1, "damaged.mp4"}, {-1, "no segments"}}) {
    SCOPED_TRACE(film);
    Reload();
    Keep(index < 0 ? std::vector<int>{} : std::vector{0, 2});
    if (index >= 0) Segment(index)->VideoName = film;
    log.Clear();
    Begin();
    Pass(5);
    ASSERT_EQ(log.Lines(rt::LogType::Error).size(), 1u);
    EXPECT_PRED2(Holds, log.Lines(rt::LogType::Error)[0], film);
    EXPECT_TRUE(Shown() == "Back" && Controls()->CanvasGroupForward->alpha == 1);
    Tap("Back");
    EXPECT_EQ(heard, index == 1 ? "0 left " : "left ");
  }
}

}  // namespace
}  // namespace test
