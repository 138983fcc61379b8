#pragma once
#include "engine/scene/SignedAngles.h"
#include "scripting/quilox/lib/motions/MotionBase.h"

// The properties of a transform, read and written in either space. The setters throw ArgumentException for a value that
// is NaN or infinite.
namespace Quillfox::Lib {

inline rt::Vector3 GetPosition(const rt::Transform& transform, rt::Space space) {
  return space == rt::Space::Self ? transform.GetLocalPosition() : transform.GetPosition();
}
inline void SetPosition(rt::Transform& transform, rt::Space space, rt::Vector3 value) {
  RequireFinite(value);
  space == rt::Space::Self ? transform.SetLocalPosition(value) : transform.SetPosition(value);
}
inline rt::Vector3 GetAngles(const rt::Transform& transform, rt::Space space) {
  return rt::GetSignedAngles(transform, space);
}
inline void SetAngles(rt::Transform& transform, rt::Space space, rt::Vector3 value) {
  RequireFinite(value);
  space == rt::Space::Self ? transform.SetLocalEulerAngles(value) : transform.SetEulerAngles(value);
}
inline rt::Quaternion GetRotation(const rt::Transform& transform, rt::Space space) {
  return space == rt::Space::Self ? transform.GetLocalRotation() : transform.GetRotation();
}
inline void SetRotation(rt::Transform& transform, rt::Space space, rt::Quaternion value) {
  RequireFinite(value);
  space == rt::Space::Self ? transform.SetLocalRotation(value) : transform.SetRotation(value);
}
// The scale is the local one, whatever the space.
inline rt::Vector3 GetScale(const rt::Transform& transform, rt::Space) { return transform.GetLocalScale(); }
inline void SetScale(rt::Transform& transform, rt::Space, rt::Vector3 value) {
  transform.SetLocalScale(RequireFinite(value));
}

}  // namespace Quillfox::Lib
