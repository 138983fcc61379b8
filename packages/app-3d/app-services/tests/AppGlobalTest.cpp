#include "app-3d/app-services/AppGlobal.h"

#include "app-3d/app-services/AppCheats.h"
#include "engine/audio/tests/Ear.h"
#include "engine/device/AndroidDevice.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "foundation/core3d/natives/NativeCallbackInterface.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "foundation/union/natives/RouteAsync.h"
#include "services/zqv/aud/Aud.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/sub-app-system/tests/Launcher.h"

namespace App::Main {
namespace {

using namespace launch_test;

class AppGlobalTest : public Launches {
 protected:
  AppGlobalTest() {
    rt::AndroidDevice::Get().metaData = {{"SaveDefaultKey", "a2V5"}, {"SaveSaltMultiplier", 3}};
    DidavUrezi::SetAppConfig(New<Kestrum::Zaziv::AppConfig>());
    Kestrum::Zaziv::CrashReport::CrashReportHelper::Initialize();
  }
  // Application, device and volumes are shared by the whole process, so a version, model or
  // loudness set by one test must not reach the next.
  ~AppGlobalTest() override {
    rt::Application::Reset();
    rt::Device::Get() = {};
    DidavUrezi::BgmVolume = DidavUrezi::SoundVolume = 1;
  }
  void Start() {
    AppGlobal::ClearEverything();
    AppGlobal::Initialize();
    AppGlobal::Startup();
  }
  // Looks for the text anywhere in the calls made on the route since they were last cleared.
  bool HasCall(const std::string& route, const std::string& text) {
    Kestrum::Zaziv::Natives::RouteAsync::Destory();  // waits for what is on its way
    return std::ranges::any_of(app.host->GetCalls(route),
                               [&](const std::string& call) { return call.find(text) != call.npos; });
  }
  // Takes the way of a message from the host, with the volumes as JSON text in its parameters.
  static void TellVolumes(const std::string& params) {
    Kestrum::Zaziv::NativeMessage message;
    message.actionType = "CommonAction";
    message.action = "GameSoundSetting";
    message.params = params;
    Kestrum::Zaziv::Core3D::NativeCallbackInterface::InvokeCallback(message);
  }
};

// The first launch knows no earlier version and sends the system information. After the change to
// 1.1.0, both launches must name 1.0.0: the second may not take the running version for the one
// before.
TEST_F(AppGlobalTest, RemembersTheVersionBefore) {
  Start();
  EXPECT_TRUE(HasCall("util/setCrashTag", "NO_SET"));
  EXPECT_TRUE(HasCall("analysis/qastelRecordEvent", "NIMBO_SYS_INFO"));
  app.host->ClearCalls();
  rt::Application::Get().version = "1.1.0";
  for (int i = 0; i < 2; ++i) {
    Start();
    EXPECT_TRUE(HasCall("util/setCrashTag", "1.0.0"));
    EXPECT_FALSE(HasCall("analysis/qastelRecordEvent", "NIMBO_SYS_INFO"));
    app.host->ClearCalls();
  }
}

TEST_F(AppGlobalTest, AsksForTheUserOnce) {
  // The answer is a JSON string that itself contains JSON, hence the two layers of quotes.
  app.host->Answer("account/getBaseHeadInfo", R"("{\"OpenID\":\"bear\"}")");
  EXPECT_EQ(AppGlobal::GetOpenID(), "bear");
  EXPECT_EQ(AppGlobal::GetOpenID(), "bear");
  EXPECT_EQ(app.host->GetCalls("account/getBaseHeadInfo"), Lines{R"({"headKeys":["OpenID"]})"});
  AppGlobal::ClearEverything();
  // In turn a number, text that is not JSON, a string without an object in it, an array, and an
  // object without the id. Clearing after each one makes the next call ask the host again.
  for (const char* unusable : {"5", "bear", R"("bear")", "[1]", "{}"}) {
    app.host->Answer("account/getBaseHeadInfo", unusable);
    EXPECT_EQ(AppGlobal::GetOpenID(), "") << "the next user is another one: " << unusable;
    AppGlobal::ClearEverything();
  }
}

TEST_F(AppGlobalTest, SoundIsAsLoudAsTheHostSays) {
  Start();
  const auto clip = New<rt::AudioClip>(test::Tone(500, 9));
  auto hear = [&](const char* channel) {
    const auto playback = ZQV::Aud::GetChannel(channel)->Play("tone", clip);
    const double volume = test::ListenSettled(loop).At(500);
    playback->Dispose();
    test::Listen(loop, 0.01);
    return volume;
  };
  // Telling the same volumes twice must set them, not multiply them: the music stays at 0.25 and
  // does not fall to 0.0625.
  for (int times = 0; times < 2; ++times) {
    TellVolumes(R"({"bgVolume":0.25,"soundEffectVolume":0.5})");
    EXPECT_NEAR(hear("hall.bgm"), 0.25, 1e-3);
    EXPECT_NEAR(hear("hall.voice"), 0.5, 1e-3);
  }

  // The sign is dropped, so -0.5 reads back as 0.5. A master volume of 3 is still heard as no more
  // than 1.
  AppCheats::SetVolume("Bgm", -0.5f);
  EXPECT_EQ(AppCheats::GetVolume("Bgm"), 0.5f);
  AppCheats::SetVolume("Master", 3);
  EXPECT_NEAR(hear("hall.bgm"), 1, 1e-3);
  ZQV::Aud::ClearEverything();
}

TEST_F(AppGlobalTest, ASubAppMayKnowTheDeviceBetter) {
  rt::Device::Get().model = "Bear 5";
  ZQV::Sys::GetPerf()->SetPerfLevel(ZQV::Sys::PerfLevel::Average);
  AppGlobal::TryEvaluatePerf("cove");
  EXPECT_EQ(ZQV::Sys::GetPerf()->GetOverall(), ZQV::Sys::PerfLevel::Average);
  // The model is in the good list and also matches the poor pattern; the exact name has to win.
  // Before the file existed, the level stayed as set, and a broken file throws instead of being
  // passed over.
  folders.Write("cove/perf-whitelist.json", R"({"Goods":["Bear 5"],"PoorRegexs":["^Bear"]})");
  AppGlobal::TryEvaluatePerf("cove");
  EXPECT_EQ(ZQV::Sys::GetPerf()->GetOverall(), ZQV::Sys::PerfLevel::Good);
  folders.Write("cove/perf-whitelist.json", "{");
  EXPECT_ANY_THROW(AppGlobal::TryEvaluatePerf("cove"));
}

}  // namespace
}  // namespace App::Main
