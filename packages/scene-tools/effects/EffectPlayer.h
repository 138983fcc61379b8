#pragma once
#include "engine/scene/Behaviour.h"
#include "services/zqv/res/Res.h"

namespace App::Main::Effects {

// Plays the effects of a character or thing, on an object that is named after it.
class EffectPlayer : public rt::Behaviour {
  RT_OBJECT(EffectPlayer)
 public:
  // What players load with that are not told otherwise.
  static const rt::Ref<ZQV::Res::IResourceManager>& GetDefault();
  static void SetDefault(rt::Ref<ZQV::Res::IResourceManager> resourceManager);
};

}  // namespace App::Main::Effects
