#include "games-2d/boot/KSEngineHelper.h"

#include "engine/core/Describe.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Path.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union-sampler/TimeSampler.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/HostJson.h"
#include "foundation/union/natives/GameStatusSender.h"
#include "games-2d/boot/WorldManager.h"
#include "games-2d/framework/GameUtility.h"
#include "games-2d/framework/Global.h"
#include "games-2d/launch-2d/LanncherEvent.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"

namespace Kestrum::App {

RT_CLASS(BaseProductEngineListener);
RT_CLASS(WorldProductEngineListener, RT_BASES(BaseProductEngineListener));
RT_CLASS(KSEngineHelper);

using E2d::Launcher::LanncherEvent;
using Modules::EventListener::CustomEventListener;
using Zaziv::NativeMessage;
using Zaziv::Natives::GameStatusSender;

static constexpr const char* kWillPauseGame = "WillPauseGame";

// ---- The listeners

void BaseProductEngineListener::OnTestGameStatus(GameStatusValue, const std::string&) {
  throw rt::NotImplementedException("OnTestGameStatus");
}

void WorldProductEngineListener::OnPostPreLaunch() {
  if (const rt::Action<> launch = GetLaunchAction()) launch();
}

rt::Task<> WorldProductEngineListener::OnLoadGame(std::string data) {
  return WorldManager::GetInstance()->LoadGameAsync(std::move(data));
}

rt::Task<> WorldProductEngineListener::OnStartGame(std::string data) {
  WorldManager::GetInstance()->StartGame(data);
  CustomEventListener::DispatchEvent(NativeMessage::CommonAction, "StartGame", data);
  co_return;
}

rt::Task<> WorldProductEngineListener::OnExitGame(std::string data) {
  WorldManager::GetInstance()->ExitGame(data);
  co_return;
}

rt::Task<> WorldProductEngineListener::OnWillPauseGame(std::string data) {
  WorldManager::GetInstance()->WillPauseGame(data);
  co_return;
}

void WorldProductEngineListener::OnTestGameStatus(GameStatusValue status, const std::string& data) {
  Log::LogManager::GetLogger<WorldProductEngineListener>()->InfoFormat("OnTestGameStatus:{0}", rt::EnumName(status));
  auto send = [&](const char* action) {
    Zaziv::DizerUzevudu::MessageReceiver->TryTrigger({NativeMessage::CommonAction, action, data});
  };
  if (status == GameStatusValue::EngineStart) send("LoadGame");
  if (status == GameStatusValue::GameLoaded) send("StartGame");
}

std::string WorldProductEngineListener::GetTestLoadGameInfo() {
  const std::string name = AppConfig::GetApp()->GetString("moduleName", "");
  rt::OrderedMap<std::string, std::string> params{{"ident", ""}, {"subpkgPath", ""}};
  if (name == SubAppManageUtil::MAIN_NAME || BuildInModulesCtrl::IsBuildInModule(name)) {
    params["ident"] = name;
    params["subpkgPath"] =
        rt::Path::Combine(rt::AppFolders::GetPersistentData(), SubAppManageUtil::SUB_APP_FOLDER_NAME, name);
  }
  return Brio::KSJson::Serialize(rt::OrderedMap<std::string, std::string>{{"params", Brio::KSJson::Serialize(params)}});
}

// ---- The host's actions

KSEngineHelper::KSEngineHelper() : _log(Log::LogManager::GetLogger<KSEngineHelper>()) {}

bool KSEngineHelper::Init() {
  _log->Info("Init");
  InitListener();
  return true;
}

void KSEngineHelper::InitListener() {
  const char* group = NativeMessage::CommonAction;
  LanncherEvent::ClearHandlers(group);
  LanncherEvent::AddHandler(group, "LoadGame", {this, &KSEngineHelper::LoadGameAsync});
  LanncherEvent::AddHandler(group, "StartGame", {this, &KSEngineHelper::StartGameAsync});
  LanncherEvent::AddHandler(group, "ExitGame", {this, &KSEngineHelper::ExitGameAsync});
  CustomEventListener::RemoveEventListener(group, kWillPauseGame, nullptr);
  CustomEventListener::AddEventListener(group, kWillPauseGame, {this, &KSEngineHelper::OnWillPauseGame});
}

rt::Task<> KSEngineHelper::LoadGameAsync(std::string data) {
  _log->CrashReport("LoadGame:" + Zaziv::HideSecrets(data));
  _load = rt::TaskSource<bool>();
  return _engineListener->OnLoadGame(std::move(data));
}
rt::Task<> KSEngineHelper::StartGameAsync(std::string data) {
  _log->CrashReport("StartGame:" + Zaziv::HideSecrets(data));
  if (_load && !co_await _load.GetTask()) co_return;
  co_await _engineListener->OnStartGame(std::move(data));
}
rt::Task<> KSEngineHelper::ExitGameAsync(std::string data) {
  _log->CrashReport("ExitGame:" + Zaziv::HideSecrets(data));
  if (_load) _load.TrySetResult(false);
  return _engineListener->OnExitGame(std::move(data));
}
rt::Task<> KSEngineHelper::WillPauseGameAsync(std::string data) {
  _log->CrashReport("WillPauseGame:" + Zaziv::HideSecrets(data));
  return _engineListener->OnWillPauseGame(std::move(data));
}

// ---- The boot

void KSEngineHelper::OnPostPreLaunch() {
  _log->Debug("OnAwake");
  _engineListener->OnPostPreLaunch();
}

void KSEngineHelper::OnPostLaunch() {
  _log->Debug("OnPostAwake");
  _engineListener->OnPostLaunch();
}

void KSEngineHelper::OnReset() {
  _log->Info("OnReset");
  _engineListener->OnReset();
}

void KSEngineHelper::Test() {
  if (!Framework::App::Global::isBundle) return;
  const std::string id = AppConfig::GetApp()->GetString("moduleName", "");
  SubAppSys::SubAppSystem::Launch(id, SubAppSys::SubAppLaunchMode::Single);
}

// ---- The game's statuses

void KSEngineHelper::GameStart() { GameStatusSender::SendGameStatus(GameStatusValue::GameStart); }

void KSEngineHelper::GameExit() {
  Zaziv::Sampler::TimeSampler::SaveImmediate();
  GameStatusSender::SendGameStatus(GameStatusValue::GameExit);
}

void KSEngineHelper::EndLoad(GameStatusValue status) {
  const bool hasLoaded = status == GameStatusValue::GameLoaded;
  if (!hasLoaded && Zaziv::DizerUzevudu::FrameLauncher) Zaziv::DizerUzevudu::FrameLauncher->AcceptNextLoad();
  OnGameStatus(status);
  if (_load) _load.TrySetResult(hasLoaded);
}

void KSEngineHelper::OnGameStatus(GameStatusValue status) {
  _log->CrashReport("GameStatus:" + std::string(rt::EnumName(status)));
  Framework::Utilities::GameUtility::GameStatus(status);
}

}  // namespace Kestrum::App
