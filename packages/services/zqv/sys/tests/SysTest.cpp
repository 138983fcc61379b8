/*
 * Runs the device-information module against a scripted host: a test sets the host's answers, the
 * device's figures or the configuration, then reads the result through the Sys facade or the
 * helper classes. Cleaner::Execute can end a run in the middle of a test, and the next getter then
 * starts the module afresh. loop.Pass carries the tests past the time limit on disk queries.
 */
#include "engine/assets/Resources.h"
#include "engine/core/Log.h"
#include "engine/device/AndroidDevice.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/device/Preferences.h"
#include "foundation/core3d/SubAppInfo.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/sys/Perf.h"
#include "services/zqv/sys/internal/AndroidActivity.h"
#include "services/zqv/sys/internal/ApplicationMetadata.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace sys_test {
using ::Kestrum::Zaziv::AppConfig;
using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::Natives::RoutingProtocol;
using rt::New;
using rt::Ref;
using ZQV::Sys;
using PerfLevel = Sys::PerfLevel;

class SysTest : public testing::Test {
 protected:
  // Adds the start steps but starts nothing: that waits for the first Sys getter, so a test can
  // still change the configuration or language beforehand.
  void SetUp() override {
    ZQV::Impl::ModuleSteps::AddStarts();
    rt::HostApp::Set(host);
    RoutingProtocol::ClearEverything();
    rt::Resources::Clear();
    config->channel = "store";
    config->language = "fr";
    DidavUrezi::SetAppConfig(config);
    DidavUrezi::Language = "fr";
  }
  // These objects outlive a test. Without DeleteAll, the language stored by one test would be the
  // last language of the next.
  void TearDown() override {
    ZQV::Impl::Cleaner::Execute();
    rt::Preferences::DeleteAll();
    rt::Device::Get() = {};
    rt::AndroidDevice::Get() = {};
    DidavUrezi::SetAppConfig(nullptr);
    DidavUrezi::Language.clear();
    rt::HostApp::Set(nullptr);
    rt::Resources::Clear();
  }
  rt::TestLoop loop;
  rt::LogCapture log;
  test::TempAppFolders folders;
  Ref<rt::ScriptedHost> host = New<rt::ScriptedHost>();
  Ref<AppConfig> config = New<AppConfig>();
};

TEST_F(SysTest, StartsOnceTheHostsConfigurationIsThere) {
  DidavUrezi::SetAppConfig(nullptr);
  EXPECT_FALSE(Sys::GetInfo());
  DidavUrezi::SetAppConfig(config);
  EXPECT_EQ(Sys::GetInfo()->GetChannel(), "store");
}

// A first run has no earlier language and reports its own, fr, as the last one. The second run
// reads zh but still finds fr from the run before, and the configuration's xx loses to
// DidavUrezi::Language while that is set.
TEST_F(SysTest, RemembersTheLanguageOfThePreviousRun) {
  EXPECT_EQ(Sys::GetInfo()->GetLanguage(), "fr");
  EXPECT_EQ(Sys::GetInfo()->GetLastLanguage(), "fr");
  EXPECT_EQ(::Kestrum::Zaziv::Core3D::SubAppInfo::Language, "fr");
  ZQV::Impl::Cleaner::Execute();
  config->language = "xx";
  DidavUrezi::Language = "zh";
  EXPECT_EQ(Sys::GetInfo()->GetLanguage(), "zh");
  EXPECT_EQ(Sys::GetInfo()->GetLastLanguage(), "fr");
  // The host's own language counts where a game is asked for without one.
  ZQV::Impl::Cleaner::Execute();
  config->language = "de";
  DidavUrezi::Language.clear();
  EXPECT_EQ(Sys::GetInfo()->GetLanguage(), "de");
}

TEST_F(SysTest, DiskSpaceIsAskedOfTheHostEveryTwoSeconds) {
  Ref<Sys::IInfo> info = Sys::GetInfo();
  // 150000000 bytes are 150 MB and come back as 50, 100000000 as 0, so 100 MB are held back. Text
  // without a number gives 9900, the same 100 below 10000.
  for (auto [answer, megabytes] : {std::pair("150000000", 50), {"100000000", 0}, {"much", 9900}}) {
    host->Answer("util/getSDAvailableSizeByte", answer);
    EXPECT_EQ(info->GetFreeDiskSpace(), megabytes) << answer;
    EXPECT_EQ(info->HasFreeDiskSpace(), megabytes > 0);
    // Longer than the two-second limit, so the next round asks again. Within a round the second
    // getter doesn't, hence three calls for six reads.
    loop.Pass(2.1);
  }
  EXPECT_EQ(host->GetCalls("util/getSDAvailableSizeByte").size(), 3u);

  // Units count in thousands: 59.6GB is 59600, and 2048KB is 2 without the fraction. 64G has no
  // known unit and gives 10000.
  for (auto [answer, megabytes] : {std::pair("64 GB", 64000),
                                   {"59.6GB", 59600},
                                   {"512mb", 512},
                                   {"1TB", 1000000},
                                   {"2048KB", 2},
                                   {"5000000B", 5},
                                   {"64G", 10000}}) {
    host->Answer("base/getSDTotalSize", answer);
    EXPECT_EQ(info->GetTotalDiskSpace(), megabytes) << answer;
    loop.Pass(2.1);
  }
  host->Answer("base/getSDTotalSize", "many GB");
  // A known unit without a number throws. The second read doesn't, though the host's answer is
  // unchanged: the failed check already counts for the two seconds, and the earlier 10000 comes
  // back.
  EXPECT_THROW(info->GetTotalDiskSpace(), rt::FormatException);
  EXPECT_EQ(info->GetTotalDiskSpace(), 10000);
  loop.Pass(2.1);
  host->Forget("base/getSDTotalSize");
  EXPECT_EQ(info->GetTotalDiskSpace(), 10000);
}

TEST_F(SysTest, ChannelsFollowTheHostThenTheManifestAndTheLanguage) {
  Ref<Sys::IChannelInfo> channel = Sys::GetInfo()->GetChannelInfo();
  EXPECT_FALSE(channel->IsForeignChannel() || channel->IsMainlandChannel());
  EXPECT_TRUE(channel->IsMainlandChannelOversea());
  RoutingProtocol::ClearEverything();
  host->Answer("business/isDomesticChannelInternationalApp", "false");
  EXPECT_TRUE(channel->IsMainlandChannel() && channel->IsPureMainlandChannel());
  EXPECT_FALSE(channel->IsMainlandChannelOversea());

  // IsForeignChannel keeps its first answer, so a new channel object is needed before IS_GOOGLE in
  // the manifest can count.
  ZQV::Impl::Cleaner::Execute();
  (*rt::AndroidDevice::Get().metaData)["IS_GOOGLE"] = true;
  channel = Sys::GetInfo()->GetChannelInfo();
  EXPECT_TRUE(channel->IsForeignChannel());
  EXPECT_FALSE(channel->IsMainlandChannel() || channel->IsMainlandChannelOversea());
}

TEST_F(SysTest, TheLevelComesFromHostFiguresAndWhitelist) {
  Ref<Sys::IPerf> perf = Sys::GetPerf();
  rt::Device& device = rt::Device::Get();
  auto evaluate = [&] {
    perf->Evaluate();
    return perf->GetOverall();
  };
  EXPECT_EQ(perf->GetGraphics(), PerfLevel::Poor);
  device.model = "Lamp 5";
  EXPECT_EQ(evaluate(), PerfLevel::Good);
  // Each entry puts one figure below what Good needs, such as 7 processors, and that alone lowers
  // the level to Average. The copy in strong undoes it before the next one. The unary plus makes
  // function pointers of the lambdas, since the braced list needs one common type.
  for (auto weaken :
       {+[](rt::Device& d) { d.batteryLevel = 0.1f; }, +[](rt::Device& d) { d.processorCount = 7; },
        +[](rt::Device& d) { d.processorFrequency = 2599; }, +[](rt::Device& d) { d.systemMemory = 5999; }}) {
    rt::Device strong = device;
    weaken(device);
    EXPECT_EQ(evaluate(), PerfLevel::Average);
    device = strong;
  }
  RoutingProtocol::ClearEverything();
  host->Answer("util/needLimitMemoryUsage", "true");
  EXPECT_EQ(evaluate(), PerfLevel::Poor);
  // The host's memory limit stays on, yet the whitelist now decides. Lamp 5 fits all three lists
  // and is Good, Lamp 6 fits both patterns and is Poor, Lamp X fits just the last and is Average:
  // Goods comes first, then the poor patterns, then the average ones.
  folders.Write("app/base.apk/assets/resources/Perf/Whitelist.json",
                R"({"Goods": ["Lamp 5"], "PoorRegexs": ["amp \\d"], "AverageRegexs": ["Lamp"]})");
  rt::Resources::Clear();
  EXPECT_EQ(evaluate(), PerfLevel::Good);
  device.model = "Lamp 6";
  EXPECT_EQ(evaluate(), PerfLevel::Poor);
  device.model = "Lamp X";
  EXPECT_EQ(evaluate(), PerfLevel::Average);

  perf->SetPerfLevel(PerfLevel::None);
  EXPECT_TRUE(log.Contains("设备性能类型不允许设置为：None"));
  perf->SetPerfLevel(PerfLevel::Good);
  EXPECT_EQ(perf->GetOverall(), PerfLevel::Good);
}

TEST_F(SysTest, ModelsNumbersTellTheLevelOfTheOtherPhones) {
  auto perf = New<ZQV::Impl::Sys::Perf::Nimbo::IPhonePerf>();
  // The model number is compared as a number: iPad 7 is Poor and 11 is Good, while as text 11
  // would sort before 7.
  for (auto [model, level] : {std::pair("iPad8,1", PerfLevel::Average),
                              {"iPod9,1", PerfLevel::Average},
                              {"iPhone12,3", PerfLevel::Good},
                              {"iPhone 9,1", PerfLevel::Poor},
                              {"iPad11,2", PerfLevel::Good},
                              {"iPad7,2", PerfLevel::Poor}}) {
    rt::Device::Get().model = model;
    perf->Evaluate();
    EXPECT_EQ(perf->GetOverall(), level) << model;
  }
}

TEST_F(SysTest, ToastsAreShownByTheHost) {
  Sys::ShowToast("hi");
  EXPECT_EQ(host->GetCalls("util/showToast"), std::vector<std::string>{R"({"toastStr":"hi","isForce":"True"})"});
}

TEST_F(SysTest, PermissionsAreAskedForWhereTheyAreMissing) {
  using ZQV::Impl::Sys::Info::Basic::AndroidActivity;
  using ZQV::Impl::Sys::Info::Basic::ApplicationMetadata;
  rt::AndroidDevice& device = rt::AndroidDevice::Get();
  device.grantedPermissions = {"MIC"};
  AndroidActivity::RequestPermissions({"MIC", "CAMERA"}, 7);
  ASSERT_EQ(device.requests.size(), 1u);
  EXPECT_EQ(device.requests[0].permissions, std::vector<std::string>{"CAMERA"});
  AndroidActivity::RequestPermission("MIC", 8);
  // Android asks for permissions at run time from API level 23 on, so at 22 the ungranted GPS
  // counts as granted and no request is added.
  device.sdkVersion = 22;
  EXPECT_EQ(AndroidActivity::CheckSelfPermission("GPS"), AndroidActivity::PERMISSION_GRANTED);
  AndroidActivity::RequestPermission("GPS", 9);
  EXPECT_EQ(device.requests.size(), 1u);

  device.missingActivities = {"none"};
  AndroidActivity::StartActivity("none");
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
  EXPECT_THROW(AndroidActivity::StartActivityForResult("none", 1), rt::Exception);

  (*device.metaData)["SIZE"] = 5;
  EXPECT_EQ(ApplicationMetadata::GetInt("SIZE", 1), 5);
  EXPECT_EQ(ApplicationMetadata::GetInt("OTHER", 1), 1);
  // With no metadata at all the result is 0, not the default that a missing key gives.
  device.metaData.reset();
  EXPECT_EQ(ApplicationMetadata::GetInt("SIZE", 1), 0);
  rt::Application::Get().isEditor = true;
  EXPECT_EQ(ApplicationMetadata::GetInt("SIZE", 1), 1);
  AndroidActivity::StartActivity("edit");
  // TearDown leaves rt::Application alone, so without this line later tests would run as if in the
  // editor.
  rt::Application::Get().isEditor = false;
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 3u);
}

}  // namespace sys_test
