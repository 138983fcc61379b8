#include "games-2d/boot/SubManager.h"

#include "engine/core/Log.h"
#include "engine/lua/LuaExport.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Waits.h"
#include "engine/tween/Tweens.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/HostJson.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "foundation/union/natives/GameStatusSender.h"
#include "games-2d/boot/KSEngineHelper.h"
#include "games-2d/sub-app-layer/AudioNeighbour.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "games-2d/sub-app-layer/SubAppSysUtility.h"
#include "games-2d/sub-app-layer/products/ProductUtil.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/assets/AddressablesManager.h"
#include "services-2d/base/CoroutineTool.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/prefs/Preferences.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"
#include "services-2d/util/ScriptCallback.h"

RT_CLASS(Kestrum::App::SubManager, RT_METHOD(GetInstance), RT_PROPERTY(hasStart), RT_PROPERTY(titleAudioPath),
         RT_FIELD(curSubName), RT_FIELD(title), RT_FIELD(titleImagePath), RT_FIELD(language), RT_FIELD(endReward),
         RT_FIELD(hasClickSkipButton), RT_FIELD(loadGameParams), RT_FIELD(courseIndex), RT_PROPERTY(IsAllowExit),
         RT_METHOD(noticeStartGame), RT_METHOD(clickSceneBack), RT_METHOD(gameExit), RT_METHOD(gamePause),
         RT_METHOD(gameComplete), RT_METHOD(realGameComplete), RT_METHOD(recordComplete),
         RT_METHOD(setStartGameCallback), RT_METHOD(setExitGameCallback), RT_METHOD(reset), RT_METHOD(IsAudioExist),
         RT_METHOD(GetLanguageRootPath));
RT_LUA(Kestrum::App::SubManager);

namespace Kestrum::App {

using Modules::Addressable::AddressablesManager;
using Modules::Native::NativeProtocol;
using Modules::SubAppSys::SubAppInfo;
using Modules::SubAppSys::SubAppSysUtility;
using Modules::SubAppSys::Utils::ProductUtil;
using SubAppSys::SubAppSystem;
using Zaziv::CrashReport::CrashReportHelper;

static const char* ToText(bool value) { return value ? "True" : "False"; }

void CallOnce(SubManager::Callback& callback) {
  if (const SubManager::Callback call = std::exchange(callback, nullptr)) call("");
}

void UnloadGame(std::string& id, SubManager::Callback& exitCallback, const rt::Action<>& dele, Log::ILog& log) {
  // A script's error must not keep the game from ending.
  rt::Guarded([&] { CallOnce(exitCallback); });
  if (const auto stopAll = Modules::SubAppSys::AudioNeighbour::Get().stopAll) rt::Guarded([&] { stopAll(true); });
  rt::Tweens::KillAll();
  if (dele) dele();
  log.Info("unloadModule:" + id);
  const std::string ending = std::exchange(id, "");
  if (ending.empty()) return;
  log.Info("unloadModule 222:" + ending + " = " + ToText(SubAppSystem::Unload(ending)));
}

SubManager::SubManager() : _log(Log::LogManager::GetLogger<SubManager>()) {}

bool SubManager::Init() {
  _log->Info("Init");
  CrashReportHelper::PrintLog("SubManager: init");
  return true;
}

void SubManager::reset() {
  subComplete = hasClickSkipButton = false;
  startGameAct = exitGameAct = nullptr;
  title = titleAudioPath = titleImagePath = "";
  Info::IsAllowExit = true;
}

bool SubManager::GetIsAllowExit() const { return Info::IsAllowExit; }
void SubManager::SetIsAllowExit(bool value) { Info::IsAllowExit = value; }

bool SubManager::IsAudioExist(const std::string& path, const std::string& language) {
  return ProductUtil::IsAudioExist(path, language);
}
std::string SubManager::GetLanguageRootPath(const std::string& code) { return ProductUtil::GetLanguageRootPath(code); }

// ---- The load

rt::Task<> SubManager::LoadGame(std::string data) {
  _log->Info("CommonAction_LoadGame:" + Zaziv::HideSecrets(data));
  reset();
  try {
    const auto message = Brio::KSJson::Deserialize(data);
    const auto member = SubAppInfo::GetMember(message, "params");
    const std::string params = member ? member->AsString().value_or("") : "";
    const auto game = Brio::KSJson::Deserialize<Message>(params);
    if (!game) throw rt::ArgumentException("the load message has no params");
    const std::string code = game->language.empty() ? "zh" : game->language;
    if (game->language.empty()) _log->Info("加载场景数据 language null");
    const bool hasReward = game->endReward == "1" && !NativeProtocol::IsInternationalApp();
    _log->Info("加载场景数据 name:" + game->ident + " 路径:" + game->subpkgPath + " 语言:" + code +
               " 标题:" + game->title + " 标题图片:" + game->titleImagePath + " 标题音频:" + game->titleAudioPath +
               " 是否展示结尾激励: " + (hasReward ? "开" : "关"));
    saveInfo(params, game->ident, game->subpkgPath, code, game->title, game->titleImagePath, game->titleAudioPath,
             hasReward);
    const std::string name = game->ident, path = game->subpkgPath;
    // The main module has no sound of its own.
    const bool isMain = path.empty() && name == SubAppManageUtil::MAIN_NAME;
    const std::string error = co_await loadModule(name, path, isMain ? std::nullopt : std::optional(code));
    if (error.empty())
      co_return path.empty() ? SubAppInfo::LoadModuleAsync(name, "", {}, {})
                             : SubAppInfo::LoadModuleAsyncByPath(name, path, "", true);
    _log->Info("加载子包失败:" + error);
  } catch (...) {
    _log->Fatal("加载子包失败 exception");
    rt::LogException(std::current_exception());
  }
  KSEngineHelper::GetInstance()->Error();
}

void SubManager::saveInfo(const std::string& strParams, const std::string& name, const std::string& path,
                          const std::string& code, const std::string& gameTitle, const std::string& imagePath,
                          const std::string& audioPath, bool hasReward) {
  title = gameTitle;
  titleImagePath = imagePath;
  titleAudioPath = audioPath;
  language = code;
  endReward = hasReward;
  const std::string version = AppConfig::GetConfig()->GetString("MAIN_VERSION", "100");
  const auto preferences = Prefs::Preferences::GetPreferences("_CACHE_/_CACHE_");
  preferences->SetString("GLOBAL_SUBPACKAGE_PARAMS", strParams);
  preferences->SetString("GLOBAL_SUBPACKAGE_NAME", name);
  preferences->SetString("GLOBAL_SUBPACKAGE_TITLE", gameTitle);
  preferences->SetString("GLOBAL_SUBPACKAGE_PATH", path);
  preferences->SetString("GLOBAL_SUBPACKAGE_LANGUAGE", code);
  preferences->SetString("GLOBAL_MAIN_VERSION", version);
  _log->Info("saveInfo:" + version + " = " + Zaziv::HideSecrets(strParams));
  preferences->Save();
}

rt::Task<std::string> SubManager::loadModule(std::string name, std::string path, std::optional<std::string> language) {
  if (name.empty()) co_return "name empty";
  const bool isInner = path.empty();
  const bool isCopyNeeded = isInner && SubAppSysUtility::IsNeedCopyBuildInModule(name);
  if (isCopyNeeded && !co_await SubAppSysUtility::CopyBuildInModule(name)) co_return "inner copy error: " + name;
  if (const auto module = BuildInModulesCtrl::GetBuildInModule(name)) module->SetUseStreamingAssetsPath(false);
  if (isInner) path = BuildInModulesCtrl::GetInstallRoot(name);
  _log->CrashReport("loadModule: " + name + ", path: " + path + ", copied: " + ToText(isCopyNeeded));
  if (isInner ? !SubAppSystem::IsInstalled(name) : !SubAppSystem::IsInstalledByPath(path))
    co_return "there is no game in " + path;
  if (language && !IsAudioExist(path, *language)) co_return "the language " + *language + " is not in " + path;
  AddressablesManager::UnloadAllAsset();
  curSubName = name;
  co_return "";
}

// ---- The host's other actions

void SubManager::StartGame(const std::string& data) {
  CrashReportHelper::PrintLog("SubManager: StartGame");
  _log->Info("CommonAction_StartGame:" + Zaziv::HideSecrets(data));
  Zaziv::Natives::GameStatusSender::SendGameStatus(GameStatusValue::GameStart);
  CallOnce(startGameAct);
}

void SubManager::ExitGame(const std::string&) {
  CrashReportHelper::PrintLog("SubManager: ExitGame");
  try {
    unloadModule({});
  } catch (...) {
    _log->Info("退出子包失败");
    rt::LogException(std::current_exception());
  }
}

void SubManager::unloadModule(const UnloadDelegate& dele) { UnloadGame(curSubName, exitGameAct, dele, *_log); }

void SubManager::WillPauseGame(const std::string&) {
  _log->DebugFormat("WillPauseGame IsAllowExit:{0}   IsModuleSwich:{1}", Info::IsAllowExit, Info::IsModuleSwich);
  if (Info::IsAllowExit && !Info::IsModuleSwich) KSEngineHelper::GetInstance()->GameAllowPause();
}

// ---- What the game calls

void SubManager::noticeStartGame() {
  CrashReportHelper::PrintLog("SubManager: noticeStartGame");
  Framework::Base::Tools::CoroutineTool::GetInstance()->StartRoutine(sendGameLoaded());
  CrashReportHelper::PrintLog("SubManager: noticeStartGame 222");
}

rt::Routine SubManager::sendGameLoaded() {
  CrashReportHelper::PrintLog("SubManager: sendGameLoaded 111");
  co_yield rt::New<rt::WaitForEndOfFrame>();
  KSEngineHelper::GetInstance()->GameLoaded();
  CrashReportHelper::PrintLog("SubManager: sendGameLoaded 222");
}

void SubManager::clickSceneBack() {
  const EGameType type = Info::GetGameType();
  const bool mayPause = (type == EGameType::Vyr || type == EGameType::World) && !NativeProtocol::IsInternationalApp();
  const auto host = KSEngineHelper::GetInstance();
  mayPause ? host->GamePause() : host->GameExit();
}

void SubManager::gameExit() { KSEngineHelper::GetInstance()->GameExit(); }
void SubManager::gamePause() { KSEngineHelper::GetInstance()->GameExit(); }

void SubManager::gameComplete() {
  _log->Info(std::string("gameComplete:") + ToText(endReward));
  if (!endReward) return realGameComplete();
  unloadModule([] { rt::SceneManager::LoadSceneAsync("EndReward"); });
}

void SubManager::realGameComplete() { KSEngineHelper::GetInstance()->GameCompleted(); }

void SubManager::recordComplete() {
  _log->Info("recordComplete");
  if (!std::exchange(subComplete, true)) KSEngineHelper::GetInstance()->GameCompletedNExit();
}

void SubManager::setStartGameCallback(Callback callback) {
  _log->Info(std::string("===== setStartGameCallback: ") + ToText(!callback));
  Util::SetScriptCallback(this, startGameAct, std::move(callback));
}

void SubManager::setExitGameCallback(Callback callback) {
  _log->Info(std::string("===== setExitGameCallback: ") + ToText(!callback));
  Util::SetScriptCallback(this, exitGameAct, std::move(callback));
}

}  // namespace Kestrum::App
