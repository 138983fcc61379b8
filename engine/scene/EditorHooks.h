#pragma once
#include "engine/core/Object.h"

namespace rt {

// Implemented by components that work with an authoring tool. The running app calls none of these.
class IEditorHooks : public Interface {
 public:
  RT_INTERFACE(IEditorHooks)
  // The tool has changed a value of the component.
  virtual void OnValidate() {}
  virtual void OnDrawGizmos() {}
  virtual void OnDrawGizmosSelected() {}
};

}  // namespace rt
