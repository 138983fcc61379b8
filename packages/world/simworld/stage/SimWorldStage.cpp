#include "world/simworld/stage/SimWorldStage.h"

#include "engine/scene/SceneManager.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/entity/DataDriven.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/stage/StageEntitiesProcessor.h"
#include "world/simworld/stage/StageRegistry.h"
#include "world/simworld/stage/StageSerializers.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IStageModule, RT_BASES(rt::IDisposable));
RT_CLASS(IStageModuleConf, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(ICreateStageModuleSimple);
RT_CLASS(ICreateStageModule, RT_BASES(ICreateStageModuleSimple));
RT_CLASS(SimWorldStageTemplate, RT_BASES(rt::Component));
// The entities of the scene ask their stage for what it has stored of them when they wake.
RT_CLASS(SimWorldStage,
         RT_BASES(rt::Behaviour, IPackedRecords, rt::ISaveCallbacks,
                  Stowbin::SceneObjectFormatting::ILibraryStowbinable),
         RT_MARK(rt::ExecutionOrder, "-100"), RT_FIELD(_stageName).Hidden().With(rt::Serialized),
         RT_FIELD(_setAsActive).Hidden().With(rt::Serialized),
         RT_FIELD(_persistenceMethod).Hidden().With(rt::Serialized),
         RT_FIELD(_stageConfs).Hidden().With(rt::ByReference), RT_FIELD(_serializeCtx).Hidden().With(rt::ByReference));

rt::Ref<EntityGroup> SimWorldStage::GetEntities() const {
  return StageEntitiesProcessor::GetInstance()->GetGroup(_stageName);
}

rt::Ref<IStageModule> SimWorldStage::GetModule(const rt::Type& type) const {
  if (!type.IsSubclassOf(IStageModule::StaticType()))
    throw rt::InvalidCastException("不支持的类型，参数t必须实现IStageModule接口");
  if (const auto exact = _modules.find(&type); exact != _modules.end()) return exact->second;
  for (const auto& [key, module] : _modules)
    if (key->IsSubclassOf(type)) return module;
  return nullptr;
}

void SimWorldStage::RegisterModule(rt::Ref<IStageModule> module) {
  if (module.IsNull()) throw rt::ArgumentNullException("module");
  RegisterModuleAs(module->AsObject().GetType(), module);
}

void SimWorldStage::RegisterModuleAs(const rt::Type& type, rt::Ref<IStageModule> module) {
  if (module.IsNull()) throw rt::ArgumentNullException("module");
  if (!_modules.insert(&type, std::move(module)))
    throw rt::InvalidOperationException("已有相同的模块被注册了: " + std::string(type.GetFullName()));
}

void SimWorldStage::OnCreated() {
  if (_stageName.empty()) throw rt::NullReferenceException("_stageName");
  const rt::Ref<StageRegistry> stages = SimWorldMan::GetStageRegistry();
  // Before anything is opened: two stages must not share one save.
  if (stages->GetStage(_stageName)) throw rt::ArgumentException("Stage with name " + _stageName + " already exists.");
  if (_stageConfs.empty() && _serializeCtx) ReadRecords();
  for (const rt::Ref<IStageModuleConf>& conf : std::vector(_stageConfs)) DataDriven::Analyze(rt::Ref(this), conf);
  OpenSerializer();
  stages->RegisterStage(this, _setAsActive);
  _isRegistered = true;
}

void SimWorldStage::OpenSerializer() {
  switch (_persistenceMethod) {
    case PersistenceMethod::None:
      return;
    case PersistenceMethod::InMemory:
      _serializer = rt::Ref<IStageSerializer>(rt::New<StageSerializerInMemory>(_stageName));
      return;
    case PersistenceMethod::ToFile:
      _serializer = rt::Ref<IStageSerializer>(rt::New<StageSerializerToFile>(_stageName));
      return;
  }
  throw rt::NotSupportedException("_persistenceMethod");
}

void SimWorldStage::OnStarted() {
  if (!_isRegistered || _serializer.IsNull()) return;
  const rt::Ref<IStageSerializer> stored = _serializer;
  EntitySpawnOptions options;
  options.specifyStage = _stageName;
  // Its pointers to data bags are as old as it is.
  options.ignoreDataBagHashCode = stored->WasRestored();
  for (uint32_t id : stored->GetCommonInstances()) {
    if (SimWorldMan::GetStageRegistry().IsNull()) return;  // a listener has ended the world
    const rt::Ref<EntityChildData> link = stored->GetEntityData(id, StageEntityKind::Common);
    const rt::Ref<SWEntity> other = EntityMoves::FindAlive(id);
    if (!other) {
      // One that cannot be made stays stored, and the others come.
      LogFailure([&] { SimWorldMan::GetEntitySpawner()->SpawnByChildData(link, options); });
    } else if (EntityExtensions::GetParentId(other) != 0 || EntityExtensions::GetStageName(other) != _stageName) {
      // Either a listener has sent it here, or it is somewhere else already, and this record is from an older save.
      if (link && link->GetEntityData() != other->GetEntityData()) BringOut(*link);
      stored->RemoveEntity(other);
    }
  }
  if (SimWorldMan::GetStageRegistry().IsNull()) return;
  // The next version of the scene may lack what toys lie in. The record stays, since it may come back.
  const std::set<uint32_t> placed = FindPlacedEntities();
  for (uint32_t id : stored->GetPresetInstances())
    if (!placed.contains(id)) BringOut(*stored->GetEntityData(id, StageEntityKind::Preset));
  // The scene's own things start after this, and only then stand where they were last.
  CallLater({rt::WeakRef(this), &SimWorldStage::CheckRests}, 0);
}

void SimWorldStage::CheckRests() {
  if (SimWorldMan::GetStageRegistry().IsNull()) return;
  for (const rt::Ref<SWEntity>& entity : GetEntities()->Copy())
    if (const auto body = entity->GetController<LifeLikeRigidbodyController>()) LogFailure([&] { body->CheckRest(); });
}

void SimWorldStage::BringOut(EntityChildData& link) {
  if (const rt::Ref<EntityData> record = link.GetEntityData())
    EntityMoves::BringOut(*record, link.GetTransform(), _stageName);
}

std::set<uint32_t> SimWorldStage::FindPlacedEntities() {
  std::set<uint32_t> ids;
  const rt::Ref<StageRegistry> stages = SimWorldMan::GetStageRegistry();
  for (const rt::Ref<SWEntity>& entity : rt::SceneManager::FindComponents<SWEntity>(true)) {
    const std::string stage =
        entity->GetEntityData() ? OrEmpty(EntityExtensions::GetStageName(entity)) : entity->GetPresetStageName();
    if (entity->GetIsSceneEntity() && stages->GetStageOrDefault(stage).Get() == this) ids.insert(entity->GetPresetId());
  }
  return ids;
}

void SimWorldStage::OnDestroyed() {
  for (const auto& [type, module] : std::exchange(_modules, {})) LogFailure([&] { module->Dispose(); });
  if (!_isRegistered) return;
  // A world that has begun since may have another stage of this name.
  const rt::Ref<StageRegistry> stages = SimWorldMan::GetStageRegistry();
  const bool isCurrent = !stages.IsNull() && stages->GetStage(_stageName).Get() == this;
  // Whoever hears of their end may still put something into them.
  if (isCurrent && StageEntitiesProcessor::GetInstanceMaybe()) {
    EntityRelationship::FinishMoves(GetEntities()->Copy());
    for (const rt::Ref<SWEntity>& entity : GetEntities()->Copy()) LogFailure([&] { entity->Destroy(false); });
  }
  if (const auto stored = std::exchange(_serializer, nullptr); !stored.IsNull()) LogFailure([&] { stored->Dispose(); });
  if (isCurrent) stages->UnregisterStage(this);
}

void SimWorldStage::MoveToPack(const std::string& key, PackEntries& pack) {
  UpdateKey(key);
  WriteRecords(key, pack);
  _stageConfs.clear();
}

void SimWorldStage::AfterLoad() {
  if (_stageConfs.empty() && CanReadRecords()) ReadRecords();
}

}  // namespace Kestrum::Nimbo::SimWorld
