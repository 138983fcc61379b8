#pragma once
#include "engine/core/Object.h"

namespace rt {
class Scene;
}

namespace App::Main {

// Tells the crash reporter where the child is, so that a report names the place it happened in. The user id is then
//
//   00:a>c:home>LD>play     on the loading screen, on the way from sub-app "a" to "c"
//   11:c:play>shop          within "c", just arrived
//   20:c:shop               settled there
class SceneTagManager {
 public:
  // Makes the manager follow every scene change from now on.
  static void Initialize();
  static void ClearEverything();

  static void OnSceneChanged(const rt::Ref<rt::Scene>& previous, const rt::Ref<rt::Scene>& current);
  // A sub-app is starting; it has started.
  static void SetSubAppChangeMode(const std::string& appId);
  static void CleanSubAppChangeMode();

  static std::string GetSecondPart(bool isLoading, const rt::Ref<rt::Scene>& scene);
  // Three seconds after a scene has come, unless another one comes, the child is settled there.
  static void MarkFinalize();
  static void Finalizes();

  // "NONE" when no sub-app runs.
  static std::string GetSubAppId();
  // "hall" of "hall.main".
  static std::string SimplyId(const std::string& id);
  static std::string GetSceneNameFromPath(const std::string& tarScene);

 private:
  struct SubAppChangeInfo {
    std::string curId, tarId;
  };
  static constexpr const char* EMPTY = "EMPTY";
  static void CancelFinalize();
  static void Tell(const std::string& sceneTag, const std::string& userId);

  static inline bool _initialized = false;
  // These hold scene ids in lower case; loading scenes don't count.
  static inline std::string _lastSceneId = EMPTY, _curSceneId = EMPTY;
  static inline std::optional<SubAppChangeInfo> _saChangeInfo;
  static inline uint32_t _finalizerTimeout = 0;
};

}  // namespace App::Main
