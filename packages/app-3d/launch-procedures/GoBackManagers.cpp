/*
 * Leaves the current sub-app by going back to a scene whose app id differs, or to the root when
 * there is no current scene.
 */
#include "app-3d/launch-procedures/GoBackManagers.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"

namespace App::Main {

RT_CLASS(AppMainGoBackManager, RT_BASES(ZQV::Impl::Scene::Nimbo::GoBackManager));
RT_CLASS(BundleGoBackManager, RT_BASES(AppMainGoBackManager));

BundleGoBackManager::Session BundleGoBackManager::SubAppGoBack(Animation animation) {
  if (auto current = GetCurrent()) {
    const std::string appId = current->GetAppId();
    // The id is captured by value, so the filter does not depend on this scope.
    return GoBackInternal([appId](const Info& info) { return info->GetAppId() != appId; }, std::move(animation));
  }
  rt::Log("[BundleGoBackManager] GoBack to Root.");
  return GoRoot(std::move(animation));
}

}  // namespace App::Main
