#pragma once
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "world/simworld/drag/EntityDragConf.h"

// The usual kinds of the four pieces of a drag. A camera tag names a camera of the CameraManProcessor, or the main one
// where none has that tag. Without a tag, a calculator takes the camera that saw the press, while the finger is over
// its picture, and else the main one, as a limit does. A picture without a background of its own ends where a finger
// finds nothing in it: a wardrobe has a back with a collider.
namespace Kestrum::Nimbo::SimWorld {

// Keeps the entity as deep in the picture as it is, whatever the offset. With the entity behind the camera the result is zero.
class DefaultDragCalculator : public rt::Object, public virtual IDragPositionCalculator {
  RT_OBJECT(DefaultDragCalculator)
  RecordText cameraTag;
  rt::Vector3 Calcuate(const rt::Ref<SWEntity>& ent, const DragInfo& dragInfo,
                       const rt::Ref<rt::PointerEventData>& eventData) override;
};

// Keeps the entity on the nearest of several planes, each through a transform and across its up. With none in
// front of the camera it stays where it is.
class PlanesDragCalculator : public rt::Object, public virtual IDragPositionCalculator {
  RT_OBJECT(PlanesDragCalculator)
  RecordList<rt::Ref<rt::Transform>> dragPlanes = std::vector<rt::Ref<rt::Transform>>();
  rt::Vector3 Calcuate(const rt::Ref<SWEntity>& ent, const DragInfo& dragInfo,
                       const rt::Ref<rt::PointerEventData>& eventData) override;
};

// Is stored only: it does not limit anything.
class AreaDragLimit : public rt::Object, public virtual IDragPositionLimit {
  RT_OBJECT(AreaDragLimit)
  RecordText cameraTag;
  rt::Ref<rt::BoxCollider> areaLimitBoxCollider;
  rt::Vector3 LimitPos(rt::Vector3 pos) override { return pos; }
};

// Keeps the entity away from the edges of the screen, and from a strip for banners at the top.
class ScreenDragLimit : public rt::Object, public virtual IDragPositionLimit {
  RT_OBJECT(ScreenDragLimit)
  // The screen for which the margins are meant: 1366 by 768, or 1024 by 768 for the others.
  enum class ScreenAdapterType : int32_t { Adapter16x9 = 0, Adapter4x3 = 1, Adapter9x16 = 2 };
  RT_NESTED_ENUM(ScreenAdapterType, Adapter16x9, Adapter4x3, Adapter9x16)

  RecordText cameraTag;
  int32_t left = 30;
  int32_t right = 30;
  int32_t up = 0;
  int32_t down = 0;
  ScreenAdapterType screenAdapterType = ScreenAdapterType::Adapter16x9;
  float bannerLimitAreaScale = 1;
  rt::Vector3 LimitPos(rt::Vector3 pos) override;
};

// Lets the entity stay on whatever lies under the pointer.
class DefaultDragReleaseHandler : public rt::Object, public virtual IDragReleaseHandler {
  RT_OBJECT(DefaultDragReleaseHandler)
  bool TryRelease(const EntityDropContext& dropContext, rt::RayHit& hitInfo) override;
};

// Moves a released entity above the ground, from where it falls if it has a body, and any other back to its origin. One
// without a body that would hang in the air goes back too, and so does one that may not lie on its stage.
class LifeLikeDragResultHandler : public rt::Object, public virtual IDragResultHandler {
  RT_OBJECT(LifeLikeDragResultHandler)
  // Otherwise the stage, the world or the physics settings say how far above the ground.
  bool customDropDistance = false;
  float dropDistance = 0;
  void Handle(const EntityDropContext& dropContext, EntityDragResult result, const rt::RayHit& hitInfo) override;
  float GetDropDistance(const rt::Ref<SWEntity>& ent) const;

 private:
  // To where the entity was pressed, and into its slot there.
  static void GoBack(const EntityDropContext& dropContext);
  void Release(const EntityDropContext& dropContext, const rt::RayHit& hitInfo) const;
};

}  // namespace Kestrum::Nimbo::SimWorld
