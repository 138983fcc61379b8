#include "scene-tools/back-key/EscapeHandler.h"

#include "engine/core/Log.h"
#include "engine/device/AndroidDevice.h"
#include "engine/device/InputFeed.h"
#include "engine/scene/SceneManager.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/natives/NativeCallbackInterface.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/scene/Scene.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace App::Main {
namespace {

using Kestrum::Zaziv::DidavUrezi;
using Texts = std::vector<std::string>;

class EscapeHandlerTest : public testing::Test {
 protected:
  rt::TestLoop loop;
  rt::LogCapture log;
  test::TempAppFolders folders;
  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
  std::string asked;

  EscapeHandlerTest() {
    rt::HostApp::Set(host);
    for (const char* route : {"util/showToast", "base/exit"}) host->Answer(route, {});
    rt::AndroidDevice::Get().metaData = {{"SaveDefaultKey", "a2V5"}, {"SaveSaltMultiplier", 3}};
    DidavUrezi::SetAppConfig(rt::New<Kestrum::Zaziv::AppConfig>());
    rt::SceneManager::Reset();
    Kestrum::Zaziv::DizerUzevudu::InitNativeHandler();
    Kestrum::Zaziv::Core3D::NativeCallbackInterface::Initialize();
    Kestrum::Zaziv::Core3D::CoreObject::Initialize();
    ZQV::Impl::ModuleSteps::AddStarts();
    DidavUrezi::IsPreview = true;
    EscapeHandler::ClearEverything();  // the clock of this test begins anew
    EscapeHandler::Initialize();
    loop.Pass(3);
  }
  ~EscapeHandlerTest() override {
    ZQV::Impl::Cleaner::Execute();
    rt::HostApp::Set(nullptr);
  }
  EscapeHandler::Handler Asks(std::string name, bool takes) {
    return [this, name, takes] { return asked += name, takes; };
  }
  std::string Press(double after = 1) {
    loop.Pass(after);
    asked.clear();
    EscapeHandler::OnBackPress();
    return asked;
  }
  size_t CountToasts() { return host->GetCalls("util/showToast").size(); }
  size_t CountExits() { return host->GetCalls("base/exit").size(); }
};

TEST_F(EscapeHandlerTest, AsksTheNewestHandlerFirst) {
  auto a = Asks("a", true), b = Asks("b", false), c = Asks("c", true);
  EscapeHandler::RegisterHandler(a);
  EscapeHandler::RegisterHandler(b);
  EscapeHandler::RegisterHandler(b);
  EXPECT_EQ(Press(), "ba");
  auto source = rt::New<rt::CancelSource>();
  EscapeHandler::RegisterHandler(c, source->GetToken());
  EXPECT_EQ(Press(), "c");
  // The next scene takes it over before the last one goes.
  auto next = rt::New<rt::CancelSource>();
  EscapeHandler::RegisterHandler(c, next->GetToken());
  source->Cancel();
  EXPECT_EQ(Press(), "c");
  next->Cancel();
  EXPECT_EQ(Press(), "ba");

  // Nobody is asked while the game leaves.
  DidavUrezi::BeginGameExit();
  EXPECT_EQ(Press(), "");
  DidavUrezi::EndGameExit();
  EXPECT_EQ(Press(), "ba");

  // One that fails has not taken the press, and one may take others away.
  EscapeHandler::RegisterHandler([]() -> bool { throw rt::InvalidOperationException("shy"); });
  EscapeHandler::RegisterHandler([b] { return EscapeHandler::UnRegisterHandler(b), false; });
  EXPECT_EQ(Press(), "a");
  EXPECT_EQ(CountToasts(), 0u);
  int presses = 0;
  EscapeHandler::RegisterHandler([&presses, a] {
    EscapeHandler::UnRegisterHandler(a);
    ++presses;
    return false;
  });
  Press();
  EXPECT_EQ(presses, 1);
}

TEST_F(EscapeHandlerTest, PressesThatComeTooFastDoNotCount) {
  EscapeHandler::RegisterHandler(Asks("a", true));
  EXPECT_EQ(Press(), "a");
  EXPECT_EQ(Press(0.5), "");
  EXPECT_EQ(Press(0.3), "a") << "the press before did not move the time";
}

TEST_F(EscapeHandlerTest, ASecondPressInTimeLeavesTheApp) {
  Press();
  EXPECT_EQ(CountToasts(), 1u);
  EXPECT_NE(host->GetCalls("util/showToast")[0].find("Press again to exit"), std::string::npos);
  Press(3);
  EXPECT_EQ(CountToasts(), 2u);
  EXPECT_EQ(CountExits(), 0u);
  Press(1);
  EXPECT_EQ(CountExits(), 1u);

  // The app has loaded its main world anew, as for another child.
  EscapeHandler::ClearEverything();
  EscapeHandler::Initialize();
  Press(1);
  EXPECT_EQ(CountToasts(), 3u);
  EXPECT_EQ(CountExits(), 1u);
}

TEST_F(EscapeHandlerTest, OtherHandlersMayDecideWhatHappensInTheEnd) {
  EscapeHandler::SetDefaultHandler([this] { asked += "default"; });
  EscapeHandler::RegisterHandler(Asks("a", false));
  EXPECT_EQ(Press(), "adefault");
  EXPECT_EQ(CountToasts(), 0u);
}

TEST_F(EscapeHandlerTest, TheHostAndTheKeyBothPress) {
  EscapeHandler::RegisterHandler(Asks("a", true));
  rt::InputFeed::KeyDown(rt::KeyCode::Escape);
  loop.Pass(0.5);
  EXPECT_EQ(asked, "a");
  loop.Pass(1);
  EXPECT_EQ(asked, "a") << "a key that stays down is one press";
  rt::ScriptedHost::Send("NativePluginEventHandler", "OnBackPress", "");
  EXPECT_EQ(asked, "aa");
  EscapeHandler::ClearEverything();
  rt::InputFeed::KeyUp(rt::KeyCode::Escape);
  loop.Step();
  rt::InputFeed::KeyDown(rt::KeyCode::Escape);
  loop.Pass(1);
  EXPECT_EQ(asked, "aa");
}

TEST_F(EscapeHandlerTest, NothingHappensDuringASceneSwitch) {
  EscapeHandler::RegisterHandler(Asks("a", true));
  auto session = ZQV::Scene::GetOrCreateSession("hall", "room");
  ASSERT_TRUE(session);
  EXPECT_EQ(Press(), "");
  session->Dispose();
  EXPECT_EQ(Press(), "a");
}

TEST_F(EscapeHandlerTest, KnowsTheDevicesLanguage) {
  EXPECT_EQ(EscapeHandler::GetToastText("zht"), "再按一次結束");
  EXPECT_EQ(EscapeHandler::GetToastText("en"), "Press again to exit");
}

}  // namespace
}  // namespace App::Main
