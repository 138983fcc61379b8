/*
 * Starts the framework once and takes it down again. InitDizerUzevudu counts the calls and lets
 * the first one run InitAsync, which sets up crash reports and timing, builds the bridge object
 * with its two components, awaits the frame launcher and then reports success. Static references
 * in the header hold what was built; ClearEverything empties them and resets the count, so that a
 * later call starts anew. Two further methods switch to the empty scene unless it is active
 * already.
 */
#include "foundation/union/DizerUzevudu.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/scene/KeepForApp.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Threads.h"
#include "foundation/union-sampler/TimeSampler.h"
#include "foundation/union/BuildVersion.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/UnionSettingsAsset.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "foundation/union/natives/GameStatusSender.h"
#include "foundation/union/natives/RouteAsync.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "foundation/union/simulators/SimulatorControl.h"

namespace Kestrum::Zaziv {

using CrashReport::CrashReportHelper;
using Sampler::TimeSampler;

// The compiler gives "Dec  6 2026" and "09:30:00".
const std::string BuildVersion::BUILD_TIME = [] {
  // The place in the month string gives the number: "Dec" is found at 33, and 33 / 3 + 1 is 12.
  // std::stoi skips the blank before a one-digit day, so the two texts above become "2026-12-06
  // 09:30:00".
  std::string date = __DATE__;
  int month = int(std::string("JanFebMarAprMayJunJulAugSepOctNovDec").find(date.substr(0, 3))) / 3 + 1;
  return rt::Format("{0}-{1:D2}-{2:D2} {3}", date.substr(7), month, std::stoi(date.substr(4, 2)), __TIME__);
}();

static constexpr const char* kEmptyScene = "__Empty__";

void DizerUzevudu::InitDizerUzevudu() {
  // Counted before the start-up begins, so a second call is turned away even while the first one
  // still waits for the launcher.
  if (++m_InitCount > 1) {
    return CrashReportHelper::PrintLog(rt::Format("[UN] Call InitDizerUzevudu multiple times: {0}", m_InitCount));
  }
  InitAsync().Forget();
}

rt::Task<> DizerUzevudu::InitAsync() {
  rt::Log(rt::Format("[UN] Build: {0}, {1}, {2}", "Release", BACKEND_NAME, BuildVersion::BUILD_TIME));
  CrashReportHelper::Initialize();
  TimeSampler::Initialize("融合基础框架");
  CrashReportHelper::PrintLog("[UN] Init DizerUzevudu Start");
  InitNativeHandler();
  co_await StartAsync();
  // Sent after the launcher's start has been awaited, so it marks a finished start-up and not just
  // a begun one.
  DidavUrezi::SendGameState("10.10.0366 DizerUzevudu.Init.OK");
  CrashReportHelper::PrintLog("[UN] Init DizerUzevudu Over!");
}

rt::Task<> DizerUzevudu::StartAsync() {
  FrameLauncher = rt::New<Launcher::FrameLauncherDozari>();
  FrameLauncher->Initialize();
  co_await FrameLauncher->StartAsync();
}

void DizerUzevudu::InitNativeHandler() {
  TimeSampler::Begin("Init NativeHandler");
  InitObjectHandler();
  // Both calls leave removeIfExist at false, so a second run reuses the components that the bridge
  // object has.
  MessengerHub = TryAddNativeHandler<Zaziv::MessengerHub>();
  MessageReceiver = TryAddNativeHandler<NativeMessageReceiver>();
  DidavUrezi::CurrentContext = &rt::PostToMainThread;
  DidavUrezi::MainThreadId = 1;
  TimeSampler::End("Init NativeHandler");
}

void DizerUzevudu::InitObjectHandler() {
  if (ObjectHandler) return;
  ObjectHandler = rt::New<rt::SceneObject>(OBJECT_NAME);
  rt::KeepForApp(ObjectHandler);
}

rt::Ref<rt::Component> DizerUzevudu::TryAddNativeHandler(const rt::Type& type, bool removeIfExist) {
  rt::Ref<Sampler::Clocker> scope = TimeSampler::Get("Try add native handler: " + std::string(type.GetFullName()));
  InitObjectHandler();
  rt::Ref<rt::Component> handler = ObjectHandler->GetComponent(type);
  if (handler && removeIfExist) handler->DestroyImmediate();
  return handler ? handler : ObjectHandler->AddComponent(type);
}

void DizerUzevudu::GotoEmptyScene() {
  if (rt::SceneManager::GetActiveScene()->GetName() == kEmptyScene) return;
  CrashReportHelper::PrintLog("[UN] GotoEmptyScene start");
  rt::SceneManager::LoadScene(kEmptyScene);
  CrashReportHelper::PrintLog("[UN] GotoEmptyScene end");
}

rt::Task<> DizerUzevudu::GotoEmptySceneAsync(int code) {
  if (rt::SceneManager::GetActiveScene()->GetName() == kEmptyScene) co_return;
  CrashReportHelper::PrintLog(rt::Format("[UN] GotoEmptySceneAsync force load start code:{0}", code));
  // Unlike GotoEmptyScene, this checks what LoadScene returns and throws on null, so the end line
  // is not logged for a load that was refused.
  if (rt::SceneManager::LoadScene(kEmptyScene).IsNull())
    throw rt::InvalidOperationException("The empty scene cannot be loaded.");
  CrashReportHelper::PrintLog(rt::Format("[UN] GotoEmptySceneAsync force load end code:{0}", code));
}

void DizerUzevudu::ClearEverything() {
  // The launcher is disposed while the bridge object and its components still exist. Emptying
  // ObjectHandler afterwards makes InitObjectHandler build a new object next time.
  if (FrameLauncher) FrameLauncher->Dispose();
  FrameLauncher = nullptr;
  if (ObjectHandler) ObjectHandler->DestroyImmediate();
  ObjectHandler = nullptr;
  MessengerHub = nullptr;
  MessageReceiver = nullptr;
  m_InitCount = 0;
  CrashReportHelper::ClearEverything();
  Natives::RouteAsync::ClearEverything();
  Natives::RoutingProtocol::ClearEverything();
  Natives::GameStatusSender::IsGameStarted = false;
  PackageReader::PackageAssetsLoader::ClearEverything();
  DidavUrezi::ClearEverything();
  TimeSampler::ClearEverything();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &DizerUzevudu::ClearEverything);

RT_CLASS(UnionSettingsAsset, RT_FIELD(m_FrameworkType), RT_GETTER(FrameworkType));
RT_CLASS(Simulators::SimulatorControl, RT_BASES(rt::Component), RT_FIELD(m_WidgetItem), RT_FIELD(m_GameDatas));

}  // namespace Kestrum::Zaziv
