#include "scene-tools/effects/EffectManager.h"

namespace App::Main {

namespace {
rt::Ref<ZQV::Res::IResourceManager> _resourceManager;
}

void EffectManager::Init(rt::Ref<ZQV::Res::IResourceManager> resourceManager) {
  _resourceManager = std::move(resourceManager);
}
void EffectManager::ClearUp() { _resourceManager = nullptr; }
const rt::Ref<ZQV::Res::IResourceManager>& EffectManager::GetResourceManager() { return _resourceManager; }

}  // namespace App::Main
