#pragma once
#include "engine/scene/SceneManager.h"
#include "services-2d/util/ReflectionExtensions.h"

// Reaches components that only their own files declare, by the names that contents use.
namespace test {

using Kestrum::App::Util::ReflectionExtensions;

inline rt::Ref<rt::Component> Find(std::string_view type) {
  return rt::SceneManager::FindComponent(*rt::Type::Find(type), true);
}

inline rt::Ref<rt::Component> Add(const rt::Ref<rt::SceneObject>& object, std::string_view type) {
  return object->AddComponent(*rt::Type::Find(type));
}

// Returns a field's value.
template <class T>
T Read(const rt::Ref<rt::Component>& component, std::string_view field) {
  return ReflectionExtensions::GetFieldValue<T>(ReflectionExtensions::Reflection(component), field, true);
}

inline void Write(const rt::Ref<rt::Component>& component, std::string_view field, const rt::Box& value) {
  ReflectionExtensions::SetFieldValue(ReflectionExtensions::Reflection(component), field, value, true);
}

}  // namespace test
