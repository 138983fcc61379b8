#include "services/zqv/save/internal/CachedDataSaver.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Waits.h"
#include "foundation/core3d/CoreObject.h"
#include "services/zqv/save/Save.h"

namespace ZQV::Impl::Save {

RT_CLASS(CachedDataSaver, RT_BASES(rt::Behaviour));

constexpr float kInterval = 10;

void CachedDataSaver::Initiate() {
  if (!_ins) _ins = ::Kestrum::Zaziv::Core3D::CoreObject::GetGO()->AddComponent<CachedDataSaver>();
}

void CachedDataSaver::ClearEverything() {
  if (_ins) _ins->TrySave();
  _ins = nullptr;
}

void CachedDataSaver::OnCreated() {
  rt::SceneManager::ActiveSceneChanged.Add({rt::WeakRef(this), &CachedDataSaver::OnActiveSceneChanged});
  rt::Application::onSave.Add({rt::WeakRef(this), &CachedDataSaver::TrySave});
  StartRoutine(SaveRegularly());
}

void CachedDataSaver::OnDestroyed() {
  rt::SceneManager::ActiveSceneChanged.Remove({rt::WeakRef(this), &CachedDataSaver::OnActiveSceneChanged});
  rt::Application::onSave.Remove({rt::WeakRef(this), &CachedDataSaver::TrySave});
}

rt::Routine CachedDataSaver::SaveRegularly() {
  for (const auto pause = rt::New<rt::WaitForRealSeconds>(kInterval);; rt::Guarded([this] { TrySave(); }))
    co_yield pause;
}

void CachedDataSaver::TrySave() {
  rt::Ref<::ZQV::Save::IRegionProvider> provider = ::ZQV::Save::GetProvider();
  if (provider && provider->GetSavingPolicy() == ::ZQV::Save::SavingPolicy::Cached) provider->Save();
}

const rt::StateReset CachedDataSaver::_reset(rt::Until::ProcessEnds, [] { _ins = nullptr; });

}  // namespace ZQV::Impl::Save
