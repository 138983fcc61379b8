#include "engine/physics/internal/CollisionMesh.h"

#include <LinearMath/btConvexHullComputer.h>
#include <btBulletCollisionCommon.h>

#include "engine/graphics/Mesh.h"
#include "engine/physics/Limits.h"
#include "engine/physics/Physics.h"

namespace rt {
namespace {

// Triangles are this much larger for rays, so that none slips through between two of them.
constexpr float kSeam = 1e-5f;
constexpr int kMostInPackedTree = 1 << 21;

btVector3 ToBullet(Vector3 v) { return {v.x, v.y, v.z}; }

template <class Visit>
struct EachTriangle : btTriangleCallback {
  explicit EachTriangle(Visit visit) : visit(visit) {}
  void processTriangle(btVector3*, int, int triangle) override { visit(triangle); }
  Visit visit;
};

Vector3 ClosestOnSegment(Vector3 point, Vector3 a, Vector3 b) {
  float length = (b - a).SqrMagnitude();
  return length > 0 ? a + (b - a) * std::clamp(Dot(point - a, b - a) / length, 0.0f, 1.0f) : a;
}

Vector3 ClosestOnTriangle(Vector3 point, Vector3 a, Vector3 b, Vector3 c) {
  Vector3 normal = Cross(b - a, c - a);
  auto isWithin = [&](Vector3 from, Vector3 to) { return Dot(Cross(to - from, point - from), normal) > 0; };
  if (isWithin(a, b) && isWithin(b, c) && isWithin(c, a) && normal.SqrMagnitude() > 0)
    return point - normal * (Dot(point - a, normal) / normal.SqrMagnitude());
  return std::min({ClosestOnSegment(point, a, b), ClosestOnSegment(point, b, c), ClosestOnSegment(point, c, a)},
                  [&](Vector3 x, Vector3 y) { return (x - point).SqrMagnitude() < (y - point).SqrMagnitude(); });
}

}  // namespace

struct CollisionMesh::Tree {
  Tree(std::vector<Vector3>& vertices, std::vector<int>& corners)
      : triangles(static_cast<int>(corners.size() / 3), corners.data(), 3 * sizeof(int),
                  static_cast<int>(vertices.size()), &vertices[0].x, sizeof(Vector3)),
        shape(&triangles, corners.size() / 3 < kMostInPackedTree) {}
  btTriangleIndexVertexArray triangles;
  btBvhTriangleMeshShape shape;
};

std::shared_ptr<const CollisionMesh> CollisionMesh::Of(const Mesh& mesh) {
  std::vector<int> corners;
  for (const SubMesh& part : mesh.GetSubMeshes()) {
    if (part.topology != Topology::Triangles) continue;
    for (int i = 0; i < part.indexCount; ++i)
      corners.push_back(mesh.GetAllIndices()[part.firstIndex + i] + part.baseVertex);
  }
  if (corners.empty()) return nullptr;
  auto copy = std::make_shared<CollisionMesh>(mesh.GetVertices(), std::move(corners));
  copy->_uvs = mesh.GetUVs(0);
  copy->_uvs2 = mesh.GetUVs(1);
  for (Vector3& vertex : copy->_vertices) vertex -= copy->_bounds.center;
  return copy;
}

CollisionMesh::CollisionMesh(std::vector<Vector3> vertices, std::vector<int> corners)
    : _vertices(std::move(vertices)), _corners(std::move(corners)) {
  _bounds = {_vertices[0], {}};
  for (Vector3 vertex : _vertices) {
    if (!PhysicsLimits::IsWithin(vertex, PhysicsLimits::kPlace)) {
      _bounds = {{}, Vector3::One() * Physics::kEndless};
      return;
    }
    _bounds.Encapsulate(vertex);
  }
}

CollisionMesh::~CollisionMesh() = default;

btBvhTriangleMeshShape& CollisionMesh::GetTree() const {
  auto& self = const_cast<CollisionMesh&>(*this);  // Bullet only reads them.
  if (!_tree) _tree = std::make_unique<Tree>(self._vertices, self._corners);
  return _tree->shape;
}

const CollisionMesh& CollisionMesh::GetHull() const {
  if (_hull) return *_hull;
  btConvexHullComputer hull;
  hull.compute(&_vertices[0].x, sizeof(Vector3), static_cast<int>(_vertices.size()), 0, 0);
  std::vector<Vector3> vertices;
  for (int i = 0; i < hull.vertices.size(); ++i) vertices.push_back(_vertices[hull.original_vertex_index[i]]);
  std::vector<int> corners;
  for (int face = 0; face < hull.faces.size(); ++face) {
    const auto* first = &hull.edges[hull.faces[face]];
    int hub = first->getSourceVertex();
    for (auto* edge = first->getNextEdgeOfFace(); edge->getTargetVertex() != hub; edge = edge->getNextEdgeOfFace())
      corners.insert(corners.end(), {hub, edge->getSourceVertex(), edge->getTargetVertex()});
  }
  if (corners.empty()) return *this;  // All vertices lie on a line.
  _hull = std::make_unique<CollisionMesh>(std::move(vertices), std::move(corners));
  return *_hull;
}

bool CollisionMesh::Raycast(Vector3 origin, Vector3 direction, float length, RayHit& hit) const {
  hit.triangleIndex = -1;
  hit.distance = length;
  float u = 0, v = 0;
  EachTriangle test([&](int triangle) {
    Vector3 a = GetCorner(triangle, 0), ab = GetCorner(triangle, 1) - a, ac = GetCorner(triangle, 2) - a;
    Vector3 normal = Cross(ab, ac), sweep = Cross(origin - a, direction);
    float facing = -Dot(direction, normal);
    if (!(facing > 0)) return;
    float distance = Dot(origin - a, normal) / facing, b = Dot(ac, sweep) / facing, c = -Dot(ab, sweep) / facing;
    if (!(distance >= 0 && distance <= hit.distance && b >= -kSeam && c >= -kSeam && b + c <= 1 + kSeam)) return;
    hit.triangleIndex = triangle;
    hit.distance = distance;
    hit.normal = normal;
    u = b;
    v = c;
  });
  GetTree().performRaycast(&test, ToBullet(origin), ToBullet(origin + direction * length));
  if (hit.triangleIndex < 0) return false;
  auto blend = [&](const std::vector<Vector2>& uvs) {
    const int* corners = &_corners[hit.triangleIndex * 3];
    return uvs.empty() ? Vector2() : uvs[corners[0]] * (1 - u - v) + uvs[corners[1]] * u + uvs[corners[2]] * v;
  };
  hit.textureCoord = blend(_uvs);
  hit.lightmapCoord = hit.textureCoord2 = blend(_uvs2.empty() ? _uvs : _uvs2);
  return true;
}

std::optional<Vector3> CollisionMesh::FindClosest(Vector3 point, Vector3 scale, float reach) const {
  std::optional<Vector3> closest;
  EachTriangle test([&](int triangle) {
    auto corner = [&](int i) { return GetCorner(triangle, i) * scale; };
    Vector3 found = ClosestOnTriangle(point, corner(0), corner(1), corner(2));
    if (!closest || (found - point).SqrMagnitude() < (*closest - point).SqrMagnitude()) closest = found;
  });
  btVector3 middle = ToBullet(point) / ToBullet(scale);
  btVector3 half = btVector3(reach, reach, reach) / ToBullet(scale).absolute();
  GetTree().processAllTriangles(&test, middle - half, middle + half);
  return closest;
}

bool CollisionMesh::Encloses(Vector3 point) const {
  for (int triangle = 0; triangle < std::ssize(_corners) / 3; ++triangle) {
    Vector3 a = GetCorner(triangle, 0), normal = Cross(GetCorner(triangle, 1) - a, GetCorner(triangle, 2) - a);
    if (normal.SqrMagnitude() > 0 && Dot(point - a, normal) >= 0) return false;
  }
  return true;
}

}  // namespace rt
