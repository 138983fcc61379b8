#include "services/zqv/save/internal/CachedDataSaver.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/scene/SceneManager.h"
#include "foundation/core3d/CoreObject.h"
#include "services/zqv/save/Save.h"

namespace ZQV::Impl::Save {

RT_CLASS(CachedDataSaver, RT_BASES(rt::Behaviour));

constexpr double kInterval = 10;

void CachedDataSaver::Initiate() {
  if (!_ins) _ins = ::Kestrum::Zaziv::Core3D::CoreObject::GetGO()->AddComponent<CachedDataSaver>();
}

void CachedDataSaver::ClearEverything() {
  if (_ins) _ins->TrySave();
  _ins = nullptr;
}

void CachedDataSaver::OnCreated() {
  rt::SceneManager::ActiveSceneChanged.Add({rt::WeakRef(this), &CachedDataSaver::OnActiveSceneChanged});
  CallRepeatedly({rt::WeakRef(this), &CachedDataSaver::TrySave}, kInterval, kInterval);
}

void CachedDataSaver::OnDestroyed() {
  rt::SceneManager::ActiveSceneChanged.Remove({rt::WeakRef(this), &CachedDataSaver::OnActiveSceneChanged});
}

void CachedDataSaver::OnPaused(bool paused) {
  if (paused) TrySave();
}

void CachedDataSaver::TrySave() {
  rt::Ref<::ZQV::Save::IRegionProvider> provider = ::ZQV::Save::GetProvider();
  if (provider && provider->GetSavingPolicy() == ::ZQV::Save::SavingPolicy::Cached) provider->Save();
}

const rt::StateReset CachedDataSaver::_reset([] { _ins = nullptr; }, rt::Until::ProcessEnds);

}  // namespace ZQV::Impl::Save
