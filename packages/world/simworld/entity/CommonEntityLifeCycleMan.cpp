/*
 * Takes entities through assembly, initialization and destruction. Assembly ties an entity to its
 * data, enters it in the registry and lets DataDriven turn the records of its configuration into
 * controllers. Initialization then writes the stored place, states and properties into those
 * controllers, so it needs an assembly that went through. Children are handed to the spawner only
 * after the entity's own data is in place. Signals and controller calls run code that may destroy
 * the entity, which is why later steps look at it again before they go on.
 */
#include "world/simworld/entity/CommonEntityLifeCycleMan.h"

#include "engine/core/text/Format.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/automations/EntityActions.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/automations/EntityReactions.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/entity/DataDriven.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/controllers/EntityLayerController.h"
#include "world/simworld/entity/controllers/EntityTransformController.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/serializing/EntityPersistenceController.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IEntityLifeCycleMan);
RT_CLASS(CommonEntityLifeCycleMan, RT_BASES(IEntityLifeCycleMan));

namespace {

template <class T>
void MakeController(const rt::Ref<SWEntity>& entity) {
  // A section may have made it already.
  if (!entity->GetController<T>()) entity->RegisterController(rt::Ref<EntityControllerBase>(rt::New<T>(entity)));
}

// A controller that an earlier one's callback has destroyed is passed over, because the look at
// GetDestroyed comes right before each call.
template <class F>
void ForEachController(const rt::Ref<SWEntity>& entity, F call) {
  for (const rt::Ref<EntityControllerBase>& controller : entity->GetAllControllers())
    if (!controller->GetDestroyed()) call(*controller);
}

}  // namespace

const rt::Tag RequireConfAttribute{"RequireConf"};

void CommonEntityLifeCycleMan::Assemble(rt::Ref<SWEntity> entity) {
  GetWorldLogger()->Debug(entity, "building entity: {0}", entity);
  // A refusal ends the assembly before the entity is registered: no controller is made and no
  // signal goes out.
  if (!EntityRelationship::LoadData(entity)) return;
  const rt::Ref<EntityRegistry> registry = SimWorldMan::GetEntityRegistry();
  // Where a stage is loaded again in the frame that ends it, its former entities are still there.
  if (!EntityMoves::FindAlive(entity->GetInstanceId()))
    registry->UnregisterEntity(registry->GetEntity(entity->GetInstanceId()));
  // Comes before any record is driven, so the entity can already be looked up by its id while its
  // controllers are made.
  registry->RegisterEntity(entity);
  const rt::Ref<EntityConf> conf = entity->entityConf;
  DataDrivenEntityConfCommon(entity, conf);
  // Walks a copy, since driving a section runs that section's own code. If this called AddSection,
  // the growing vector would invalidate the loop's iterators. A section added meanwhile is not
  // driven by this loop.
  for (const rt::Ref<IEntityConfSection>& section : std::vector(conf->GetSections())) {
    if (section.IsNull()) continue;
    DataDriven::Analyze(entity, section);
    AfterSectionDataDriven(entity, section);
  }
  // Only the triggers of a reaction are driven here. As the sections have had their turn, a
  // trigger that asks for a controller class that one of them has made shares that controller.
  for (const rt::Ref<EntityReactionConf>& reaction : OrEmpty(conf->reactions)) {
    if (reaction.IsNull()) continue;
    for (const auto& trigger : OrEmpty(reaction->triggers)) DataDriven::Analyze(entity, trigger);
  }
  AfterDataDriven(entity);
  // Waits until all records are driven, so that a controller can look up the others in
  // OnAssembled, whatever the order of the sections.
  CallControllersAssembled(entity);
  EntitySignalHelper::Emit(entity, EntityLifeCycleEventNames::Assembled);
}

void CommonEntityLifeCycleMan::DataDrivenEntityConfCommon(const rt::Ref<SWEntity>& entity,
                                                          const rt::Ref<EntityConf>& conf) {
  // The configuration itself is driven before any section. The three controllers below are made
  // whether or not a record asks for them, and a section that wants one of these classes later is
  // given the one made here.
  DataDriven::Analyze(entity, conf);
  MakeController<EntityStateController>(entity);
  MakeController<EntityTransformController>(entity);
  MakeController<EntityLayerController>(entity);
}

void CommonEntityLifeCycleMan::AfterSectionDataDriven(const rt::Ref<SWEntity>& entity,
                                                      const rt::Ref<IEntityConfSection>& section) {
  if (const auto driven = rt::Cast<IAfterSectionDataDriven>(section)) driven->AfterDataDriven(entity);
}

void CommonEntityLifeCycleMan::AfterDataDriven(const rt::Ref<SWEntity>& entity) {
  const auto layers = entity->GetController<EntityLayerController>();
  const int layer = EntityExtensions::GetRaycastableLayer(entity);
  // The layer is written only where it differs from the one that the scene object has.
  if (layers && layer != entity->GetSceneObject()->GetLayer()) layers->SetLayer(layer, -1);
}

void CommonEntityLifeCycleMan::Initialize(rt::Ref<SWEntity> entity, EntitySpawnOptions options) {
  // One whose assembly was refused has no place in the world.
  if (!entity->GetEntityData() || !(EntityMoves::FindEntity(entity->GetInstanceId()) == entity)) return;
  // Listeners may end the entity, or the world, at each step.
  OnSelfInitialize(entity, options);
  if (entity->GetDestroyed()) return;
  CallControllersSelfInitialized(entity);
  BeforeSelfInitialized(entity, options);
  if (entity->GetDestroyed()) return;
  // Goes out after the controllers' OnSelfInitialized, so listeners find the stored data in place.
  // They cannot count on the children yet: these are spawned in CompleteInitialize.
  EntitySignalHelper::Emit(entity, EntityLifeCycleEventNames::SelfInitialized);
  if (entity->GetDestroyed()) return;
  AfterSelfInitialized(entity);
  CompleteInitialize(entity, options);
  if (entity->GetDestroyed()) return;
  // In the usual course TrySpawnChildren has been through the links by now, so controllers, and
  // the listeners after them, can look for the children. One whose spawning failed is missing.
  CallControllersCompletelyInitialized(entity);
  BeforeCompletelyInitialized(entity);
  if (entity->GetDestroyed()) return;
  EntitySignalHelper::Emit(entity, EntityLifeCycleEventNames::CompletelyInitialized);
  if (!entity->GetDestroyed()) AfterCompletelyInitialized(entity);
}

void CommonEntityLifeCycleMan::OnSelfInitialize(const rt::Ref<SWEntity>& entity, EntitySpawnOptions options) {
  // Throws before anything is changed, so bad options leave the entity as the assembly made it.
  options.ValidateAndThrow();
  const rt::Ref<EntityData> data = entity->GetEntityData();
  // Saving is turned off ahead of the steps below, which write place, states and properties.
  if (options.disablePersistence) {
    if (const auto saving = entity->GetController<EntityPersistenceController>())
      saving->DisablePersistenceWithoutNotification();
  }
  EntityRelationship::SyncPersistenceRoot(entity, options);
  // One whose slot was taken has found another place.
  const bool isInPlace = data->parentInfo.parentData == options.parentData;
  // The transform in the options belongs to the parent in the options. If an entity was meant for
  // parent A but SyncPersistenceRoot has put it under B, A's transform would set it at a wrong
  // spot, so it is not applied. The last argument is false for parentId 0, which is an entity
  // without a parent.
  if (const auto transform = entity->GetController<EntityTransformController>(); transform && isInPlace)
    transform->InitializeByData(options.transformData, data->parentInfo.parentId != 0);
  EntityMoves::ReturnToLastPlace(entity);
  EntityMoves::DropWhatHasLeft(entity);
  if (const auto states = entity->GetController<EntityStateController>()) states->InitializeByData(data);
  if (entity->properties) entity->properties->InitializeByData(data);
}

void CommonEntityLifeCycleMan::CompleteInitialize(const rt::Ref<SWEntity>& entity, EntitySpawnOptions options) {
  TrySpawnChildren(entity, std::move(options));
}

void CommonEntityLifeCycleMan::AfterCompletelyInitialized(const rt::Ref<SWEntity>& entity) {
  RunActionsOnReady(entity);
}

// Brings out the children that the data links to and that are not alive yet. Say the links are 5,
// 8 and 9, where 8 lives under another parent and 9 already under this one: 5 is spawned, the link
// to 8 is removed, and 9 is left as it is.
void CommonEntityLifeCycleMan::TrySpawnChildren(const rt::Ref<SWEntity>& entity, EntitySpawnOptions options) {
  const auto children = entity->GetEntityData()->GetChildren();
  if (!children) return;
  // The links are copied first because spawning and Remove can change the map, which must not
  // happen while it is iterated.
  std::vector<std::pair<uint32_t, rt::Ref<EntityChildData>>> links;
  for (const auto& [id, link] : *children) links.emplace_back(id, link);
  for (const auto& [id, link] : links) {
    // Spawning a child runs code that may end the parent. The remaining links are then left as
    // they are.
    if (entity->GetDestroyed()) return;
    if (link->GetParent().ChildKind == EntityChildKind::None) continue;  // one that could not come out
    const rt::Ref<SWEntity> other = EntityMoves::FindAlive(id);
    if (!other) {
      // One that cannot be made stays stored, and the others come.
      LogFailure([&] { SimWorldMan::GetEntitySpawner()->SpawnByChildData(link, entity, options); });
    } else if (EntityExtensions::GetParentId(other) != entity->GetInstanceId()) {
      // The app has ended while it changed its place. Two links led to it then, and this one is not needed.
      children->Remove(id);
    }
  }
}

void CommonEntityLifeCycleMan::RunActionsOnReady(const rt::Ref<SWEntity>& entity) {
  if (const auto conf = entity->entityConf->GetSection<ActionsOnReadyConf>()) conf->Run(entity);
}

void CommonEntityLifeCycleMan::CallControllersAssembled(const rt::Ref<SWEntity>& entity) {
  ForEachController(entity, [](EntityControllerBase& controller) { controller.OnAssembled(); });
}
void CommonEntityLifeCycleMan::CallControllersSelfInitialized(const rt::Ref<SWEntity>& entity) {
  ForEachController(entity, [](EntityControllerBase& controller) { controller.OnSelfInitialized(); });
}
void CommonEntityLifeCycleMan::CallControllersCompletelyInitialized(const rt::Ref<SWEntity>& entity) {
  ForEachController(entity, [](EntityControllerBase& controller) { controller.OnCompletelyInitialized(); });
}

// OnDestroy is called first, before DestroyEntity has touched relations or data, so an override
// still finds the entity whole. The signal comes last, and its listeners see the entity after
// that. Bodies at rest are woken only while the world is in its Initialized state. None is
// ignored.
void CommonEntityLifeCycleMan::Destroy(rt::Ref<SWEntity> entity, bool alsoWipeData) {
  if (!entity) return;
  OnDestroy(entity);
  EntityRelationship::DestroyEntity(entity, alsoWipeData);
  // Nobody can lie on what is gone.
  if (SimWorldMan::GetState() == LifeCycleState::Initialized)
    LifeLikeEntityRigidbodyComponent::WakeUpWhatLiesOn(entity->GetTransform());
  EntitySignalHelper::Emit(entity, EntityLifeCycleEventNames::OnDestroy);
}

// Uses `members` as a stack in place of recursion: the last record is taken off and checked, and
// those below it are pushed. If a requirement is not met, the records not yet looked at stay in
// the vector.
void CommonEntityLifeCycleMan::CheckRequirements(const rt::Ref<SWEntity>& entity,
                                                 std::vector<rt::Ref<rt::Object>>& members,
                                                 const std::vector<rt::Ref<IEntityConfSection>>& sections) {
  auto isThere = [&](const rt::Type& target, bool exactMatch) {
    return std::ranges::any_of(sections, [&](const rt::Ref<IEntityConfSection>& section) {
      if (section.IsNull()) return false;
      const rt::Type& type = section->AsObject().GetType();
      // An exact match compares addresses, as a class has one Type object. A section of a class
      // derived from the target therefore counts only with the text "derived".
      return exactMatch ? &type == &target : type.IsSubclassOf(target);
    });
  };
  while (!members.empty()) {
    const rt::Ref<rt::Object> member = members.back();
    members.pop_back();
    // Going through the ancestors makes a requirement marked on a base class hold for records of
    // derived classes too.
    for (const rt::Type::Ancestor& ancestor : member->GetType().GetAncestors()) {
      for (const rt::Member& mark : ancestor.type->GetOwnMembers()) {
        // A mark is an entry of kind None whose type is the section class that is needed. Entries
        // of other kinds are skipped.
        const char* text = mark.kind == rt::MemberKind::None ? mark.Find(RequireConfAttribute) : nullptr;
        if (!text || isThere(mark.GetType(), std::string_view(text) != "derived")) continue;
        throw rt::NullReferenceException(rt::Format("当前Entity: {0}的配置：{1} 要求的Conf类型{2}不存在。", entity,
                                                    std::string(member->GetType().GetFullName()),
                                                    std::string(mark.GetType().GetFullName())));
      }
    }
    // Asks the same MembersToDrive as DataDriven::Analyze, so the check goes down to the same
    // records as the assembly.
    if (const auto driven = rt::Cast<IDataDriven>(member)) {
      DrivenMembers below;
      driven->MembersToDrive(below);
      members.insert(members.end(), below.Get().begin(), below.Get().end());
    }
  }
}

}  // namespace Kestrum::Nimbo::SimWorld
