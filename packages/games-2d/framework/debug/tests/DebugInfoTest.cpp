#include "engine/core/StateReset.h"
#include "engine/device/Device.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Text.h"
#include "engine/ui/UIImage.h"
#include "games-2d/framework/tests/Named.h"
#include "games-2d/touch/TouchEvent.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Others {
namespace {

struct DebugInfoTest : testing::Test {
  DebugInfoTest() {
    canvas->AddComponent<rt::Canvas>();
    for (const auto& object : {line, button}) object->GetTransform()->SetParent(canvas->GetTransform(), false);
  }
  ~DebugInfoTest() override {
    rt::SceneManager::Reset();
    rt::Device::Get() = {};
  }
  void Press(double seconds) {
    const auto listener = button->GetComponent<Modules::Touch::TouchEvent>();
    listener->OnTouchBegan({}, 0);
    loop.Pass(seconds);
    listener->OnTouchEnded({}, 0);
  }
  rt::TestLoop loop;
  rt::LogCapture log;
  test::TempAppFolders app;
  const rt::Ref<rt::SceneObject> canvas = rt::New<rt::SceneObject>("canvas"), line = rt::New<rt::SceneObject>("line"),
                                 button = rt::New<rt::SceneObject>("button");
};

TEST_F(DebugInfoTest, ALongPressSwitchesTheFigures) {
  using Modules::EventListener::CustomEventListener;
  std::string heard;
  CustomEventListener::AddEventListener(
      "DebugInfo", [&](const std::optional<std::string>& data) { heard += *data; }, false);
  constexpr int64_t kMega = 1 << 20;
  rt::Device::Get().memoryUse = rt::MemoryUse{300 * kMega, 200 * kMega, 3 * kMega / 2};
  test::Add(button, "Kestrum.Others.DILongPress");
  const auto text = line->AddComponent<rt::Text>();
  test::Add(line, "Kestrum.Others.DebugInfo");
  for (int i = 0; i < 3; ++i) loop.Step(0.05);
  EXPECT_EQ(text->GetText(),
            " MaxAllocated:200M\n MaxReserved:300M\n AllMemory:200M\n MonoUsed:1.50M\n<color='#FF0000'> FPS:20.00\n"
            "</color> 间隔:0.050");
  for (int i = 0; i < 8; ++i) loop.Step(0.01);
  EXPECT_NE(text->GetText().find("<color='#FFFFFF'> FPS:100.00"), std::string::npos) << text->GetText();

  Press(0.8);
  loop.Pass(1);
  EXPECT_NE(text->GetText(), "") << "it was let go too early";
  Press(2);
  EXPECT_EQ(text->GetText(), "");
  Press(1);
  loop.Pass(0.1);
  EXPECT_NE(text->GetText(), "");
  EXPECT_EQ(heard, R"({"ShowDebug":false}{"ShowDebug":true})");
}

TEST_F(DebugInfoTest, TellsWhatTheFrameworkWasBuiltFrom) {
  line->AddComponent<rt::Text>();
  app.Write("app/base.apk/assets/aa/version.md", "x\n build time: 9\nbranch: main\ntime: no\n");
  for (bool isDebug : {false, true}) {
    App::Info::IsDebug = isDebug;
    test::Add(line, "Kestrum.Others.DebugInfo");
    loop.Step();
    EXPECT_EQ(log.Contains("FrameWork build time: 9"), isDebug);
  }
  EXPECT_EQ(log.Lines(), (std::vector<std::string>{"FrameWork build time: 9", "FrameWork branch: main"}));
}

TEST_F(DebugInfoTest, TheFiguresOfASceneSeeTheNextOnesButNotTheNextGame) {
  canvas->AddComponent<rt::Text>();
  test::Add(canvas, "Kestrum.Others.DebugInfo");
  loop.Step();
  rt::SceneManager::LoadScene("__Empty__");
  loop.Step();
  EXPECT_TRUE(canvas);
  rt::Ref<rt::SceneObject> again;
  for (int i = 0; i < 2; ++i) {
    again = rt::New<rt::SceneObject>("canvas");
    again->AddComponent<rt::Text>();
    test::Add(again, "Kestrum.Others.DebugInfo");
  }
  loop.Step();
  EXPECT_FALSE(canvas) << "the child has come back to the scene";
  EXPECT_TRUE(again) << "of two in one scene, one stays";
  rt::StateReset::RunAll(rt::Until::GameEnds);
  EXPECT_FALSE(again);
}

TEST_F(DebugInfoTest, AGraphicFlashes) {
  const auto image = button->AddComponent<rt::UIImage>();
  const auto flash = test::Add(button, "Kestrum.Others.DLFlashGraphic");
  test::Write(flash, "Target", image);
  rt::Type::Invoke(*flash, "Flash");
  EXPECT_EQ(image->GetAlpha(), 1);
  loop.Pass(0.1);
  EXPECT_GT(image->GetAlpha(), 0.1f);
  EXPECT_LT(image->GetAlpha(), 0.9f);
  loop.Pass(0.1);
  EXPECT_EQ(image->GetAlpha(), 0);
  rt::Type::Invoke(*flash, "FlashAndHoldUntilNextPress");
  loop.Pass(1);
  EXPECT_EQ(image->GetAlpha(), 1);
  Press(0);
  loop.Pass(1);
  EXPECT_EQ(image->GetAlpha(), 0);
}

}  // namespace
}  // namespace Kestrum::Others
