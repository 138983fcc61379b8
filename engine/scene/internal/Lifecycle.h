#pragma once
#include <span>

#include "engine/scene/SceneObject.h"

namespace rt {

// The ways of scene objects and components between being made and being destroyed. What SceneObject, Component and
// Transform do to each other is here, so that the order of the callbacks can be read in one place.
class Lifecycle {
 public:
  // Puts a component on an object, without any call.
  static void Attach(SceneObject& object, Component& component);
  // The new one takes over the old one's place in the tree and its placement.
  static void ReplaceTransform(SceneObject& object, const Ref<Transform>& by);
  // OnCreated and OnEnabled, as far as they are due. The caller keeps the component.
  static void Wake(Component& component);
  // OnDisabled, if it is due.
  static void Sleep(Component& component);
  // Brings an object and all below it up to date after an active flag or a parent has changed.
  static void UpdateActivity(SceneObject& object) {
    SceneObject* one = &object;
    UpdateActivity(std::span(&one, 1));
  }
  // Several that wake together do so in the order of their classes.
  static void UpdateActivity(std::span<SceneObject* const> objects);
  // Makes a new object an active root of the active scene. It has only a plain Transform yet, which has no callbacks.
  static void PlaceNew(SceneObject& object);
  // SceneManager keeps that scene, so that a new object need not.
  static Scene& GetActiveScene();
  static void MoveTo(Transform& transform, Transform* parent, Scene* scene);
  static void SendParentChanged(SceneObject& object);
  // For one that gets the other's rotation, and tells it by the same angles.
  static void CopyAngles(const Transform& from, Transform& to) {
    to._angles = from._angles;
    to._rotationOfAngles = from._rotationOfAngles;
  }
  static Vector3 GetAnglesSetLast(const Transform& transform) { return transform._angles; }
  static void DestroyObject(SceneObject& object);
  static void DestroyComponent(Component& component);

  // For AwaitedMoves: the highest bit of a transform's version says that somebody awaits its next move. Versions are
  // only compared, so it may stand there.
  static void AwaitMove(Transform& transform) { transform._version |= kIsAwaited; }
  static void ReportMove(Transform& transform) {
    if (transform._version & kIsAwaited) TellMove(transform);
  }

 private:
  static constexpr uint32_t kIsAwaited = 1u << 31;
  static void TellMove(Transform& transform);
  // OnDestroyed, if it is due.
  static void End(Component& component);
};

}  // namespace rt
