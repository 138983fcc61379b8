#include "games-2d/lua/LuaManager.h"

#include "engine/core/DescribeCalls.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/device/Input.h"
#include "engine/device/Screen.h"
#include "engine/lua/LuaExport.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Time.h"
#include "engine/tasks/Waits.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/NativeMessage.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "games-2d/events/SceneObjectExtension.h"
#include "games-2d/framework/DataStatisticsUtilities.h"
#include "games-2d/framework/ErrorLogger.h"
#include "games-2d/lua/LuaConfig.h"
#include "games-2d/lua/LuaScriptLoaderUtility.h"
#include "games-2d/lua/loaders/LuaLoaders.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/assets/AddressablesManager.h"
#include "services-2d/assets/async-loader/AysncLoaderManger.h"
#include "services-2d/base/CoroutineTool.h"
#include "services-2d/host-bridge/NativeUtility.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/util/IYieldableAndAwaitable.h"

namespace Kestrum::Framework::Luas {

RT_CLASS(LuaUpdater, RT_BASES(rt::Behaviour));
RT_CLASS(CoroutineRunner, RT_BASES(rt::Behaviour), RT_METHOD(GetInstance), RT_METHOD(YieldAndCallback));
RT_CLASS(LuaManager, RT_BASES(rt::Behaviour), RT_METHOD(GetInstance), RT_METHOD(GetIsInit), RT_METHOD(SetIsInit),
         RT_GETTER(HasGameStart), RT_GETTER(LuaEnvInstance), RT_METHOD(ClearEverything), RT_METHOD(GetDebug),
         RT_METHOD(GetHotFixPath), RT_METHOD(CreatLuaEnv), RT_OVERLOAD(ReCacheLua, rt::Routine (*)()),
         RT_OVERLOAD(ReCacheLua, rt::Routine (*)(Self::Texts)),
         RT_OVERLOAD(CacheLuas, rt::Task<> (*)(std::string, rt::Action<>)),
         RT_OVERLOAD(CacheLuas, rt::Task<> (*)(Self::Texts, rt::Action<>)),
         RT_OVERLOAD(CacheLua, rt::Routine (*)(std::string)), RT_OVERLOAD(CacheLua, rt::Routine (*)(Self::Texts)),
         RT_METHOD(OnInit), RT_METHOD(Restart), RT_CALL(SafeDoString, std::string, std::string), RT_METHOD(StartGame),
         RT_METHOD(LoadModule), RT_METHOD(ReloadScript), RT_METHOD(DisposeAsync), RT_METHOD(Dispose),
         RT_METHOD(ClearGameObejctLuaData));

}  // namespace Kestrum::Framework::Luas
RT_LUA(Kestrum::Framework::Luas::CoroutineRunner);
RT_LUA(Kestrum::Framework::Luas::LuaManager);

namespace Kestrum::Framework::Luas {
namespace {

using Base::Tools::CoroutineTool;
using ::Kestrum::App::AppConfig;
using ::Kestrum::App::Info;
using ::Kestrum::Framework::App::Global;
using ::Kestrum::Framework::App::RunningModule;
using ::Kestrum::Modules::Addressable::AddressablesManager;
using ::Kestrum::Modules::Addressable::AysncLoaderManger;
using ::Kestrum::Modules::EventListener::CustomEventListener;
using ::Kestrum::Modules::EventListener::EventCategory;
using ::Kestrum::Zaziv::DidavUrezi;
using Utilities::DataStatisticsUtilities;

constexpr int kLuaPatches = 3;
constexpr int kResolutionThreshold = 10;
constexpr const char* kFoldScreenChange = "FOLD_SCREEN_CHANGE";
constexpr const char* kFoldScreenComplete = "FOLD_SCREEN_CHANGE_COMPLETE";

LuaManager::Neighbours neighbours;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { LuaManager::ClearEverything(); });

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<LuaManager>(); }

// Makes a call into scripts, whose errors are logged.
template <class F>
void Safely(F call) {
  try {
    call();
  } catch (const rt::Exception& error) {
    Logger()->ErrorFormat("LUA: {0}\n {1}", error.GetMessage(), error.GetStackTrace());
  }
}

std::string SizeText(rt::Vector2 size) { return rt::Format("{{\"x\":{0},\"y\":{1}}}", size.x, size.y); }

// Runs a routine and waits for it.
rt::Task<> Run(rt::Routine routine) { return CoroutineTool::GetInstance()->StartRoutine(routine)->GetTask(); }

}  // namespace

LuaManager::Neighbours& LuaManager::GetNeighbours() { return neighbours; }

// ---- The environment

LuaManager::Environment LuaManager::CreatLuaEnv() {
  using namespace Loaders;
  const Environment lua = rt::New<rt::LuaEnvironment>();
  lua->SetStrict(Info::IsDebug);
  auto add = [&](const rt::Ref<LoaderBase>& loader) {
    if (loader) lua->AddLoader(*loader);
  };
  if (AppConfig::GetApp()->GetBoolean("luaHotFix", true)) {
    Info::LuaHotFixPath = GetHotFixPath();
    Logger()->Debug("hotFix Path:" + Info::LuaHotFixPath);
    if (!Info::LuaHotFixPath.empty() && neighbours.makeHotFixLoader)
      add(neighbours.makeHotFixLoader(Info::LuaHotFixPath));
  }
  if (Info::IsDebug && neighbours.makeSubAppFileLoader) add(neighbours.makeSubAppFileLoader());
  if (!Global::isBundle) return lua;

  const rt::Ref<LoaderBase> cache = rt::New<CacheLoader>("Assets/", ".lua.bytes");
  const rt::Ref<LoaderBase> addressable = rt::New<AddressableLoader>("Assets/", ".lua.bytes");
  if (Config::LuaConfig::isXxtea) {
    const auto cipher = rt::New<Base::Security::Cryptography::XxteaCryptograph>();
    add(rt::New<DecodableLoader>(*cache, cipher));
    add(rt::New<DecodableLoader>(*addressable, cipher));
  } else {
    add(cache);
    add(rt::New<DirectoryLoader>("", ".lua"));
    add(addressable);
  }
  return lua;
}

bool LuaManager::GetDebug() { return Info::IsDebug; }

std::string LuaManager::GetHotFixPath() {
  return ::Kestrum::Modules::Native::NativeUtility::GetHotFixPath(kLuaPatches);
}

void LuaManager::ClearEverything() {
  m_AssetsMap.clear();
  IsInit = false;
}

void LuaManager::Init() {
  MonoSingleton::Init();
  InitLuaEnv(nullptr);
  OnInit();
  IsInit = true;
}

void LuaManager::InitLuaEnv(Environment luaEnv) {
  const Environment before = std::exchange(LuaEnvInstance, luaEnv ? luaEnv : CreatLuaEnv());
  HasGameStart = false;
  if (before && before != LuaEnvInstance) End(before);
}

void LuaManager::Restart(Environment luaEnv) {
  InitLuaEnv(luaEnv);
  OnInit();
}

void LuaManager::OnInit() {
  InitEventListener();
  Logger()->CrashReport("InitFramework");
  LoadScript("GameEngine.Framework.LuaScripts.Init", "Init");
  Logger()->CrashReport("InitModules");
  LoadScript("GameEngine.Modules.Public.Init", "Init");
  _luaUpdater = GetSceneObject()->GetOrAddComponent<LuaUpdater>();
  _luaUpdater->Restart(LuaEnvInstance);
  if (HasGameStart) return;
  Logger()->CrashReport("StartGame");
  StartGame();
}

void LuaManager::StartGame() {
  LoadScript("GameEngine.Framework.LuaScripts.GameBase", "GameBase");
  SafeDoString("GameBase.Start(...)", "chunk", {RunningModule::CurrentModuleKey});
  HasGameStart = true;
  HookSceneEvents(true);
  const auto& game = Info::LoadGameData;
  const bool isScience =
      game && game->graftType == ::Kestrum::App::EGraftTypeExtensions::ToStringFast(::Kestrum::App::EGraftType::Vyr);
  Logger()->InfoFormat("OnInit InitScience:{0}", isScience);
  if (isScience) LoadScript("MainGame.Component.Core.LuaScripts.CoreInit", "CoreInit");
}

void LuaManager::SafeDoString(const std::string& scriptContent, const std::string& chunkName,
                              std::vector<rt::Box> arguments) {
  const Environment lua = LuaEnvInstance;
  if (lua) Safely([&] { lua->DoString(scriptContent, chunkName, nullptr, std::move(arguments)); });
}

void LuaManager::LoadScript(const std::string& scriptName, const std::string& chunkName) {
  SafeDoString("require(...)", chunkName, {scriptName});
}

void LuaManager::ReloadScript(const std::string& scriptName, const std::string& chunkName) {
  SafeDoString("package.loaded[...] = nil", "chunk", {scriptName});
  LoadScript(scriptName, chunkName);
}

void LuaManager::LoadModule(const std::string& moduleName) {
  ReloadScript("MainGame." + moduleName + ".LuaScripts.ModuleInit", "ModuleInit");
}

rt::Task<> LuaManager::DisposeAsync() {
  const Environment ending = LuaEnvInstance;
  if (HasGameStart) SafeDoString("GameBase.Dispose()", "chunk");
  if (_luaUpdater) std::exchange(_luaUpdater, nullptr)->OnDispose();
  co_await rt::EndOfFrame();
  // Another one of these, or the next game, may have come first.
  if (LuaEnvInstance != ending) co_return;
  Dispose();
  Info::SetScreenSize({});
}

void LuaManager::Dispose() {
  ClearGameObejctLuaData();
  HookSceneEvents(false);
  if (const Environment ending = std::exchange(LuaEnvInstance, nullptr)) End(ending);
}

void LuaManager::End(const Environment& ending) {
  // What its scripts still wait for would never end, or call nobody.
  if (CoroutineRunner::HasInstance()) CoroutineRunner::GetInstance()->StopAllRoutines();
  if (_luaUpdater) _luaUpdater->OnDispose();
  try {
    const std::vector<std::string> held = ending->Dispose();
    if (!held.empty()) DataStatisticsUtilities::RecordEvent("LUA_FUNCTIONS_HELD", rt::Join(",", held), "");
  } catch (const rt::Exception& error) {
    rt::LogError(rt::Format("LUA: {0}\n {1}", error.GetMessage(), error.GetStackTrace()));
  }
}

void LuaManager::ClearGameObejctLuaData() { ExtensionMethods::SceneObjectExtension::DeleteAllLuaData(); }

void LuaManager::OnDestroyed() {
  HookSceneEvents(false);
  if (LuaEnvInstance) Dispose();
}

// ---- What happens around the game

template <class Function, class... A>
void LuaManager::CallGame(const char* name, const A&... arguments) {
  const Environment lua = LuaEnvInstance;
  if (!HasGameStart || !lua) return;
  Safely([&] {
    const auto game = lua->GetGlobals()->Get<rt::Ref<rt::LuaTable>>("GameBase");
    if (!game) return;
    if (const auto call = game->Get<Function>(name)) call(arguments...);
  });
}

void LuaManager::OnFrame() {
  if (!LuaEnvInstance) return;
  LuaEnvInstance->Tick();
  if (HasGameStart && rt::Input::GetKeyDown(rt::KeyCode::Escape)) SafeDoString("GameBase.OnKeypadTapped()", "chunk");
}

void LuaManager::HookSceneEvents(bool isOn) {
  using rt::SceneManager;
  const rt::WeakRef<LuaManager> self(this);
  // Never twice: the game may have started before.
  SceneManager::SceneLoaded.Remove({self, &LuaManager::OnSceneLoaded});
  SceneManager::SceneUnloaded.Remove({self, &LuaManager::OnSceneUnloaded});
  SceneManager::ActiveSceneChanged.Remove({self, &LuaManager::OnActiveSceneChanged});
  if (!isOn) return;
  SceneManager::SceneLoaded.Add({self, &LuaManager::OnSceneLoaded});
  SceneManager::SceneUnloaded.Add({self, &LuaManager::OnSceneUnloaded});
  SceneManager::ActiveSceneChanged.Add({self, &LuaManager::OnActiveSceneChanged});
}

void LuaManager::OnSceneLoaded(const rt::Ref<rt::Scene>& scene, rt::LoadSceneMode mode) {
  if (!HasGameStart || !LuaEnvInstance) return;
  lastSceneName = scene->GetName();
  CallGame<OnSceneLoadedDelegate>("OnSceneLoaded", scene, mode);
}

void LuaManager::OnSceneUnloaded(const rt::Ref<rt::Scene>& scene) {
  CallGame<OnSceneUnloadedDelegate>("OnSceneUnloaded", scene);
  if (LuaEnvInstance) LuaEnvInstance->CollectGarbage();
}

void LuaManager::OnActiveSceneChanged(const rt::Ref<rt::Scene>& current, const rt::Ref<rt::Scene>& next) {
  const std::string name = next.IsNull() ? "" : next->GetName();
  Zaziv::CrashReport::CrashReportHelper::SetCrashTag(
      "Scene", RunningModule::CurrentModuleKey + ":" + lastSceneName + "-" + name);
  CallGame<OnActiveSceneChangedDelegate>("OnActiveSceneChanged", current, next);
}

void LuaManager::OnFocused(bool hasFocus) { CallGame<OnApplicationFocusDelegate>("OnApplicationFocus", hasFocus); }

void LuaManager::OnPaused(bool pauseStatus) {
  CallGame<OnApplicationPauseDelegate>("OnApplicationPause", pauseStatus);
  if (!pauseStatus) CheckFoldScreen();
}

void LuaManager::OnQuitting() {
  if (Global::ErrorLogger) Global::ErrorLogger->Dispose();
  if (!LuaEnvInstance || !HasGameStart) return;
  SafeDoString("GameBase.OnApplicationQuit()", "chunk");
  HasGameStart = false;
}

// ---- What the host tells

void LuaManager::InitEventListener() {
  const rt::WeakRef<LuaManager> self(this);
  const std::tuple<const char*, const char*, CustomEventListener::Handler> events[] = {
      {EventCategory::CommonCallback, "NetState", {self, &LuaManager::OnNetState}},
      {EventCategory::CommonCallback, "ScreenUpdate", {self, &LuaManager::OnScreenUpdate}},
      {CustomEventListener::EventGroups::Local, "CommonCallback_ScreenUpdate", {self, &LuaManager::OnScreenUpdate}},
      {CustomEventListener::EventGroups::Local, kFoldScreenChange, {self, &LuaManager::OnFoldScreenChange}}};
  for (const auto& [group, name, handler] : events) {
    CustomEventListener::RemoveEventListener(group, name, handler);
    CustomEventListener::AddEventListener(group, name, handler);
  }
  if (neighbours.listenToHost) rt::Guarded([] { neighbours.listenToHost(); });
}

void LuaManager::OnNetState(const EventData& data) {
  const auto message = Brio::KSJson::Deserialize(data.value_or("{}"))->AsDictionary();
  const bool hasState = message && message->contains("params") && message->at("params");
  Info::NetState = hasState ? message->at("params")->AsString().value_or("") : "";
  Logger()->Debug("GetNetworkType change: " + Info::NetState);
}

void LuaManager::OnScreenUpdate(const EventData& data) {
  const auto message = Brio::KSJson::Deserialize<Zaziv::NativeMessage>(data.value_or("{}"));
  DidavUrezi::TrySetResolution(message.params, kResolutionThreshold);
  CheckFoldScreen();
}

static rt::Task<> ReportFoldScreen() {
  co_await rt::NextFrame();
  CustomEventListener::DispatchEvent(kFoldScreenComplete, SizeText(Info::GetScreenSize()));
}

void LuaManager::OnFoldScreenChange(const EventData& data) {
  const auto size = Brio::KSJson::Deserialize<rt::Vector2>(data.value_or("{}"));
  Info::SetScreenSize({float(rt::RoundToInt(size.x)), float(rt::RoundToInt(size.y))});
  ReportFoldScreen().Forget();
}

void LuaManager::CheckFoldScreen() {
  const rt::Vector2 screen{float(rt::Screen::Get().width), float(rt::Screen::Get().height)};
  if (screen.x <= screen.y) return;
  const rt::Vector2 known = Info::GetScreenSize();
  if (std::abs(known.y - screen.y) <= 0.1f || std::abs(known.x - screen.x) <= 0.1f) return;
  Info::SetScreenSize(screen);
  CustomEventListener::DispatchEvent(kFoldScreenChange, SizeText(screen));
}

// ---- Scripts in memory

static rt::Routine CacheMaps(LuaManager::Texts maps) {
  for (const std::string& map : maps) co_yield LuaManager::CacheLua(map);
}

rt::Routine LuaManager::ReCacheLua(Texts assetsMaps) {
  m_AssetsMap = assetsMaps;
  return CacheMaps(std::move(assetsMaps));
}

static rt::Task<> CallAfter(rt::Task<> task, rt::Action<> callback) {
  co_await task;
  if (callback) callback();
}

rt::Task<> LuaManager::CacheLuas(std::string assetsMapKey, rt::Action<> callback) {
  return CallAfter(Run(CacheLua(std::move(assetsMapKey))), std::move(callback));
}

rt::Task<> LuaManager::CacheLuas(Texts luaAarray, rt::Action<> callback) {
  return CallAfter(Run(CacheLua(std::move(luaAarray))), std::move(callback));
}

rt::Routine LuaManager::CacheLua(std::string assetsMapKey) {
  if (!AddressablesManager::IsAssetBundleExist(assetsMapKey)) co_return;
  const auto loaders = AysncLoaderManger::GetInstance();
  const auto loader = loaders->LoadAssetAsync(assetsMapKey, rt::TextAsset::StaticType());
  co_yield loader;
  const auto map = rt::Cast<rt::TextAsset>(loader->asset);
  if (!map) co_return;
  co_yield CacheLua(LuaScriptLoaderUtility::ListScripts(map->GetText()));
  loaders->ReleaseAsset(map);
  loader->Dispose();
}

rt::Routine LuaManager::CacheLua(Texts luaAarray) {
  co_yield AysncLoaderManger::GetInstance()->LoadLuaAsync(luaAarray);
}

// ---- LuaUpdater

void LuaUpdater::OnInit(const rt::Ref<rt::LuaEnvironment>& luaEnv) {
  const auto globals = luaEnv->GetGlobals();
  luaUpdate = globals->Get<Function>("Update");
  luaLateUpdate = globals->Get<Function>("LateUpdate");
  luaFixedUpdate = globals->Get<Function>("FixedUpdate");
}

void LuaUpdater::OnDispose() {
  luaUpdate = nullptr;
  luaLateUpdate = nullptr;
  luaFixedUpdate = nullptr;
}

static void CallUpdate(const char* name, const rt::Ref<rt::LuaFunction>& function,
                       std::initializer_list<double> seconds) {
  if (!function) return;
  try {
    function->CallWithNumbers(seconds);
  } catch (const rt::Exception& error) {
    rt::LogError(std::string(name) + " err : " + rt::Replace(error.GetMessage(), ": ", "\n") + "\n" +
                 error.GetStackTrace());
  }
}

void LuaUpdater::OnFrame() {
  CallUpdate("luaUpdate", luaUpdate, {rt::Time::GetDeltaTime(), rt::Time::GetUnscaledDeltaTime()});
}
void LuaUpdater::OnLateFrame() { CallUpdate("luaLateUpdate", luaLateUpdate, {}); }
void LuaUpdater::OnPhysicsStep() { CallUpdate("luaFixedUpdate", luaFixedUpdate, {rt::Time::GetPhysicsStep()}); }

// ---- CoroutineRunner

static rt::Routine WaitAndCall(rt::Box toYield, rt::Action<> callback) {
  using ::Kestrum::App::Util::IYieldableAndAwaitable;
  // A download for instance, which routines yield in this way.
  if (const auto operation = rt::Cast<IYieldableAndAwaitable>(toYield.GetObject()))
    toYield = ::Kestrum::App::Util::Yield(operation);
  co_yield toYield;
  callback();
}

void CoroutineRunner::YieldAndCallback(rt::Box toYield, rt::Action<> callback) {
  if (!callback) throw rt::ArgumentNullException("callback");
  StartRoutine(WaitAndCall(std::move(toYield), std::move(callback)));
}

}  // namespace Kestrum::Framework::Luas
