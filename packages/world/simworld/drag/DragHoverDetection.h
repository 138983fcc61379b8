#pragma once
#include "world/simworld/Processors.h"
#include "world/simworld/camera/PhysicsCasters.h"
#include "world/simworld/drag/EntityMove.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/slots/SlotKinds.h"

// Finds out which entity lies under a dragged one, and tells both by the events of EntityHoverSignalHelper. An entity
// with a DragHoverDetectionConf does that itself; for the others the world may have a processor.
namespace Kestrum::Nimbo::SimWorld {

class DragHoverDetectionConf;

class DragHoverDetectionController : public HoveringEntitySource {
  RT_OBJECT(DragHoverDetectionController)
  DragHoverDetectionController(const rt::Ref<SWEntity>& entity, rt::Ref<DragHoverDetectionConf> conf);
  uint32_t GetHoveringInstanceId() const override { return _hoveringInstanceId; }
  void OnSelfInitialized() override;

  // The two steps of all detection. The first takes the entity that is now under the dragged one, or none; the second
  // lets time pass.
  static void UpdateHoveringTargetStatic(const rt::Ref<SWEntity>& entity, uint32_t selfId, uint32_t& hoveringId);
  static void UpdateHoveringStayStatic(uint32_t& hoveringInstanceId, float& hoveringTimer, float hoverStayDelay,
                                       uint32_t selfId, float deltaTime);

 protected:
  void OnDispose() override;

 private:
  using Data = EntityMoveControllerBase::Data;
  void OnStateTransition(const ::Quillfox::SignalTopicInfo& topic, const EntityStateTransitionSignal& signal);
  void OnDrag(Data data);
  void OnTick(::Quillfox::TimeSession time);
  void Listen();
  // Ends the hover with its events.
  void End();
  rt::Ray BuildRay(const Data& data) const;

  const rt::Ref<DragHoverDetectionConf> _conf;
  const uint32_t _selfId;
  rt::Ref<EntityMoveControllerBase> _moveCtrl;
  rt::Ref<TimeZoneMember> _clock;  // while the entity is dragged
  uint32_t _hoveringInstanceId = 0;
  float _hoveringTimer = 0;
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
  rt::Ref<EntityControllerBase> Create(rt::Ref<SWEntity> entity) override {
    return rt::New<DragHoverDetectionController>(entity, this);
  }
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
  // The detection for one dragged entity.
  class DetectContext : public rt::Object {
   public:
    RT_LOCAL_OBJECT(DetectContext)
    using Data = EntityMoveControllerBase::Data;
    void Setup(const rt::Ref<DefaultDragHoverDetectionProcessor>& proc, const rt::Ref<SWEntity>& entity,
               const rt::Ref<EntityMoveControllerBase>& moveCtrl);
    // Ends the hover with its events.
    void End();
    void TearDown();
    uint32_t GetHostId() const { return hostId; }

   private:
    void OnDrag(Data data);
    void OnEndDrag(Data) { End(); }
    void OnTick(::Quillfox::TimeSession time);

    rt::WeakRef<DefaultDragHoverDetectionProcessor> _proc;
    rt::WeakRef<SWEntity> hostEntity;
    uint32_t hostId = 0;
    rt::Ref<TimeZoneMember> clock;
    rt::Ref<EntityMoveControllerBase> moveController;
    uint32_t hoveringInstanceId = 0;
    float hoveringTimer = 0;
    float hoverStayDelay = 0;
  };

  void OnStateTransition(const ::Quillfox::SignalTopicInfo& topic, const EntityStateTransitionSignal& signal);
  rt::Ray BuildRay(const rt::Ref<SWEntity>& entity, const EntityMoveControllerBase::Data& data) const;

  std::vector<rt::Ref<DetectContext>> _contextList;
  std::vector<rt::Ref<DetectContext>> _pool;
  bool _enabled = true;
};

}  // namespace Kestrum::Nimbo::SimWorld
