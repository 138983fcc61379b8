#include "app-3d/launcher/SwitchSceneGCMiddleware.h"

#include "engine/core/Describe.h"
#include "engine/scene/loading/UnusedAssets.h"

namespace App::Main {

void SwitchSceneGCMiddleware::Process(const rt::Ref<::ZQV::Scene::ISwitchSession>&) {
  throw rt::NotSupportedException();
}

rt::Task<> SwitchSceneGCMiddleware::ProcessAsync(rt::Ref<::ZQV::Scene::ISwitchSession>, rt::CancelToken) {
  co_await rt::UnusedAssets::ReleaseAsync();
}

RT_CLASS(SwitchSceneGCMiddleware, RT_BASES(ZQV::Scene::ISwitchSceneMiddleware));

}  // namespace App::Main
