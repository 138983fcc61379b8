#pragma once
#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/automations/EntityActions.h"
#include "world/simworld/drag/EntityDragConf.h"
#include "world/simworld/entity/EntityStates.h"

namespace Kestrum::Nimbo::SimWorld {

// Decides where a dropped entity goes. A drag needs one in the world: see EntityDropProcessorV1.
class IEntityDropProcessor : public virtual IProcessor {
  RT_INTERFACE(IEntityDropProcessor)
  // `hitInfo` is what the entity was dropped on.
  virtual EntityDragResult Drop(const EntityDropContext& ctx, rt::RayHit& hitInfo) = 0;
};

// Carries an entity after a finger. While it is in the state "Drag" it has no parent, and rays don't find it. The end
// of each drag is the entity's event "OnDragResult" with the EntityDragResult.
class EntityDragControllerBase : public EntityMoveControllerBase {
  RT_OBJECT(EntityDragControllerBase)
  static constexpr float DEFAULT_LERP_INTENSITY = 0.3f;
  using DragInfo = SimWorld::DragInfo;

  class Settings : public rt::Object, public virtual SimWorld::Settings::ISettingsSection {
    RT_OBJECT(Settings)
    // The part of the way to the finger that the entity makes in each tick.
    float lerpIntensity = DEFAULT_LERP_INTENSITY;
  };

  bool GetIsDragging() const { return _isDragging; }
  // In pixels.
  rt::Vector2 GetPointerPosition() const { return _position; }

  void OnSelfInitialized() override;
  void Update(::Quillfox::TimeSession time) override;

 protected:
  // ArgumentNullException for an entity whose touch section has no such record, NullReferenceException in a world
  // without an IEntityDropProcessor.
  explicit EntityDragControllerBase(const rt::Ref<SWEntity>& entity);

  void OnMouseDown(const Data& data) override;
  void OnMouseUp(const Data&) override {}
  void BeginDrag(const Data& data) override;
  void OnDrag(const Data& data) override;
  void EndDrag(const Data& data) override;
  void ResetDrag() override;
  void OnDispose() override;

  virtual void OnEntityStateChanges(const ::Quillfox::SignalTopicInfo& topic,
                                    const EntityStateTransitionSignal& signal);
  virtual void OnBeginDrag(const Data&) {}
  virtual void OnUpdate() {}
  virtual void OnEndDrag(const Data&) {}
  virtual void OnResetDrag() {}
  virtual void OnDragResult(EntityDragResult result, const EntityDropContext& ctx, const rt::RayHit& hitInfo);
  virtual void OnOnDrag(const Data&) {}
  // Rays don't find the entity in the states "Drag" and "Disabled".
  virtual void SetNonRaycastable();
  virtual void ResetRaycastable();

  // Takes up the finger.
  void StartDrag(const Data& data);
  // Returns the next place on the way to the finger.
  rt::Vector3 Approach(rt::Vector3 position) const;

  rt::Ref<EntityDragConfBase> _dragConf;
  rt::Vector3 _originPos;             // of the entity, when it was pressed
  EntityParentRefInfo _originParent;  // its slot then
  bool _hadGround = false;            // and whether it stood on something

 private:
  void Conclude(EntityDragResult result, const EntityDropContext& ctx, const rt::RayHit& hitInfo);
  void SyncRaycastable();
  // Nobody can touch an entity in the state "Drag". It leaves that when no finger holds it and it has arrived, whatever
  // has come in between.
  void LeaveDrag();
  // Leaves the state at the end of a scope, also after an error.
  struct DragEnd;

  rt::Ref<TransformRegulationConf> _transReg;
  rt::Ref<IEntityDropProcessor> _dropProc;
  rt::Ref<EntityStateController> _stateCtl;
  rt::Ref<IDragPositionCalculator> _dragPosCalculator;
  rt::Ref<IDragPositionLimit> _dragPosLimiter;
  Data _pointer;  // as last heard of, during a drag
  rt::Vector2 _downPos, _position, _mouseOffset;
  bool _isDragging = false;
  bool _needResetRaycast = false;
  float _lerpIntensity = DEFAULT_LERP_INTENSITY;
};

class EntityDragController : public EntityDragControllerBase {
  RT_OBJECT(EntityDragController)
  explicit EntityDragController(const rt::Ref<SWEntity>& entity) : EntityDragControllerBase(entity) {}
  rt::Ref<EntityDragConf> GetDragConf() const { return rt::Cast<EntityDragConf>(_dragConf); }

 protected:
  void OnBeginDrag(const Data& data) override;
};

// Takes back the drag of the entity. Games that use the action add this unit to the EntityActionProcessor.
class StopDraggingActionPU : public EntityActionProcessUnitBase<StopDraggingActionConf> {
  RT_OBJECT(StopDraggingActionPU)
  void Process(rt::Ref<SWEntity> entity, rt::Ref<StopDraggingActionConf> actionData) override;
};

}  // namespace Kestrum::Nimbo::SimWorld
