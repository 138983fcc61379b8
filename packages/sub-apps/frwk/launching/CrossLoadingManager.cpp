#include "sub-apps/frwk/launching/CrossLoadingManager.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "foundation/core3d/AppCfg3D.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/script-engine/DomainManager.h"

namespace Ferrowick {

using Kestrum::Nimbo::ScriptEngine::DomainManager;
using Kestrum::Zaziv::Core3D::AppCfg3D;

static ZQV::Scene::Animation MakeDaemonAnimation() {
  auto domain = DomainManager::GetDamonDomain(AppCfg3D::Default->GetAppId());
  const rt::Type* type = domain.IsNull() ? nullptr : domain->GetType("CrossLoading.LoadingAnimation");
  return type ? rt::Cast<ZQV::Scene::ISwitchSceneAnimation>(domain->CreateInstance(*type)) : nullptr;
}

void CrossLoadingManager::Initialize(ZQV::Scene::Animation defaultAnim) {
  _curAnim = defaultAnim.IsNull() ? ZQV::Scene::GetDefaultSwitchSceneAnimation() : defaultAnim;
  ZQV::Scene::Animation own = MakeDaemonAnimation();
  if (own.IsNull()) return;
  _curAnim = own;
  ZQV::Scene::SetDefaultSwitchSceneAnimation(own);
  ZQV::Log::Info("CrossLoading转场动画加载成功！，当前实例为：" + own->AsObject().ToString());
}

rt::Task<> DaemonAssembly::TryLoadAssemblyAsync() {
  auto domain = co_await DomainManager::LoadDaemonAsync(AppCfg3D::Default->GetAppId());
  if (!domain.IsNull()) ZQV::Log::Info("DaemonAssembly加载完毕");
}

rt::Task<> DaemonAssembly::ClearEverything() {
  co_await DomainManager::UnloadDaemon(AppCfg3D::Default->GetAppId());
  rt::Log("DaemonAssembly ClearEverything");
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &CrossLoadingManager::ClearEverything);

}  // namespace Ferrowick
