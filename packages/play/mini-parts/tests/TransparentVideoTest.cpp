/*
 * Plays test films through a TransparentVideoPlayer and checks what is shown, which frame the
 * player has reached and what is logged. The fixture puts both players on one scene object, and
 * its callbacks collect textures and count preparations. A test gives an order, lets Settle or
 * Pass run the loop, and only then looks at the result. Several cases pause the application or
 * hide the object in between.
 */
#include "engine/device/Application.h"
#include "engine/scene/SceneManager.h"
#include "engine/video/tests/Films.h"
#include "play/mini-parts/TransparentVideoPlayer.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "tests/support/ColorPictures.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace App::Main::TinyModule::Video {
namespace {

struct TransparentVideoTest : testing::Test {
  // Members are built in this order and destroyed in reverse, so the loop and the log exist before
  // the player and outlive it. `video` is attached through `player` and must stay below it.
  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<rt::VideoPlayer> player = rt::New<rt::SceneObject>("ghost")->AddComponent<rt::VideoPlayer>();
  rt::Ref<TransparentVideoPlayer> video = player->GetSceneObject()->AddComponent<TransparentVideoPlayer>();
  std::vector<rt::Ref<rt::Texture>> textures;
  int prepared = 0;

  TransparentVideoTest() {
    rt::GraphicsDevice::Get();
    player->playOnStart = false;
    player->mute = true;
    video->SetUtilShader(rt::Shader::Find("TransparentVideo/Combine"));
    video->OnSetupTexture = [this](rt::Ref<rt::Texture> texture) { textures.push_back(texture); };
    video->OnPrepared = [this] { ++prepared; };
  }
  // The scene is reset while the members still exist, because the callbacks of the video write
  // into this fixture.
  ~TransparentVideoTest() { rt::SceneManager::Reset(); }
  // Frames in which no time passes, until the decoder has nothing left to do.
  void Settle() {
    // Three quiet rounds in a row end the loop, and a round that finds outside work starts the
    // count again: counts of 2, 0, 0, 0 make four rounds. There is no upper limit.
    for (int calm = 0; calm<3; calm = rt::OutsideWork::GetCount()> 0 ? 0 : calm + 1) {
      rt::detail::WaitForPost(0.01);
      loop.Step(0);
    }
  }
  // Settles before the first step and after each one, so the decoder can catch up every 0.05 s.
  // Pass(8) stands for 0.4 s.
  void Pass(int twentieths) {
    for (Settle(); twentieths-- > 0; Settle()) loop.Step(0.05);
  }
};

TEST_F(TransparentVideoTest, JoinsColourAndAlpha) {
  video->Initialize(test::GetFilm("ghost"));
  Settle();
  EXPECT_TRUE(prepared == 1 && !player->IsPlaying());
  ASSERT_EQ(textures.size(), 1u);
  test::Picture picture(textures[0], "ghost");
  EXPECT_EQ(std::pair(picture.width, picture.height), std::pair(64, 64));
  EXPECT_EQ(picture.At(0.5f, 0.5f), 'r');
  EXPECT_NEAR(picture.ColorAt(0.5f, 0.5f).a, 255, 8);
  EXPECT_NEAR(picture.ColorAt(0.9f, 0.5f).a, 128, 8);
  EXPECT_NEAR(picture.ColorAt(0.1f, 0.5f).a, 0, 8);

  video->Initialize(test::GetFilm("ghost"), false);
  Settle();
  // The second film counts as prepared, but no second texture is announced: the first one stays in
  // use.
  EXPECT_EQ(std::pair(prepared, textures.size()), std::pair(2, size_t(1)));
  video->Clear();
  EXPECT_NE(rt::RenderTexture::GetTemporary({64, 64}), textures[0]) << "it may be shown still";
  EXPECT_TRUE(log.Lines().empty());
}

TEST_F(TransparentVideoTest, BeginsAndStopsAtItsFirstFrameAndSurvivesAPause) {
  video->SetColorArea({0, 0, 1, 1});
  video->SetAlphaArea({});
  video->SetFirstFrameIndex(5);
  video->SetPlayOnPrepared(true);
  auto shown = [&] { return test::ReadCounter(test::Picture(textures.at(0))); };
  auto leaveAndReturn = [] {
    for (bool paused : {true, false}) rt::Application::SetPaused(paused);
  };
  video->Initialize(test::GetFilm("counting"));
  // This pause falls before the loop has made a single step since Initialize, so the preparation
  // itself has to survive it.
  leaveAndReturn();
  Settle();
  EXPECT_EQ(shown(), 5);
  Pass(8);
  const int reached = shown();
  EXPECT_GT(reached, 7);
  leaveAndReturn();
  leaveAndReturn();
  Settle();
  EXPECT_EQ(player->GetFrame(), reached);
  Pass(4);
  EXPECT_GT(shown(), reached);
  video->Stop();
  Pass(4);
  EXPECT_EQ(shown(), 5);
  EXPECT_TRUE(prepared == 1 && !player->IsPlaying());

  player->playOnStart = true;
  leaveAndReturn();
  Pass(4);
  EXPECT_FALSE(player->IsPlaying());
  player->SetEnabled(false);
  leaveAndReturn();
  EXPECT_FALSE(player->GetEnabled());
  player->SetEnabled(true);
  int ends = 0;
  player->EndReached.Add([&](const rt::Ref<rt::VideoPlayer>&) { ++ends; });
  for (int play = 1; play < 3; ++play) {
    video->Play();
    // A film that never ends fails the check below after 400 steps, 20 s, instead of holding up
    // the test.
    for (int i = 0; i < 400 && ends < play; ++i) Pass(1);
    EXPECT_EQ(ends, play);
    // Play right after the end starts over. The second round therefore finds the film running, and
    // its own Play must not keep it from ending.
    video->Play();
    Pass(2);
    EXPECT_LT(shown(), 10);
  }
}

TEST_F(TransparentVideoTest, GoesOnWhereItWasWhenItsObjectWasHidden) {
  const auto hide = [this] {
    for (bool shown : {false, true}) player->GetSceneObject()->SetActive(shown);
    Pass(2);
  };
  for (bool playsOnStart : {true, false}) {
    player->playOnStart = playsOnStart;
    video->SetFirstFrameIndex(5);
    video->Initialize(test::GetFilm("counting"));
    Pass(2);
    hide();
    EXPECT_TRUE(player->GetFrame() == 5 && !player->IsPlaying());
    video->Play();
    Pass(10);
    const int64_t reached = player->GetFrame();
    EXPECT_GT(reached, 10);
    hide();
    EXPECT_TRUE(player->GetFrame() >= reached && player->IsPlaying());
    video->Stop();
    hide();
    EXPECT_TRUE(player->GetFrame() == 5 && !player->IsPlaying());
  }
}

TEST_F(TransparentVideoTest, PlaysAsItWasToldToWhileItWasHidden) {
  const auto show = [this](bool shown) { player->GetSceneObject()->SetActive(shown); };
  player->playOnStart = true;
  // Replaces the fixture's callback, so `prepared` stays 0 here. The object is hidden from within
  // the announcement.
  video->OnPrepared = [&] { show(false); };
  video->Initialize(test::GetFilm("counting"));
  Pass(1);
  show(true);
  Pass(2);
  EXPECT_TRUE(player->GetFrame() == 0 && !player->IsPlaying());
  for (const bool isOver : {false, true}) {
    video->Play();
    // Ten steps, 0.5 s, leave the film in the middle, and 60 steps, 3 s, carry it past its end. A
    // Play given while hidden goes on from the middle but starts over from the end, so only then
    // is the frame lower than before.
    Pass(isOver ? 60 : 10);
    video->Pause();
    const int64_t reached = player->GetFrame();
    show(false);
    video->Play();
    show(true);
    Pass(2);
    EXPECT_TRUE(player->IsPlaying());
    EXPECT_EQ(player->GetFrame() < reached, isOver);
  }
}

TEST_F(TransparentVideoTest, PlaysAgainWhenItIsShownAfterItHidAtItsEnd) {
  const auto film = player->GetSceneObject();
  player->EndReached.Add([&](const rt::Ref<rt::VideoPlayer>&) { film->SetActive(false); });
  video->SetPlayOnPrepared(true);
  for (const double step : {0.05, 0.02})
    for (const bool playsOnStart : {true, false}) {
      player->playOnStart = playsOnStart;
      film->SetActive(true);
      video->Initialize(test::GetFilm("counting"));
      // The handler hides the object from within the end event, which ends this loop. 150 steps
      // allow 7.5 s at 0.05 and 3 s at 0.02.
      for (int i = 0; i < 150 && film->GetActiveSelf(); ++i) {
        Settle();
        loop.Step(step);
      }
      ASSERT_FALSE(film->GetActiveSelf());
      film->SetActive(true);
      if (!playsOnStart) video->Play();
      Pass(8);
      EXPECT_TRUE(player->IsPlaying() && player->GetFrame() < 12) << step << playsOnStart;
    }
}

TEST_F(TransparentVideoTest, PlaysAgainOnlyWhenItWasHiddenSomeTimeAfterItsEnd) {
  player->playOnStart = true;
  video->SetPlayOnPrepared(true);
  video->Initialize(test::GetFilm("counting"));
  Pass(60);
  for (bool paused : {true, false}) rt::Application::SetPaused(paused);
  Pass(4);
  // The film rests on frame 49 after its end. A pause of the application must leave it there,
  // while hiding the object for four steps and showing it again starts it over.
  EXPECT_TRUE(player->GetFrame() == 49 && !player->IsPlaying());
  for (bool shown : {false, true}) {
    player->GetSceneObject()->SetActive(shown);
    Pass(4);
  }
  EXPECT_TRUE(player->GetFrame() < 12 && player->IsPlaying());
}

TEST_F(TransparentVideoTest, RefusesWhatComesTooEarly) {
  ZQV::Impl::ModuleSteps::AddStarts();
  // Without its shader Initialize has to refuse, so the three calls after it find nothing
  // prepared, and each must log instead of failing.
  video->SetUtilShader(nullptr);
  video->Initialize(test::GetFilm("ghost"));
  video->Play();
  video->Stop();
  video->Pause();
  for (const char* text :
       {"ghost:TransparentVideoPlayer --> UtilShader is Missing.", "TransparentVideoPlayer is not prepared.",
        "TransparentVideoPlayer(ghost).Stop be executed. is not prepared.",
        "TransparentVideoPlayer(ghost).Pause be executed. is not prepared."})
    EXPECT_TRUE(log.Contains(text)) << text;
  ZQV::Impl::Cleaner::Execute();
}

}  // namespace
}  // namespace App::Main::TinyModule::Video
