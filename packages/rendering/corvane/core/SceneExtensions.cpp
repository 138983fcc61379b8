/*
 * Strings edge colliders into a closed ring and moves, reads or scales many transforms at once.
 * The ring is built directly in a loop, while each transform function wraps its span in a
 * TransformAccessArray, schedules a job over it and waits for Complete. When one of them returns,
 * the arrays passed in are no longer in use by its job.
 */
#include "rendering/corvane/core/SceneExtensions.h"

#include "engine/scene/TransformAccessArray.h"
#include "engine/physics/Collider2D.h"
#include "rendering/corvane/core/Core.h"

namespace Corvane::Collider2DArrayExtension {

void AsCircle(std::span<const rt::Ref<rt::EdgeCollider2D>> colliders, bool overlay) {
  size_t count = colliders.size();
  if (count < 2) return;
  for (size_t i = 0; i < count; ++i) {
    const rt::Transform& own = *colliders[i]->GetTransform();
    // Gives a point on the way to another collider, flattened to z = 0 in the world and then
    // converted to this collider's local space.
    auto towards = [&](size_t other) {
      rt::Vector3 neighbour = colliders[other % count]->GetTransform()->GetPosition();
      rt::Vector3 point = Lerp(own.GetPosition(), neighbour, overlay ? 1 : 0.5f);
      return own.InverseTransformPoint({point.x, point.y, 0}).XY();
    };
    // Adding count - 1 keeps the unsigned index from going below zero: of 4 colliders, number 0
    // links to 3 and 1.
    colliders[i]->points = {towards(i + count - 1), rt::Vector2{}, towards(i + 1)};
  }
}

}  // namespace Corvane::Collider2DArrayExtension

namespace Corvane::TransformArrayExtension {

void GetPositions(Transforms transforms, rt::NativeArray<rt::Vector2> positions) {
  rt::TransformAccessArray access(transforms.first(std::min(transforms.size(), positions.size())));
  auto read = [=](int i, const rt::Transform& transform) { positions[i] = transform.GetPosition().XY(); };
  access.ScheduleReadOnly(read, Core::ComputeInnerloopBatchCount(access.GetLength())).Complete();
}

void SetPositions(Transforms transforms, rt::NativeArray<rt::Vector2> positions) {
  auto place = [=](int i, rt::Transform& transform) {
    // The array holds no depth, so the world z is read back and kept.
    transform.SetPosition({positions[i].x, positions[i].y, transform.GetPosition().z});
  };
  rt::TransformAccessArray(transforms.first(std::min(transforms.size(), positions.size()))).Schedule(place).Complete();
}

void SetTRS(Transforms transforms, rt::Vector3 localPosition, rt::Quaternion localRotation, rt::Vector3 localScale) {
  auto place = [=](int, rt::Transform& transform) {
    transform.SetLocalPosition(localPosition);
    transform.SetLocalRotation(localRotation);
    transform.SetLocalScale(localScale);
  };
  rt::TransformAccessArray(transforms).Schedule(place).Complete();
}

void SetLocalScale(Transforms transforms, rt::Vector3 localScale) {
  auto scale = [=](int, rt::Transform& transform) { transform.SetLocalScale(localScale); };
  rt::TransformAccessArray(transforms).Schedule(scale).Complete();
}

}  // namespace Corvane::TransformArrayExtension
