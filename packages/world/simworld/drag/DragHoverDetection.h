#pragma once
#include "world/simworld/Processors.h"
#include "world/simworld/camera/PhysicsCasters.h"
#include "world/simworld/drag/EntityMove.h"
#include "world/simworld/entity/EntitySignals.h"

// Finds out which entity lies under a dragged one, and tells both by the events of EntityHoverSignalHelper. An entity
// with a DragHoverDetectionConf does that itself; for the others the world may have a processor.
namespace Kestrum::Nimbo::SimWorld {

// Watches what lies under one entity while that is dragged.
class DragHover : public rt::Object {
 public:
  RT_LOCAL_OBJECT(DragHover)
  using Data = EntityMoveControllerBase::Data;
  using FindTarget = std::function<rt::Ref<SWEntity>(const rt::Ref<SWEntity>& dragged, const Data& data)>;
  // Who detects for itself does so until it leaves the state "Drag", and begins its time anew with each movement. For
  // the others the hover ends with the drag, and only another target begins the time anew.
  enum class Kind { Own, Default };
  DragHover(const rt::Ref<SWEntity>& dragged, Kind kind, float stayDelay, FindTarget find);
  void Begin();
  // Ends the hover with its events.
  void End();
  // Ends it without. Returns false when it has ended already.
  bool Stop();
  bool HasEnded() const { return _clock.IsNull(); }
  uint32_t GetDraggedId() const { return _draggedId; }
  // 0 is none.
  uint32_t GetTargetId() const { return _targetId; }

 private:
  void OnDrag(Data data);
  void OnEndDrag(Data) { End(); }
  void OnTick(::Quillfox::TimeSession time);

  const rt::WeakRef<SWEntity> _dragged;
  const uint32_t _draggedId;
  const rt::Ref<EntityMoveControllerBase> _mover;
  const Kind _kind;
  const float _stayDelay;
  const FindTarget _find;
  rt::Ref<TimeZoneMember> _clock;  // until it ends
  uint32_t _targetId = 0;
  float _timer = 0;
};

class DragHoverDetectionController : public EntityControllerBase {
  RT_OBJECT(DragHoverDetectionController)
  explicit DragHoverDetectionController(const rt::Ref<SWEntity>& entity);
  // Returns which entity the owner is being dragged over. 0 is none.
  uint32_t GetHoveringInstanceId() const { return _hover ? _hover->GetTargetId() : 0; }

  // The two steps of all detection. The first takes the entity that is now under the dragged one, or none; the second
  // lets time pass.
  static void UpdateHoveringTargetStatic(const rt::Ref<SWEntity>& entity, uint32_t selfId, uint32_t& hoveringId);
  static void UpdateHoveringStayStatic(uint32_t& hoveringInstanceId, float& hoveringTimer, float hoverStayDelay,
                                       uint32_t selfId, float deltaTime);

 protected:
  void OnDispose() override;

 private:
  void OnStateTransition(const ::Quillfox::SignalTopicInfo& topic, const EntityStateTransitionSignal& signal);
  void End();
  rt::Ray BuildRay(const DragHover::Data& data) const;

  const rt::Ref<class DragHoverDetectionConf> _conf;
  rt::Ref<DragHover> _hover;  // the last one
};

class DragHoverDetectionConf : public rt::Object,
                               public virtual IEntityConfSection,
                               public ICreateEntityControllerSimpleOf<DragHoverDetectionController> {
  RT_OBJECT(DragHoverDetectionConf)
  // For so long the pointer has to rest on a target before the stay events, in seconds.
  float hoverStayDelay = 0.5f;
  // The ray goes through this place, not through the pointer. Without a tag it is seen by the camera of the press.
  rt::Ref<rt::Transform> customHoverRaycaster;
  RecordText customCameraTag;
  // What is cast; a ray without one.
  rt::Ref<IPhysicsCaster> caster;
};

// The detection for all dragged entities that have none of their own. Its stay events come once in a drag, when the
// entity has been over others for long enough altogether.
class DefaultDragHoverDetectionProcessor : public Plainkit::Destroyable, public virtual IProcessor {
  RT_OBJECT(DefaultDragHoverDetectionProcessor)
  static constexpr float DEFAULT_HOVER_DELAY = 0.5f;
  // Whether the ray goes through the pointer or through the entity's place.
  enum class RaycastMode : int32_t { Pointer = 0, EntityOrigin = 1 };
  RT_NESTED_ENUM(RaycastMode, Pointer, EntityOrigin)
  DefaultDragHoverDetectionProcessor();

  bool GetEnabled() const { return _enabled; }
  void SetEnabled(bool enabled) { _enabled = enabled; }

  RaycastMode raycastMode = RaycastMode::Pointer;
  rt::Vector2 pointerOffset;  // in pixels
  rt::Ref<IPhysicsCaster> caster;
  float hoveringStayDelay = 0;  // in seconds; the default where it is not above 0

 protected:
  void OnDispose() override;

 private:
  void OnStateTransition(const ::Quillfox::SignalTopicInfo& topic, const EntityStateTransitionSignal& signal);
  rt::Ray BuildRay(const rt::Ref<SWEntity>& entity, const DragHover::Data& data) const;

  std::vector<rt::Ref<DragHover>> _hovers;
  bool _enabled = true;
};

}  // namespace Kestrum::Nimbo::SimWorld
