/*
 * Gives a mesh collider its shape from a copy of the mesh, made again only when the mesh or its
 * version changes.
 */
#include "engine/physics/MeshCollider.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/physics/internal/CollisionMesh.h"

namespace rt {

RT_CLASS(MeshCollider, RT_BASES(Collider), RT_FIELD(mesh), RT_FIELD(convex));

ColliderShape MeshCollider::GetShape() const {
  auto current = mesh ? std::pair(mesh->GetInstanceID(), mesh->GetVersion()) : std::pair(0, 0u);
  // The new pair is stored even if the mesh proves unreadable, so the error comes once for each
  // change and not on every call.
  if (std::exchange(_copied, current) != current) {
    _copy = mesh && mesh->IsReadable() ? CollisionMesh::Of(*mesh) : nullptr;
    if (mesh && !mesh->IsReadable())
      LogError("The physics leaves out " + GetName() + ": its mesh is not readable", GetSceneObject().Get());
  }
  ColliderShape shape{convex ? ColliderShape::Kind::Hull : ColliderShape::Kind::Triangles};
  if (!_copy) return shape;
  shape.center = _copy->GetBounds().center;
  shape.size = _copy->GetBounds().extents * 2;
  shape.mesh = _copy;
  return shape;
}

}  // namespace rt
