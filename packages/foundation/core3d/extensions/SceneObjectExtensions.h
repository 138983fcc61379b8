#pragma once
#include "engine/scene/Component.h"

namespace Kestrum::Zaziv::Core3D {

// The component of that class, added where there is none; also by a type known only at run time, and beside another
// component.
inline rt::Ref<rt::Component> GetOrAddComponent(const rt::Ref<rt::SceneObject>& self, const rt::Type& type) {
  rt::Ref<rt::Component> found = self->GetComponent(type);
  return found ? found : self->AddComponent(type);
}
template <class T>
rt::Ref<T> GetOrAddComponent(const rt::Ref<rt::SceneObject>& self) {
  return self->GetOrAddComponent<T>();
}
template <class T>
rt::Ref<T> GetOrAddComponent(const rt::Ref<rt::Component>& component) {
  return component->GetSceneObject()->GetOrAddComponent<T>();
}

}  // namespace Kestrum::Zaziv::Core3D
