/*
 * Stores position, rotation and scale as a saved record, and takes over from a scene transform
 * only the parts that really differ, because a changed part is reported and may cause a save.
 */
#include "world/simworld/entity/data/EntityTransformData.h"

#include "engine/scene/Transform.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityTransformData, RT_BASES(ObservableRecord), STOWBIN_RECORD, RT_MARK(Keelmoor::SavableAttribute),
         STOWBIN_FIELD(0, _position), STOWBIN_FIELD(1, _rotation), STOWBIN_FIELD(2, _scale));

namespace {

// A distance that is not a number counts as one.
bool AreApart(rt::Vector3 a, rt::Vector3 b) { return !((a - b).SqrMagnitude() < 1e-10f); }

}  // namespace

void EntityTransformData::SetTransform(const rt::Ref<rt::Transform>& transform, bool useLocalSpace) {
  rt::Vector3 position = useLocalSpace ? transform->GetLocalPosition() : transform->GetPosition();
  rt::Quaternion rotation = useLocalSpace ? transform->GetLocalRotation() : transform->GetRotation();
  rt::Vector3 scale = transform->GetLocalScale();
  // The limit of 1e-10 applies to the squared distance, so a move of less than 0.00001 is dropped.
  if (AreApart(position, _position)) SetPosition(position);
  // The dot product with the all-zero rotation of a new record is 0, so its first rotation is
  // taken.
  if (!(rt::Dot(_rotation, rotation) > 0.999999f)) SetRotation(rotation);
  if (AreApart(scale, _scale)) SetScale(scale);
}

}  // namespace Kestrum::Nimbo::SimWorld
