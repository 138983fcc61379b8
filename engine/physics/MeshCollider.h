#pragma once
#include "engine/graphics/Mesh.h"
#include "engine/physics/Collider.h"

namespace rt {

// A collider in the form of a mesh, which it follows when that is changed or replaced. Without a mesh, or with one that
// has no triangles, nothing touches it. Rays hit the fronts of the triangles, and tell where on the mesh they did.
class MeshCollider : public Collider {
  RT_OBJECT(MeshCollider)
  Ref<Mesh> mesh;  // It must be readable when the physics first sees it.
  // Makes bodies and overlaps meet the solid hull around the mesh in place of its bare triangles. A body that the
  // physics moves always has the hull.
  bool convex = false;

  ColliderShape GetShape() const override;

 private:
  mutable std::shared_ptr<const CollisionMesh> _copy;
  mutable std::pair<int, uint32_t> _copied;  // the mesh's instance id and version
};

}  // namespace rt
