/*
 * Links a component to its scene object, from which it takes its name and transform, and hands
 * waking, sleeping and destruction to Lifecycle.
 */
#include "engine/scene/Component.h"

#include "engine/core/Describe.h"
#include "engine/scene/internal/Lifecycle.h"

namespace rt {

RT_CLASS(Component, RT_BASES(EngineObject), RT_PROPERTY(Enabled).As("enabled"), RT_GETTER(SceneObject),
         RT_GETTER(Transform));

const Ref<Transform>& Component::GetTransform() const { return _sceneObject->GetTransform(); }

const std::string& Component::GetName() const {
  return _sceneObject.IsNull() ? EngineObject::GetName() : _sceneObject->GetName();
}

void Component::SetName(const std::string& name) { _sceneObject->SetName(name); }

void Component::SetEnabled(bool enabled) {
  if (enabled == _enabled) return;
  _enabled = enabled;
  if (!_sceneObject) return;
  // Callbacks during the change may drop the last other reference; this one keeps the component
  // alive until they return.
  Ref<Component> kept = this;
  enabled ? Lifecycle::Wake(*this) : Lifecycle::Sleep(*this);
}

// IsNull and Get still reach an object that is destroyed, where a plain test would find it absent.
bool Component::IsEnding() const { return _ending || (!_sceneObject.IsNull() && _sceneObject.Get()->_ending); }

void Component::DestroyImmediate() { Lifecycle::DestroyComponent(*this); }

}  // namespace rt
