#pragma once
#include <optional>

#include "engine/core/Delegate.h"
#include "sub-apps/frwk/world/SScene.h"

namespace rt {
class Scene;
enum class LoadSceneMode;
}  // namespace rt
namespace Kestrum::Nimbo::ScriptEngine {
class HotfixDomain;
}

namespace Ferrowick {

// Holds all scenes: the current one, the sub-scenes beside it, and the undead ones, which outlive switches.
class SWorld {
  using Domain = rt::Ref<Kestrum::Nimbo::ScriptEngine::HotfixDomain>;

 public:
  static const rt::Ref<SScene>& GetCurrentScene() { return _currentScene; }
  static const std::vector<rt::Ref<SScene>>& GetSubScenes() { return _subScenes; }
  static const std::vector<rt::Ref<SScene>>& GetUndeadScenes() { return _undeadScenes; }
  // Returns the time node below which the time of all scenes hangs.
  static const rt::Ref<FRWKTime>& GetRootTime();

  // Called after every switch, on the main thread. What a listener throws leaves SwitchScene. From any thread.
  static void AddOnSceneChanged(rt::Action<> listener);
  static void RemoveOnSceneChanged(const rt::Action<>& listener);

  static void Initialize();
  static void ClearEverything();

  // Stops the sub-scenes and the current scene, while everything in them still exists.
  static void PrepareSwitchScene();
  // Ends them and starts the new one. Without a target they just end.
  static void SwitchScene(const std::optional<std::string>& appId = {}, const rt::Ref<SScene>& target = nullptr);
  // Ends every scene, undead ones too.
  static void UnloadAllScenes();

  // A scene class of a game's started code, by full name, beside the current scene.
  static rt::Ref<SScene> AddSubScene(const Domain& domain, const std::string& sceneTypeName);
  static void UnloadSubScene(const rt::Ref<SScene>& subScene);
  static rt::Ref<SScene> InitializeUndeadScene(const Domain& domain);
  static void UnloadUndeadScene(const rt::Ref<SScene>& undeadScene);

 private:
  static void OnSceneLoaded(const rt::Ref<rt::Scene>& scene, rt::LoadSceneMode mode);
  static void OnActiveSceneChanged(const rt::Ref<rt::Scene>& from, const rt::Ref<rt::Scene>& to);
  static void OnSceneUnloaded(const rt::Ref<rt::Scene>& scene);
  static void DropDeadUndeadScenes();
  static void Assemble(const rt::Ref<SScene>& scene, const std::string& appId);
  static void Unload(std::vector<rt::Ref<SScene>>& scenes, rt::Ref<SScene> scene);
  static void RaiseOnSceneChanged();

  static inline bool _initialized = false;
  static rt::Ref<SScene> _currentScene;
  static std::vector<rt::Ref<SScene>> _subScenes;
  static std::vector<rt::Ref<SScene>> _undeadScenes;
};

}  // namespace Ferrowick
