#include "app-3d/launcher/AppStartupster.h"
#include "app-3d/launcher/DozariLaunchProcedure.h"
#include "app-3d/launcher/FrameworkLauncherDozari.h"
#include "app-3d/launcher/LauncherEntrance.h"
#include "app-3d/launcher/StageHandlers.h"
#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "engine/files/File.h"
#include "foundation/app-starter/AppLogHandler.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/log/default/LoggerFactory.h"
#include "stand-ins/ScriptedHost.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"
#include "sub-apps/upkeep/MainSubAppCtrl.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace App::Main {
namespace {

using Kestrum::Zaziv::DidavUrezi;
using Kestrum::Zaziv::WorldGameData;
using Lines = std::vector<std::string>;

class LauncherTest : public testing::Test {
 protected:
  LauncherTest() {
    rt::HostApp::Set(host);
    Kestrum::Zaziv::Core3D::AppCfg3D::InitWithAppId("isle");
  }
  ~LauncherTest() override { rt::HostApp::Set(nullptr); }
  static rt::Ref<FrameworkLauncherDozari> GetLauncher(const WorldGameData& data) {
    return rt::Cast<FrameworkLauncherDozari>(Launcher::LauncherEntrance::GetLauncher(data));
  }

  test::TempAppFolders folders;
  rt::LogCapture log;
  rt::TestLoop loop;
  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
};

TEST_F(LauncherTest, FollowsTheRedirectionOfAPackage) {
  WorldGameData data;
  data.ident = "isle";
  data.subpkgPath = folders / "isle";
  data.pkgPaths = {{"reef", "/old"}, {"cave", "/cave"}, {"reef", "/reef"}};
  auto launcher = GetLauncher(data);
  EXPECT_EQ(launcher->GetAppId() + " " + launcher->GetCustomPath(), "isle " + data.subpkgPath);
  EXPECT_EQ(launcher->GetRelationPaths().size(), 2u);
  EXPECT_EQ(launcher->GetRelationPaths().at("reef"), "/reef");

  folders.Write("isle/redirectApp.json", R"({"appId":"  cave "})");
  launcher = GetLauncher(data);
  EXPECT_EQ(launcher->GetAppId() + " " + launcher->GetCustomPath(), "cave /cave");
  EXPECT_EQ(launcher->GetRelationPaths().at("isle"), data.subpkgPath);
  EXPECT_EQ(Kestrum::Zaziv::Core3D::AppCfg3D::Default->GetAppId(), "cave");
  EXPECT_EQ(Kestrum::Zaziv::Core3D::AppCfg3D::RawAppId, "isle");

  data.pkgPaths.clear();
  launcher = GetLauncher(data);
  EXPECT_EQ(launcher->GetAppId() + " " + launcher->GetCustomPath(), "cave " + data.subpkgPath);
  EXPECT_TRUE(launcher->GetRelationPaths().empty());

  for (const char* noRedirection : {R"({"appId":5})", R"({"appId":" "})", "[1]", "{}"}) {
    folders.Write("isle/redirectApp.json", noRedirection);
    EXPECT_EQ(GetLauncher(data)->GetAppId(), "isle") << noRedirection;
  }
  folders.Write("isle/redirectApp.json", "{");
  EXPECT_ANY_THROW(GetLauncher(data));
}

TEST_F(LauncherTest, GivesPlainLogLinesATrace) {
  rt::SetStackTraceMode(rt::LogType::Log, rt::StackTraceMode::None);
  WorldGameData data;
  data.ident = "isle";
  GetLauncher(data);
  EXPECT_EQ(rt::GetStackTraceMode(rt::LogType::Log), rt::StackTraceMode::ScriptOnly);
}

TEST_F(LauncherTest, ClearsTheStoredDataOfOneGameAlone) {
  WorldGameData data;
  data.first = 1;
  const std::pair<bool, std::string> roots[] = {{true, "data/123/appdata/"}, {false, "data/appdata/"}};
  DidavUrezi::SupportBabyID = true;
  DidavUrezi::SetBabyID("123");
  for (const auto& [knowsChildren, root] : roots) {
    DidavUrezi::SupportBabyID = knowsChildren;
    for (const char* game : {"isle", "reef"}) folders.Write(root + game + "/save", "5");
    for (const char* id : {"..", ".", "reef/..", "isle"}) {
      data.ident = id;
      GetLauncher(data);
      EXPECT_TRUE(rt::File::Exists(folders / (root + "reef/save"))) << id;
    }
    EXPECT_FALSE(rt::File::Exists(folders / (root + "isle/save")));
  }
}

TEST_F(LauncherTest, RunsOneSectionAfterAnother) {
  auto startupster = rt::New<AppStartupster>();
  std::string steps;
  startupster->AddSection([&] { steps += "a "; }, "First");
  startupster->AddSection(rt::Action<>(), "None");
  startupster->AddSection([] { throw rt::IOException("broken"); }, "Second");
  startupster->AddSection([] { return rt::Task<>::FromError(std::make_exception_ptr(rt::IOException("late"))); },
                          "Third");
  startupster->AddSection([&] { steps += "b "; }, "Fourth");
  loop.Run(startupster->RunSections({}));
  EXPECT_EQ(steps, "a b ");
  Lines milestones = host->GetMilestones();
  ASSERT_EQ(milestones.size(), 8u);
  EXPECT_EQ(milestones[2], "20.030.2020 AppStartup.Step | 1, Second");
  EXPECT_TRUE(milestones[3].starts_with("20.030.2020 AppStartup.Step | 1, Second, "));
  EXPECT_EQ(milestones[6], "20.030.2040 AppStartup.Step | 3, Fourth");
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 2u);
  EXPECT_TRUE(startupster->GetSections().empty());
}

TEST_F(LauncherTest, ACancelledStartupRunsNoSection) {
  loop.Run(rt::New<AppStartupster>()->RunAsync("isle", "", {}, rt::CancelToken::Cancelled()));
  EXPECT_EQ(host->GetMilestones(),
            (Lines{"20.030.1010 AppStartup.Procedure | app=isle", "20.030.2666 AppStartup.OK | app=isle"}));
  EXPECT_THROW(loop.Run(rt::New<AppStartupster>()->RunAsync("", "", {}, {})), rt::ArgumentException);
}

TEST_F(LauncherTest, TheFirstDataOfTheServerStartOneLookForAnUpdate) {
  rt::BuildConstants::Get().isDozari = false;
  ZQV::Bootstrapper::Add("Log",
                         [] { ZQV::Log::TrySetLoggerFactory(rt::New<ZQV::Impl::Log::Default::LoggerFactory>()); });
  auto startupster = rt::New<AppStartupster>();
  auto procedure = rt::New<DozariLaunchProcedure>("isle", "", AppStartupster::RelationPaths());
  for (int i = 0; i < 2; ++i) procedure->Build(startupster);
  for (const SectionInfo& section : startupster->GetSections())
    if (section.Name == "SubAppDataService") section.Action();
  for (int i = 0; i < 2; ++i) SubAppDataService::OnServiceStopped.Raise(true);
  EXPECT_EQ(
      std::ranges::count_if(log.Lines(), [](auto& line) { return line.find("开始检测主体子包更新") != line.npos; }), 1);
  MainSubAppCtrl::ClearEverything();
  ZQV::Log::ClearEverything();
  ZQV::Bootstrapper::ClearEverything();
  rt::BuildConstants::Get() = {};
}

// Whoever reads the host's reports knows the sections by these numbers.
TEST_F(LauncherTest, KeepsEverySectionInItsPlace) {
  auto startupster = rt::New<AppStartupster>();
  rt::New<DozariLaunchProcedure>("isle", "", AppStartupster::RelationPaths())->Build(startupster);
  Lines names;
  for (const SectionInfo& section : startupster->GetSections()) names.push_back(section.Name);
  EXPECT_EQ(names, (Lines{"TaskLoop",          "CoreToken",          "CoreObject",     "ZQVLauncher",
                          "GlobalObject",      "CustomZQV",          "ProductGlobal",  "Perf.Evaluate",
                          "SubAppMan",         "AppGlobal",          "ScriptEngine",   "FRWKStartup",
                          "SubAppSystem-Pre",  "ZQV Override",       "SubAppSystem",   "SubAppDataService",
                          "TextSettings",      "NimboCaching",       "BackgroundJobs", "GAD",
                          "ZQV.Scene-Loading", "ZQV.Scene-Welcome",  "Performance",    "SubAppSuperDownloadMan",
                          "SubAppSystem-Post", "Plainkit",           "Quillfox",       "AppGlobal",
                          "Automation",        "Daemon-CrossLoading"}));
}

TEST_F(LauncherTest, SubAppsAskForTheirRenderPipeline) {
  using namespace Kestrum::Nimbo::SubAppSys;
  using Kestrum::Brio::KSJsonObject;
  auto wantsOne = [&](const rt::Box& option) {
    auto args = rt::New<SubAppLaunchArgs>();
    args->AppId = "isle";
    args->Options = rt::New<Kestrum::Brio::KSJsonDictionary>();
    if (!option.IsEmpty()) (*args->Options)["render_pipeline"] = rt::New<KSJsonObject>(option);
    log.Clear();
    rt::New<SetupRenderPipelineHandler>()->Handle(rt::New<SubApp>("isle", SubAppLaunchMode::Single, args));
    return std::ranges::count(log.Lines(), "[3D] isle useRenderPipeline: true") == 1;
  };
  for (const rt::Box& yes : {rt::Box(true), rt::Box(std::string("True")), rt::Box(1), rt::Box(std::string("1"))})
    EXPECT_TRUE(wantsOne(yes)) << yes.ToString();
  for (const rt::Box& no :
       {rt::Box(), rt::Box(false), rt::Box(std::string("yes")), rt::Box(std::string("0")), rt::Box(0)})
    EXPECT_FALSE(wantsOne(no)) << no.ToString();
}

}  // namespace
}  // namespace App::Main
