#pragma once
#include "sub-apps/frwk/world/SScene.h"
#include "sub-apps/script-engine/HotfixDomain.h"

namespace Ferrowick {

// Marks a scene class with the scene that it belongs to: RT_MARK(SceneEntrance, "hall"). With the second mark beside it
// the whole path has to match. The entry class of the game registers what is marked.
extern const rt::Tag SceneEntrance;
extern const rt::Tag MatchFullPath;

// Which class of which game stands behind a scene. The class is known by name: its code may be gone.
struct SceneLaunchInfo {
  std::string AppId;
  std::string SceneName;
  std::string TargetType;
};

// Knows the scene classes that running games have registered, and starts them by the names of loaded scenes.
class FRWKSceneLauncher {
 public:
  using Domain = rt::Ref<Kestrum::Nimbo::ScriptEngine::HotfixDomain>;

  // An address is registered once per game; what comes later is refused with an error in the log.
  static void AddLaunchInfo(const Domain& domain, const std::string& address, const rt::Type* type);
  // Makes the scene that belongs to the name, and the world's current one. None for an unknown name.
  static rt::Ref<SScene> TryLaunch(const std::string& sceneName);
  // Forgets what is known of a game's code, which is given by its full name.
  static void Clear(const std::string& fullName);
  static void ClearEverything();

  static const rt::OrderedMap<std::string, std::vector<SceneLaunchInfo>>& GetLaunchInfos() { return LaunchInfos; }

 private:
  static rt::Ref<SScene> Launch(const std::string& fullName, const SceneLaunchInfo& info);

  static inline rt::OrderedMap<std::string, rt::WeakRef<rt::Module>> m_AssemblyRefs;
  static inline rt::OrderedMap<std::string, std::vector<SceneLaunchInfo>> LaunchInfos;
};

}  // namespace Ferrowick
