/*
 * Turns the triangles of a mesh into a form that Bullet can search, and answers rays, closest
 * points and enclosure on them. Of copies the mesh and shifts it to the centre of its bounds; the
 * search tree, the convex hull and the table of neighbours are built from that copy when first
 * needed and then kept. Vertices and corners must therefore not change once one of these exists.
 * Raycast and FindClosest let the tree pick candidate triangles and do the exact test themselves,
 * while SmoothPush uses the neighbours to correct contact directions at edges between triangles.
 */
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
// Bullet's quantized tree keeps a triangle's index in 21 bits, so larger meshes get the plain
// tree.
constexpr int kMostInPackedTree = 1 << 21;

btVector3 ToBullet(Vector3 v) { return {v.x, v.y, v.z}; }

template <class Visit>
struct EachTriangle : btTriangleCallback {
  explicit EachTriangle(Visit visit) : visit(visit) {}
  void processTriangle(btVector3*, int, int triangle) override { visit(triangle); }
  Visit visit;
};

// Clamping the share of the way from a to b keeps the result between the ends; a segment without
// length gives a.
Vector3 ClosestOnSegment(Vector3 point, Vector3 a, Vector3 b) {
  float length = (b - a).SqrMagnitude();
  return length > 0 ? a + (b - a) * std::clamp(Dot(point - a, b - a) / length, 0.0f, 1.0f) : a;
}

// A point over the inside of the triangle is projected onto its plane. Otherwise, and for a
// triangle without area, the closest point lies on one of the three edges.
Vector3 ClosestOnTriangle(Vector3 point, Vector3 a, Vector3 b, Vector3 c) {
  Vector3 normal = Cross(b - a, c - a);
  auto isWithin = [&](Vector3 from, Vector3 to) { return Dot(Cross(to - from, point - from), normal) > 0; };
  if (isWithin(a, b) && isWithin(b, c) && isWithin(c, a) && normal.SqrMagnitude() > 0)
    return point - normal * (Dot(point - a, normal) / normal.SqrMagnitude());
  return std::min({ClosestOnSegment(point, a, b), ClosestOnSegment(point, b, c), ClosestOnSegment(point, c, a)},
                  [&](Vector3 x, Vector3 y) { return (x - point).SqrMagnitude() < (y - point).SqrMagnitude(); });
}

// An edge as one of its triangles has it.
struct TriangleEdge {
  TriangleEdge(Vector3 start, Vector3 end, Vector3 third) : start(start), along((end - start).Normalized()) {
    // Taking away the part along the edge leaves what is perpendicular to it. For an edge from
    // (0,0,0) to (1,0,0) with the third corner at (0,1,0), out is (0,-1,0).
    const Vector3 across = start - third;
    out = (across - along * Dot(across, along)).Normalized();
  }
  Vector3 start, along;
  Vector3 out;  // in the triangle's plane, away from it
};

}  // namespace

// Bullet keeps pointers into both vectors and does not copy them, so they must outlive the tree
// and stay where they are. The triangles are declared first because the shape reads them while it
// is being built.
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
  // Callers get null for a mesh without triangles, such as one made of lines.
  if (corners.empty()) return nullptr;
  auto copy = std::make_shared<CollisionMesh>(mesh.GetVertices(), std::move(corners));
  copy->_uvs = mesh.GetUVs(0);
  copy->_uvs2 = mesh.GetUVs(1);
  // The bounds keep the original centre, so points for the queries have to be taken relative to
  // it. This must happen before the tree is built over the vertices.
  for (Vector3& vertex : copy->_vertices) vertex -= copy->_bounds.center;
  return copy;
}

CollisionMesh::CollisionMesh(std::vector<Vector3> vertices, std::vector<int> corners)
    : _vertices(std::move(vertices)), _corners(std::move(corners)) {
  _bounds = {_vertices[0], {}};
  for (Vector3 vertex : _vertices) {
    if (!PhysicsLimits::IsWithin(vertex, PhysicsLimits::kPlace)) {
      // One vertex out of range makes the bounds endless around the origin, so that Of then shifts
      // nothing.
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
  // Copies the mesh's own vertices by their index, so the hull has exactly their coordinates.
  for (int i = 0; i < hull.vertices.size(); ++i) vertices.push_back(_vertices[hull.original_vertex_index[i]]);
  std::vector<int> corners;
  for (int face = 0; face < hull.faces.size(); ++face) {
    // Cuts each face into a fan around its first vertex: a face h, p, q, r gives the triangles h p
    // q and h q r, and the walk ends at the edge that leads back to h.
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
  // Bullet reports triangles in no order of distance, so each hit shortens hit.distance and only
  // one at least as near can replace it.
  EachTriangle test([&](int triangle) {
    Vector3 a = GetCorner(triangle, 0), ab = GetCorner(triangle, 1) - a, ac = GetCorner(triangle, 2) - a;
    Vector3 normal = Cross(ab, ac), sweep = Cross(origin - a, direction);
    float facing = -Dot(direction, normal);
    // Only triangles that face the ray count. Written this way, the test also drops those without
    // area, and NaN.
    if (!(facing > 0)) return;
    // Here b and c are the weights of the second and third corner. With corners (0,0,0), (1,0,0),
    // (0,1,0) and a ray from (0.25,0.5,2) along (0,0,-1), distance is 2, b 0.25 and c 0.5, which
    // leaves 0.25 for the first corner.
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

// Point, reach and result are in scaled space, while the tree is not scaled, so the search box is
// divided by the scale: a reach of 1 at scale 2 becomes 0.5. The box only selects triangles, so
// the result can be farther away than reach.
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

// Holds for a convex mesh whose normals point outwards: the point must lie behind the plane of
// each triangle. A point on a plane is outside, and triangles without area are skipped.
bool CollisionMesh::Encloses(Vector3 point) const {
  for (int triangle = 0; triangle < std::ssize(_corners) / 3; ++triangle) {
    Vector3 a = GetCorner(triangle, 0), normal = Cross(GetCorner(triangle, 1) - a, GetCorner(triangle, 2) - a);
    if (normal.SqrMagnitude() > 0 && Dot(point - a, normal) >= 0) return false;
  }
  return true;
}

// Fills _beyond: for the edge that starts at each corner, the third vertex of the triangle on its
// other side, or -1 where there is none.
void CollisionMesh::FindNeighbours() const {
  // Vertices at one place count as one: a mesh has several where its texture or its light changes.
  std::vector<int> order(_vertices.size()), place(_vertices.size());
  auto key = [&](int vertex) { return std::tuple(_vertices[vertex].x, _vertices[vertex].y, _vertices[vertex].z); };
  std::iota(order.begin(), order.end(), 0);
  std::ranges::sort(order, {}, key);
  for (size_t i = 0; i < order.size(); ++i)
    place[order[i]] = i > 0 && key(order[i]) == key(order[i - 1]) ? place[order[i - 1]] : order[i];

  struct Side {
    std::pair<int, int> ends;
    int corner, third;
    Vector3 out;
  };
  std::vector<Side> sides;
  sides.reserve(_corners.size());
  for (int i = 0; i < std::ssize(_corners); ++i) {
    // The remainder wraps round within the triangle: for i = 4, first is 3, b is corner 5 and c is
    // corner 3.
    const int first = i - i % 3, a = _corners[i], b = _corners[first + (i + 1) % 3], c = _corners[first + (i + 2) % 3];
    const TriangleEdge edge(_vertices[a], _vertices[b], _vertices[c]);
    sides.push_back({std::minmax({place[a], place[b]}), i, c, edge.out});
  }
  // Brings sides with the same ends next to each other, so that the search below needs to look
  // only a few places around.
  std::ranges::sort(sides, {}, [](const Side& side) { return std::pair(side.ends, side.corner); });

  _beyond.assign(_corners.size(), -1);
  for (size_t i = 0; i < sides.size(); ++i) {
    // Where more than two triangles meet, the surface goes on with the one that bends least. The back of a sheet is not
    // its neighbour.
    constexpr size_t kMostThere = 8;
    // The product of two out directions is -1 where the surface goes on flat and 1 where it folds
    // back onto itself, so the smallest one bends least.
    float bend = 0.999f;
    for (size_t j = i - std::min(i, kMostThere); j < std::min(i + kMostThere, sides.size()); ++j) {
      if (j == i || sides[j].ends != sides[i].ends || Dot(sides[i].out, sides[j].out) >= bend) continue;
      bend = Dot(sides[i].out, sides[j].out);
      _beyond[sides[i].corner] = sides[j].third;
    }
  }
}

// Keeps a body that slides over an edge between two triangles from being pushed askew by it.
// Unless the push already follows the triangle's normal, it is compared with the neighbour across
// the edge nearest to the contact and replaced by a normal where it leans over one of the two
// faces.
Vector3 CollisionMesh::SmoothPush(int triangle, Vector3 scale, Vector3 at, Vector3 push, Vector3 middle) const {
  std::array<Vector3, 3> corners;
  for (int i = 0; i < 3; ++i) corners[i] = GetCorner(triangle, i) * scale;
  auto edgeAt = [&](int i) { return TriangleEdge(corners[i], corners[(i + 1) % 3], corners[(i + 2) % 3]); };
  auto distanceTo = [&](int i) { return std::abs(Dot(edgeAt(i).start - at, edgeAt(i).out)); };
  const int nearest = std::ranges::min({0, 1, 2}, {}, distanceTo);
  const TriangleEdge edge = edgeAt(nearest);
  Vector3 normal = Cross(edge.out, edge.along);
  if (std::abs(Dot(push, normal)) > 0.9999f) return push;  // The body lies on the triangle itself.

  if (_beyond.empty()) FindNeighbours();
  const int beyond = _beyond[triangle * 3 + nearest];
  if (beyond < 0) return push;
  // The shared edge is taken backwards, as the neighbour runs along it, so that both normals point
  // to the same side of the surface.
  const TriangleEdge other(corners[(nearest + 1) % 3], corners[nearest], _vertices[beyond] * scale);
  Vector3 otherNormal = Cross(other.out, other.along);
  if (normal == Vector3() || otherNormal == Vector3()) return push;

  // Triangles push to both sides.
  constexpr float kFlat = 0.01f;
  const bool isAbove = Dot(middle - edge.start, normal) >= 0, isAboveOther = Dot(middle - edge.start, otherNormal) >= 0;
  float ridge = Dot(other.out, normal);  // above 0 where the edge sticks out, below 0 in a trough
  // At a ridge the body is above when it is above either plane, in a trough only when above both.
  // Otherwise it is on the back, where both normals turn round and a ridge becomes a trough.
  if (!(ridge > kFlat ? isAbove || isAboveOther : isAbove && isAboveOther)) {
    normal = -normal;
    otherNormal = -otherNormal;
    ridge = -ridge;
  }
  // On a box edge with a top normal of (0,0,1) and out of (1,0,0), a push of (-0.7,0,0.7) leans
  // over the top and becomes its normal, while (0.7,0,0.7) lies between both faces and stays.
  if (ridge <= kFlat || Dot(push, edge.out) < 0) return normal;
  return Dot(push, other.out) < 0 ? otherNormal : push;
}

}  // namespace rt
