/*
 * Lets the saving of an entity be held up, and holds the reference to its data bag. Initialize
 * makes the controller the one that the entity's record asks about the pause, so the record has to
 * be there first. SetPaused changes that answer and, once the entity is initialised, brings its
 * saved place up to date. The bag is taken once and released when the controller is disposed of.
 */
#include "world/simworld/serializing/EntityPersistenceController.h"

#include "engine/core/Disposable.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/serializing/CentralSaveProcessor.h"
#include "world/simworld/serializing/DataBagManProcessor.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityPersistenceController, RT_BASES(EntityControllerBase, ISavePausable));

namespace {

// Has the controller live as long as the data: what the entity changed last may be written when it has gone already.
struct PauseSource : rt::Object, virtual IEntityDataSectionNonSave {
  RT_LOCAL_OBJECT(PauseSource, IEntityDataSectionNonSave)
  rt::Ref<ISavePausable> controller;
};

}  // namespace

void EntityPersistenceController::SetPaused(bool paused) {
  if (paused == _paused) return;
  // What was changed before is still to be saved.
  if (auto central = CentralSaveProcessor::GetInstanceMaybe(); central && paused) central->GetAsyncIO()->ForceRun();
  // Set after the queue has run, because a save that finds the record paused leaves it out.
  _paused = paused;
  rt::Ref<SWEntity> entity = GetOwnerEntity();
  // Before the entity is initialised only the flag changes; there is nothing to move, invalidate
  // or announce yet.
  if (!entity || entity->GetLifeTimeState() < EntityLifeTimeState::DoneInitialize) return;
  EntityRelationship::SyncPersistenceRoot(entity);
  // What has changed meanwhile was left out of the saves.
  if (!paused) entity->GetEntityData()->Invalidate(true);
  EntitySignalHelper::Emit(entity->GetInstanceId(), "PersistencePauseStateChange");
}

void EntityPersistenceController::Initialize() {
  rt::Ref<SWEntity> entity = GetOwnerEntity();
  if (!entity || !entity->GetEntityData()) throw rt::NullReferenceException("请在EntityData设置以后执行本方法");
  const rt::Ref<EntityData> data = entity->GetEntityData();
  data->GetOrCreateNonSaveSection<PauseSource>()->controller = rt::Ref<ISavePausable>(this);
  data->SetPauseStateGetter(rt::Ref<ISavePausable>(this));
}

void EntityPersistenceController::SetDataBagRC(rt::Ref<DataBagRC> dataBagRc) {
  if (!_dataBagRc.IsNull()) throw rt::InvalidOperationException("无法重复设置DataBagRC");
  _dataBagRc = std::move(dataBagRc);
}

void EntityPersistenceController::OnDispose() {
  // The field is emptied before the release, so the bag is let go once even if disposing leads
  // back here.
  if (auto reference = rt::Cast<rt::IDisposable>(std::exchange(_dataBagRc, nullptr))) reference->Dispose();
  EntityControllerBase::OnDispose();
}

rt::Ref<DataBagRC> EntityPersistenceControllerExtensions::GetDataBagRef(const rt::Ref<SWEntity>& entity) {
  // A gone entity gives a reference on which GetValue can still be called; a living one without a
  // bag gives null, which the caller has to check.
  if (!Plainkit::IsValid(entity)) return rt::New<DataBagRC>();
  auto controller = entity->GetController<EntityPersistenceController>();
  if (!controller)
    throw rt::NotSupportedException("当前Entity:" + entity->ToString() + "不支持将数据保存到DataBag中");
  return controller->GetDataBagRef();
}

}  // namespace Kestrum::Nimbo::SimWorld
