#include "host/stage/Stage.h"

#include <algorithm>
#include <cstdlib>
#include <thread>

#include "app-3d/app-services/SystemStat.h"
#include "engine/assets/Resources.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Cipher.h"
#include "engine/crypto/Hash.h"
#include "engine/device/AndroidDevice.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/device/Preferences.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Threads.h"
#include "engine/text/Json.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/WorldGameData.h"
#include "foundation/union/natives/GameStatus.h"
#include "host/stage/UsualAnswers.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "stand-ins/PackStore.h"
#include "stand-ins/ScriptedAdNetwork.h"
#include "sub-apps/server-data/SubAppDataHelper.h"
#include "sub-apps/upkeep/GoogleAssetDeliveryModuleSubApp.h"

namespace host {

using Tovu::E3D::GoogleGAD::GoogleAssetDelivery;
using Tovu::E3D::GoogleGAD::GoogleAssetDeliveryModule;

namespace {

// Our games have plain names, which the app's own module does not take for those of sub-apps.
class GamePackModule : public App::Main::GoogleAssetDeliveryModuleSubApp {
  RT_LOCAL_OBJECT(GamePackModule, GoogleAssetDeliveryModuleSubApp)
  bool CanHandle(const std::string&) const override { return true; }
};

std::string MakeTemporaryFolder() {
  std::string path = "/tmp/kestrum-XXXXXX";
  if (!mkdtemp(path.data())) throw rt::IOException("cannot make a folder in /tmp");
  return path;
}

// A worker may still write a file that it had begun. What stays after a second lies in /tmp.
void DeleteTemporaryFolder(const std::string& folder) {
  const rt::ScriptFiles::OwnWork ownWork;  // the last game may have been a 2D one
  for (int tries = 0; tries < 100; ++tries) {
    try {
      rt::Directory::Delete(folder);
      return;
    } catch (const rt::IOException&) {
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
  }
}

// A debug build has the console's code among its resources.
void InstallConsole(const std::string& games, const std::string& storage) {
  rt::Application::Get().isDebugBuild = true;
  const std::string folder = rt::Path::Combine(storage, "tools");
  rt::WriteFiles({{"android/com.kestrum.e3d.debug-console.dll.bytes",
                   rt::File::ReadAllBytes(rt::Path::Combine(games, "debug-console.dll.bytes"))}},
                 folder);
  rt::Resources::AddFolder(folder);
}

// The app ships with the modules that the 2D games share.
void InstallModules(const std::string& modules, const std::string& package) {
  using Kestrum::App::SubAppManageUtil;
  const std::string assets = rt::Path::Combine(package, "assets");
  std::vector<std::string> ids;
  if (!rt::Directory::Exists(modules)) return;
  for (const std::string& folder : rt::Directory::GetDirectories(modules)) {
    const std::string id = rt::Path::GetFileName(folder);
    const bool isFramework = id == SubAppManageUtil::FRAMEWORK_NAEM;
    if (!isFramework) ids.push_back('"' + id + '"');
    const char* root = isFramework ? SubAppManageUtil::FRAMEWORK_FOLDER_NAME : SubAppManageUtil::SUB_APP_FOLDER_NAME;
    rt::WriteFiles(rt::ReadFiles(folder), rt::Path::Combine(assets, root, id));
  }
  const std::string settings = "BUILD_IN_MODULE = {" + rt::Join(", ", ids) + "}\n";
  rt::WriteFiles({{"application.properties.txt", {settings.begin(), settings.end()}}},
                 rt::Path::Combine(assets, Kestrum::App::AppConfig::ConfigFolder));
}

// Every installation has keys of its own for encrypted saves. They last as long as its files.
void InstallSaveKeys(const std::string& storage) {
  std::string path = rt::Path::Combine(storage, "save.key");
  if (!rt::File::Exists(path)) rt::File::ReplaceAllText(path, rt::ToBase64(rt::RandomBytes(32)));
  std::string key = rt::File::ReadAllText(path);
  rt::AndroidDevice::Get().metaData = {{"SaveDefaultKey", key}, {"SaveSaltMultiplier", int(rt::Crc32(key))}};
}

rt::Task<> Continue(rt::Task<> task, rt::Action<> action, rt::CancelToken end) {
  co_await task;
  if (!end.IsCancelled()) action();
}

}  // namespace

Stage::Stage(Options options)
    : _storage(options.storage.empty() ? MakeTemporaryFolder() : options.storage),
      _isTemporary(options.storage.empty()),
      _host(rt::New<rt::ScriptedHost>()),
      _server(std::make_unique<rt::LocalServer>(options.content)),
      _options(options) {
  std::string package = options.package;
  if (package.empty()) {
    package = rt::Path::Combine(_storage, "app", "base.apk");
    rt::Directory::Delete(package);
    rt::Directory::Create(rt::Path::Combine(package, "assets"));
    const bool isNamed = !options.modules.empty() || options.games.empty();
    InstallModules(isNamed ? options.modules : rt::Path::Combine(options.games, "../modules/app"), package);
  }
  rt::AppFolders::Set(package, rt::Path::Combine(_storage, "files"), rt::Path::Combine(_storage, "cache"));
  InstallSaveKeys(_storage);
  rt::Preferences::Open(rt::Path::Combine(_storage, "preferences"));

  GiveUsualAnswers(*_host, options.language);
  rt::HostApp::Set(_host);
  rt::AdNetwork::Set(rt::New<rt::ScriptedAdNetwork>());
  _host->onProgress = [this](const std::string& text) { OnProgress(text); };
  if (options.games.empty()) return;

  _host->AnswerWith("game/openGame", [this](const std::string& arguments) {
    const std::string wish = rt::ScriptedHost::ReadArgument(arguments, "params");
    const std::string id = rt::ScriptedHost::ReadArgument(wish, "ident");
    if (HasGame(id)) Post([this, id] { OpenGame(id); });
    return std::nullopt;
  });

  if (options.isDebugBuild) InstallConsole(options.games, _storage);
  rt::Device::Get().reachability = rt::NetworkReachability::Local;
  _games = std::make_unique<GameShelf>(options.games, GetInstalledGames(), options.language, *_host, *_server);
  for (const auto& games : {options.installed, options.offered})
    for (const std::string& id : games) _games->RemoveIfOutdated(id);
  for (const std::string& id : options.installed) {
    if (!rt::Directory::Exists(_games->GetFolder(id))) _games->Install(id);
    if (!_games->IsGame2D(id)) _games->List(id);
  }
  for (const std::string& id : options.offered) _games->Offer(id, options.downloadSeconds);
  // Our server has another address each time. What the app has kept of its answers would lead nowhere.
  App::Main::SubAppDataHelper::DeleteServerData();
  if (options.inStore.empty()) return;

  auto store = rt::New<rt::PackStore>(rt::Path::Combine(_storage, "store"), *_host);
  for (const std::string& id : options.inStore) {
    store->Offer(id, {_games->ReadAll(id), options.downloadSeconds});
    GoogleAssetDelivery::AssetsInfo.push_back({id, GameShelf::kVersion, "on-demand"});
  }
  rt::BuildConstants::Get().hasAssetDelivery = true;
  GoogleAssetDelivery::FindInstalledPack = [store](const std::string& id) { return store->GetResourceRoot(id); };
  GoogleAssetDeliveryModule::AddModule(rt::New<GamePackModule>());
}

Stage::~Stage() {
  _end->Cancel();
  Kestrum::Zaziv::DizerUzevudu::ClearEverything();
  rt::SceneManager::Reset();
  // A game that has not ended well leaves its pipeline, which would outlive what it needs.
  rt::RenderLoop::Reset();
  rt::HostApp::Set(nullptr);
  rt::AdNetwork::Set(nullptr);
  GoogleAssetDelivery::SwitchOff();
  if (_isTemporary) DeleteTemporaryFolder(_storage);
}

std::string Stage::GetInstalledGames() const { return rt::Path::Combine(_storage, "games"); }

void Stage::Start() {
  rt::MainLoop::AddLoadHook(&Kestrum::Zaziv::DizerUzevudu::InitDizerUzevudu);
  rt::SceneManager::LoadScene("__Launch__");
}

std::string Stage::WriteLoadMessage(const std::string& id) const {
  Kestrum::Zaziv::WorldGameData data;
  data.ident = id;
  data.language = _games->GetLanguage(id);
  data.subpkgPath = _games->GetFolder(id);
  if (_games->IsGame2D(id)) {
    data.packType = Kestrum::Zaziv::WorldGameData::PACK_2D;
    data.gameDataPath = GetInstalledGames();  // where it finds the other games, and installs more
    data.packageType = "1";
    data.endReward = "1";
    if (_options.cheats) data.params = R"({"CheatEnabled":true})";
    return rt::ToJson(data);
  }
  data.packType = Kestrum::Zaziv::WorldGameData::PACK_3D;
  std::vector<std::string> games2D;
  for (const auto& games : {_options.installed, _options.offered})
    for (const std::string& game : games) {
      // Without a folder of its own a game would lie among the folders of all.
      if (_games->IsGame2D(game))
        games2D.push_back(game);
      else
        data.pkgPaths.push_back({game, _games->GetFolder(game), {}});
    }
  // The main world may ask for these by the route "game/openGame".
  rt::OrderedMap<std::string, rt::Box> parameters{{"HostGames", games2D}};
  if (_options.cheats) parameters["CheatEnabled"] = true;
  data.params = rt::ToJson(parameters);
  return rt::ToJson(data);
}

void Stage::LoadGame(const std::string& id) {
  _playsHostApp = true;
  _hasExited = _isLeaving = false;
  _running = id;
  _next.clear();
  _isMainWorldSound = id != GetMainWorld();
  rt::ScriptedHost::SendAction("LoadGame", WriteLoadMessage(id));
}
void Stage::ExitGame() {
  // What the game has led to does not count any more, also where it is only posted yet.
  _isLeaving = true;
  _next.clear();
  rt::ScriptedHost::SendAction("ExitGame");
}

bool Stage::HasGame(const std::string& id) const {
  return std::ranges::count(_options.installed, id) + std::ranges::count(_options.offered, id) > 0;
}

void Stage::Post(rt::Action<> action) {
  rt::PostToMainThread([end = _end, action] {
    if (!end->IsCancelled()) action();
  });
}
void Stage::After(rt::Task<> task, rt::Action<> action) { Continue(task, action, _end->GetToken()).Forget(); }

void Stage::OpenGame(const std::string& id) {
  const bool isHosts = _games->IsGame2D(id);
  After(isHosts ? _games->Fetch(id) : rt::Task<>::Completed(), [this, id] { SwitchTo(id); });
}
void Stage::SwitchTo(const std::string& id) {
  if (_isLeaving) return;
  _next = id;
  rt::ScriptedHost::SendAction("ExitGame");
}

void Stage::OnProgress(const std::string& text) {
  if (onProgress) onProgress(text);
  if (!_playsHostApp) return;
  using Kestrum::Zaziv::Natives::GameStatus;
  auto is = [&](GameStatus status) { return text == "status " + std::to_string(int(status)); };
  if (is(GameStatus::GameLoaded)) rt::PostToMainThread([] { rt::ScriptedHost::SendAction("StartGame"); });
  // Cheats bring the log, which is wanted, and statistics over the picture, which are not.
  if (!_options.isDebugBuild) rt::PostToMainThread(&App::Main::SystemStat::Close);
  // A pause brings the app's own menu, where the child chooses to leave.
  if (is(GameStatus::GameExit) || is(GameStatus::GameCompleted) || is(GameStatus::GamePause))
    Post([this] { OnGameOver(); });
  if (is(GameStatus::ExitSuccess)) Post([this] { OnExited(); });
  if (is(GameStatus::GameStart)) _isMainWorldSound = true;
  // A main world that has not even begun is not tried again and again.
  if ((is(GameStatus::Error) || is(GameStatus::PackError)) && _isMainWorldSound.exchange(false))
    Post([this] {
      if (!_isLeaving) LoadGame(GetMainWorld());
    });
}

// 3D games lead back to the main world by themselves.
void Stage::OnGameOver() {
  if (_isLeaving) return;
  if (_running != GetMainWorld() && _games->IsGame2D(_running)) return SwitchTo(GetMainWorld());
  ExitGame();
}

void Stage::OnExited() {
  if (_next.empty())
    _hasExited = true;
  else
    LoadGame(std::string(_next));
}

}  // namespace host
