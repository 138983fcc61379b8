#pragma once
#include "engine/scene/Transform.h"

// The properties of a transform that exist in both spaces.
namespace Quillfox::Lib {

inline rt::Vector3 GetPosition(const rt::Transform& transform, rt::Space space) {
  return space == rt::Space::Self ? transform.GetLocalPosition() : transform.GetPosition();
}
inline void SetPosition(rt::Transform& transform, rt::Space space, rt::Vector3 value) {
  space == rt::Space::Self ? transform.SetLocalPosition(value) : transform.SetPosition(value);
}
inline rt::Vector3 GetAngles(const rt::Transform& transform, rt::Space space) {
  return space == rt::Space::Self ? transform.GetLocalEulerAngles() : transform.GetEulerAngles();
}
inline void SetAngles(rt::Transform& transform, rt::Space space, rt::Vector3 value) {
  space == rt::Space::Self ? transform.SetLocalEulerAngles(value) : transform.SetEulerAngles(value);
}

}  // namespace Quillfox::Lib
