/*
 * Registers the 2D physics types and does their geometry without the simulation. Bounds and point
 * tests start from GetShape, which has the subclass refill one cached shape in the object's space;
 * the transform is applied afterwards. Polygons keep their triangles in that cache until their
 * paths change. CreateMesh goes round the cache and triangulates paths that are already in the
 * world.
 */
#include "engine/physics/Physics2D.h"

#include "engine/core/Describe.h"
#include "engine/graphics/Mesh.h"
#include "engine/math/Polygon.h"
#include "engine/physics/SolidSet.h"
#include "engine/physics/SpringJoint2D.h"
#include "engine/physics/Triangulate.h"

namespace rt {

RT_CLASS(Collider2D, RT_BASES(Component), RT_FIELD(isTrigger), RT_FIELD(material), RT_GETTER(Bounds).As("bounds"),
         RT_GETTER(AttachedBody).As("attachedBody"));
RT_CLASS(BoxCollider2D, RT_BASES(Collider2D), RT_FIELD(offset), RT_FIELD(size));
RT_CLASS(CircleCollider2D, RT_BASES(Collider2D), RT_FIELD(offset), RT_FIELD(radius));
RT_CLASS(EdgeCollider2D, RT_BASES(Collider2D), RT_FIELD(offset), RT_FIELD(points), RT_FIELD(loop));
RT_CLASS(PolygonCollider2D, RT_BASES(Collider2D), RT_FIELD(offset), RT_FIELD(paths));
RT_CLASS(PhysicsMaterial2D, RT_BASES(DataAsset), RT_FIELD(friction), RT_FIELD(bounciness));
RT_CLASS(SpringJoint2D, RT_BASES(Component), RT_FIELD(connectedBody), RT_FIELD(anchor), RT_FIELD(connectedAnchor),
         RT_FIELD(distance), RT_FIELD(frequency), RT_FIELD(dampingRatio));
RT_CLASS(RigidBody2D, RT_BASES(Component), RT_FIELD(kind), RT_FIELD(gravityScale), RT_FIELD(linearDrag),
         RT_FIELD(angularDrag), RT_FIELD(constraints), RT_FIELD(material), RT_FIELD(velocity).Hidden(),
         RT_FIELD(angularVelocity).Hidden());
RT_CLASS(ContactPoint2D, RT_FIELD(point), RT_FIELD(normal));
RT_CLASS(Collision2D, RT_FIELD(collider), RT_FIELD(body), RT_FIELD(object), RT_FIELD(contacts));
RT_CLASS(CollisionReceiver2D);
RT_CLASS(TriggerReceiver2D);

namespace {

// Each path around the point flips the answer. Inside an outline and also inside its hole, it goes
// false, true, false.
bool IsInsidePaths(Vector2 point, const std::vector<std::vector<Vector2>>& paths) {
  bool isInside = false;
  for (const auto& path : paths) isInside ^= Surrounds(path, point);
  return isInside;
}

}  // namespace

Vector2 ColliderShape2D::GetExtents(Vector2 scale) const {
  const Vector2 extents{std::abs(size.x * scale.x) / 2, std::abs(size.y * scale.y) / 2};
  // For a circle of size (1, 1) at scale (2, 1) the halves are 1 and 0.5, and it gets (1, 1).
  return kind == Kind::Circle ? Vector2::One() * std::max(extents.x, extents.y) : extents;
}

Bounds Collider2D::GetBounds() const {
  // A copy, because corners are added to its points below. In the cached shape they would stay, as
  // a polygon with unchanged paths doesn't refill its points.
  ColliderShape2D shape = GetShape();
  const Transform& transform = *GetTransform();
  auto toWorld = [&](Vector2 point) {
    Vector3 world = transform.TransformPoint({point.x + shape.offset.x, point.y + shape.offset.y, 0});
    // A tilted object would spread its points in z, so all get the depth of the object itself.
    return Vector3{world.x, world.y, transform.GetPosition().z};
  };
  if (shape.kind == ColliderShape2D::Kind::Circle) {
    // Turning a circle changes nothing, so its extents need no corners.
    const Vector2 extents = shape.GetExtents(transform.GetLossyScale().XY());
    return {toWorld({}), {extents.x, extents.y, 0}};
  }
  Vector2 half = shape.size / 2;
  // All four corners are needed, since a turned box may reach furthest with any of them.
  if (shape.kind == ColliderShape2D::Kind::Box) shape.points = {half, -half, {half.x, -half.y}, {-half.x, half.y}};
  for (const auto& path : shape.paths) shape.points.insert(shape.points.end(), path.begin(), path.end());
  // Starts at a real point, as starting at the origin would stretch the bounds to it. Without
  // points they are empty and lie at the offset.
  Bounds bounds{toWorld(shape.points.empty() ? Vector2() : shape.points[0]), {}};
  for (Vector2 point : shape.points) bounds.Encapsulate(toWorld(point));
  return bounds;
}

bool Collider2D::Contains(Vector3 point) const {
  const ColliderShape2D& shape = GetShape();
  // The offset is in the object's space, so it comes off after the inverse transform.
  const Vector2 local = GetTransform()->InverseTransformPoint(point).XY() - shape.offset;
  if (shape.kind == ColliderShape2D::Kind::Edges) return false;
  // Paths and point are both unscaled here, so no extents are needed.
  if (shape.kind == ColliderShape2D::Kind::Polygon) return IsInsidePaths(local, shape.paths);
  // Scales the point back up to compare it with extents in world size. This keeps circles round:
  // with radius 0.5 and scale (2, 1), the local point (0, 0.9) lies 0.9 from the centre, within 1.
  const Vector2 scale = GetTransform()->GetLossyScale().XY(), extents = shape.GetExtents(scale), way = local * scale;
  if (shape.kind == ColliderShape2D::Kind::Circle) return way.Magnitude() <= extents.x;
  return std::abs(way.x) <= extents.x && std::abs(way.y) <= extents.y;
}

void EdgeCollider2D::FillShape(ColliderShape2D& shape) const {
  shape.kind = ColliderShape2D::Kind::Edges;
  shape.offset = offset;
  shape.points = points;
  // Two points already have their line, and closing them would only lay a second one over it.
  if (loop && points.size() > 2) shape.points.push_back(points.front());
}

void PolygonCollider2D::FillShape(ColliderShape2D& shape) const {
  shape.kind = ColliderShape2D::Kind::Polygon;
  shape.offset = offset;
  // Triangulates only when the paths differ from the last ones. The offset is set before this, so
  // it can change without new triangles.
  if (shape.paths == paths) return;
  shape.paths = paths;
  shape.points = Triangulate(paths);
}

Ref<Mesh> PolygonCollider2D::CreateMesh() const {
  // Works on a copy, so that the collider's own paths stay in its object's space.
  auto inWorld = paths;
  for (auto& path : inWorld)
    for (Vector2& point : path)
      point = GetTransform()->TransformPoint({point.x + offset.x, point.y + offset.y, 0}).XY();
  std::map<std::pair<float, float>, int> numbers;
  std::vector<Vector3> vertices;
  std::vector<int> triangles;
  for (Vector2 corner : Triangulate(inWorld)) {
    // Corners with equal coordinates share a vertex. A square's two triangles have six corners but
    // need only four vertices; a repeated corner finds the number given at first.
    auto [place, isNew] = numbers.try_emplace({corner.x, corner.y}, static_cast<int>(vertices.size()));
    if (isNew) vertices.push_back({corner.x, corner.y, 0});
    triangles.push_back(place->second);
  }
  auto mesh = New<Mesh>();
  mesh->SetVertices(vertices);
  mesh->SetTriangles(triangles);
  return mesh;
}

void RigidBody2D::SetFixedRotation(bool fixed) {
  // Keeps only the position bits, which clears the rotation whatever it was, and then sets it
  // again if wanted.
  constraints = Constraints2D(int(constraints) & int(Constraints2D::FreezePosition));
  if (fixed) constraints = constraints | Constraints2D::FreezeRotation;
}

Ref<RigidBody2D> Collider2D::GetAttachedBody() const { return FindAttachedBody<RigidBody2D>(*this); }

}  // namespace rt
