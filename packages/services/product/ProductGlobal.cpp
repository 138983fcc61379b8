#include "services/product/ProductGlobal.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/scene/KeepForApp.h"
#include "foundation/core3d/Core3DUtils.h"
#include "foundation/core3d/natives/NativeCallbackInterface.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/natives/GameStatusSender.h"
#include "services/ads/Ads.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/aud/Aud.h"
#include "services/zqv/request/KSServerDataRequest.h"

namespace Kestrum::Nimbo::Product {

using Zaziv::NativeMessage;

void ProductGlobal::Initialize() {
  if (RootSceneObject) return;
  RootSceneObject = rt::New<rt::SceneObject>("[ProductGlobal]");
  rt::KeepForApp(RootSceneObject);
  Zaziv::Core3D::NativeCallbackInterface::Initialize();
  AnswerHost();
  Analytics::GetZephra()->Event("NIMBO_STARTUP", "25");
}

void ProductGlobal::AnswerHost() {
  if (!RootSceneObject) return;
  auto answer = [](const char* type, const char* action, Zaziv::NativeMessageHandler handler) {
    Zaziv::DizerUzevudu::MessageReceiver->AddWeakHandler(type, action, std::move(handler), true);
  };
  answer(NativeMessage::CommonCallback, NativeMessage::CommonCallback_GamePauseExit, &OnGamePauseExit);
  answer(NativeMessage::CommonAction, "WillPauseGame", &OnWillPauseGame);
}

void ProductGlobal::ClearEverything() {
  if (RootSceneObject) RootSceneObject->DestroyImmediate();
  RootSceneObject = nullptr;
  Ads::ClearEverything();
  KSServerDataRequest::ClearEverything();
  Zaziv::Core3D::NativeCallbackInterface::ClearEverything();
}

void ProductGlobal::OnGamePauseExit(const NativeMessage& message) {
  if (message.params.empty()) return rt::LogError("OnGamePauseExit 参数为空");
  if (message.params != "exit") return;
  rt::Log("OnGamePauseExit 应用层退出，停止所有声音");
  for (const auto& channel : std::vector(::ZQV::Aud::GetChannels())) {
    channel->StopAll(true, false);
    ::ZQV::Aud::RemoveChannel(channel);
  }
}

void ProductGlobal::OnWillPauseGame(const NativeMessage&) {
  if (Zaziv::Core3D::Core3DUtils::CanQuitGame)
    Zaziv::Natives::GameStatusSender::SendGameStatus(Zaziv::Natives::GameStatus::GameAllowPause);
  else
    rt::Log("[OnWillPauseGame] CanQuitGame is false");
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] { ProductGlobal::RootSceneObject = nullptr; });

}  // namespace Kestrum::Nimbo::Product
