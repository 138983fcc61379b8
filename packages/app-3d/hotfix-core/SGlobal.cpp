#include "app-3d/hotfix-core/SGlobal.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "engine/core/StateReset.h"
#include "sub-apps/frwk/world/FRWKTunnel.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/script-engine/DomainManager.h"

namespace Ferrowick {

using Hotfix::Core::AppCore;
using Hotfix::Core::HotfixStatus;
using Kestrum::Nimbo::ScriptEngine::DomainManager;

namespace {
rt::Ref<UndeadScene> m_UndeadScene;
}

rt::Ref<SScene> SGlobal::GetCurrentScene() { return FRWKTunnel::GetCurrentScene(); }
rt::Ref<UndeadScene> SGlobal::GetUndeadScene() {
  auto domain = DomainManager::GetHotfixDomain(AppCore::GetAppId());
  const char* problem = !domain ? " 不存在"
                        : domain->GetIsGenericDisposed() || AppCore::GetStatus() >= HotfixStatus::Disposing
                            ? " 已或即将卸载"
                            : nullptr;
  if (problem) {
    ZQV::Log::Error("热更程序集 " + AppCore::GetAppId() + problem);
    return nullptr;
  }
  if (m_UndeadScene.IsNull()) m_UndeadScene = rt::Cast<UndeadScene>(SWorld::InitializeUndeadScene(domain));
  return m_UndeadScene;
}
rt::Ref<SObjectDieTogether> SGlobal::GetFinalObjectCleaner() {
  rt::Ref<UndeadScene> scene = GetUndeadScene();
  return scene ? scene->FinalCleanup : nullptr;
}
void SGlobal::__Destroy__() {
  if (auto last = std::exchange(m_UndeadScene, nullptr); !last.IsNull()) SWorld::UnloadUndeadScene(last);
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] { m_UndeadScene = nullptr; });

}  // namespace Ferrowick
