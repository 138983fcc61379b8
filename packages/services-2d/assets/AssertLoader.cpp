/*
 * Holds the managers by name and tells them when the active scene changes, so that they can unload
 * what belonged to the old one. Init subscribes to the engine's scene events, and without it
 * ActiveScenePath and IsNotAwaked are not kept up to date. Both are shared static state that
 * scripts can see. Managers come into being when first asked for and stay until Delete or the end
 * of the process.
 */
#include "services-2d/assets/AssertLoader.h"

#include "engine/assets/Assets.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/lua/LuaExport.h"
#include "engine/scene/SceneManager.h"
#include "services-2d/assets/internal/SceneNames.h"
#include "services-2d/log/LogManager.h"

RT_CLASS(Kestrum::Modules::Addressable::AssertLoader, RT_STATIC_FIELD(ActiveScenePath), RT_STATIC_FIELD(IsNotAwaked),
         RT_METHOD(UnloadAssertCatalogID), RT_METHOD(DeleteAll), RT_METHOD(Delete), RT_METHOD(GetGlobalAssertManager),
         RT_METHOD(GeAssertManager), RT_METHOD(LoadSceneAsync), RT_STATIC_CALL(LoadSceneAsync, std::string),
         RT_STATIC_CALL(LoadSceneAsync, std::string, rt::LoadSceneMode),
         RT_STATIC_CALL(LoadSceneAsync, std::string, rt::LoadSceneMode, bool));
RT_LUA(Kestrum::Modules::Addressable::AssertLoader);

namespace Kestrum::Modules::Addressable {

using Scene = rt::Ref<rt::Scene>;

namespace {

rt::OrderedMap<std::string, rt::Ref<AssertManager>> cache;

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<AssertLoader>(); }

// Returns a copy, since unloading runs code that may add and delete managers.
std::vector<rt::Ref<AssertManager>> GetManagers() {
  std::vector<rt::Ref<AssertManager>> managers;
  for (const auto& [name, manager] : cache) managers.push_back(manager);
  return managers;
}

void OnSceneUnloaded(const Scene& scene) {
  Logger()->Info("OnSceneUnloaded: " + NameOf(scene));
  // One that was shown over the active scene leaves that as it is.
  const Scene active = rt::SceneManager::GetActiveScene();
  // True when no scene is left or the unloaded one was itself active. The path then falls back to
  // the default until another scene becomes active.
  AssertLoader::IsNotAwaked = !active || active == scene;
  AssertLoader::ActiveScenePath = AssertLoader::IsNotAwaked ? AssertLoader::DefaultScenePath : PathOf(active);
}

void OnSceneLoaded(const Scene&, rt::LoadSceneMode) { AssertLoader::IsNotAwaked = false; }

void OnActiveSceneChanged(const Scene& oldScene, const Scene& newScene) {
  Logger()->Debug("OnActiveSceneChanged" + NameOf(oldScene) + "   newScene:" + NameOf(newScene));
  // Set before the managers are told, so code that runs during their unloading already sees the
  // new path.
  AssertLoader::ActiveScenePath = PathOf(newScene);
  for (const auto& manager : GetManagers()) manager->OnActiveSceneChanged(oldScene, newScene);
}

void StopFollowing() {
  rt::SceneManager::SceneUnloaded.Remove(&OnSceneUnloaded);
  rt::SceneManager::ActiveSceneChanged.Remove(&OnActiveSceneChanged);
  rt::SceneManager::SceneLoaded.Remove(&OnSceneLoaded);
}

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  StopFollowing();
  // The cache is emptied before the unloading, so a manager requested meanwhile goes into the new
  // map and does not disturb this loop.
  for (const auto& [name, manager] : std::exchange(cache, {})) manager->UnloadAllAsset();
  AssertLoader::ActiveScenePath = AssertLoader::DefaultScenePath;
  AssertLoader::IsNotAwaked = false;
});

}  // namespace

bool AssertLoader::Init() {
  // Removing first lets Init be called repeatedly: each handler is subscribed once, and a change
  // of scene is not handled twice.
  StopFollowing();
  rt::SceneManager::SceneUnloaded.Add(&OnSceneUnloaded);
  rt::SceneManager::ActiveSceneChanged.Add(&OnActiveSceneChanged);
  rt::SceneManager::SceneLoaded.Add(&OnSceneLoaded);
  return true;
}

// Ends the following of scenes but keeps the managers and their assets.
void AssertLoader::Dispose() { StopFollowing(); }

rt::Ref<AssertManager> AssertLoader::GeAssertManager(const std::string& name) {
  // The lookup inserts an empty entry for an unknown name, and the reference lets the new manager
  // be stored right there.
  rt::Ref<AssertManager>& manager = cache[name];
  if (!manager) {
    manager = rt::New<AssertManager>();
    manager->Name = name;
  }
  return manager;
}

void AssertLoader::Delete(const std::string& name) {
  if (!cache.contains(name)) return;
  // This reference keeps the manager alive after the erase. Because it leaves the cache before
  // unloading, a request for the same name during that time gets a fresh manager.
  const rt::Ref<AssertManager> manager = cache.at(name);
  cache.erase(name);
  manager->UnloadAllAsset();
}

void AssertLoader::DeleteAll() {
  // Unloads the assets but leaves the managers in the cache, unlike Delete, so references to them
  // remain in use.
  for (const auto& manager : GetManagers()) manager->UnloadAllAsset();
}

void AssertLoader::UnloadAssertCatalogID(const std::string& catalogId) {
  for (const auto& manager : GetManagers()) manager->UnloadCatalogIdAssets(catalogId);
}

rt::Ref<rt::SceneHandle> AssertLoader::LoadSceneAsync(const std::string& key, rt::LoadSceneMode loadMode,
                                                      bool activateOnLoad, int /*priority*/) {
  auto handle = rt::Assets::LoadSceneAsync(key, "", loadMode, activateOnLoad);
  // Scripts seldom wait for the scene.
  if (handle->GetError()) Logger()->Warn("There is no Scene at the address " + key);
  return handle;
}

}  // namespace Kestrum::Modules::Addressable
