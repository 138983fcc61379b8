#pragma once
#include "engine/jobs/NativeArray.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Transform.h"

// Helpers for scene objects, called on the main thread.
namespace Corvane {

namespace SceneObjectExtension {
template <class T>
rt::Ref<T> RequireComponent(const rt::Ref<rt::SceneObject>& object) {
  return object->GetOrAddComponent<T>();
}
}  // namespace SceneObjectExtension

namespace ComponentExtension {
template <class T>
rt::Ref<T> RequireComponent(const rt::Ref<rt::Component>& component) {
  return component->GetSceneObject()->GetOrAddComponent<T>();
}
}  // namespace ComponentExtension

namespace Collider2DArrayExtension {
// Links edge colliders into a ring: the `points` of each reach halfway to its neighbours, or all the way with
// `overlay`.
template <class EdgeCollider>
void AsCircle(const std::vector<rt::Ref<EdgeCollider>>& colliders, bool overlay) {
  size_t count = colliders.size();
  for (size_t i = 0; count > 1 && i < count; ++i) {
    const rt::Transform& own = *colliders[i]->GetTransform();
    auto towards = [&](size_t other) {
      rt::Vector3 point =
          Lerp(own.GetPosition(), colliders[other % count]->GetTransform()->GetPosition(), overlay ? 1 : 0.5f);
      return own.InverseTransformPoint({point.x, point.y, 0}).XY();
    };
    colliders[i]->points = {towards(i + count - 1), rt::Vector2{}, towards(i + 1)};
  }
}
}  // namespace Collider2DArrayExtension

// These work by jobs and return when they are done. Positions are x and y in the world, as many as the shorter side
// has.
namespace TransformArrayExtension {
using Transforms = std::span<const rt::Ref<rt::Transform>>;
void GetPositions(Transforms transforms, rt::NativeArray<rt::Vector2> positions);
void SetPositions(Transforms transforms, rt::NativeArray<rt::Vector2> positions);
void SetTRS(Transforms transforms, rt::Vector3 localPosition, rt::Quaternion localRotation, rt::Vector3 localScale);
void SetLocalScale(Transforms transforms, rt::Vector3 localScale);
}  // namespace TransformArrayExtension

}  // namespace Corvane
