#pragma once
#include "services/zqv/res/Res.h"

namespace App::Main {

// Loads visual effects for the running game.
class EffectManager {
 public:
  static void Init(rt::Ref<ZQV::Res::IResourceManager> resourceManager);
  static void ClearUp();
  static const rt::Ref<ZQV::Res::IResourceManager>& GetResourceManager();
};

}  // namespace App::Main
