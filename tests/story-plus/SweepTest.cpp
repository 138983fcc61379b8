#include "engine/device/Application.h"
#include "engine/tween/Tweens.h"
#include "play/story-plus/Transitions.h"
#include "tests/story-plus/Fable.h"
#include "tests/support/Sweep.h"

namespace test {
namespace {

// Disturbs the story at one frame after another.
class SweepTest : public Fable, public testing::WithParamInterface<std::string> {
 protected:
  // Plays a frame as a child who ends every interaction after a while, and plays on after a pause.
  void PlayFrame() {
    loop.StepWithWorkers();
    const bool waits = Story()->IsSceneShown() || (Story()->Ininteraction && Index() == 2) || Holds(Shown(), "Play");
    _waited = waits ? _waited + 1 : 0;
    if (_waited < 30) return;
    _waited = 0;
    if (!Story()->Ininteraction)
      Touch("Play");
    else if (Index() == 1)
      MaskStoryEvent::MaskInteractiveBack(0.2f);
    else
      Index() == 2 ? StoryEvent::LittleInteractiveComplete() : StoryEvent::BigInteractiveBack();
  }
  bool IsOver() const { return Holds(heard, "completed") || Holds(heard, "left"); }

  void Disturb() {
    const auto interrupt = [this](auto pause) {
      pause(true);
      loop.Pass(0.1);
      pause(false);
    };
    if (GetParam() == "Background")
      interrupt([](bool paused) { rt::Application::SetPaused(paused); });
    else if (GetParam() == "Hiding")
      interrupt([](bool hidden) { Story()->GetSceneObject()->SetActive(!hidden); });
    else
      Touch(GetParam());
  }
  void PlayToTheEnd() {
    for (int frame = 0; frame < 2000 && !IsOver(); ++frame) PlayFrame();
    ASSERT_TRUE(IsOver()) << heard;
    const std::string atTheEnd = heard;
    Pass(1);
    EXPECT_EQ(heard, atTheEnd);
    if (GetParam() == "Pause" || GetParam() == "Background" || GetParam() == "Hiding")
      EXPECT_EQ(heard, "0 1 2 3 4 completed ");
    if (GetParam() != "Back") EXPECT_TRUE(heard.ends_with("4 completed ")) << heard;
    EXPECT_FALSE(Controls()->DisableAllButtonClick);
    EXPECT_EQ(rt::SceneManager::GetScenes().size(), 1u);
  }

  int _waited = 0;
};

TEST_P(SweepTest, TheStoryEndsOnceAndLeavesNothing) {
  const Sweep sweep(67);
  for (int at = sweep.first; !HasFailure(); at += sweep.stride) {
    SCOPED_TRACE("at frame " + std::to_string(at));
    Unlock();
    // The tile needs a part to jump to, but the story need not wait for its panel otherwise.
    Segment(3)->IsUseLessonsJump = GetParam() == "PracticeTile";
    Segment(0)->IsUseLessonsJump = GetParam() == "Hiding";
    Begin();
    for (int frame = 0; frame < at && !IsOver(); ++frame) PlayFrame();
    if (IsOver()) break;
    if (GetParam() == "ExitGame") {
      Exit();
      EXPECT_EQ(rt::Tweens::GetActiveCount(), 0);
      EXPECT_EQ(log.Lines(rt::LogType::Error), Lines());
      Enter();
      log.Clear();
    } else {
      Disturb();
      PlayToTheEnd();
      Reload();
    }
    EXPECT_FALSE(The<rt::VideoPlayer>());
    EXPECT_EQ(Music(), "");
    EXPECT_EQ(log.Lines(rt::LogType::Error), Lines());
    EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines());
    log.Clear();
  }
}

INSTANTIATE_TEST_SUITE_P(By, SweepTest,
                         testing::Values("Pause", "Background", "Hiding", "PuddleMarker", "MeadowMarker",
                                         "PracticeTile", "Back", "ExitGame"),
                         [](const auto& info) { return info.param; });

}  // namespace
}  // namespace test
