#include "games-2d/sub-app-layer/SubAppInfo.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/graphics/Texture2D.h"
#include "engine/lua/LuaExport.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/TaskSource.h"
#include "engine/tasks/Waits.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "games-2d/framework/GameUtility.h"
#include "games-2d/framework/tools/CaptureTools.h"
#include "games-2d/lua/LuaManager.h"
#include "games-2d/sub-app-layer/SubAppSysUtility.h"
#include "games-2d/sub-app-layer/products/Products.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/assets/AddressablesManager.h"
#include "services-2d/assets/CatalogKit.h"
#include "services-2d/base/CoroutineTool.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/luabundle/LuaScriptPathManager.h"
#include "services-2d/prefs/BinaryFilePreferences.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"

RT_CLASS(Kestrum::Modules::SubAppSys::SubAppInfo, RT_STATIC_FIELD(NextModuleKey), RT_STATIC_FIELD(CurrentModuleKey),
         RT_STATIC_FIELD(EntryScene), RT_STATIC_FIELD(ScreenTexture2D), RT_STATIC_FIELD(IsReLuaEnv),
         RT_METHOD(InitEverything), RT_METHOD(ClearEverything), RT_METHOD(GetCapture), RT_METHOD(LoadModuleAsync),
         RT_METHOD(LoadModuleReLuaEnvAsync), RT_METHOD(GetEntryScene));
RT_LUA(Kestrum::Modules::SubAppSys::SubAppInfo);

namespace Kestrum::Modules::SubAppSys {

rt::Ref<rt::Texture2D> SubAppInfo::ScreenTexture2D;

namespace {

using Addressable::AddressablesManager;
using Addressable::AssertLoader;
using Addressable::CatalogKit;
using App::Info;
using Files = App::SubAppManageUtil;
using Prefs::Preferences;
using Tovu::LuaBundle::LuaScriptPathManager;
using System = ::Kestrum::SubAppSys::SubAppSystem;
using ::Kestrum::SubAppSys::SubAppLaunchMode;

constexpr const char* kSwitchScene = "_ModuleSwitch";
constexpr const char* kIntroduction = "ScienceOpen";
constexpr const char* kEntered = "ON_ENTER_SUBMODULE";

rt::Task<> closing;                     // the unload of CloseModuleAsync
rt::Task<> switching;                   // the last switch
rt::TaskSource<> transition = nullptr;  // ends with the transition that runs

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  using Info = SubAppInfo;
  Info::NextModuleKey = Info::EntryScene = Info::NextModulePath = Info::CurrentModulePath = "";
  Info::LastSceneName = Info::CurSceneName = "";
  Info::ScreenTexture2D = nullptr;
  Info::IsReLuaEnv = false;
  Info::SubAppLoadMode = SubAppLoadMode::Key;
  Info::IsDeleteCache = true;
  closing = switching = nullptr;
  transition = nullptr;
});

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<SubAppInfo>(); }

// Allows pauses again when the launch or switch ends, unless somebody else goes on with it.
struct SwitchEnd {
  ~SwitchEnd() {
    if (hasEnded) Info::IsModuleSwich = false;
  }
  bool hasEnded = true;
};

std::string SceneOf(const rt::Ref<::Kestrum::SubAppSys::SubApp>& subApp) {
  return subApp && subApp->entry ? subApp->entry->resKey : "";
}

// Ends a load when the game exits, so that its scene does not come after the exit.
class EndWithGame {
 public:
  explicit EndWithGame(const rt::Action<>& end) : _registration(Zaziv::DidavUrezi::GetGameExitToken().Register(end)) {}
  ~EndWithGame() { _registration.Unregister(); }

 private:
  rt::CancelRegistration _registration;
};

// Throws when the scene cannot be loaded.
rt::Task<> LoadSceneByName(const char* name) {
  Logger()->CrashReport(rt::Format("加载场景: {0} 开始", name));
  const auto operation = rt::SceneManager::LoadSceneAsync(name);
  const EndWithGame end({operation, &rt::SceneOperation::Cancel});
  const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  co_await operation;
  // Nobody waits for the scene any more.
  if (gameExit.IsCancelled()) co_return;
  if (operation->GetError()) std::rethrow_exception(operation->GetError());
  Logger()->CrashReport(rt::Format("加载场景: {0} 成功", name));
}

rt::Task<> Capture() {
  return Framework::Base::Tools::CoroutineTool::GetInstance()->StartRoutine(SubAppInfo::GetCapture())->GetTask();
}

// A switch through the scene in which a transition takes over.
struct SwitchRequest {
  SubAppLoadMode mode;
  std::string key, path, scene;
  bool isCapture;
};

// The switch begins when the one before has ended: a child may tap twice.
rt::Task<> SwitchInTransition(rt::Task<> last, SwitchRequest next) {
  const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  if (last) co_await last.End();
  gameExit.ThrowIfCancelled();
  Info::IsModuleSwich = true;
  SubAppInfo::SubAppLoadMode = next.mode;
  SubAppInfo::NextModuleKey = next.key;
  SubAppInfo::NextModulePath = next.path;
  if (next.isCapture) co_await Capture();
  gameExit.ThrowIfCancelled();
  SubAppInfo::EntryScene = next.scene;
  transition = rt::TaskSource<>();
  const rt::Task<> end = transition.GetTask();
  co_await LoadSceneByName(kSwitchScene);
  co_await end;
}

rt::Task<> Unload(std::string key, std::string path) {
  if (path.empty()) {
    co_await System::UnloadAsync(key);
  } else {
    co_await System::UnloadAsyncByPath(path);
  }
}

std::string CatalogIn(const std::string& folder) { return rt::Path::Combine(folder, Files::FILE_NAME_CATALOG); }

// Loads a module's catalog and lets the game's scripts find the module's own.
rt::Task<> LoadCatalogOf(std::string id, std::string root) {
  const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  co_await CatalogKit::LoadCatalogAsync(CatalogIn(root), id);
  gameExit.ThrowIfCancelled();
  const auto scripts = LuaScriptPathManager::GetInstance();
  scripts->RemoveLuaPath(id);
  scripts->AddLuaPath(root, id);
}

// Reads it where the sub-app lies, which for a game is the folder that the host has given.
SubAppInfo::Json EntryOf(const rt::Ref<::Kestrum::SubAppSys::SubApp>& subApp) {
  return subApp ? SubAppInfo::GetEntryByPath(subApp->GetLaunchArgs()->GetResourceRoot()) : nullptr;
}

// Tells the bus. A script's mistake there must not undo the switch.
void TellOfEntry(const std::string& key) {
  rt::Guarded([&] { EventListener::CustomEventListener::DispatchEvent(kEntered, key); });
}

// Ends a switch that has no transition.
rt::Task<> EnterBehindSwitch(std::string scene, std::string key) {
  const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  const bool isLoaded = co_await SubAppInfo::LoadScene(scene);
  if (gameExit.IsCancelled()) co_return;
  if (!isLoaded) rt::LogError("加载场景:" + scene + "错误");
  TellOfEntry(key);
}

// Does the same without a transition.
rt::Task<> SwitchAfter(rt::Task<> last, std::string key, std::string scene, SubAppInfo::Texts modules,
                       SubAppInfo::Texts unModules) {
  const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  if (last) co_await last.End();
  gameExit.ThrowIfCancelled();
  SubAppInfo::NextModuleKey = key;
  SubAppInfo::EntryScene = scene;
  co_await SubAppInfo::LoadModuleWithDisReLuaEnv(std::move(modules), std::move(unModules));
}

}  // namespace

SubAppInfo::Neighbours& SubAppInfo::GetNeighbours() {
  static Neighbours neighbours;
  return neighbours;
}

// ---- Launch and end

rt::Task<bool> SubAppInfo::LoadModuleNoTransitionAsync(std::string moduleKey, std::string modulePath) {
  Logger()->CrashReport("LoadModuleNoTransitionAsync: moduleKey: " + moduleKey + " modulePath:" + modulePath);
  SwitchEnd end;
  Info::IsModuleSwich = true;
  CurrentModuleKey = CurrentModulePath = "";
  if (moduleKey.empty() && modulePath.empty()) co_return false;
  // The boot of the scripts reads these.
  CurrentModulePath = modulePath;
  CurrentModuleKey = moduleKey;
  rt::Ref<::Kestrum::SubAppSys::SubApp> subApp;
  if (modulePath.empty()) {
    subApp = co_await System::LaunchAsync(moduleKey, SubAppLaunchMode::Single);
    EntryScene = GetEntryScene(moduleKey);
  } else {
    subApp = co_await System::LaunchAsyncByPath(moduleKey, modulePath, SubAppLaunchMode::Single);
    EntryScene = GetEntrySceneByPath(modulePath);
  }
  end.hasEnded = !subApp;
  co_return bool(subApp);
}

rt::Task<bool> SubAppInfo::PreEnterModuleScene() {
  Logger()->CrashReport("PreEnterModuleScene");
  const SwitchEnd end;
  using Game = Framework::App::LaunchedGame;
  Game::hasStart = IsFileValid(Game::titleAudioPath) && Info::LoadGameData && Info::LoadGameData->packageType == "2";
  if (!Game::hasStart) co_return co_await EnterModuleScene();
  co_await EnterIntroduction();
  co_await rt::EndOfFrame();
  co_return true;
}

rt::Task<> SubAppInfo::EnterIntroduction() { return LoadSceneByName(kIntroduction); }

rt::Task<bool> SubAppInfo::EnterModuleScene() {
  const SwitchEnd end;
  const std::string scene = EntryScene;
  Logger()->CrashReport("加载场景: " + scene + " 开始");
  const bool isLoaded = co_await LoadScene(scene);
  co_await rt::EndOfFrame();
  Logger()->CrashReport("加载场景:" + scene + " " + (isLoaded ? "成功" : "失败"));
  co_return isLoaded;
}

rt::Task<bool> SubAppInfo::LoadScene(std::string address, rt::LoadSceneMode loadMode, bool activateOnLoad) {
  const auto handle = AddressablesManager::LoadSceneAsync(address, loadMode, activateOnLoad);
  const EndWithGame end({handle, &rt::SceneHandle::Release});
  co_await handle;
  co_return bool(handle->GetScene());
}

rt::Task<> SubAppInfo::CloseModuleAsync(bool isClearModules) {
  // Whoever launches a module during the unload keeps its own key.
  const std::string key = std::exchange(CurrentModuleKey, ""), path = std::exchange(CurrentModulePath, "");
  if (!key.empty() || !path.empty()) closing = Unload(key, path);
  const rt::Task<> unload = closing;
  if (unload) co_await unload.End();
  if (closing == unload) closing = nullptr;
  if (isClearModules) {
    // The next game waits for none of this one's.
    switching = nullptr;
    LeaveTransition();
    NextModuleKey = NextModulePath = "";
    IsReLuaEnv = false;
    App::BuildInModulesCtrl::ReMoveBuildInModuleByType(App::EModuleType::CacheModule);
    App::BuildInModulesCtrl::ReMoveBuildInModuleByType(App::EModuleType::WorldBuildInModule);
  }
  if (unload) unload.GetResult();
}

// ---- Switches

void SubAppInfo::LoadModuleAsync(const std::string& nextModuleKey, const std::string& entryScene,
                                 std::optional<Texts> modules, std::optional<Texts> unModules) {
  const Texts wanted = modules.value_or(Texts()), unwanted = unModules.value_or(Texts());
  Logger()->Debug("LoadModuleAsync modules: " + std::to_string(wanted.size()));
  switching = RunSwitch(SwitchAfter(switching, nextModuleKey, entryScene, wanted, unwanted));
}

rt::Task<> SubAppInfo::LoadModuleWithDisReLuaEnv(Texts modules, Texts unModules) {
  const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  if (!CurrentModuleKey.empty()) {
    const auto old = System::GetSubApp(CurrentModuleKey);
    co_await System::UnloadAsync(old);
    gameExit.ThrowIfCancelled();
    // The next one may have the same addresses.
    AssertLoader::UnloadAssertCatalogID(CurrentModuleKey);
    if (unModules.empty()) unModules = GetListOption(EntryOf(old), "UnModules").value_or(Texts());
    for (const std::string& id : unModules) {
      AssertLoader::UnloadAssertCatalogID(id);
      CatalogKit::RemoveCatalog(id);
      LuaScriptPathManager::GetInstance()->RemoveLuaPath(id);
    }
  }
  SubAppSysUtility::ModuleExit();
  const std::string key = CurrentModuleKey = NextModuleKey;
  CurrentModulePath = "";

  const auto subApp = co_await System::CreateAsync(key, SubAppLaunchMode::Single);
  gameExit.ThrowIfCancelled();
  if (!subApp) throw rt::InvalidOperationException("there is no module " + key);
  subApp->InitEntry();
  const Json entry = EntryOf(subApp);
  if (modules.empty()) modules = GetListOption(entry, "Modules").value_or(Texts());
  for (const std::string& id : modules) co_await LoadCatalogOf(id, System::GetSubAppResourceRoot(id).value_or(""));
  // It may be there as a module of the one before. The latest catalog is asked first, and has to be the module's own.
  CatalogKit::RemoveCatalog(key);
  co_await LoadCatalogOf(key, subApp->GetLaunchArgs()->GetResourceRoot());
  const auto loadAssetMaps = GetNeighbours().loadAssetMaps;
  if (const Json options = GetMember(entry, "options"); options && loadAssetMaps) co_await loadAssetMaps(options);
  gameExit.ThrowIfCancelled();

  Framework::Luas::LuaManager::GetInstance()->LoadModule(key);
  SubAppSysUtility::ModuleEnter();
  if (const Json scene = GetMember(entry, "resKey"); scene && EntryScene.empty())
    EntryScene = scene->AsString().value_or("");
  co_await EnterBehindSwitch(EntryScene, key);
}

void SubAppInfo::LoadModuleReLuaEnvAsync(const std::string& nextModuleKey, const std::string& entryScene,
                                         bool isCapture) {
  const SwitchRequest next{SubAppSys::SubAppLoadMode::Key, nextModuleKey, "", entryScene, isCapture};
  switching = RunSwitch(SwitchInTransition(switching, next));
}

void SubAppInfo::LoadModuleAsyncByPath(const std::string& moduleKey, const std::string& modulePath,
                                       const std::string& entryScene, bool isCapture) {
  const App::EGameType type = Info::GetGameType();
  const bool hasCapture = type == App::EGameType::Single || type == App::EGameType::World;
  const SwitchRequest next{SubAppSys::SubAppLoadMode::Path, moduleKey, modulePath, entryScene, isCapture && hasCapture};
  switching = RunSwitch(SwitchInTransition(switching, next));
}

rt::Task<> SubAppInfo::RunSwitch(rt::Task<> steps) {
  const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  try {
    co_await steps;
  } catch (const rt::OperationCanceledException&) {
    LeaveTransition();
  } catch (...) {
    if (gameExit.IsCancelled()) co_return LeaveTransition();
    FailSwitch(std::current_exception());
  }
}

void SubAppInfo::FinishSwitch() {
  Info::IsModuleSwich = false;
  TellOfEntry(CurrentModuleKey);
  LeaveTransition();
}

void SubAppInfo::FailSwitch(const std::exception_ptr& error) {
  Info::IsModuleSwich = false;
  Logger()->Error("The switch to " + NextModuleKey + " has failed", error);
  Framework::Utilities::GameUtility::GameStatus(Zaziv::Natives::GameStatus::Error);
  LeaveTransition();
}

void SubAppInfo::LeaveTransition() {
  if (const rt::TaskSource<> ended = std::exchange(transition, nullptr)) ended.TrySetResult();
}

rt::Routine SubAppInfo::GetCapture() { return Framework::Tools::CaptureScreen(&ScreenTexture2D); }

// ---- What modules say of themselves

std::string SubAppInfo::GetEntryScene(const std::string& moduleKey) {
  return SceneOf(System::GetSubApp(moduleKey.empty() ? CurrentModuleKey : moduleKey));
}

std::string SubAppInfo::GetEntrySceneByPath(const std::string& modulePath) {
  return SceneOf(System::GetSubAppByPath(modulePath.empty() ? CurrentModulePath : modulePath));
}

SubAppInfo::Json SubAppInfo::GetEntryByPath(const std::string& folder) {
  const std::string text = Files::LoadEntry(folder, Files::IsStreamingAssetPath(folder));
  if (text.empty()) {
    Logger()->Warn("LoadEntry returned null or empty string for path: " + folder);
    return nullptr;
  }
  const Json entries = Brio::KSJson::Deserialize(text);
  const auto list = entries ? entries->AsList() : nullptr;
  if (!list || list->empty()) {
    Logger()->Warn("Deserialization returned null or empty array for entryString: " + text);
    return nullptr;
  }
  Logger()->Debug("GetEntryByPath:" + (list->front() ? list->front()->ToString() : ""));
  return list->front();
}

SubAppInfo::Json SubAppInfo::GetMember(const Json& json, const std::string& name) {
  const auto members = json ? json->AsDictionary() : nullptr;
  return members && members->contains(name) ? members->at(name) : nullptr;
}

SubAppInfo::Json SubAppInfo::GetOption(const Json& entry, const std::string& name) {
  return GetMember(GetMember(entry, "options"), name);
}

std::optional<SubAppInfo::Texts> SubAppInfo::GetListOption(const Json& entry, const std::string& name) {
  const Json option = GetOption(entry, name);
  return option ? option->AsList<std::string>() : std::nullopt;
}

std::optional<std::string> SubAppInfo::GetVersionByPath(const std::string& folder) {
  const auto version = Files::LoadSubAppVersionInfo(folder, false);
  return version ? std::optional(version->VersionCode) : std::nullopt;
}

std::string SubAppInfo::ExtractName(const std::string& text) {
  const size_t dash = text.rfind('-');
  return dash != text.npos && rt::ToLower(text).starts_with("e2d") ? text.substr(dash + 1) : text;
}

// ---- Preparations

rt::Task<bool> SubAppInfo::UpdateWorldInfos(LoadGameData loadGameData) {
  Info::GameProductInfo = "";
  const std::string graftType = rt::ToUpper(App::AppConfig::GetApp()->GetString("graftType", ""));
  Logger()->CrashReport("UpdateWorldInfos " + graftType);
  if (!co_await GetProduct(loadGameData, graftType)->OnUpdateWorldInfos(loadGameData)) co_return false;
  co_await App::CacheModulesCtrl::Initialize();
  co_return true;
}

rt::Ref<Products::IProduct> SubAppInfo::GetProduct(const LoadGameData& loadGameData, const std::string& graftType) {
  using App::EGraftType;
  auto is = [](const std::string& name, EGraftType type) {
    return name == App::EGraftTypeExtensions::ToStringFast(type);
  };
  if (is(graftType, EGraftType::Vyr)) return rt::New<Products::VyrProduct>();
  if (is(graftType, EGraftType::Pxt)) return rt::New<Products::PxtProduct>();
  if (is(graftType, EGraftType::Dlm)) return rt::New<Products::DlmProduct>();
  if (is(graftType, EGraftType::DlmTest)) return rt::New<Products::DlmTestProduct>();
  if (is(graftType, EGraftType::DlmTestOld)) return rt::New<Products::DlmTestOldProduct>();
  if (is(loadGameData->graftType, EGraftType::Vyr)) return rt::New<Products::WorldVyrProduct>();
  return rt::New<Products::WorldProduct>();
}

bool SubAppInfo::IsFileValid(const std::string& path) { return !path.empty() && rt::File::Exists(path); }

void SubAppInfo::PreferencesDeleteCache() {
  // No game needs what the last one has left there. It is not read: it may be larger than the memory.
  const auto files = rt::Cast<Prefs::BinaryFilePreferencesFactory>(Preferences::GetFactory());
  for (const std::string name : {"_CACHE_/_CACHE_", "_CACHE_"}) {
    Preferences::RemoveCache(name);
    rt::Guarded([&] { rt::File::Delete(rt::Path::Combine(files->GetRoot(), name + ".dat")); });
  }
}

void SubAppInfo::PreferencesInit() {
  Preferences::Register(rt::New<Prefs::BinaryFilePreferencesFactory>());
  PreferencesDeleteCache();
}

void SubAppInfo::ClearEverything() { Preferences::ClearEverything(); }

}  // namespace Kestrum::Modules::SubAppSys
