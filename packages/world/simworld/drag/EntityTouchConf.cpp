#include "world/simworld/drag/EntityTouchConf.h"

#include "engine/core/text/Format.h"
#include "world/simworld/drag/EntityTouch.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::EntityTouchConf::TapData, STOWBIN_RECORD, STOWBIN_FIELD(0, onDown),
         STOWBIN_FIELD(1, onTap), STOWBIN_FIELD(2, onUp), STOWBIN_FIELD(3, doubleTappable),
         STOWBIN_FIELD(4, onDoubleTap), STOWBIN_FIELD(6, onHoldStart), STOWBIN_FIELD(7, onHoldEnd),
         STOWBIN_FIELD(8, holdMode));
RT_CLASS(Kestrum::Nimbo::SimWorld::EntityTouchConf,
         RT_BASES(Kestrum::Nimbo::SimWorld::IAfterSectionDataDriven, Kestrum::Nimbo::SimWorld::IDataDriven),
         STOWBIN_RECORD, STOWBIN_TAG(Kestrum::Nimbo::SimWorld::IEntityConfSection, 5), STOWBIN_FIELD(1, tapConf),
         STOWBIN_FIELD(3, moveConf), STOWBIN_FIELD(4, touchMode));

namespace Kestrum::Nimbo::SimWorld {

void EntityTouchConf::MembersToDrive(DrivenMembers& members) {
  members.Add(tapConf);
  members.Add(moveConf);
}

void EntityTouchConf::AfterDataDriven(const rt::Ref<SWEntity>& entity) {
  if (touchMode == TouchMode::TapOnly && !tapConf)
    throw rt::NullReferenceException(rt::Format("entity: {0}设定为TapOnly但tapConf的配置为空", entity));
  if (GetMovable() && !moveConf)
    throw rt::NullReferenceException(rt::Format("entity: {0}设定为Movable但moveConf的配置为空", entity));
  // One of an assembly that failed later on has that one's controller and clock.
  if (const rt::Ref<EntityTouch> former = entity->GetComponent<EntityTouch>()) former->DestroyImmediate();
  entity->GetSceneObject()->AddComponent<EntityTouch>();
}

}  // namespace Kestrum::Nimbo::SimWorld
