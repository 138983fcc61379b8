#include "scene-tools/effects/EffectManager.h"

#include "engine/core/StateReset.h"

namespace App::Main {

namespace {
rt::Ref<ZQV::Res::IResourceManager> _resourceManager;
}

void EffectManager::Init(rt::Ref<ZQV::Res::IResourceManager> resourceManager) {
  _resourceManager = std::move(resourceManager);
}
void EffectManager::ClearUp() { _resourceManager = nullptr; }
const rt::Ref<ZQV::Res::IResourceManager>& EffectManager::GetResourceManager() { return _resourceManager; }

static const rt::StateReset reset(&EffectManager::ClearUp);

}  // namespace App::Main
