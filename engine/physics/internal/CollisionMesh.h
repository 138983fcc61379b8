#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "engine/math/Shapes.h"

class btBvhTriangleMeshShape;

namespace rt {

class Mesh;
struct RayHit;

// The triangles of a mesh as they were at one time, around the middle of their box, with a tree to search them by.
class CollisionMesh {
 public:
  // None for a mesh without triangles.
  static std::shared_ptr<const CollisionMesh> Of(const Mesh& mesh);
  CollisionMesh(std::vector<Vector3> vertices, std::vector<int> corners);
  ~CollisionMesh();

  // In the mesh's own space. It is endless when a vertex is no number or beyond the PhysicsLimits.
  const Bounds& GetBounds() const { return _bounds; }
  const std::vector<Vector3>& GetVertices() const { return _vertices; }
  btBvhTriangleMeshShape& GetTree() const;
  const CollisionMesh& GetHull() const;

  // Finds the nearest front along the ray, and fills in all of `hit` but the objects and the point. Distances count in
  // lengths of the ray's direction, and the normal has any length.
  bool Raycast(Vector3 origin, Vector3 direction, float length, RayHit& hit) const;
  // The nearest point of the scaled triangles. None may be found when it is farther than `reach`.
  std::optional<Vector3> FindClosest(Vector3 point, Vector3 scale, float reach) const;
  // Whether the point lies behind all triangles, which for a hull means inside.
  bool Encloses(Vector3 point) const;
  // A body around `middle` touches a triangle at the point `at`, and would be pushed off it in the direction `push`.
  // Returns the direction in which the surface as a whole does so: nobody feels its inner edges, unless they stick out.
  // All of it is as in the scaled mesh.
  Vector3 SmoothPush(int triangle, Vector3 scale, Vector3 at, Vector3 push, Vector3 middle) const;

 private:
  Vector3 GetCorner(int triangle, int corner) const { return _vertices[_corners[triangle * 3 + corner]]; }
  void FindNeighbours() const;

  std::vector<Vector3> _vertices;
  std::vector<int> _corners;
  std::vector<Vector2> _uvs, _uvs2;
  Bounds _bounds;
  struct Tree;
  mutable std::unique_ptr<Tree> _tree;
  mutable std::unique_ptr<CollisionMesh> _hull;
  // For the edge that begins with each of the corners: the third vertex of the triangle with which the surface goes on
  // there, or -1 at its border. Made when a body first touches an edge.
  mutable std::vector<int> _beyond;
};

}  // namespace rt
