#include "world/simworld/slots/EntityPoppers.h"

#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/drag/internal/DragHelpers.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/controllers/EntityTransformController.h"
#include "world/simworld/settings/PhysicsSettings.h"

namespace Kestrum::Nimbo::SimWorld::Slots {

RT_CLASS(IEntityPopperConf, RT_BASES(ICreateEntityControllerAndMap),
         RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(EntityPopperControllerBase, RT_BASES(EntityControllerBase));
RT_CLASS(BasicEntityPopperController, RT_BASES(EntityPopperControllerBase));
RT_CLASS(BasicEntityPopperConf, RT_BASES(EntityPopperConfBase<BasicEntityPopperController>), STOWBIN_RECORD,
         STOWBIN_TAG(IEntityPopperConf, 0), STOWBIN_FIELD(1, dontRelocate), STOWBIN_FIELD(2, shootPoint),
         STOWBIN_FIELD(3, shootDirection), STOWBIN_FIELD(4, customDirection));

const rt::Type& IEntityPopperConf::GetBaseControllerType() const { return EntityPopperControllerBase::StaticType(); }

EntityPopperControllerBase::EntityPopperControllerBase(const rt::Ref<SWEntity>& entity) : EntityControllerBase(entity) {
  if (!GetSlots()) throw rt::InvalidOperationException("无法找到SlotGroupConf");
}

const RecordList<rt::Ref<SlotConf>>& EntityPopperControllerBase::GetSlots() const {
  return InputSlotExtensions::GetSlots(GetOwnerEntity());
}

rt::Ref<IEntityPopperConf> EntityPopperControllerBase::GetPopperConf(int slotIndex) const {
  const auto& slots = OrEmpty(GetSlots());
  if (slotIndex < 0 || slotIndex >= std::ssize(slots)) throw rt::IndexOutOfRangeException("slotIndex");
  return slots[slotIndex]->popper;
}

rt::Vector3 BasicEntityPopperConf::GetDirection(const rt::Transform& from) const {
  switch (shootDirection) {
    case ShootDirection::X: return from.GetRight();
    case ShootDirection::Y: return from.GetUp();
    case ShootDirection::Z: return from.GetForward();
    case ShootDirection::Custom: return customDirection;
  }
  throw rt::NotSupportedException();
}

namespace {

// Returns a place where the child sees the entity: before its holder, towards the lower edge of the picture. Where the
// ground ends before that, it is beside the holder, or behind it.
rt::Vector3 FindPlaceBefore(const rt::Ref<SWEntity>& holder, const rt::Ref<SWEntity>& entity) {
  constexpr float kGap = 0.1f;
  const rt::Ref<rt::Camera> camera = rt::Camera::GetMain();
  const rt::Ref<rt::Transform> view = camera ? camera->GetTransform() : holder->GetTransform();
  rt::Vector3 out = -(view->GetForward() + view->GetUp());
  out.y = 0;
  out = out.Normalized();
  const rt::Bounds bounds = EntityExtensions::GetBounds(holder);
  const auto placeAt = [&](rt::Vector3 side) {
    return bounds.center + rt::Vector3::Up() * EntityExtensions::GetPlaceOffset(entity, rt::Vector3::Up()) +
           side * (EntityExtensions::GetReach(bounds, side) + EntityExtensions::GetPlaceOffset(entity, side) + kGap);
  };
  const rt::Ref<PhysicsSettings> settings = PhysicsSettings::GetCurrent();
  for (rt::Vector3 side : {out, {out.z, 0, -out.x}, {-out.z, 0, out.x}, -out})
    if (FindPlace(rt::Ray::Towards(placeAt(side), settings->gravity), settings->maxRaycastDistance))
      return placeAt(side);
  return placeAt(out);
}

}  // namespace

bool BasicEntityPopperController::Pop(const rt::Ref<IEntityPopperConf>& conf, const rt::Ref<SWEntity>& entity) {
  constexpr float kPush = 5;
  auto popper = rt::Cast<BasicEntityPopperConf>(conf);
  if (popper.IsNull()) throw rt::InvalidOperationException();
  const rt::Ref<rt::Transform> from = popper->shootPoint ? popper->shootPoint : GetOwnerEntity()->GetTransform();
  if (!popper->dontRelocate) {
    rt::Vector3 position = popper->shootPoint ? from->GetPosition() : FindPlaceBefore(GetOwnerEntity(), entity);
    if (auto regulation = entity->entityConf->GetSection<TransformRegulationConf>())
      position = regulation->GetPosition(position);
    LifeLikeEntityRigidbodyComponent::WakeUpWhatLiesOn(entity->GetTransform());
    entity->GetTransform()->SetPosition(position);
  }
  rt::Vector3 direction = popper->GetDirection(*from);
  auto body = entity->GetComponent<rt::RigidBody>();
  if (!body) DropFrom(entity, entity->GetTransform()->GetPosition());
  if (direction.SqrMagnitude() <= 0.01f || !body) return true;
  EntityStateExtensions::GotoState(entity, EntityStates::Drop);
  body->AddForce(direction * kPush, rt::ForceMode::Impulse);
  return true;
}

}  // namespace Kestrum::Nimbo::SimWorld::Slots
