#pragma once
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "world/simworld/automations/Automation.h"
#include "world/simworld/drag/EntityMove.h"
#include "world/simworld/entity/controllers/EntityTransformController.h"
#include "world/simworld/entity/data/EntityLinks.h"
#include "world/simworld/settings/SimWorldSettings.h"
#include "world/simworld/stage/SimWorldStage.h"

// What is configured of a drag. Four pieces can be exchanged: where the finger puts the entity, how far it may go,
// where it may be left, and how the outcome looks. Each is the entity's own or its stage's or else the world's. Their
// usual kinds are in DragKinds.h.
namespace Kestrum::Nimbo::SimWorld {

class EntityDragConfBase;

enum class EntityDragResult { Reset = 0, Released = 1, Parented = 2 };
RT_ENUM(EntityDragResult, Reset, Released, Parented)

// What a calculator gets to know of the drag.
struct DragInfo {
  rt::Ref<TransformRegulationConf> TransReg;  // none for an entity without that section
  rt::Ref<EntityDragConfBase> DragConf;
  rt::Vector2 MouseOffset;  // from the pointer, in pixels
};

// A drag that has ended.
struct EntityDropContext {
  rt::Ref<SWEntity> Entity;
  rt::Ref<EntityDragConfBase> DragConf;
  rt::Vector2 MousePosition;   // in pixels
  rt::Vector3 OriginPosition;  // where the entity was when it was pressed
  bool Releasable = false;
  bool Cancelled = false;
  EntityParentRefInfo OriginParent = {};             // the slot in which it was then
  bool HadGround = false;                            // stood on something there
  rt::Ref<rt::Camera> View = rt::Camera::GetMain();  // sees it, unless a game drops it by itself
};

// The pieces: unions, open to games. One instance may serve many entities.

class IDragPositionCalculator : public virtual rt::Interface {
  RT_INTERFACE(IDragPositionCalculator)
  // Returns the place in the world to which the pointer drags the entity.
  virtual rt::Vector3 Calcuate(const rt::Ref<SWEntity>& ent, const DragInfo& dragInfo,
                               const rt::Ref<rt::PointerEventData>& eventData) = 0;
};

class IDragPositionLimit : public virtual rt::Interface {
  RT_INTERFACE(IDragPositionLimit)
  virtual rt::Vector3 LimitPos(rt::Vector3 pos) = 0;
};

class IDragReleaseHandler : public virtual rt::Interface {
  RT_INTERFACE(IDragReleaseHandler)
  // Tells whether the entity may stay where it was dropped, and what it then lies on.
  virtual bool TryRelease(const EntityDropContext& dropContext, rt::RayHit& hitInfo) = 0;
};

class IDragResultHandler : public virtual rt::Interface {
  RT_INTERFACE(IDragResultHandler)
  virtual void Handle(const EntityDropContext& dropContext, EntityDragResult result, const rt::RayHit& hitInfo) = 0;
};

class EntityDragConfBase : public EntityMoveConf {
  RT_OBJECT(EntityDragConfBase)
  Type GetMoveType() const override { return Type::DragAndDrop; }

  rt::Ref<IDragPositionCalculator> dragPosCalcaulator;
  rt::Ref<IDragPositionLimit> dragPosLimiter;
  rt::Vector3 pivotOffset;
  // The entity does not jump to the finger, but keeps its distance from it on the screen.
  bool keepMouseOffset = false;
  RecordList<rt::Ref<IEntityActionConf>> onDragStart = std::vector<rt::Ref<IEntityActionConf>>();
  RecordList<rt::Ref<IEntityActionConf>> onDragEnd = std::vector<rt::Ref<IEntityActionConf>>();
  // It may be left where it is dropped, and need not find a slot.
  bool releasable = true;
  rt::Ref<IDragReleaseHandler> dragReleaseHandler;
  rt::Ref<IDragResultHandler> dragResultHandler;

 protected:
  EntityDragConfBase() = default;
};

// Has the entity itself follow the finger.
class EntityDragConf : public EntityDragConfBase {
  RT_OBJECT(EntityDragConf)
  const rt::Type& GetControllerType() const override;
  rt::Ref<EntityControllerBase> Create(rt::Ref<SWEntity> entity) override;

  // What the begin of a drag resets, save for the position. It is not stored.
  ResetTransformPolicy resetPolicyOnDrag = ResetTransformPolicy::None;
};

// The pieces for entities that have none of their own. New ones are of the usual kinds, without a limit.
struct DragPieces {
  DragPieces();
  rt::Ref<IDragReleaseHandler> dragReleaseHandler;
  rt::Ref<IDragResultHandler> dragResultHandler;
  rt::Ref<IDragPositionCalculator> dragPositionCalculator;
  rt::Ref<IDragPositionLimit> dragPositionLimiter;
};

class EntityDragSettingsConf : public rt::Object, public virtual IStageModuleConf, public DragPieces {
  RT_OBJECT(EntityDragSettingsConf)
};

class EntityDragDefaultSettings : public Settings::SettingsSectionBase<EntityDragDefaultSettings>, public DragPieces {
  RT_OBJECT(EntityDragDefaultSettings)
};

// The piece in force for an entity: the record's own, else the stage's, else the world's. There may be none.
namespace EntityDragConfExtensions {
rt::Ref<IDragReleaseHandler> ReleaseHandler(const rt::Ref<EntityDragConfBase>& conf, const rt::Ref<SWEntity>& ent);
rt::Ref<IDragResultHandler> DragResultHandler(const rt::Ref<EntityDragConfBase>& conf, const rt::Ref<SWEntity>& ent);
rt::Ref<IDragPositionCalculator> DragPositionCalculator(const rt::Ref<EntityDragConfBase>& conf,
                                                        const rt::Ref<SWEntity>& ent);
rt::Ref<IDragPositionLimit> DragPositionLimiter(const rt::Ref<EntityDragConfBase>& conf, const rt::Ref<SWEntity>& ent);
}  // namespace EntityDragConfExtensions

}  // namespace Kestrum::Nimbo::SimWorld
