#pragma once
#include "engine/scene/SceneObject.h"

namespace Kestrum::Brio {

// The scene object under which this library keeps its own. It survives scene loads.
class GlobalObject {
 public:
  // Returns the scene object, or none before Initialize and after Destory.
  static const rt::Ref<rt::SceneObject>& GetIns() { return _ins; }
  static void Initialize();
  static void Destory();

 private:
  static rt::Ref<rt::SceneObject> _ins;
};

// Returns the library to its initial state.
class BRIO {
 public:
  static void ClearEverything();
};

}  // namespace Kestrum::Brio
