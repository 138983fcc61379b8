#include "engine/graphics/MeshShapes.h"
#include "engine/graphics/Texture2D.h"
#include "engine/ui/Gui.h"
#include "engine/ui/RectTransform.h"
#include "play/story-plus/Transitions.h"
#include "play/story-plus/tools/MaskStoryMicophone.h"
#include "play/story-plus/tools/MaskStoryPictureBookTool.h"
#include "play/story-plus/video/MaskVideoLoadActive.h"
#include "play/story/StoryAudio.h"
#include "services/zqv/res/Res.h"
#include "tests/story-plus/Fable.h"

namespace test {
namespace {

class ExtrasTest : public Fable {
 protected:
  template <class T>
  rt::Ref<T> Load(const std::string& address) {
    return loop.Run(ZQV::Res::GetOrNewManager("fable", "fable")->LoadAsync<T>(address))->template GetResult<T>();
  }
};

TEST_F(ExtrasTest, TheMicrophoneSlidesInListensAndCompletesItsInteraction) {
  Keep({2, 4});
  double start = 0, over = 0;
  The<Plus::MaskStoryInteractiveBase>()->OnEnableAc.Add([&] { Find("Microphone")->SetActive(true); });
  The<Plus::MaskStoryMicophone>()->MicStartEvent->AddListener([&] { start = Now(); });
  The<Plus::MaskStoryMicophone>()->MicCompleteEvent->AddListener([&] { over = Now(); });
  Begin();
  Pass(2);
  const auto icon = Find("Microphone")->GetComponent<rt::RectTransform>();
  EXPECT_EQ(icon->GetAnchoredPosition().y, -20);
  while (Index() == 0 && Now() < start + 10) loop.Step(0.02);
  // Each of its waits ends with a frame.
  EXPECT_NEAR(over - start, 5.9, 0.05);
  EXPECT_NEAR(Now() - start, 6.4, 0.05);
  loop.Step();
  EXPECT_EQ(icon->GetAnchoredPosition().y, -120);
}

TEST_F(ExtrasTest, AnInteractionPlaysItsFilmOnATextureBorrowedOrByItself) {
  for (const bool isListed : {true, false}) {
    SCOPED_TRACE(isListed);
    Reload();
    // The later segment lists the film too, but has no player for it now.
    Keep({1, 3});
    Segment(0)->IsNeedDownLoadVideo = isListed;
    Segment(1)->IsNeedDownLoadVideo = true;
    Segment(1)->NeedDownLoadVideoList = {"extra_cyan.mp4"};
    Begin();
    ASSERT_TRUE(AwaitScene());
    heard.clear();
    const auto film = The<Plus::MaskVideoLoadActive>();
    int plays = 0;
    rt::Action<> play;
    const auto end = [&] {
      heard += "end ";
      if (++plays == 2) play();
    };
    play = [&] { film->play([&] { heard += "start "; }, end); };
    play();
    ASSERT_TRUE(Await("start"));
    EXPECT_EQ(film->UseOtherVideoData, isListed);
    EXPECT_EQ(Look(0.5f, 0.55f), 'C');
    EXPECT_TRUE(Kestrum::Nimbo::Story::StoryAudio::IsPlaying("noon"));
    Story()->GetSceneObject()->SetActive(false);  // it has the borrowed player
    loop.Step();
    Story()->GetSceneObject()->SetActive(true);
    ASSERT_TRUE(Await("end"));
    play();
    Pass(2.5);
    EXPECT_EQ(heard, "start end start end start end ");
  }
}

TEST_F(ExtrasTest, ADamagedFilmHoldsUpNeitherAReplayNorItsInteraction) {
  Unlock();
  Segment(1)->NeedDownLoadVideoList = {"extra_cyan.mp4.missing", "damaged.mp4"};
  Begin();
  ASSERT_TRUE(Await("0"));
  Tap("PuddleMarker");
  ASSERT_TRUE(AwaitScene());
  The<Plus::MaskVideoLoadActive>()->play(nullptr, [] { MaskStoryEvent::MaskInteractiveBack(0); });
  ASSERT_TRUE(Await("2"));
}

TEST_F(ExtrasTest, OverlaysFollowByTimeOrByCompletionUntilTheMusicIsInterrupted) {
  Keep({2});
  const auto music = The<Plus::MaskStoryBgmManager>();
  auto& entry = music->BgmOptions[0];
  entry.PlayTime = 1;
  entry.BgmOverlayOptionslist.resize(3);
  for (int i = 0; auto& overlay : entry.BgmOverlayOptionslist) {
    overlay.Bgm = music->BgmOptions[++i % 3].Bgm;
    overlay.PlayComponent = true;
  }
  const auto listen = [&](double seconds) {
    std::string tracks, last;
    for (const double end = Now() + seconds; Now() < end; loop.StepWithWorkers())
      if (const std::string now = Music(); !now.empty() && now != last) tracks += (last = now) + ",";
    return tracks;
  };
  Begin();
  ASSERT_TRUE(Await("0"));
  EXPECT_EQ(listen(0.5), "morning,");
  music->Pause();
  EXPECT_EQ(listen(2), "");
  music->Play();
  EXPECT_EQ(listen(0.4), "morning,");
  ASSERT_TRUE(loop.RunUntil([] { return Music() == "noon"; }));
  music->SmallerInteractComplete();  // the child is done, and the music goes on
  EXPECT_EQ(listen(5), "noon,evening,morning,");

  music->VideoStop(0);
  music->VideoStart(0);
  EXPECT_EQ(listen(1.2), "morning,noon,");
  music->Interrupt();
  EXPECT_EQ(listen(3), "");
}

TEST_F(ExtrasTest, MusicThatHasFadedInStaysLoudWhenTheNextFilmBegins) {
  Keep({0, 4});
  const auto music = The<Plus::MaskStoryBgmManager>();
  music->BgmOptions[0].Appear = true;
  music->BgmOptions[0].AppearDuration = 0.3f;
  Begin();
  ASSERT_TRUE(Await("1"));
  Pass(0.05);
  EXPECT_EQ(music->NowAudioData->GetSource()->volume, 1);
}

TEST_F(ExtrasTest, BubblesFreezeAfterASecondOfRealTimeAndGoTwoSecondsAfterTheirEnd) {
  rt::Time::SetTimeScale(0);
  rt::Ref<Plus::MaskQipaoTrans> copy;
  The<Plus::MaskQipaoTrans>()->CreatTransiction(
      [&](rt::Ref<rt::SceneObject> made) { copy = made->GetComponent<Plus::MaskQipaoTrans>(); }, nullptr);
  const auto foam = copy->GetComponent<rt::ParticleSystem>();
  loop.Pass(0.9);
  EXPECT_TRUE(foam->IsPlaying());
  loop.Pass(0.2);
  EXPECT_TRUE(foam->IsPaused());
  copy->DestoryTransiction(nullptr);
  loop.Pass(1.9);
  EXPECT_TRUE(copy && !foam->IsPaused() && !foam->isLooping);
  loop.Pass(0.2);
  EXPECT_FALSE(copy);
  rt::Time::SetTimeScale(1);
}

TEST_F(ExtrasTest, ABookOfThreePagesTurnsTwiceAndCloses) {
  const auto paint = [](rt::Color32 color) {
    const auto texture = rt::New<rt::Texture2D>(1, 1);
    texture->SetPixels(std::span(&color, 1));
    return texture;
  };
  const auto camera = rt::New<rt::SceneObject>("Eye")->AddComponent<rt::Camera>();
  camera->SetClearFlags(rt::CameraClear::SolidColor);
  camera->SetBackgroundColor({0, 0, 0, 1});
  camera->GetTransform()->SetPosition({0, 0, -1});
  const auto paper = rt::New<rt::SceneObject>("Paper");
  paper->GetTransform()->SetLocalScale({1.8f, 1, 1});
  paper->AddComponent<rt::MeshFilter>()->mesh = rt::MakeQuad();
  const auto book = rt::New<rt::SceneObject>("Book")->AddComponent<Plus::MaskStoryPictureBookTool>();
  book->pictureBookMeshRender = paper->AddComponent<rt::MeshRenderer>();
  book->pictureBookMeshRender->SetSharedMaterial(rt::New<rt::Material>(Load<rt::Shader>("book/page.shader")));
  book->PictureAnimator = book->GetSceneObject()->AddComponent<rt::Animator>();
  book->PictureAnimator->SetEnabled(false);
  book->InteractParent = book->GetTransform();
  book->bookChunse = paint({255, 255, 255, 255});
  for (const rt::Color32 color : {rt::Color32{255, 0, 0, 255}, {0, 255, 0, 255}, {0, 0, 255, 255}}) {
    const auto page = book->pictureBookInteracts.emplace_back(rt::New<Plus::PictureBookInteract>());
    page->InteractTexture = paint(color);
    page->Interact = rt::New<rt::SceneObject>("Toy");
    page->StartAc = [this] { heard += "start "; };
    page->EndAc = [this] { heard += "end "; };
  }
  const auto& pages = book->pictureBookInteracts;
  const auto original = pages[1]->Interact;
  pages[1]->NeedInstantiate = pages[2]->NeedLoadAddressable = true;
  pages[2]->NeedLoadAddressableName = "book/sticker.template";

  std::string seen;
  const auto look = [&](const std::string& name) {
    const rt::Image picture = Draw(name);
    seen += std::string{ColorAt(picture, 0.25f, 0.5f), ColorAt(picture, 0.75f, 0.5f), ' '};
  };
  book->InteractIndex = 0;
  book->PageChangeNext();
  look("book-first");
  for (const std::string turn : {"1", "2", "3"}) {
    book->PageChangeNext();
    Pass(0.45);
    look("book-turning-" + turn);
    Pass(0.7);
    look("book-turned-" + turn);
  }
  EXPECT_EQ(seen, "RR RW GG GW BB BW KK ");
  EXPECT_EQ(heard, "start end start end start end ");
  EXPECT_TRUE(original && !pages[1]->Interact && pages[2]->Interact->GetName() == "Sticker");
  EXPECT_TRUE(book->PictureAnimator->GetEnabled() && log.Contains("警告--绘本翻页请求超出上限"));
}

class CheatTest : public Fable {
 protected:
  CheatTest() : Fable(Build::Debug) { drawsGui = true; }
};

TEST_F(CheatTest, TheButtonLightsAllMarkersAndSavesNothing) {
  Begin();
  ASSERT_TRUE(Await("0"));
  EXPECT_FALSE(Controls()->ExistenceCompleteInteract());
  rt::InputFeed::TouchDown(0, {310, 80});
  rt::InputFeed::TouchUp(0);
  Pass(0.1);
  EXPECT_TRUE(Find("PuddleLit")->GetActiveSelf() && Find("MeadowLit")->GetActiveSelf() && !IsSaved(kPuddle));
}

}  // namespace
}  // namespace test
