#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/Camera.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/StandaloneInputModule.h"
#include "scene-tools/coding-tools/GuideMask.h"
#include "scene-tools/coding-tools/SceneTrans.h"
#include "tests/support/KeepPicture.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::CodingTools {
namespace {

using Brio::Lib::SceneTrans;

// A white screen of 320 x 180 that takes touches.
class MasksTest : public testing::Test {
 protected:
  MasksTest() {
    rt::Screen::Get().width = 320;
    rt::Screen::Get().height = 180;
    auto camera = rt::New<rt::SceneObject>("eye")->AddComponent<rt::Camera>();
    camera->SetClearFlags(rt::CameraClear::SolidColor);
    camera->SetBackgroundColor(rt::Color::White());
    auto events = rt::New<rt::SceneObject>("events");
    events->AddComponent<rt::EventSystem>();
    events->AddComponent<rt::StandaloneInputModule>();
    rt::GraphicsDevice::Get();
    loop.Step(0.125);
  }
  ~MasksTest() override { EXPECT_EQ(log.Lines(rt::LogType::Error), std::vector<std::string>()); }

  static rt::Image Picture() { return rt::GraphicsDevice::Get().ReadPixels(rt::TargetId::CameraTarget()); }
  static bool IsClear(int x, int y) { return Picture().pixels[y * 320 + x].r > 250; }
  static double ClearShare() {
    return std::ranges::count_if(Picture().pixels, [](rt::Color32 pixel) { return pixel.r > 250; }) / (320.0 * 180);
  }
  static float Scale() {
    return SceneTrans::GetIns()->GetComponentInChildren<rt::UIImage>()->GetMaterial()->GetFloat("_MaskScale");
  }
  void Steps(int count) {
    while (count-- > 0) loop.Step(0.125);
  }
  void Tap(rt::Vector2 place) {
    rt::InputFeed::TouchDown(0, place);
    rt::InputFeed::TouchUp(0);
    for (int i = 0; i < 3; ++i) loop.Step(0.01);
  }
  rt::Action<> Note(char letter) {
    return [this, letter] { calls += letter; };
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  std::string calls;
};

TEST_F(MasksTest, TheHoleClosesOnItsPlaceAndOpensByItself) {
  auto options = std::make_shared<SceneTrans::Options>();
  options->shrinkScreenPosition = {{80, 60}};
  options->onExpandComplete = Note('o');
  SceneTrans::Shrink(Note('c'), false, 1.25f, true, options);
  EXPECT_FLOAT_EQ(Scale(), 2.7f);
  SceneTrans::Shrink(Note('x'));
  Steps(8);
  EXPECT_NEAR(Scale(), 0.3f, 1e-5f);
  test::KeepPicture(Picture(), "hole");
  EXPECT_TRUE(IsClear(80, 60) && IsClear(80 + 44, 60) && IsClear(80, 60 - 44)) << "0.3 of the longer side is 96 pixels";
  EXPECT_FALSE(IsClear(80 + 52, 60) || IsClear(80, 60 + 52));
  Steps(1);
  EXPECT_EQ(ClearShare(), 0);
  EXPECT_EQ(calls, "c");
  Steps(4);
  EXPECT_NEAR(Scale(), 3 / 32.f, 1e-5f) << "half of an exponential opening of one second";
  SceneTrans::SetMaskCenter({300, 150});
  Steps(1);
  EXPECT_TRUE(IsClear(300, 150) && !IsClear(80, 60));
  Steps(3);
  EXPECT_EQ(calls, "co");
  EXPECT_EQ(ClearShare(), 1);
  EXPECT_FALSE(rt::SceneObject::Find("(SceneTrans)"));
}

TEST_F(MasksTest, TheHoleOpensElsewhereThanItHasClosed) {
  auto options = std::make_shared<SceneTrans::Options>();
  options->shrinkScreenPosition = {{80, 60}};
  SceneTrans::Shrink({}, false, 0.25f, false, options);
  Steps(3);
  SceneTrans::ExpandOptions open;
  open.expandEase = rt::Ease::Linear;
  open.expandScreenPosition = {{240, 60}};
  SceneTrans::Expand(false, 2, {}, open);
  Steps(1);
  EXPECT_TRUE(IsClear(240, 60) && !IsClear(80, 60));
}

TEST_F(MasksTest, AnOverwrittenPhaseTurnsBackFromWhereItStands) {
  SceneTrans::ExpandOptions even;
  even.expandEase = rt::Ease::Linear;
  SceneTrans::Expand(false, 1, Note('o'), even);
  Steps(2);
  EXPECT_FLOAT_EQ(Scale(), 3 * 0.375f);
  SceneTrans::Shrink(Note('c'), true, 1);
  EXPECT_FLOAT_EQ(Scale(), 3 * 0.25f);
  SceneTrans::Kill();
  Steps(9);
  EXPECT_EQ(calls, "");
  EXPECT_EQ(ClearShare(), 1);
}

TEST_F(MasksTest, AClosedScreenStaysClosedWhenItIsClosedAgain) {
  rt::Time::SetTimeScale(0);  // a pause menu
  SceneTrans::Shrink({}, false, 0.25f);
  Steps(3);
  SceneTrans::Shrink(Note('c'), true, 1);
  EXPECT_EQ(calls, "");
  EXPECT_EQ(Scale(), 0);
  Steps(1);
  EXPECT_EQ(calls, "c");
  SceneTrans::Expand(false, 0.5f, Note('o'));
  Steps(2);
  EXPECT_EQ(calls, "c");
}

TEST_F(MasksTest, CallbacksOfTheTransitionMayGoOnOrFail) {
  SceneTrans::Shrink([&] { SceneTrans::Expand(false, 0.25f, [&] { SceneTrans::Shrink(Note('c')); }); });
  Steps(12);
  EXPECT_EQ(calls, "c");
  EXPECT_TRUE(!SceneTrans::IsRuning() && ClearShare() == 0);
  rt::Action<> fail = [] { throw rt::InvalidOperationException("no"); };
  SceneTrans::Shrink(fail);
  Steps(8);
  SceneTrans::Expand(false, 0.5f, fail);
  Steps(8);
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 2u);
  EXPECT_FALSE(rt::SceneObject::Find("(SceneTrans)"));
  SceneTrans::Shrink([] { SceneTrans::Kill(); }, false, 0.25f, true);
  Steps(2);
  EXPECT_EQ(ClearShare(), 1);
}

TEST_F(MasksTest, TheGuideShadesAllButItsSpotUntilThatIsPressedOftenEnough) {
  rt::Time::SetTimeScale(0);
  rt::Ref<GuideMask> guide = GuideMask::GetIns()->SetTimes(2)->OnFocusComplete(Note('f'))->OnSpreadComplete(Note('s'));
  guide->Focus({40, 30}, Note('p'));
  Steps(1);
  EXPECT_EQ(ClearShare(), 1);
  Tap({40, 30});
  Steps(3);
  test::KeepPicture(Picture(), "guide");
  EXPECT_TRUE(IsClear(40, 30) && IsClear(52, 30));
  EXPECT_FALSE(IsClear(64, 30) || IsClear(319, 179));
  Tap({200, 100});
  Tap({45, 33});
  EXPECT_EQ(calls, "f");
  Tap({40, 30});
  EXPECT_EQ(calls, "fp");
  Steps(4);
  EXPECT_EQ(calls, "fps");
  EXPECT_FALSE(guide);
}

TEST_F(MasksTest, AGuideCanBeEndedAtAnyMomentAndLeadOnToTheNext) {
  for (int frames = 0; frames < 6; ++frames) {
    calls = "";
    rt::Ref<GuideMask> guide = GuideMask::GetIns()->OnSpreadComplete(Note('s'))->Focus({40, 30});
    Steps(frames);
    guide->Spread();
    Steps(5);
    EXPECT_TRUE(!guide && calls == "s") << frames;
  }
  GuideMask::GetIns()->Focus({40, 30}, [] { GuideMask::GetIns()->Focus({200, 100}); });
  Steps(5);
  Tap({40, 30});
  Steps(9);
  EXPECT_TRUE(IsClear(200, 100) && !IsClear(40, 30));
  Tap({200, 100});
  Steps(5);
  EXPECT_EQ(ClearShare(), 1) << "the second spot takes a press of its own";
}

}  // namespace
}  // namespace Kestrum::CodingTools
