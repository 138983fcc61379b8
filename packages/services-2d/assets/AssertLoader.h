#pragma once
#include "engine/assets/SceneHandle.h"
#include "engine/tasks/Routine.h"
#include "services-2d/assets/AssertManager.h"
#include "services-2d/base/Singleton.h"

namespace Kestrum::Modules::Addressable {

// The asset managers by their names. Its instance follows the scenes for them, but unloads nothing by itself.
class AssertLoader : public Framework::Base::Singleton::Singleton<AssertLoader> {
  RT_OBJECT(AssertLoader)
  static constexpr const char* GLOBAL_NAME = "_GLOBAL_";
  // Stands for the active scene's path while there is none.
  static constexpr const char* DefaultScenePath = "defaultscenepath";
  static inline std::string ActiveScenePath = DefaultScenePath;  // in lower case
  static inline bool IsNotAwaked = false;                        // a scene has ended, and none was loaded since

  bool Init() override;
  // Ends at once: it is there to be awaited by whoever needs the instance to exist.
  rt::Routine Initialize() { co_return; }
  void Dispose() override;

  // Makes the manager when there is none of that name.
  static rt::Ref<AssertManager> GeAssertManager(const std::string& name);
  static rt::Ref<AssertManager> GetGlobalAssertManager() { return GeAssertManager(GLOBAL_NAME); }
  // Unloads all assets of the manager and forgets it.
  static void Delete(const std::string& name);
  // Unloads the assets of all managers, which stay.
  static void DeleteAll();
  static void UnloadAssertCatalogID(const std::string& catalogId);
  // No manager keeps the scene's handle. The engine loads scenes in the order of asking, whatever their priority.
  static rt::Ref<rt::SceneHandle> LoadSceneAsync(const std::string& key,
                                                 rt::LoadSceneMode loadMode = rt::LoadSceneMode::Single,
                                                 bool activateOnLoad = true, int priority = 100);
};

}  // namespace Kestrum::Modules::Addressable
