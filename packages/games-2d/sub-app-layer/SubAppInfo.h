#pragma once
#include "engine/core/Enum.h"
#include "engine/scene/loading/SceneOperation.h"
#include "engine/tasks/Routine.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "games-2d/framework/Global.h"
#include "services-2d/app-data/LoadGameData.h"

namespace rt {
class Texture2D;
}

namespace Kestrum::Modules::SubAppSys {

namespace Products {
class IProduct;
}

// How the next switch through the scene "_ModuleSwitch" finds its module.
enum class SubAppLoadMode : int32_t { Key, Path };
RT_ENUM(SubAppLoadMode, Key, Path)

// The module of a 2D game that runs, the one that comes next, and the ways from one to the other. Main thread only.
//
//   co_await SubAppInfo::UpdateWorldInfos(loadGameData);              prepares a launch
//   co_await SubAppInfo::LoadModuleNoTransitionAsync("garden", folder) && co_await SubAppInfo::PreEnterModuleScene();
//   SubAppInfo::LoadModuleReLuaEnvAsync("barn", "", true);            a script goes to another module
//   co_await SubAppInfo::CloseModuleAsync(true);
//
// A switch begins when the one before it has ended. The bus hears "ON_ENTER_SUBMODULE" with the module's id
// when a switch has entered it.
class SubAppInfo : public Framework::App::RunningModule {
 public:
  RT_RECORD(SubAppInfo)
  using Texts = std::vector<std::string>;
  using Json = rt::Ref<Brio::KSJsonObject>;
  using LoadGameData = rt::Ref<::Kestrum::App::LoadGameData>;

  static inline std::string NextModuleKey;
  static inline std::string EntryScene;  // the address of the scene to enter; empty stands for the module's own
  static rt::Ref<rt::Texture2D> ScreenTexture2D;  // the last capture, until a transition takes it
  static inline bool IsReLuaEnv = false;          // for scripts alone
  static inline std::string NextModulePath;
  static inline std::string CurrentModulePath;  // only when the running module was launched from a folder of its own
  static inline SubAppSys::SubAppLoadMode SubAppLoadMode = SubAppSys::SubAppLoadMode::Key;
  static inline std::string LastSceneName;
  static inline std::string CurSceneName;
  static inline bool IsDeleteCache = true;  // the cache of the preferences has yet to be deleted in this run

  // What the launcher does for a switch. It sets this when the program starts.
  struct Neighbours {
    // Loads the scripts that the options of a module's entry name.
    rt::Delegate<rt::Task<>(Json options)> loadAssetMaps;
  };
  static Neighbours& GetNeighbours();

  // Launches a module, from the folder where one is given, and finds its entry scene. False when there is none to
  // launch. The module before it is not unloaded.
  static rt::Task<bool> LoadModuleNoTransitionAsync(std::string moduleKey, std::string modulePath = "");
  // Enters the scene that introduces a game with a spoken title, or else the module's entry scene. False when the scene
  // could not be loaded.
  static rt::Task<bool> PreEnterModuleScene();
  static rt::Task<bool> EnterModuleScene();
  static rt::Task<> EnterIntroduction();
  // Loads the scene, if nothing else is said in place of all others. False when that fails, or when the game exits
  // first.
  static rt::Task<bool> LoadScene(std::string address, rt::LoadSceneMode loadMode = rt::LoadSceneMode::Single,
                                  bool activateOnLoad = true);
  // Unloads the running module. A second call joins an unload that is under way. `isClearModules` also forgets the
  // modules that were registered for the game.
  static rt::Task<> CloseModuleAsync(bool isClearModules);

  // Switches without a transition, in the same Lua environment. Of the lists of ids, the first names modules whose
  // catalogs are loaded, the second those whose catalogs go; missing and empty ones stand for what the modules' entries
  // say.
  static void LoadModuleAsync(const std::string& nextModuleKey, const std::string& entryScene,
                              std::optional<Texts> modules = {}, std::optional<Texts> unModules = {});
  static rt::Task<> LoadModuleWithDisReLuaEnv(Texts modules, Texts unModules);
  // These two switch through the scene "_ModuleSwitch", where a transition does the work. It can show a capture of the
  // screen meanwhile.
  static void LoadModuleReLuaEnvAsync(const std::string& nextModuleKey, const std::string& entryScene, bool isCapture);
  static void LoadModuleAsyncByPath(const std::string& moduleKey, const std::string& modulePath,
                                    const std::string& entryScene, bool isCapture);
  // Waits for a switch, and tells of its failure. One that the game's exit overtakes ends in silence.
  static rt::Task<> RunSwitch(rt::Task<> steps);
  // These end a switch: pauses are possible again, and the bus hears of the module, or the host of the error.
  static void FinishSwitch();
  static void FailSwitch(const std::exception_ptr& error);
  // Lets the next switch begin, where the transition of this one will not say so any more.
  static void LeaveTransition();

  // These two return the entry scene of a loaded module: the running one where none is named. Empty when there is none.
  static std::string GetEntryScene(const std::string& moduleKey);
  static std::string GetEntrySceneByPath(const std::string& modulePath);
  // Returns the first entry in the folder's entry file, or none. A file that is no JSON throws.
  static Json GetEntryByPath(const std::string& folder);
  // Returns a member of an object, or none.
  static Json GetMember(const Json& json, const std::string& name);
  // These two return an entry's option, or none; the second reads a list, and returns none for anything else.
  static Json GetOption(const Json& entry, const std::string& name);
  static std::optional<Texts> GetListOption(const Json& entry, const std::string& name);
  static std::optional<std::string> GetVersionByPath(const std::string& folder);
  // Puts the screen into ScreenTexture2D, at the end of the frame.
  static rt::Routine GetCapture();
  // Makes "Main" of "e2dShapes-Main". Other texts stay.
  static std::string ExtractName(const std::string& text);

  // Has the product that the game belongs to prepare its launch. False when modules are missing.
  static rt::Task<bool> UpdateWorldInfos(LoadGameData loadGameData);
  static rt::Ref<Products::IProduct> GetProduct(const LoadGameData& loadGameData, const std::string& graftType);

  // Tells whether there is such a file.
  static bool IsFileValid(const std::string& path);
  static void PreferencesDeleteCache();
  static void PreferencesInit();
  static void InitEverything() {}
  // Resets the preferences. What stands above keeps its values.
  static void ClearEverything();
};

}  // namespace Kestrum::Modules::SubAppSys
