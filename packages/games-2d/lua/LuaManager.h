#pragma once
#include "engine/lua/LuaEnvironment.h"
#include "engine/scene/Scene.h"
#include "engine/scene/loading/SceneOperation.h"
#include "games-2d/framework/Global.h"
#include "services-2d/base/MonoSingleton.h"
#include "services-2d/event-listener/CustomEventListener.h"

namespace Kestrum::Framework::Luas {

namespace Loaders {
class LoaderBase;
}

// Calls the scripts' global functions Update, LateUpdate and FixedUpdate, whichever there are. An error is logged, and
// the next call is made as ever.
class LuaUpdater : public rt::Behaviour {
  RT_OBJECT(LuaUpdater)
  void OnInit(const rt::Ref<rt::LuaEnvironment>& luaEnv);
  void Restart(const rt::Ref<rt::LuaEnvironment>& luaEnv) { OnInit(luaEnv); }
  void OnDispose();

 protected:
  void OnFrame() override;
  void OnLateFrame() override;
  void OnPhysicsStep() override;
  void OnDestroyed() override { OnDispose(); }

 private:
  using Function = rt::Ref<rt::LuaFunction>;
  Function luaUpdate;  // takes the scaled and unscaled seconds of the frame
  Function luaLateUpdate;
  Function luaFixedUpdate;
};

// Lets scripts wait for whatever routines can wait for.
class CoroutineRunner : public Base::Singleton::MonoSingleton<CoroutineRunner> {
  RT_OBJECT(CoroutineRunner)
  // Runs a routine to its end, or waits for the object, and then calls.
  void YieldAndCallback(rt::Box toYield, rt::Action<> callback);
};

// Owns the Lua environment of the running 2D game: makes it with its loaders, boots the framework's and the game's
// scripts, passes on to the game what happens around it, and ends it.
//
//   auto lua = LuaManager::GetInstance();        the first time boots at once
//   lua->InitLuaEnv(nullptr);  lua->OnInit();    a later game
//   co_await lua->DisposeAsync();
//
// The game's scripts answer as the global table GameBase: Start(module) and Dispose() are called, and where they are
// there OnSceneLoaded, OnSceneUnloaded, OnActiveSceneChanged, OnApplicationFocus, OnApplicationPause,
// OnApplicationQuit and OnKeypadTapped. An error in a script is logged and stops nothing else.
class LuaManager : public Base::Singleton::MonoSingleton<LuaManager>, public App::RunningLua {
  RT_OBJECT(LuaManager)
  using Environment = rt::Ref<rt::LuaEnvironment>;
  using Texts = std::vector<std::string>;
  // What packages above this one add. Each sets its own when the program starts.
  struct Neighbours {
    // The loaders of scripts that the host delivers as patches, into that folder, and of a developer's folders.
    rt::Delegate<rt::Ref<Loaders::LoaderBase>(const std::string& hotFixPath)> makeHotFixLoader;
    rt::Delegate<rt::Ref<Loaders::LoaderBase>()> makeSubAppFileLoader;
    // Runs with every boot, when the listeners of the host's events are added.
    rt::Action<> listenToHost;
  };
  static Neighbours& GetNeighbours();
  // What GameBase hears of.
  using OnSceneLoadedDelegate = rt::Action<rt::Ref<rt::Scene>, rt::LoadSceneMode>;
  using OnSceneUnloadedDelegate = rt::Action<rt::Ref<rt::Scene>>;
  using OnActiveSceneChangedDelegate = rt::Action<rt::Ref<rt::Scene>, rt::Ref<rt::Scene>>;  // current, next
  using OnApplicationFocusDelegate = rt::Action<bool>;
  using OnApplicationPauseDelegate = rt::Action<bool>;

  static bool GetIsInit() { return IsInit; }
  static void SetIsInit(bool value) { IsInit = value; }
  bool GetHasGameStart() const { return HasGameStart; }
  const Environment& GetLuaEnvInstance() const { return LuaEnvInstance; }

  // Makes an environment that nobody owns yet.
  static Environment CreatLuaEnv();
  static bool GetDebug();
  // Asks the host for the folder of its patches.
  static std::string GetHotFixPath();
  static void ClearEverything();

  // These load the scripts that asset maps list, so that `require` finds them in memory. An asset map is a text asset
  // with a path on each line; without its bundle nothing is loaded. Lists are loaded map by map, and the one that was
  // given last is what the form without arguments loads again.
  static rt::Routine ReCacheLua() { return ReCacheLua(m_AssetsMap); }
  static rt::Routine ReCacheLua(Texts assetsMaps);
  static rt::Task<> CacheLuas(std::string assetsMapKey, rt::Action<> callback);
  static rt::Task<> CacheLuas(Texts luaAarray, rt::Action<> callback);
  static rt::Routine CacheLua(std::string assetsMapKey);
  static rt::Routine CacheLua(Texts luaAarray);

  void Init() override;
  // Takes the environment, or makes a new one of none. The one before ends.
  void InitLuaEnv(Environment luaEnv);
  // Boots the scripts, and starts the game unless it runs.
  void OnInit();
  void Restart(Environment luaEnv);
  // Runs a text; its "..." are the arguments.
  void SafeDoString(const std::string& scriptContent, const std::string& chunkName,
                    std::vector<rt::Box> arguments = {});
  void LoadScript(const std::string& scriptName, const std::string& chunkName);
  // Runs the script again even if it was loaded.
  void ReloadScript(const std::string& scriptName, const std::string& chunkName);
  void LoadModule(const std::string& moduleName);
  void StartGame();
  // Tells the game, and ends the environment at the end of the frame.
  rt::Task<> DisposeAsync();
  void Dispose() override;
  void ClearGameObejctLuaData();

 protected:
  void OnFrame() override;
  void OnFocused(bool hasFocus) override;
  void OnPaused(bool pauseStatus) override;
  void OnQuitting() override;
  void OnDestroyed() override;

 private:
  using EventData = ::Kestrum::Modules::EventListener::CustomEventListener::EventData;
  // Ends the environment and all that its scripts wait for, and tells the host of functions that are kept still.
  void End(const Environment& ending);
  void InitEventListener();
  void OnNetState(const EventData& data);
  void OnScreenUpdate(const EventData& data);
  void OnFoldScreenChange(const EventData& data);
  void CheckFoldScreen();
  void OnSceneLoaded(const rt::Ref<rt::Scene>& scene, rt::LoadSceneMode mode);
  void OnSceneUnloaded(const rt::Ref<rt::Scene>& scene);
  void OnActiveSceneChanged(const rt::Ref<rt::Scene>& current, const rt::Ref<rt::Scene>& next);
  void HookSceneEvents(bool isOn);
  // Calls the function of GameBase where there is one.
  template <class Function, class... A>
  void CallGame(const char* name, const A&... arguments);

  static inline bool IsInit = false;
  static inline Texts m_AssetsMap;
  rt::Ref<LuaUpdater> _luaUpdater;
  std::string lastSceneName = "NULL";
  bool HasGameStart = false;
};

}  // namespace Kestrum::Framework::Luas
