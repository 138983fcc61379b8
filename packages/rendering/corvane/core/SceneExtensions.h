#pragma once
#include "engine/jobs/NativeArray.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Transform.h"

namespace rt {
class EdgeCollider2D;
}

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
void AsCircle(std::span<const rt::Ref<rt::EdgeCollider2D>> colliders, bool overlay);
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
