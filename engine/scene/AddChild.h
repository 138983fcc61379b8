#pragma once
#include "engine/scene/SceneObject.h"

namespace rt {

// Makes an object below the component's own, in the same place.
inline Ref<SceneObject> AddChild(const Component& parent, const std::string& name) {
  auto child = New<SceneObject>(name);
  child->GetTransform()->SetParent(parent.GetTransform(), false);
  return child;
}

}  // namespace rt
