/*
 * Writes the error for a component that the simulation leaves out.
 */
#include "engine/physics/Limits.h"

#include "engine/core/Log.h"
#include "engine/scene/Scene.h"

namespace rt {

void PhysicsLimits::ReportLeftOut(const Component& component, const char* what) {
  std::string path;
  // Climbs to the root and puts each name in front, which gives "/Root/Child".
  for (Ref<Transform> up = component.GetTransform(); up; up = up->GetParent()) path = "/" + up->GetName() + path;
  Ref<Scene> scene = component.GetSceneObject()->GetScene();
  // An object without a scene, or in one without a path, gets its own path alone.
  if (scene && !scene->GetPath().empty()) path += " in " + scene->GetPath();
  LogError(fmt::format("The physics leaves out {}: {} is too large or no number", path, what),
           component.GetSceneObject().Get());
}

}  // namespace rt
