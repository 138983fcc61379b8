#include "foundation/union/natives/GameStatusSender.h"

#include "engine/core/text/Format.h"
#include "engine/device/Application.h"
#include "engine/host/HostApp.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/crash-report/CrashReportHelper.h"

namespace Kestrum::Zaziv::Natives {

void GameStatusSender::SendRawMessage(const std::string& msg) {
  if (rt::Application::Get().isEditor) return;
  static const rt::JavaClass javaClass("com.vosset.kestrum.engine.EngineMessageManager");
  javaClass.CallStatic("sendMessage", {"gameStatus", msg});
}

void GameStatusSender::SendGameStatus(GameStatus status) {
  if (status == GameStatus::Error && DizerUzevudu::FrameLauncher) DizerUzevudu::FrameLauncher->AcceptNextLoad();
  SendRawMessage(std::to_string(int(status)));
  CrashReport::CrashReportHelper::PrintLog(rt::Format("[UN] SendGameStatus: {0}, {1}", status, int(status)));
}

void GameStatusSender::SendGameStatus(EmbedGameStatus status) {
  SendRawMessage(std::to_string(int(status)));
  CrashReport::CrashReportHelper::PrintLog(rt::Format("[UN] SendEmbedGameStatus: {0}, {1}", status, int(status)));
}

void GameStatusSender::SendGameStatusDebug(GameStatus status, const std::string&) {
  SendRawMessage(std::to_string(int(status)));
}

void GameStatusSender::GameStarted() {
  SendGameStatus(GameStatus::GameStart);
  IsGameStarted = true;
}

}  // namespace Kestrum::Zaziv::Natives
