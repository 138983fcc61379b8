#include "app-3d/hotfix-core/AssemblyBehaviour.h"

#include "engine/core/Describe.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "foundation/union/natives/GameStatusSender.h"

RT_CLASS(Hotfix::Core::AssemblyBehaviour, RT_METHOD(Start), RT_METHOD(Destory));

namespace Hotfix::Core {

using namespace Kestrum::Zaziv;

namespace {
void AllowPause(const NativeMessage&) {
  Natives::GameStatusSender::SendGameStatus(Natives::GameStatus::GameAllowPause);
}
}  // namespace

rt::Task<> AssemblyBehaviour::Start(std::string appId, rt::Box launchOptions) {
  DizerUzevudu::MessageReceiver->AddWeakHandler(NativeMessage::CommonAction, "WillPauseGame", &AllowPause);
  CrashReport::CrashReportHelper::PrintLog("[3D] HotfixStartup: " + appId);
  return Startup(std::move(appId), std::move(launchOptions));
}
void AssemblyBehaviour::CleanUpGuarded() {
  rt::Guarded([&] { OnCleanup(); });
}

}  // namespace Hotfix::Core
