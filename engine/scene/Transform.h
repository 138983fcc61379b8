#pragma once
#include "engine/math/Matrix.h"
#include "engine/scene/Component.h"
#include "engine/scene/SiblingList.h"

namespace rt {

class RectTransform;
class Scene;

enum class Space { World, Self };
RT_ENUM(Space, World, Self)

// Where a scene object is: its place in the tree, and its placement relative to its parent. +z is forward.
class Transform : public Component {
  RT_OBJECT(Transform)
 public:
  Vector3 GetLocalPosition() const { return _position; }
  void SetLocalPosition(Vector3 position);
  Quaternion GetLocalRotation() const { return _rotation; }
  void SetLocalRotation(Quaternion rotation);
  // A rotation can be told by several angles: while it is the one that the last set ones made, it is told by those. Each
  // is from 0 to below 360.
  Vector3 GetLocalEulerAngles() const { return AnglesOf(_rotation); }
  void SetLocalEulerAngles(Vector3 degrees);
  Vector3 GetLocalScale() const { return _scale; }
  void SetLocalScale(Vector3 scale);

  Vector3 GetPosition() const;
  void SetPosition(Vector3 position);
  Quaternion GetRotation() const;
  void SetRotation(Quaternion rotation);
  Vector3 GetEulerAngles() const { return AnglesOf(GetRotation()); }
  void SetEulerAngles(Vector3 degrees);
  void SetPositionAndRotation(Vector3 position, Quaternion rotation);
  // The scale in the world, as far as three numbers can tell it.
  Vector3 GetLossyScale() const;
  const Matrix4x4& GetLocalToWorldMatrix() const;
  Matrix4x4 GetWorldToLocalMatrix() const;

  Vector3 GetForward() const { return GetRotation() * Vector3::Forward(); }
  void SetForward(Vector3 direction) { SetRotation(Quaternion::LookRotation(direction)); }
  Vector3 GetRight() const { return GetRotation() * Vector3::Right(); }
  void SetRight(Vector3 direction) { SetRotation(Quaternion::FromTo(Vector3::Right(), direction)); }
  Vector3 GetUp() const { return GetRotation() * Vector3::Up(); }
  void SetUp(Vector3 direction) { SetRotation(Quaternion::FromTo(Vector3::Up(), direction)); }

  // Points with position, rotation and scale; vectors with rotation and scale; directions with rotation alone.
  Vector3 TransformPoint(Vector3 local) const { return GetLocalToWorldMatrix().MultiplyPoint3x4(local); }
  Vector3 InverseTransformPoint(Vector3 world) const;
  Vector3 TransformVector(Vector3 local) const { return GetLocalToWorldMatrix().MultiplyVector(local); }
  Vector3 InverseTransformVector(Vector3 world) const;
  Vector3 TransformDirection(Vector3 local) const { return GetRotation() * local; }
  Vector3 InverseTransformDirection(Vector3 world) const { return GetRotation().Inverse() * world; }

  void Translate(Vector3 way, Space space = Space::Self);
  void Translate(Vector3 way, const Ref<Transform>& relativeTo);  // none: the world
  void Rotate(Vector3 eulerAngles, Space space = Space::Self);
  void Rotate(Vector3 axis, float degrees, Space space = Space::Self);
  void RotateAround(Vector3 point, Vector3 axis, float degrees);
  void LookAt(Vector3 point, Vector3 up = Vector3::Up());
  void LookAt(const Ref<Transform>& target, Vector3 up = Vector3::Up()) { LookAt(target->GetPosition(), up); }

  Ref<Transform> GetParent() const { return _parent; }
  // Moves the transform behind the children of `parent`, or to the root of its scene when `parent` is none. A place
  // below the transform itself is refused with an error in the log.
  void SetParent(const Ref<Transform>& parent, bool keepWorldPlacement = true);
  Ref<Transform> GetRoot() const;
  bool IsChildOf(const Ref<Transform>& other) const;  // or the same
  int GetChildCount() const { return int(_children.GetItems().size()); }
  const Ref<Transform>& GetChild(int index) const;
  const std::vector<Ref<Transform>>& GetChildren() const { return _children.GetItems(); }
  // A child by name or "slash/path", inactive ones too; not deeper than the path says.
  Ref<Transform> Find(std::string_view path) const;
  void DetachChildren();
  int GetSiblingIndex() const;
  void SetSiblingIndex(int index);
  void SetAsFirstSibling() { SetSiblingIndex(0); }
  void SetAsLastSibling() { SetSiblingIndex(INT32_MAX); }

  // Changes whenever its placement in the world may have.
  uint32_t GetVersion() const {
    GetLocalToWorldMatrix();  // while that is unknown, moves further up do not come down to it
    return _version;
  }

  // The same object when it is a rectangle of a user interface, else null.
  virtual RectTransform* AsRect() { return nullptr; }
  const RectTransform* AsRect() const { return const_cast<Transform*>(this)->AsRect(); }

 protected:
  // Forgets what was computed of the world placement, here and below.
  void Invalidate();
  // For transforms whose place follows from their parent's size: they hang below another one now, or their local
  // position was set.
  virtual void OnParentSet() {}
  virtual void OnLocalPositionSet() {}
  // Sets the local position without that call.
  void Place(Vector3 position);

 private:
  friend class Lifecycle;
  friend class SceneObject;
  friend class SiblingList;
  SiblingList& GetSiblings() const;
  Vector3 AnglesOf(Quaternion rotation) const;

  Vector3 _position;
  Quaternion _rotation = Quaternion::Identity();
  Vector3 _scale = Vector3::One();
  mutable Matrix4x4 _localToWorld;
  mutable bool _isWorldKnown = false;
  uint32_t _version = 0;
  uint32_t _place = 0;  // among its siblings
  Transform* _parent = nullptr;
  Scene* _scene = nullptr;  // of a root
  SiblingList _children;
  // The angles last set, and the rotation that they made.
  Vector3 _angles;
  Quaternion _rotationOfAngles;
};

}  // namespace rt
