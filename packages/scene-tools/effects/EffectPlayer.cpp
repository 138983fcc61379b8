#include "scene-tools/effects/EffectPlayer.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"

RT_CLASS(App::Main::Effects::EffectPlayer, RT_BASES(rt::Behaviour));

namespace App::Main::Effects {

namespace {
rt::Ref<ZQV::Res::IResourceManager> _default;
}

const rt::Ref<ZQV::Res::IResourceManager>& EffectPlayer::GetDefault() { return _default; }
void EffectPlayer::SetDefault(rt::Ref<ZQV::Res::IResourceManager> resourceManager) {
  _default = std::move(resourceManager);
}

static const rt::StateReset reset([] { _default = nullptr; });

}  // namespace App::Main::Effects
