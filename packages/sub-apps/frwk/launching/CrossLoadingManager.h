#pragma once
#include "services/zqv/scene/Scene.h"

namespace Ferrowick {

// Chooses what the child sees between two scenes: the animation that the app's resident code brings along, else the
// given one, else that of the scene service.
class CrossLoadingManager {
 public:
  static void Initialize(ZQV::Scene::Animation defaultAnim = nullptr);
  static const ZQV::Scene::Animation& GetCurrentSwitchAnimation() { return _curAnim; }
  static void ClearEverything() { _curAnim = nullptr; }

 private:
  static inline ZQV::Scene::Animation _curAnim;
};

// The app's resident code, which stays loaded while its games come and go. Apps may have none.
class DaemonAssembly {
 public:
  static rt::Task<> TryLoadAssemblyAsync();
  static rt::Task<> ClearEverything();
};

}  // namespace Ferrowick
