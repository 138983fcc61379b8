#include "engine/core/Log.h"
#include "engine/device/Preferences.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/cast/Cast.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/save/Save.h"
#include "services/zqv/sys/Sys.h"
#include "services/zqv/temp-data/TempData.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace zqv_test {
using namespace ZQV;

TEST(Reset, TellsOfAServiceWithoutAPlaceInItsOrder) {
  rt::LogCapture log;
  const Impl::ModuleSteps steps(
      "Toys", [] {}, [] {});
  Impl::ModuleSteps::AddStarts();
  Impl::Cleaner::Execute();
  const auto errors = log.Lines(rt::LogType::Error);
  EXPECT_EQ(std::ranges::count_if(errors, [](const std::string& line) { return line.ends_with("Toys"); }), 2);
}

// One app after another in the same process: each finds the services as they were before the first.
TEST(Reset, LeavesNothingOfAnyService) {
  rt::TestLoop loop;
  test::TempAppFolders folders;
  rt::LogCapture log;
  auto host = rt::New<rt::ScriptedHost>();
  host->Answer("util/needLimitMemoryUsage", "false");
  rt::HostApp::Set(host);
  ::Kestrum::Zaziv::DidavUrezi::SetAppConfig(rt::New<::Kestrum::Zaziv::AppConfig>());
  ::Kestrum::Zaziv::DidavUrezi::AutomationEnabled = true;
  int64_t left[3];
  for (int64_t& count : left) {
    ::Kestrum::Zaziv::Core3D::CoreObject::Initialize();
    Impl::ModuleSteps::AddStarts();
    for (const char* name :
         {"Log", "Save", "Cheat", "Sys", "Res", "Cast", "DL", "Scene", "Aud", "Request", "TempData"}) {
      if (Impl::ModuleSteps::Find(name)) EXPECT_TRUE(Bootstrapper::Execute(name)) << name;
    }
    EXPECT_TRUE(Save::GetRegions());
    EXPECT_FALSE(TempData::Has("coins"));
    TempData::SetInt("coins", 5);
    EXPECT_FALSE(Cast::TrySend("Hall", "Quit"));
    Cast::Get("Hall")->Add("Quit", [] {});
    EXPECT_FALSE(Cheat::Invoke("Default", "Quit"));
    Cheat::AddCheat(Cheat::Entry::Button("Quit", [] {}));
    Sys::GetPerf()->Evaluate();
    Log::GetLogger("Hall")->Info("hi");

    EXPECT_EQ(log.Lines(rt::LogType::Error), std::vector<std::string>());
    EXPECT_EQ(log.Lines(rt::LogType::Exception), std::vector<std::string>());
    log.Clear();
    Impl::Cleaner::Execute();
    EXPECT_FALSE(log.Contains("Bootstrapper Execute")) << "the clean-up starts what it ended";
    Bootstrapper::ClearEverything();
    ::Kestrum::Zaziv::Core3D::CoreObject::ClearEverything();
    loop.Step();
    count = rt::Object::GetLiveCount();
  }
  EXPECT_EQ(left[1], left[2]);
  ::Kestrum::Zaziv::DidavUrezi::AutomationEnabled = false;
  ::Kestrum::Zaziv::DidavUrezi::SetAppConfig(nullptr);
  rt::HostApp::Set(nullptr);
  rt::Preferences::DeleteAll();
}

}  // namespace zqv_test
