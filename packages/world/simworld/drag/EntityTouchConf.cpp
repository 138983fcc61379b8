#include "world/simworld/drag/EntityTouchConf.h"

#include "engine/core/text/Format.h"
#include "world/simworld/drag/EntityTouch.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityTouchConf::TapData, STOWBIN_RECORD, STOWBIN_FIELD(0, onDown), STOWBIN_FIELD(1, onTap),
         STOWBIN_FIELD(2, onUp), STOWBIN_FIELD(3, doubleTappable), STOWBIN_FIELD(4, onDoubleTap),
         STOWBIN_FIELD(6, onHoldStart), STOWBIN_FIELD(7, onHoldEnd), STOWBIN_FIELD(8, holdMode));
RT_CLASS(EntityTouchConf, RT_BASES(IAfterSectionDataDriven, IDataDriven), STOWBIN_RECORD,
         STOWBIN_TAG(IEntityConfSection, 5), STOWBIN_FIELD(1, tapConf), STOWBIN_FIELD(3, moveConf),
         STOWBIN_FIELD(4, touchMode));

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
