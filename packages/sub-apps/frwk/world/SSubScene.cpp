/*
 * Keeps the slot for the one sub-scene. Launch hands back the running scene if its class matches,
 * throws if it does not, and otherwise lets SWorld create the scene from the hotfix domain of the
 * current sub-app. A destroyed scene in the slot does not count as running, so it does not block
 * the next launch.
 */
#include "sub-apps/frwk/world/SSubScene.h"

#include "foundation/core3d/AppCfg3D.h"
#include "services/zqv/scene/ISubApps.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/script-engine/DomainManager.h"

namespace Ferrowick {

using Kestrum::Nimbo::ScriptEngine::DomainManager;
using Kestrum::Zaziv::Core3D::AppCfg3D;
using ZQV::Impl::Scene::ISubApps;

rt::Ref<SScene> SSubScene::__currentScene__;

rt::Ref<SScene> SSubScene::Launch(const std::string& fullSceneTypeName) {
  if (GetHasCurrent()) return CheckCurrent(__currentScene__->GetType().GetFullName() == fullSceneTypeName);
  return Start(fullSceneTypeName);
}

rt::Ref<SScene> SSubScene::CheckCurrent(bool isTheSame) {
  if (!isTheSame) throw rt::InvalidOperationException("当前SubScene还在运行，无法创建新的SubScene");
  return __currentScene__;
}

rt::Ref<SScene> SSubScene::Start(const std::string& fullSceneTypeName) {
  auto subApp = ISubApps::Current.IsNull() ? nullptr : ISubApps::Current->GetCurrentSubApp();
  // Without a current sub-app the id comes from the default app configuration.
  const std::string appId = subApp.IsNull() ? AppCfg3D::Default->GetAppId() : subApp->GetAppId();
  // AddSubScene fills the slot during assembly and then leaves it null, so the result must be
  // stored here.
  __currentScene__ = SWorld::AddSubScene(DomainManager::GetHotfixDomain(appId), fullSceneTypeName);
  return __currentScene__;
}

void SSubScene::UnloadCurrent() {
  if (GetHasCurrent()) SWorld::UnloadSubScene(__currentScene__);
  __currentScene__ = nullptr;
}

void SSubScene::Forget(const SScene& scene) {
  if (__currentScene__.Get() == &scene) __currentScene__ = nullptr;
}

}  // namespace Ferrowick
