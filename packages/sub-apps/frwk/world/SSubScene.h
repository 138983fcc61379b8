#pragma once
#include "engine/core/Type.h"
#include "sub-apps/frwk/world/SScene.h"

namespace Ferrowick {

// The scene that runs beside the current one. There is one at a time.
class SSubScene {
 public:
  // Launches a scene class of the running sub-app's code, given by its full name. Launching the running class once more
  // returns the running scene; launching another one meanwhile throws InvalidOperationException.
  static rt::Ref<SScene> Launch(const std::string& fullSceneTypeName);
  template <class T>
  static rt::Ref<T> Launch() {
    if (GetHasCurrent()) return rt::Cast<T>(CheckCurrent(rt::Is<T>(__currentScene__)));
    return rt::Cast<T>(Start(std::string(T::StaticType().GetFullName())));
  }
  static bool GetHasCurrent() { return !__currentScene__.IsNull() && !__currentScene__->GetDestroyed(); }
  static void UnloadCurrent();

  static rt::Ref<SScene> __currentScene__;

 private:
  friend class SScene;
  static rt::Ref<SScene> Start(const std::string& fullSceneTypeName);
  static rt::Ref<SScene> CheckCurrent(bool isTheSame);
  static void Forget(const SScene& scene);
};

}  // namespace Ferrowick
