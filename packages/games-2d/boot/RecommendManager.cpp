#include "games-2d/boot/RecommendManager.h"

#include "engine/core/Log.h"
#include "engine/lua/LuaExport.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/natives/GameStatusSender.h"
#include "games-2d/boot/KSEngineHelper.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "games-2d/sub-app-layer/products/Products.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/assets/AddressablesManager.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"
#include "services-2d/util/ScriptCallback.h"

RT_CLASS(Kestrum::App::RecommendManager, RT_METHOD(GetInstance), RT_FIELD(loadGameParams), RT_FIELD(curSubName),
         RT_METHOD(noticeStartGame), RT_METHOD(clickSceneBack), RT_METHOD(gameExit), RT_METHOD(gameComplete),
         RT_METHOD(recordComplete), RT_METHOD(OnExitModule), RT_METHOD(setStartGameCallback),
         RT_METHOD(setExitGameCallback), RT_METHOD(reset), RT_METHOD(LoadMainModule), RT_METHOD(GetLanguageRootPath));
RT_LUA(Kestrum::App::RecommendManager);

namespace Kestrum::App {

using Modules::Addressable::AddressablesManager;
using Modules::SubAppSys::SubAppInfo;

RecommendManager::RecommendManager() : _log(Log::LogManager::GetLogger<RecommendManager>()) {}

rt::Task<> RecommendManager::LoadGameAsync(std::string data) {
  Framework::App::Global::IsRunSubRecommend = true;
  loadGameParams = data;
  const auto params = SubAppInfo::GetMember(Brio::KSJson::Deserialize(data), "params");
  if (!params) throw rt::ArgumentException("the load message has no params");
  const auto game = Brio::KSJson::Deserialize<rt::Ref<LoadGameData>>(params->AsString().value_or(""));
  if (!game) throw rt::ArgumentException("the params of the load message cannot be read");
  const auto host = KSEngineHelper::GetInstance();
  if (!SubAppManageUtil::IsValid(game->subpkgPath, false)) {
    _log->CrashReport("子包文件：entries.json 或者 app.version.json 不存在");
    co_return host->PackError();
  }
  rt::New<Modules::SubAppSys::Products::Recommends::VyrRecommend>()->OnUpdateWorldInfos(game).Forget();
  const std::string error = co_await LoadModuleAsync(game->ident, game->subpkgPath);
  if (error.empty()) co_return;
  _log->CrashReport("Loading subpackage failed: " + error);
  host->Error();
}

rt::Task<std::string> RecommendManager::LoadModuleAsync(std::string name, std::string path) {
  if (name.empty()) co_return "name empty";
  AddressablesManager::UnloadAllAsset();
  if (!SubAppSys::SubAppSystem::IsInstalledByPath(path)) co_return "path error: " + path;
  curSubName = name;
  if (!co_await SubAppInfo::LoadModuleNoTransitionAsync(name, path)) co_return "cannot launch " + name;
  if (!co_await SubAppInfo::EnterModuleScene()) co_return "cannot enter the scene " + SubAppInfo::EntryScene;
  co_return "";
}

void RecommendManager::StartGame(const std::string&) {
  _log->Debug("StartGame");
  Zaziv::Natives::GameStatusSender::SendGameStatus(GameStatusValue::GameStart);
  CallOnce(startGameAct);
}

void RecommendManager::ExitGame(const std::string&) {
  _log->Debug("ExitGame");
  KSEngineHelper::GetInstance()->GameExit();
  try {
    UnloadGame(curSubName, exitGameAct, {}, *_log);
  } catch (...) {
    _log->Info("退出子包失败");
    rt::LogException(std::current_exception());
  }
}

void RecommendManager::LoadMainModule() { SubAppInfo::LoadModuleReLuaEnvAsync(SubAppManageUtil::MAIN_NAME, "", false); }

void RecommendManager::noticeStartGame() {
  _log->Info("noticeStartGame");
  KSEngineHelper::GetInstance()->GameLoaded();
}

void RecommendManager::OnExitModule() {
  reset();
  KSEngineHelper::GetInstance()->GameExit();
}

void RecommendManager::gameComplete() {
  KSEngineHelper::GetInstance()->GameCompleted();
  _log->Info("gameComplete");
}

void RecommendManager::recordComplete() { _log->Info("recordComplete"); }

void RecommendManager::setStartGameCallback(Callback callback) {
  _log->InfoFormat("setStartGameCallback: {0}", !callback);
  Util::SetScriptCallback(this, startGameAct, std::move(callback));
}
void RecommendManager::setExitGameCallback(Callback callback) {
  _log->InfoFormat("setExitGameCallback: {0}", !callback);
  Util::SetScriptCallback(this, exitGameAct, std::move(callback));
}

}  // namespace Kestrum::App
