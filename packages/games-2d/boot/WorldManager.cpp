#include "games-2d/boot/WorldManager.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/text/Json.h"
#include "foundation/union-sampler/TimeSampler.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/HostJson.h"
#include "foundation/union/NativeMessage.h"
#include "games-2d/boot/KSEngineHelper.h"
#include "games-2d/boot/SubManager.h"
#include "games-2d/framework/GameUtility.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::App {

RT_CLASS(WorldManager);
RT_CLASS(ScienceManger);

using Modules::SubAppSys::SubAppInfo;

namespace {

// Throws with the given text for what is no such record.
template <class T>
T Read(const std::string& json, const char* problem) {
  try {
    if (T value = rt::FromJson<T>(json)) return value;
  } catch (const rt::FormatException&) {
  }
  throw rt::ArgumentException(problem);
}

// A language that the host leaves out is Chinese. An empty one is not: no game has it.
std::string ReadLanguage(const std::string& params) {
  const auto members = rt::FromJson<rt::OrderedMap<std::string, rt::Box>>(params);
  const auto found = members.find("language");
  return found == members.end() || found->second.IsEmpty() ? "zh" : found->second.ToString();
}

}  // namespace

WorldManager::WorldManager() : _log(Log::LogManager::GetLogger<WorldManager>()) {}

bool WorldManager::Init() {
  _log->Info("Init");
  return true;
}

void WorldManager::StartGame(const std::string& data) { SubManager::GetInstance()->StartGame(data); }
void WorldManager::WillPauseGame(const std::string& data) { SubManager::GetInstance()->WillPauseGame(data); }

bool WorldManager::IsAudioExist(const std::string& path, const std::string& language) {
  return SubManager::IsAudioExist(path, language);
}
std::string WorldManager::GetLanguageRootPath(const std::string& code) { return SubManager::GetLanguageRootPath(code); }

rt::Task<> WorldManager::LoadGameAsync(std::string data) {
  const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  const auto sub = SubManager::GetInstance();
  const auto host = KSEngineHelper::GetInstance();
  co_await Framework::Utilities::GameUtility::WaitForDebugConnection();
  sub->reset();
  sub->loadGameParams = data;
  const auto message = Read<std::optional<Zaziv::NativeMessage>>(data, "Deserialization of data failed");
  const auto game = Read<rt::Ref<LoadGameData>>(message->params, "Deserialization of params failed");
  const std::string language = ReadLanguage(message->params), folder = game->subpkgPath;
  if (!folder.empty() && !SubAppManageUtil::IsValid(folder, false)) {
    _log->CrashReport("子包文件：entries.json 或者 app.version.json 不存在");
    Explain(game->ident, "its entry file or its catalog is not in " + folder);
    co_return host->PackError();
  }
  _log->CrashReport("LoadGameAsync 222");
  const bool isPrepared = co_await SubAppInfo::UpdateWorldInfos(game);
  if (gameExit.IsCancelled()) co_return;
  if (!isPrepared) {
    _log->CrashReport("LoadGameAsync 223");
    Explain(game->ident, "a module that its entry file names is missing");
    co_return host->Error();
  }
  _log->CrashReport("LoadGameAsync 333");
  // The preparation has shortened it.
  const std::string name = game->ident;
  const bool endReward = game->endReward == "1" && !Modules::Native::NativeProtocol::IsInternationalApp();
  _log->CrashReport("Loading scene data: name: " + name + ", path: " + folder + ", language: " + language +
                    ", title: " + game->title + ", title image: " + game->titleImagePath +
                    ", title audio: " + game->titleAudioPath + ", end incentive: " + (endReward ? "on" : "off"));
  sub->saveInfo(message->params, name, folder, language, game->title, game->titleImagePath, game->titleAudioPath,
                endReward);
  sub->courseIndex = game->courseIndex;
  if (!folder.empty() && !IsAudioExist(folder, language)) {
    _log->CrashReport("子包文件：" + name + ": " + folder + "/" + language + " 不存在");
    Explain(name, "the language " + language + " is not in " + folder);
    co_return host->PackError();
  }
  const std::string error = co_await LoadModuleAsync(name, folder, language);
  if (gameExit.IsCancelled()) co_return;
  if (!error.empty()) {
    _log->CrashReport("Loading subpackage failed: " + error);
    Explain(name, error);
    host->Error();
  }
  _log->CrashReport("Load subpackage complete");
  Zaziv::Sampler::TimeSampler::End("LoadModuleAsync " + name);
}

rt::Task<std::string> WorldManager::LoadModuleAsync(std::string name, std::string path, std::string language) {
  const std::string error = co_await SubManager::GetInstance()->loadModule(name, path, language);
  if (!error.empty()) co_return error;
  if (!co_await SubAppInfo::LoadModuleNoTransitionAsync(name, path)) co_return "cannot launch " + name;
  if (Zaziv::DidavUrezi::GameExiting()) co_return "";
  if (!co_await SubAppInfo::PreEnterModuleScene()) co_return "cannot enter the scene " + SubAppInfo::EntryScene;
  co_return "";
}

void WorldManager::Explain(const std::string& game, const std::string& reason) {
  rt::LogError("The game " + game + " cannot start: " + reason);
}

}  // namespace Kestrum::App
