/*
 * Mirrors the rigid bodies and colliders of the scenes in one Bullet world, steps that world and
 * answers ray, sweep, overlap and nearest-point queries. Components enter a set of solids, and
 * each solid becomes up to two Bullet objects, one for its matter and one for its triggers. A step
 * carries scene changes into Bullet, simulates, holds back what went through standing things,
 * gathers contacts, writes the new places into the scene and sends the contacts last. Queries over
 * the world run the same update first, then let the broadphase name candidates and test each part
 * by itself. Gravity, the layer pairs, the world pointer and the list of roused solids are shared
 * by these paths.
 */
#include <BulletCollision/CollisionDispatch/btCompoundCompoundCollisionAlgorithm.h>
#include <btBulletDynamicsCommon.h>

#include <cmath>

#include "engine/core/StateReset.h"
#include "engine/physics/ContactLog.h"
#include "engine/physics/Physics.h"
#include "engine/physics/SolidSet.h"
#include "engine/physics/internal/CarriedWay.h"
#include "engine/physics/internal/CollisionMesh.h"
#include "engine/scene/AwaitedMoves.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"

namespace rt {
namespace {

using PhysicsLimits::IsWithin;

// To set these makes no world, which takes megabytes.
constexpr Vector3 kUsualGravity{0, -9.81f, 0};
// A new value reaches the world at the next step, when FollowGravity finds that the two differ.
Vector3 gravity = kUsualGravity;
LayerPairs layerPairs;
const StateReset reset([] {
  gravity = kUsualGravity;
  layerPairs = {};
});

// A contact begins when the surfaces are this near, and ends when the simulation lets go of it.
constexpr float kContactGap = 0.01f;
// Surfaces that are so far apart do not touch, whatever Bullet says.
constexpr float kOutOfReach = 1;
// Place lifts half sizes to this, so a collider of size 1 under a scale of 0 gets 0.0001 instead
// of a shape without thickness.
constexpr float kSmallestExtent = 1e-4f;
// Bullet rounds a hull outwards by its margin. The usual 0.04 would hold small hulls visibly off
// the ground.
constexpr float kHullMargin = 0.004f;
// A body that moves and turns no faster than this for some time has come to rest.
constexpr float kRestingVelocity = 0.05f;

btVector3 ToBullet(Vector3 v) { return {v.x, v.y, v.z}; }
btQuaternion ToBullet(Quaternion q) { return {q.x, q.y, q.z, q.w}; }
Vector3 FromBullet(const btVector3& v) { return {v.x(), v.y(), v.z()}; }
Quaternion FromBullet(const btQuaternion& q) { return {q.x(), q.y(), q.z(), q.w()}; }
bool IsFinite(Vector3 v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

// A place without scale. Bullet's transforms must stay rigid, so scale goes into the sizes of the
// shapes instead.
struct Pose {
  Vector3 position;
  Quaternion rotation = Quaternion::Identity();
};
btTransform ToBullet(const Pose& pose) { return btTransform(ToBullet(pose.rotation), ToBullet(pose.position)); }

// A collider's shape with the scale of the world, as it lies in its solid.
struct PlacedShape {
  ColliderShape::Kind kind{};
  // Half sizes, along the axes of the shape itself.
  Vector3 extents;
  // Seen from the solid's anchor, not from its centre of mass.
  Pose pose;
  std::shared_ptr<const CollisionMesh> mesh;
  Vector3 scale;  // of the mesh

  // Relies on the order of the enum: the kinds from Triangles on get their form from a mesh, so
  // without one there is nothing to build.
  bool IsNothing() const { return !mesh && kind >= ColliderShape::Kind::Triangles; }
  float GetLeastExtent() const { return std::min({extents.x, extents.y, extents.z}); }
  // The product of half sizes, an eighth of the box around the part. It serves as a weight when
  // Build finds the centre of mass, where a common factor cancels out.
  float GetVolume() const { return IsNothing() ? 0 : extents.x * extents.y * extents.z; }
  // The dot product of the rotation with itself is finite only if its four numbers are, so one
  // test finds a NaN or an infinity in any of them.
  bool IsWithinLimits() const {
    return IsWithin(extents, PhysicsLimits::kSize) && IsWithin(pose.position, PhysicsLimits::kSize) &&
           std::isfinite(Dot(pose.rotation, pose.rotation));
  }
  // A rotation and its negative turn alike, hence the absolute value. The bound lets about half a
  // degree pass: the cosine of half the angle may fall short of 1 by 0.00001.
  bool IsLike(const PlacedShape& other, float tolerance) const {
    auto isNear = [&](Vector3 a, Vector3 b) { return (a - b).SqrMagnitude() <= tolerance * tolerance; };
    return kind == other.kind && mesh == other.mesh && isNear(scale, other.scale) && isNear(extents, other.extents) &&
           isNear(pose.position, other.pose.position) && std::abs(Dot(pose.rotation, other.pose.rotation)) > 1 - 1e-5f;
  }
};

// Sizes come out as positive halves with the world's scale: a size of 2 under a scale of -3 gives
// 3. The place comes out relative to the solid.
PlacedShape Place(const Collider& collider, const Pose& solid) {
  ColliderShape shape = collider.GetShape();
  const Transform& transform = *collider.GetTransform();
  Vector3 scale = transform.GetLossyScale();
  auto extent = [](float size, float scale) { return std::max(std::abs(size * scale) / 2, kSmallestExtent); };
  PlacedShape placed{shape.kind,
                     {extent(shape.size.x, scale.x), extent(shape.size.y, scale.y), extent(shape.size.z, scale.z)}};
  // A ball stays a ball under uneven scale, and the longest half wins: halves of 0.5, 1 and 0.5
  // become 1, 1 and 1.
  if (shape.kind == ColliderShape::Kind::Sphere)
    placed.extents = Vector3::One() * std::max({placed.extents.x, placed.extents.y, placed.extents.z});
  // Putting the extents together again from rod and radius makes them fit the capsule that is
  // really used. MakeShape, Enter and Closest take them apart the same way later.
  if (shape.kind == ColliderShape::Kind::Capsule) {
    CapsuleParts parts(placed.extents);
    placed.extents = parts.rod + Vector3::One() * parts.radius;
  }
  if (shape.mesh) {
    // Hit and Closest divide by this scale, so it must not be zero. The sign is kept, or a
    // mirrored mesh would turn back.
    auto notFlat = [](float scale) { return std::copysign(std::max(std::abs(scale), 1e-6f), scale); };
    placed.mesh = shape.mesh;
    placed.scale = {notFlat(scale.x), notFlat(scale.y), notFlat(scale.z)};
  }
  // Measured from the solid, the parts keep their poses while the whole solid moves, so a move
  // needs no rebuilding.
  Quaternion toSolid = solid.rotation.Inverse();
  placed.pose.position = toSolid * (transform.TransformPoint(shape.center) - solid.position);
  placed.pose.rotation = toSolid * transform.GetRotation();
  return placed;
}

using Part = SolidPart<Collider, PlacedShape>;

// Set by the constructor of PhysicsWorld, for the code that comes before that class. A shell can
// be in the world only after that, so TakeOut may use it once IsInWorld holds.
btDiscreteDynamicsWorld* simulation;

// A sleeping body would not notice that what it lies on has gone.
void WakeNeighbours(const btCollisionObject& object) {
  // Goes through the manifolds of the whole world, so it costs more the more pairs there are. A
  // manifold may have no contact points, so near things are woken too. Bullet's activate leaves
  // static and kinematic objects as they are.
  btDispatcher& dispatcher = *simulation->getDispatcher();
  for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
    const btPersistentManifold& manifold = *dispatcher.getManifoldByIndexInternal(i);
    if (manifold.getBody0() == &object) manifold.getBody1()->activate();
    if (manifold.getBody1() == &object) manifold.getBody0()->activate();
  }
}

struct Solid;

// One thing in Bullet: the parts of a solid that let nothing through, or its triggers.
struct Shell {
  Solid* solid = nullptr;
  bool isTrigger = false;
  std::vector<Part*> parts;  // in the order of the compound's children
  // Owns the children, to which the compound only points.
  std::vector<std::unique_ptr<btCollisionShape>> shapes;
  std::unique_ptr<btCompoundShape> compound;
  std::unique_ptr<btCollisionObject> object;
  // The world keeps a bare pointer to the object, so the object has to leave before the members
  // are destroyed.
  ~Shell() { TakeOut(); }
  // Bullet gives an object its broadphase handle on adding it and clears it on removal.
  bool IsInWorld() const { return object && object->getBroadphaseHandle(); }
  void TakeOut();
};

void Shell::TakeOut() {
  if (!IsInWorld()) return;
  // Must come before the removal, which also destroys the manifolds that tell who the neighbours
  // are.
  WakeNeighbours(*object);
  simulation->removeCollisionObject(object.get());
}

// Those that stand still without a body, and have changed since the last step. It stays when the program ends, as the
// world does.
std::vector<Solid*>& roused = *new std::vector<Solid*>;

// A body with its parts, or parts that stand without a body. In the second case the list of parts
// must not be empty, since the first collider serves as the anchor.
struct Solid {
  explicit Solid(RigidBody* body) : body(body) {}
  ~Solid() {
    // The list holds bare pointers, and LullRoused would otherwise reach into a destroyed solid.
    if (isRoused) std::erase(roused, this);
  }
  RigidBody* body;
  // Stale means that the Bullet objects have to be built anew, and a new solid starts that way.
  // While a solid is wild, IsAsBuilt says no, so each check looks at it again.
  bool isStale = true, isWild = false;
  bool isRoused = false;  // is in that list
  std::vector<Part> parts;
  // The anchor's version when solid and scene last agreed. Build, Move and PutInScene note it, and
  // a different one means that the scene has moved the anchor.
  uint32_t version = 0;
  // In the solid's own space. Bullet puts the origin of a body at its centre of mass, so matter is
  // shifted by this and PutInScene takes the shift out again. It stays zero for what is not
  // dynamic.
  Vector3 massCenter;
  // As last handed to Bullet, or read from it.
  Vector3 velocity, angularVelocity;
  // Copies of the body's settings from the last Compare. The rest of the code goes by them and not
  // by the body, so that it agrees with what Bullet holds.
  float mass = 0;
  bool isKinematic = false, useGravity = false;
  CarriedWay carried;
  // Bullet's transform of the body, so that of its centre of mass. Prepare stores it and HoldBack
  // measures the way from it.
  btTransform before;  // the last step
  Shell matter, triggers;

  bool IsDynamic() const { return body && !isKinematic; }
  // Bodies and meshes do not tell of their changes.
  bool RestsUntilTouched() const { return !body && parts.front().placed.kind < ColliderShape::Kind::Triangles; }
  // It lies still in something that moves.
  bool IsCarriedBy(const Solid& other) const {
    return body && isKinematic && other.body && body->GetTransform()->IsChildOf(other.body->GetTransform());
  }
  bool HasKindOf(const RigidBody& other) const {
    return mass == other.mass && isKinematic == other.isKinematic && useGravity == other.useGravity;
  }
  // Exact on purpose: Publish and SetVelocity give both sides the same numbers, so any difference
  // was made from outside and has to go to Bullet.
  bool HasVelocitiesOf(const RigidBody& other) const {
    return velocity == other.velocity && angularVelocity == other.angularVelocity;
  }
  // Of a solid with a body that has been built.
  btRigidBody& GetRigid() const { return *btRigidBody::upcast(matter.object.get()); }
  const Transform& GetAnchor() const { return body ? *body->GetTransform() : *parts.front().collider->GetTransform(); }
  void TakeOut() {
    matter.TakeOut();
    triggers.TakeOut();
  }
};

// Names the first thing that is out of bounds, or returns null. It asks the body itself whether it
// is kinematic, because Compare has not yet refreshed the copies. Mass and velocity of a kinematic
// body are not checked, as Bullet is not given them.
const char* FindFault(const Solid& solid, const Pose& pose) {
  if (!IsWithin(pose.position, PhysicsLimits::kPlace) || !std::isfinite(Dot(pose.rotation, pose.rotation)))
    return "its place";
  const RigidBody* body = solid.body;
  if (!body || body->isKinematic) return nullptr;
  if (!IsWithin(body->mass, PhysicsLimits::kMass)) return "its mass";
  if (!IsWithin(body->velocity, PhysicsLimits::kRate) || !IsWithin(body->angularVelocity, PhysicsLimits::kRate))
    return "its velocity";
  return nullptr;
}

// Holds for objects made by Build, which sets their user pointer. The temporary objects of the
// queries have no shell and must not get here.
const Shell& ShellOf(const void* object) {
  return *static_cast<const Shell*>(static_cast<const btCollisionObject*>(object)->getUserPointer());
}

// Which things Bullet looks at as a pair.
struct PairRules : btOverlapFilterCallback {
  // Matter needs a dynamic side, while a trigger is content with a body on either side: a
  // kinematic platform passes a standing wall without a pair, but makes one with a standing
  // trigger. Layers are left to LayersMeet, since the parts of one solid may lie in different
  // layers. Bullet keeps a pair once it is made, so a change of kind has to take the object out
  // and add it again.
  bool needBroadphaseCollision(btBroadphaseProxy* a, btBroadphaseProxy* b) const override {
    const Shell &first = ShellOf(a->m_clientObject), &second = ShellOf(b->m_clientObject);
    if (first.solid == second.solid) return false;
    if (first.isTrigger || second.isTrigger) return first.solid->body || second.solid->body;
    return (first.solid->IsDynamic() || second.solid->IsDynamic()) && !first.solid->IsCarriedBy(*second.solid) &&
           !second.solid->IsCarriedBy(*first.solid);
  }
};

// Bullet asks this for each two children of two compounds. That is why Build makes a compound even
// for a single part.
bool LayersMeet(const btCollisionShape* a, const btCollisionShape* b) {
  auto layerOf = [](const btCollisionShape* shape) { return static_cast<Part*>(shape->getUserPointer())->layer; };
  return layerPairs.Get(layerOf(a), layerOf(b));
}

// Contacts name the child of a compound where Bullet would put the number of a triangle, and that in place of the
// triangle's part.
struct TrianglesShape : btScaledBvhTriangleMeshShape {
  TrianglesShape(const PlacedShape& placed, int child)
      : btScaledBvhTriangleMeshShape(&placed.mesh->GetTree(), ToBullet(placed.scale)),
        mesh(placed.mesh),
        child(child) {}
  void processAllTriangles(btTriangleCallback* callback, const btVector3& low, const btVector3& high) const override {
    struct Renumber : btTriangleCallback {
      btTriangleCallback* next;
      int child;
      // The two numbers are Bullet's part and triangle. Passing on triangle and child lets
      // PassSeams find the triangle, and ReportContacts find the collider by the same index as for
      // other shapes.
      void processTriangle(btVector3* corners, int, int triangle) override {
        next->processTriangle(corners, triangle, child);
      }
    } renumber;
    renumber.next = callback;
    renumber.child = child;
    btScaledBvhTriangleMeshShape::processAllTriangles(&renumber, low, high);
  }
  // Keeps the tree alive, to which the base class only points.
  std::shared_ptr<const CollisionMesh> mesh;
  int child;
};

// Bullet calls it for each contact of a moving body. What slides over a mesh touches the edges between its triangles
// too, and would trip over them.
bool PassSeams(btManifoldPoint& contact, const btCollisionObjectWrapper* a, int triangleOfA, int childOfA,
               const btCollisionObjectWrapper* b, int triangleOfB, int childOfB) {
  const bool isMeshA = a->getCollisionShape()->getShapeType() == TRIANGLE_SHAPE_PROXYTYPE;
  if (!isMeshA && b->getCollisionShape()->getShapeType() != TRIANGLE_SHAPE_PROXYTYPE) return false;
  const btCollisionObjectWrapper &mesh = isMeshA ? *a : *b, &body = isMeshA ? *b : *a;
  const PlacedShape& shape = ShellOf(mesh.getCollisionObject()).parts[isMeshA ? childOfA : childOfB]->placed;
  // The place of the child that holds the mesh, not of the whole object, because the triangles are
  // given in the child's space.
  const btTransform& place = mesh.getWorldTransform();
  btVector3& onMesh = isMeshA ? contact.m_positionWorldOnA : contact.m_positionWorldOnB;
  const btVector3& onBody = isMeshA ? contact.m_positionWorldOnB : contact.m_positionWorldOnA;
  // Bullet's normal points from B to A. Turned by this sign it points from the mesh to the body,
  // whichever of the two is the mesh.
  const float side = isMeshA ? -1 : 1;
  // A vector times a rotation matrix is turned by the inverse, so this brings the normal into the
  // mesh's space.
  const Vector3 push = FromBullet(contact.m_normalWorldOnB * place.getBasis()) * side;
  const Vector3 smooth =
      shape.mesh->SmoothPush(isMeshA ? triangleOfA : triangleOfB, shape.scale, FromBullet(place.invXform(onMesh)), push,
                             FromBullet(place.invXform(body.getWorldTransform().getOrigin())));
  if (smooth == push) return false;
  const btVector3 normal = place.getBasis() * ToBullet(smooth);
  // Along a new normal the depth is a different one, so it is measured again between the same two
  // points; below zero they overlap.
  float distance = normal.dot(onBody - onMesh);
  // A gap of 0.002 along the new normal becomes 1, which ReportContacts passes over and which is
  // too wide to push the body.
  if (distance > 0) distance = kOutOfReach;  // If it touches the surface at all, it does so elsewhere.
  contact.m_normalWorldOnB = normal * side;
  contact.m_distance1 = distance;
  // Bullet later recomputes the distance from the two points kept in their objects' spaces. The
  // point on the mesh therefore has to move so that the points lie exactly this distance apart
  // along the new normal, and its local copy has to follow.
  onMesh = onBody - normal * distance;
  (isMeshA ? contact.m_localPointA : contact.m_localPointB) =
      mesh.getCollisionObject()->getWorldTransform().invXform(onMesh);
  return true;
}

// Serves convex colliders and also dynamic bodies with a triangle mesh.
std::unique_ptr<btCollisionShape> MakeHull(const PlacedShape& placed) {
  auto hull = std::make_unique<btConvexHullShape>();
  for (Vector3 vertex : placed.mesh->GetHull().GetVertices())
    hull->addPoint(ToBullet(vertex) * ToBullet(placed.scale), false);
  // The box is computed once, after the last point and after the margin, because it includes both.
  hull->setMargin(kHullMargin);
  hull->recalcLocalAabb();
  return hull;
}

// The rod reaches from the middle to one end, while Bullet wants the way between the centres of
// the two round ends, hence the doubling. A rod without length ends up in the last case, as a
// capsule of height zero.
std::unique_ptr<btCollisionShape> MakeCapsule(const CapsuleParts& parts) {
  if (parts.rod.x > 0) return std::make_unique<btCapsuleShapeX>(parts.radius, parts.rod.x * 2);
  if (parts.rod.z > 0) return std::make_unique<btCapsuleShapeZ>(parts.radius, parts.rod.z * 2);
  return std::make_unique<btCapsuleShape>(parts.radius, parts.rod.y * 2);
}

// Bullet's triangle meshes are made for things that no force moves, so a dynamic body gets the
// hull of its mesh. Standing and kinematic solids keep the triangles.
std::unique_ptr<btCollisionShape> MakeShape(Part& part, int child, bool isDynamic) {
  std::unique_ptr<btCollisionShape> shape;
  if (part.placed.kind == ColliderShape::Kind::Triangles && !isDynamic)
    shape = std::make_unique<TrianglesShape>(part.placed, child);
  else if (part.placed.mesh)
    shape = MakeHull(part.placed);
  else if (part.placed.kind == ColliderShape::Kind::Sphere)
    shape = std::make_unique<btSphereShape>(part.placed.extents.x);
  else if (part.placed.kind == ColliderShape::Kind::Capsule)
    shape = MakeCapsule(CapsuleParts(part.placed.extents));
  else
    shape = std::make_unique<btBoxShape>(ToBullet(part.placed.extents));
  // LayersMeet reads the part from here. The pointer leads into the solid's list, so a change of
  // that list calls for a new build before Bullet runs again.
  shape->setUserPointer(&part);
  return shape;
}

// Where a ray, given in the shape's own space, enters it; none from the inside.
struct Entry {
  float distance;
  btVector3 normal;
};
// The direction must have the length 1. With radius 1, origin (-3, 0, 0) and direction (1, 0, 0),
// the nearest approach is at 3, the square of half the chord is 1, and the entry lies at 2 with
// the normal (-1, 0, 0). From the inside, or past the sphere, the distance is negative and there
// is no entry.
std::optional<Entry> EnterSphere(float radius, const btVector3& origin, const btVector3& direction) {
  float nearest = -origin.dot(direction);
  float depth = radius * radius - (origin + direction * nearest).length2();
  if (depth < 0) return {};
  float distance = nearest - std::sqrt(depth);
  if (distance < 0) return {};
  return Entry{distance, (origin + direction * distance) / radius};
}
// Clamps each coordinate, which works because the rod lies along an axis and is not negative: for
// the rod (0, 2, 0) the point (5, 3, 1) gives (0, 2, 0).
btVector3 ClosestOnRod(const btVector3& rod, btVector3 point) {
  point.setMin(rod);
  point.setMax(-rod);
  return point;
}
std::optional<Entry> EnterCapsule(const CapsuleParts& parts, const btVector3& origin, const btVector3& direction) {
  btVector3 rod = ToBullet(parts.rod);
  // Needed although EnterSphere refuses a start from inside: a ray that begins in the middle of
  // the capsule may still enter the ball at one end.
  if ((origin - ClosestOnRod(rod, origin)).length() < parts.radius) return {};
  std::optional<Entry> first;
  auto offer = [&](const std::optional<Entry>& entry) {
    if (entry && (!first || entry->distance < first->distance)) first = entry;
  };
  for (const btVector3& end : {rod, -rod}) offer(EnterSphere(parts.radius, origin - end, direction));
  // Seen along the rod, its side is a circle.
  btVector3 axis = rod.fuzzyZero() ? btVector3(0, 0, 0) : rod.normalized();
  // Without their share along the axis, ray and capsule become a line and a circle. A rod without
  // length has a zero axis, and the circle is then the sphere itself.
  btVector3 across = direction - axis * direction.dot(axis), from = origin - axis * origin.dot(axis);
  float speed = across.length();
  // A ray along the rod can enter only through an end, and dividing by its speed across would go
  // wrong.
  if (speed < SIMD_EPSILON) return first;
  auto side = EnterSphere(parts.radius, from, across / speed);
  if (!side) return first;
  // EnterSphere measured the way across, and the ray covers only part of its length in that
  // direction. At 45 degrees the speed is 0.707, so 2 across are about 2.83 along the ray.
  side->distance /= speed;
  // The circle stands for an endless cylinder. Beyond the ends of the rod its hits do not count,
  // as the end balls have been offered already.
  if (std::abs((origin + direction * side->distance).dot(axis)) <= rod.length()) offer(side);
  return first;
}
std::optional<Entry> Enter(const PlacedShape& shape, const btVector3& origin, const btVector3& direction) {
  btVector3 extents = ToBullet(shape.extents);
  if (shape.kind == ColliderShape::Kind::Sphere) return EnterSphere(extents.x(), origin, direction);
  if (shape.kind == ColliderShape::Kind::Capsule) return EnterCapsule(CapsuleParts(shape.extents), origin, direction);
  // The ray is in the box once it is between the faces of all three axes, so the last entry and
  // the first exit count. With half sizes of 1, origin (-3, 0.5, 0) and direction (1, 0, 0), x
  // gives entry 2 and exit 4, and the other axes only check that the origin lies between their
  // faces.
  Entry entry{-Physics::kEndless, {0, 0, 0}};
  float exit = Physics::kEndless;
  for (int axis = 0; axis < 3; ++axis) {
    if (direction[axis] == 0) {
      if (std::abs(origin[axis]) > extents[axis]) return {};
      continue;
    }
    float side = direction[axis] > 0 ? -1 : 1;
    float distance = (side * extents[axis] - origin[axis]) / direction[axis];
    exit = std::min(exit, (-side * extents[axis] - origin[axis]) / direction[axis]);
    if (distance <= entry.distance) continue;
    entry = {distance, {0, 0, 0}};
    entry.normal[axis] = side;
  }
  // A negative entry means that the ray starts inside or has the box behind it. An entry after the
  // exit means that it passes by.
  if (entry.distance < 0 || entry.distance > exit) return {};
  return entry;
}

// Where a ray of the world meets a shape that lies at `place`.
std::optional<RayHit> Hit(const PlacedShape& shape, const btTransform& place, const Ray& ray, float length) {
  btVector3 origin = place.invXform(ToBullet(ray.origin)), direction = ToBullet(ray.direction) * place.getBasis();
  RayHit hit;
  btVector3 normal;
  if (shape.mesh) {
    // Origin and direction are both divided by the scale and the direction is not made 1 again, so
    // distances stay those of the world. At scale 2 a surface 4 away is 2 away in the mesh, and a
    // direction of length 0.5 still needs 4.
    btVector3 scale = ToBullet(shape.scale);
    if (!shape.mesh->Raycast(FromBullet(origin / scale), FromBullet(direction / scale), length, hit)) return {};
    // Normals go by the inverse of the scale, or they would not stand upright on a stretched
    // surface. Dividing by the largest component first keeps the squares in the range of a float.
    normal = ToBullet(hit.normal) / scale;
    normal = (normal / normal.absolute()[normal.closestAxis()]).normalized();
  } else {
    auto entry = Enter(shape, origin, direction);
    if (!entry || entry->distance > length) return {};
    hit.distance = entry->distance;
    normal = entry->normal;
  }
  hit.point = ray.GetPoint(hit.distance);
  hit.normal = FromBullet(place.getBasis() * normal);
  return hit;
}

// The point of a shape at `place` that is nearest to a point of the world. None may be found beyond `reach`.
std::optional<Vector3> Closest(const PlacedShape& shape, const btTransform& place, Vector3 point, float reach) {
  btVector3 local = place.invXform(ToBullet(point)), extents = ToBullet(shape.extents), closest = local;
  if (shape.mesh) {
    bool isHull = shape.kind == ColliderShape::Kind::Hull;
    const CollisionMesh& mesh = isHull ? shape.mesh->GetHull() : *shape.mesh;
    // Encloses takes a point in the mesh's own space, hence the division. FindClosest is given the
    // scale instead, because distances in a stretched space could not be compared with the reach.
    if (isHull && &mesh != shape.mesh.get() && mesh.Encloses(FromBullet(local / ToBullet(shape.scale)))) return point;
    auto found = mesh.FindClosest(FromBullet(local), shape.scale, reach);
    if (!found) return {};
    closest = ToBullet(*found);
  } else if (shape.kind == ColliderShape::Kind::Box) {
    closest.setMin(extents);
    closest.setMax(-extents);
  } else {
    CapsuleParts parts(shape.extents);  // a sphere's rod has no length
    btVector3 middle = ClosestOnRod(ToBullet(parts.rod), local);
    btVector3 out = local - middle;
    if (out.length() > parts.radius) closest = middle + out.normalized() * parts.radius;
  }
  // A point inside a box, sphere or capsule was left as it was. Returning the caller's own point
  // avoids the rounding of the way there and back.
  return closest == local ? point : FromBullet(place * closest);
}

// The part must be in its shell, so it must have been built and not be nothing. Otherwise the
// index would be one past the last child.
btCollisionShape* ShapeOf(const Solid& solid, const Part& part) {
  const Shell& shell = part.isTrigger ? solid.triggers : solid.matter;
  return shell.compound->getChildShape(static_cast<int>(std::ranges::find(shell.parts, &part) - shell.parts.begin()));
}

// Visits the parts of all that Bullet finds near a ray or in a box, with their places in the world. Bullet's own rays
// stop up to 0.01 short of a surface, which is far from it along a slanted one.
template <class Visit>
struct EachPart : btBroadphaseRayCallback {
  EachPart(uint32_t layers, Visit visit) : layers(layers), visit(visit) {}
  // Fills the fields that Bullet's rayTest reads, so it has to come before that call. aabbTest
  // does not need it.
  void Aim(Vector3 direction, float length) {
    for (int axis = 0; axis < 3; ++axis) {
      float along = ToBullet(direction)[axis];
      m_rayDirectionInverse[axis] = along == 0 ? BT_LARGE_FLOAT : 1 / along;
      m_signs[axis] = along < 0;
    }
    m_lambda_max = length;
  }
  bool process(const btBroadphaseProxy* proxy) override {
    const Shell& shell = ShellOf(proxy->m_clientObject);
    for (int i = 0; i < std::ssize(shell.parts); ++i) {
      // Each bit of the mask is a layer: with the mask 8 a part in layer 3 is visited, as 8
      // shifted by 3 leaves 1. The box of the whole object was near, but a single part may be far
      // off, so the visitor has to test it.
      if (layers >> shell.parts[i]->layer & 1)
        visit(*shell.solid, *shell.parts[i], shell.object->getWorldTransform() * shell.compound->getChildTransform(i));
    }
    return true;
  }
  uint32_t layers;
  Visit visit;
};

}  // namespace

// Returns null for a size that is no number.
static std::unique_ptr<btConvexShape> MakeSwept(const SweptShape& shape) {
  if (auto box = std::get_if<SweptBox>(&shape)) {
    if (!IsWithin(box->halfExtent, PhysicsLimits::kSize)) return nullptr;
    // All is swept unturned, so the box has to be turned in itself.
    auto hull = std::make_unique<btConvexHullShape>();
    // The three bits of the number choose the sides: corner 5 is binary 101 and gives +x, -y, +z.
    for (int corner = 0; corner < 8; ++corner) {
      Vector3 side{corner & 1 ? 1.0f : -1.0f, corner & 2 ? 1.0f : -1.0f, corner & 4 ? 1.0f : -1.0f};
      Vector3 half = box->halfExtent;
      hull->addPoint(ToBullet(box->rotation * Vector3{side.x * half.x, side.y * half.y, side.z * half.z}), false);
    }
    // Without a margin the box is swept with just the size that was asked for.
    hull->setMargin(0);
    hull->recalcLocalAabb();
    return hull;
  }
  auto capsule = std::get<SweptCapsule>(shape);
  if (!IsWithin({capsule.radius, 0, 0}, PhysicsLimits::kSize) || !IsWithin(capsule.end1, PhysicsLimits::kSize) ||
      !IsWithin(capsule.end2, PhysicsLimits::kSize))
    return nullptr;
  btVector3 ends[] = {ToBullet(capsule.end1), ToBullet(capsule.end2)};
  btScalar radius = std::max(std::abs(capsule.radius), kSmallestExtent), radii[] = {radius, radius};
  // The hull of two balls is a capsule that may point anywhere. Its ends are relative to the
  // origin of the sweep.
  return std::make_unique<btMultiSphereShape>(ends, radii, 2);
}

// Keeps the bodies and colliders of the scenes in step with the simulation.
class PhysicsWorld {
 public:
  // This and the three after it must be declared before the world, which is built from their
  // addresses and goes on using them.
  btDefaultCollisionConfiguration configuration;
  btCollisionDispatcher dispatcher{&configuration};
  btDbvtBroadphase broadphase;
  btSequentialImpulseConstraintSolver solver;
  btDiscreteDynamicsWorld world{&dispatcher, &broadphase, &solver, &configuration};
  PairRules pairRules;
  uint32_t layersVersion = 0;
  SolidSet<Solid, Collider, RigidBody> solids;
  ContactLog<Collision, CollisionReceiver, TriggerReceiver> contacts;

  // It stays for good: components may leave it very late.
  static PhysicsWorld& Get() {
    static PhysicsWorld* world = new PhysicsWorld;
    return *world;
  }

  PhysicsWorld() {
    AwaitedMoves::onMove = [](const SceneObject& object) { Get().solids.Touch(object); };
    simulation = &world;
    // With this callback Bullet asks PairRules instead of comparing groups and masks, so the -1
    // given on adding objects decides nothing.
    world.getPairCache()->setOverlapFilterCallback(&pairRules);
    gCompoundCompoundChildShapePairCallback = &LayersMeet;
    // Bullet calls it only for contacts where an object has the flag for custom material, which
    // AddBody gives to bodies that are not kinematic.
    gContactAddedCallback = &PassSeams;
    // Spares a step the boxes of things that sleep. In return, whoever moves an object by hand has
    // to call updateSingleAabb, as Move and MoveTriggers do.
    world.setForceUpdateAllAabbs(false);
  }

  // As far from that point as there is anything at all.
  float GetReach(Vector3 start) {
    // Turns an endless ray into one of finite length. If everything lies in a cube from -10 to 10,
    // its diagonal is about 34.6, and from a start 100 away from its middle the reach is about
    // 135.6.
    btVector3 low, high;
    broadphase.getBroadphaseAabb(low, high);
    return Distance(start, FromBullet(low + high) * 0.5f) + FromBullet(high - low).Magnitude() + 1;
  }

  bool AreTouching(btCollisionObject& first, btCollisionObject& second, float gap) {
    struct Touch : btCollisionWorld::ContactResultCallback {
      btScalar addSingleResult(btManifoldPoint& point, const btCollisionObjectWrapper*, int, int,
                               const btCollisionObjectWrapper*, int, int) override {
        // Bullet may also hand over points a little beyond the threshold, so each is compared
        // again. Surfaces that just meet count at a gap of 0.
        isThere |= point.getDistance() <= m_closestDistanceThreshold;
        return 0;
      }
      bool isThere = false;
    } touch;
    touch.m_closestDistanceThreshold = gap;
    world.contactPairTest(&first, &second, touch);
    return touch.isThere;
  }

  // Brings what has changed in the scenes into the simulation.
  void Update() {
    // The exchange stores the new version and yields the old one. After a change each solid is
    // built again, so that pairs which Bullet already keeps are made anew.
    bool layersChanged = std::exchange(layersVersion, layerPairs.GetVersion()) != layerPairs.GetVersion();
    solids.CheckChanged(layersChanged, [&](Solid& solid) {
      // A solid without a body asks to be told of its move. The hook set in the constructor then
      // marks it, so thousands of standing things need not be looked at.
      if (!solid.body) AwaitedMoves::Await(*solid.GetAnchor().GetSceneObject());
      solid.isStale |= layersChanged;
      if (!IsAsBuilt(solid)) Update(solid);
    });
  }

  void Update(Solid& solid) {
    Pose pose{solid.GetAnchor().GetPosition(), solid.GetAnchor().GetRotation()};
    // Floats get coarser far from the origin, and poses computed from them jitter. At a distance
    // of 1000 about 0.01 passes as unchanged, which saves needless builds.
    float tolerance = 1e-5f * (1 + pose.position.Magnitude());
    for (Part& part : solid.parts)
      solid.isStale |= part.Update([&](const Collider& collider) { return Place(collider, pose); }, tolerance);
    if (LeaveOutIfWild(solid, FindFault(solid, pose))) return;
    Compare(solid);
    if (solid.isStale)
      Build(solid, pose);
    else if (solid.version != solid.GetAnchor().GetVersion())
      Move(solid, pose);
    // Comes after a possible build, which gives the rigid body the old velocity. A new one from
    // the scene then replaces it and wakes the body.
    if (solid.IsDynamic()) SetVelocity(solid);
  }

  // Nothing has changed since the last time.
  static bool IsAsBuilt(const Solid& solid) {
    if (solid.isStale || solid.isWild || solid.version != solid.GetAnchor().GetVersion()) return false;
    if (const RigidBody* body = solid.body) {
      if (!solid.HasKindOf(*body)) return false;
      if (solid.IsDynamic() && (body->_isToWake || !solid.HasVelocitiesOf(*body))) return false;
    }
    return std::ranges::all_of(solid.parts, &Part::IsAsBuilt);
  }

  // Mass, kinematic state and gravity change what Bullet does with a body, so a difference in any
  // of them leads to a rebuild. A new solid starts as not kinematic, so a body that is kinematic
  // from the start loses its velocities here too.
  void Compare(Solid& solid) {
    if (!solid.body) return;
    RigidBody& body = *solid.body;
    if (solid.HasKindOf(body)) return;
    // Who catches a body and lets it go again does not throw it.
    if (body.isKinematic && !solid.isKinematic)
      solid.velocity = solid.angularVelocity = body.velocity = body.angularVelocity = {};
    solid.mass = body.mass;
    solid.isKinematic = body.isKinematic;
    solid.useGravity = body.useGravity;
    solid.isStale = true;
  }

  void Build(Solid& solid, const Pose& pose) {
    solid.isStale = false;
    solid.version = solid.GetAnchor().GetVersion();
    solid.massCenter = {};
    // The centre of mass is the mean of the part centres, weighted by volume: weights of 1 at x =
    // 0 and 3 at x = 4 give x = 3. Triggers weigh nothing. With no matter the centre stays at the
    // anchor, and nothing is divided by zero.
    float volume = 0;
    for (const Part& part : solid.parts) {
      if (part.isTrigger || !solid.IsDynamic()) continue;
      solid.massCenter += part.placed.pose.position * part.placed.GetVolume();
      volume += part.placed.GetVolume();
    }
    if (volume > 0) solid.massCenter = solid.massCenter / volume;
    Build(solid, solid.matter, {pose.position + pose.rotation * solid.massCenter, pose.rotation}, false);
    Build(solid, solid.triggers, pose, true);
    Rouse(solid);
  }

  // What stands still sleeps, so that a step passes by thousands of such things. One that has just changed has to be
  // awake for a step, or bodies that sleep would not notice it.
  static void Rouse(Solid& solid) {
    if (solid.body) return;
    // The mark keeps a solid from being listed twice when it is built and moved before the same
    // step.
    if (!std::exchange(solid.isRoused, true)) roused.push_back(&solid);
    SetActive(solid, true);
  }
  static void LullRoused() {
    for (Solid* solid : roused) {
      solid->isRoused = false;
      SetActive(*solid, false);
    }
    roused.clear();
  }
  static void SetActive(Solid& solid, bool isActive) {
    // Forced, because the plain activate would pass by static objects.
    for (Shell* shell : {&solid.matter, &solid.triggers})
      if (shell->object) shell->object->forceActivationState(isActive ? ACTIVE_TAG : ISLAND_SLEEPING);
  }

  void Build(Solid& solid, Shell& shell, const Pose& pose, bool isTrigger) {
    // The object must be out of the world while its shape is replaced, and neighbours have to wake
    // as their support may vanish.
    shell.TakeOut();
    shell.solid = &solid;
    shell.isTrigger = isTrigger;
    // The old compound and its children live until the end of the call, as the object points to
    // them until it gets the new shape.
    auto old = std::exchange(shell.compound, std::make_unique<btCompoundShape>());
    auto oldShapes = std::exchange(shell.shapes, {});
    shell.parts.clear();
    for (Part& part : solid.parts) {
      if (part.isTrigger != isTrigger || part.placed.IsNothing()) continue;
      Vector3 position = part.placed.pose.position - (isTrigger ? Vector3() : solid.massCenter);
      shell.parts.push_back(&part);
      // The number of shapes so far becomes the child's index, which is the same in parts, shapes
      // and compound. Contacts are traced back to colliders by it.
      shell.shapes.push_back(MakeShape(part, static_cast<int>(shell.shapes.size()), solid.IsDynamic()));
      shell.compound->addChildShape(ToBullet(Pose{position, part.placed.pose.rotation}), shell.shapes.back().get());
    }
    bool isBody = solid.body && !isTrigger;
    // A body keeps its object even without parts, so it can still fall and have a velocity.
    // Anything else without parts leaves Bullet.
    if (shell.parts.empty() && !isBody) return shell.object.reset();
    if (!shell.object) {
      // Mass zero and no motion state for now: AddBody sets the mass, and the pose is read and
      // written directly.
      if (isBody)
        shell.object = std::make_unique<btRigidBody>(0, nullptr, nullptr);
      else
        shell.object = std::make_unique<btCollisionObject>();
      shell.object->setUserPointer(&shell);
    }
    btTransform place = ToBullet(pose);
    shell.object->setCollisionShape(shell.compound.get());
    shell.object->setWorldTransform(place);
    // With both transforms equal, the jump to a new place is not taken for a velocity.
    shell.object->setInterpolationWorldTransform(place);
    if (isBody) return AddBody(solid, shell);
    if (isTrigger)
      shell.object->setCollisionFlags(btCollisionObject::CF_STATIC_OBJECT | btCollisionObject::CF_NO_CONTACT_RESPONSE);
    world.addCollisionObject(shell.object.get(), -1, -1);
  }

  void AddBody(Solid& solid, Shell& shell) {
    float mass = solid.IsDynamic() ? std::max(solid.mass, PhysicsLimits::kSmallestMass) : 0;
    // An empty compound has no extent from which to work out an inertia, so the mass stands in for
    // it.
    btVector3 inertia(mass, mass, mass);
    if (mass > 0 && !shell.parts.empty()) shell.compound->calculateLocalInertia(mass, inertia);
    btRigidBody& body = solid.GetRigid();
    // Sets or clears the static flag by whether the mass is zero, so the flags below must be read
    // after it. The inertia tensor needs the mass and the rotation that are now in place.
    body.setMassProps(mass, inertia);
    body.updateInertiaTensor();
    body.setSleepingThresholds(kRestingVelocity, kRestingVelocity);
    int flags = (body.getCollisionFlags() & ~btCollisionObject::CF_KINEMATIC_OBJECT) |
                btCollisionObject::CF_CUSTOM_MATERIAL_CALLBACK;
    body.setCollisionFlags(solid.isKinematic ? int(btCollisionObject::CF_KINEMATIC_OBJECT) : flags);
    // A kinematic body must not fall asleep, as its later moves have to reach what lies on it.
    body.forceActivationState(solid.isKinematic ? DISABLE_DEACTIVATION : ACTIVE_TAG);
    body.setDeactivationTime(0);  // One that has grown into the floor must not sleep before it is out again.
    body.setFlags(solid.useGravity ? 0 : BT_DISABLE_WORLD_GRAVITY);
    // A kinematic body has the velocity with which the scene moves it.
    if (solid.IsDynamic()) {
      body.setLinearVelocity(ToBullet(solid.velocity));
      body.setAngularVelocity(ToBullet(solid.angularVelocity));
    }
    world.addRigidBody(&body, -1, -1);
    // Must follow addRigidBody, which may give the body the world's gravity. That can still be the
    // old one if a query caused this build before the next step.
    body.setGravity(solid.useGravity ? ToBullet(gravity) : btVector3(0, 0, 0));
  }

  // The scene has moved it.
  void Move(Solid& solid, const Pose& pose) {
    solid.version = solid.GetAnchor().GetVersion();
    if (btCollisionObject* object = solid.matter.object.get()) {
      btTransform place = ToBullet(Pose{pose.position + pose.rotation * solid.massCenter, pose.rotation});
      object->setWorldTransform(place);
      // How a kinematic body has turned since the last step is its angular velocity.
      if (solid.IsDynamic()) object->setInterpolationWorldTransform(place);
      object->activate();
      // Goes by the manifolds of the last step, so it wakes what touched the solid at its old
      // place.
      WakeNeighbours(*object);
      world.updateSingleAabb(object);
    }
    MoveTriggers(solid, pose);
    Rouse(solid);
  }

  void MoveTriggers(Solid& solid, const Pose& pose) {
    if (!solid.triggers.object) return;
    solid.triggers.object->setWorldTransform(ToBullet(pose));
    world.updateSingleAabb(solid.triggers.object.get());
  }

  static void SetVelocity(Solid& solid) {
    btRigidBody& rigid = solid.GetRigid();
    RigidBody& body = *solid.body;
    if (std::exchange(body._isToWake, false)) rigid.activate();
    if (solid.HasVelocitiesOf(body)) return;
    rigid.setLinearVelocity(ToBullet(body.velocity));
    rigid.setAngularVelocity(ToBullet(body.angularVelocity));
    rigid.activate();
    solid.velocity = body.velocity;
    solid.angularVelocity = body.angularVelocity;
  }

  void FollowGravity() {
    if (FromBullet(world.getGravity()) == gravity) return;
    // Waking comes first, because Bullet's setGravity passes by sleeping bodies, and these would
    // go on hanging where they rest.
    for (Solid* solid : solids.GetBodies())
      if (solid->matter.object) solid->matter.object->activate();
    world.setGravity(ToBullet(gravity));
  }

  // Brings what the simulation has moved into the scenes.
  void Publish() {
    for (Solid* solid : solids.GetBodies()) {
      const bool sleeps = solid->matter.IsInWorld() && !solid->matter.object->isActive();
      const bool slept = std::exchange(solid->body->_isSleeping, sleeps);
      // A body that was already asleep has neither moved nor changed its velocity. One that has
      // just fallen asleep goes on, to have its velocities set to zero.
      if (!IsSimulated(*solid) || (sleeps && slept)) continue;
      if (!sleeps) PutInScene(*solid);
      // One that falls asleep stands from now on.
      const btRigidBody& rigid = solid->GetRigid();
      // The solid and the body get the same value, so the next step does not take the result of
      // the simulation for a wish of the scene.
      solid->velocity = solid->body->velocity = sleeps ? Vector3() : FromBullet(rigid.getLinearVelocity());
      solid->angularVelocity = solid->body->angularVelocity =
          sleeps ? Vector3() : FromBullet(rigid.getAngularVelocity());
    }
    solids.PlaceThoseBelow(&IsSimulated, [this](Solid& solid) { PutInScene(solid); });
    // Done after the bodies have been placed, so that the next step measures only what the scene
    // itself has moved since.
    for (Solid* solid : solids.GetBodies()) solid->carried.Leave(solid->GetAnchor().GetPosition());
  }
  static bool IsSimulated(const Solid& solid) { return solid.IsDynamic() && solid.matter.IsInWorld(); }

  // Visits the parts that the ray may meet; its direction has the length 1.
  template <class Visit>
  void VisitAlong(const Ray& ray, float length, uint32_t layerMask, Visit visit) {
    EachPart test(layerMask, visit);
    test.Aim(ray.direction, length);
    // Widens the boxes a little, so that rounding does not lose a part whose surface lies on the
    // edge of its box.
    const btVector3 slack(kContactGap, kContactGap, kContactGap);
    broadphase.rayTest(ToBullet(ray.origin), ToBullet(ray.GetPoint(length)), test, -slack, slack);
  }

  static void Prepare(Solid& solid, float seconds) {
    btRigidBody& rigid = solid.GetRigid();
    solid.before = rigid.getWorldTransform();
    if (!solid.isKinematic) return;
    // Bullet works out its velocity from where it was a step ago.
    btTransform last = rigid.getInterpolationWorldTransform();
    // The origin of a step ago is made up so that Bullet gets the pace back: at 2 units a second
    // and a step of 0.02 it lies 0.04 behind. The rotation stays that of the last step, which
    // gives the turning.
    last.setOrigin(solid.before.getOrigin() - ToBullet(solid.carried.GetPace() * seconds));
    rigid.setInterpolationWorldTransform(last);
  }

  // What is small or fast would pass a thin floor in one step, or be pushed out below it. So the middle of a part goes
  // only up to what stands still.
  void HoldBack(Solid& solid) {
    btTransform place = solid.GetRigid().getWorldTransform();
    for (const Part* part : solid.matter.parts) {
      const btVector3 middle = ToBullet(part->placed.pose.position - solid.massCenter);
      // The way of the part's middle through the step, turning included. The place already holds
      // the shifts made for earlier parts.
      const Vector3 start = FromBullet(solid.before * middle), way = FromBullet(place * middle) - start;
      const Ray ray = Ray::Towards(start, way);
      const float length = way.Magnitude(), half = part->placed.GetLeastExtent();
      float free = length;
      VisitAlong(ray, length, layerPairs.GetMask(part->layer),
                 [&](const Solid& other, const Part& surface, const btTransform& where) {
                   // The solid itself is dynamic, so this also leaves out its own parts. Kinematic
                   // bodies do hold it back, unless it carries them.
                   if (other.IsDynamic() || other.IsCarriedBy(solid) || surface.isTrigger) return;
                   if (const auto hit = Hit(surface.placed, where, ray, length))
                     free = std::min(free, hit->distance + half / Dot(hit->normal, ray.direction));
                 });
      // A middle that was too near from the start gives a negative length, and the part then stays
      // where it was instead of going back.
      place.setOrigin(place.getOrigin() + ToBullet(ray.direction) * (std::max(free, 0.0f) - length));
    }
    solid.GetRigid().setCenterOfMassTransform(place);
  }

  // Puts a body's object where the simulation has it.
  void PutInScene(Solid& solid) {
    const btRigidBody& rigid = solid.GetRigid();
    Pose pose;
    pose.rotation = FromBullet(rigid.getOrientation());
    pose.position = FromBullet(rigid.getCenterOfMassPosition()) - pose.rotation * solid.massCenter;
    solid.body->GetTransform()->SetPositionAndRotation(pose.position, pose.rotation);
    // Read after the transform was set, or the next update would take this move for one of the
    // scene.
    solid.version = solid.GetAnchor().GetVersion();
    MoveTriggers(solid, pose);
  }

  void ReportContacts() {
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
      const btPersistentManifold& manifold = *dispatcher.getManifoldByIndexInternal(i);
      const Shell &first = ShellOf(manifold.getBody0()), &second = ShellOf(manifold.getBody1());
      bool isTrigger = first.isTrigger || second.isTrigger;
      for (int j = 0; j < manifold.getNumContacts(); ++j) {
        const btManifoldPoint& point = manifold.getContactPoint(j);
        if (point.getDistance() >= kOutOfReach) continue;
        // The index is that of the child in the compound, for triangles by way of the renumbering
        // in TrianglesShape.
        Collider& a = *first.parts[point.m_index0]->collider;
        Collider& b = *second.parts[point.m_index1]->collider;
        // Touching begins at a gap of 0.01 but does not end there: at 0.015 a new pair is passed
        // over while one that touches already is reported again, so contacts do not flicker.
        // Triggers need surfaces that meet or overlap.
        if (point.getDistance() > (isTrigger ? 0 : kContactGap) && (isTrigger || !contacts.IsTouching(a, b))) continue;
        ContactPoint contact{FromBullet(point.getPositionWorldOnB()), FromBullet(point.m_normalWorldOnB)};
        contacts.Report(a, b, {&contact, 1}, isTrigger);
      }
    }
  }

  void Step() {
    // With no solids left there may still be contacts from before, and Send has to run for them.
    if (solids.IsEmpty() && contacts.IsEmpty()) return;
    const float seconds = Time::GetPhysicsStep();
    FollowGravity();
    solids.Settle();
    for (Solid* solid : solids.GetBodies()) {
      RigidBody& body = *solid->body;
      solid->carried.Follow(body.GetTransform()->GetPosition(), seconds);
      if (solid->velocity == body.velocity) body.velocity = solid->carried.Slow(body.velocity);  // else it is thrown
      // What was gathered since the last step acts for this one step and is cleared: an
      // acceleration of 10 over 0.02 adds 0.2. This has to precede Update, which hands the
      // velocity to Bullet.
      body.velocity += std::exchange(body._acceleration, {}) * seconds;
    }
    Update();
    // Without a body nothing moves, and nothing can meet.
    if (!solids.GetBodies().empty()) {
      for (Solid* solid : solids.GetBodies())
        if (solid->matter.object) Prepare(*solid, seconds);
      // With 0 substeps Bullet makes exactly one step of this length and carries no rest of time
      // over to the next.
      world.stepSimulation(seconds, 0);
      for (Solid* solid : solids.GetBodies())
        if (IsSimulated(*solid) && solid->matter.object->isActive()) HoldBack(*solid);
      ReportContacts();
      Publish();
    }
    LullRoused();
    // Last, when poses are in the scene and the loops over solids and manifolds are done, so
    // receivers may change things. A standing thing that they move is roused after the lulling and
    // stays awake for the next step.
    contacts.Send();
  }
};

static const MainLoop::OwnStep step(MainLoop::kPhysicsUpdate, MainLoop::kPhysicsWaits,
                                    {"Physics", [] { PhysicsWorld::Get().Step(); }});

void Collider::Enter() { PhysicsWorld::Get().solids.Add(*this); }
void Collider::Leave() { PhysicsWorld::Get().solids.Remove(*this); }
void Collider::OnParentChanged() { PhysicsWorld::Get().solids.Move(*this); }
// Needed as standing solids of simple shapes are not looked at until touched. A collider without a
// scene object has nothing to mark.
void Collider::TellChange() {
  if (const SceneObject* object = GetSceneObject().Get()) PhysicsWorld::Get().solids.Touch(*object);
}
void RigidBody::Enter() { PhysicsWorld::Get().solids.Add(*this); }
void RigidBody::Leave() {
  // Whatever was gathered but not yet used must not act when the body enters again.
  _acceleration = {};
  _isSleeping = _isToWake = false;
  PhysicsWorld::Get().solids.Remove(*this);
}

Vector3 Physics::GetGravity() { return gravity; }
void Physics::SetGravity(Vector3 newGravity) {
  if (!IsWithin(newGravity, PhysicsLimits::kRate)) throw ArgumentOutOfRangeException("gravity");
  gravity = newGravity;
}
LayerPairs& Physics::GetLayerPairs() { return layerPairs; }

// Hits come in the order of the broadphase, not by distance, and the limit keeps the first ones
// found. Whoever wants the nearest has to look at all of them. A ray that starts inside a box,
// sphere or capsule does not hit it.
void Physics::RaycastInto(std::vector<RayHit>& found, size_t limit, const Ray& ray, float maxDistance,
                          uint32_t layers) {
  PhysicsWorld& world = PhysicsWorld::Get();
  found.clear();
  world.Update();
  Vector3 start = ray.origin;
  Ray unit = Ray::Towards(start, ray.direction);
  float length = std::min(maxDistance, world.GetReach(start));
  // The comparisons are negated so that a NaN fails them too. It comes through as the length if
  // the maximum distance is one.
  if (!IsFinite(start) || !(unit.direction.SqrMagnitude() > 0) || !(length > 0)) return;
  world.VisitAlong(unit, length, layers, [&](const Solid& solid, const Part& part, const btTransform& place) {
    auto hit = found.size() < limit ? Hit(part.placed, place, unit, length) : std::nullopt;
    if (!hit) return;
    hit->collider = part.collider;
    hit->transform = solid.GetAnchor().GetSceneObject()->GetTransform();
    found.push_back(std::move(*hit));
  });
}

void Physics::SweepInto(std::vector<RayHit>& found, size_t limit, const SweptShape& shape, const Ray& ray,
                        float maxDistance, uint32_t layers) {
  PhysicsWorld& world = PhysicsWorld::Get();
  found.clear();
  std::unique_ptr<btConvexShape> swept = MakeSwept(shape);
  Ray unit = Ray::Towards(ray.origin, ray.direction);
  if (!swept || !IsWithin(unit.origin, PhysicsLimits::kPlace) || !(unit.direction.SqrMagnitude() > 0)) return;
  world.Update();
  btVector3 low, high;
  swept->getAabb(btTransform::getIdentity(), low, high);
  // The size of the shape is added, because its origin may lie away from its middle and has to
  // travel further until the shape has passed everything.
  float length = std::min(maxDistance, world.GetReach(unit.origin) + (high - low).length());
  // Zero is allowed here, unlike for a ray, since a shape may touch something without moving.
  if (!(length >= 0)) return;
  btTransform from = btTransform::getIdentity(), to = from;
  from.setOrigin(ToBullet(unit.origin));
  to.setOrigin(ToBullet(unit.GetPoint(length)));
  btCollisionObject moving;
  moving.setCollisionShape(swept.get());
  moving.setWorldTransform(from);
  EachPart test(layers, [&](const Solid& solid, const Part& part, const btTransform& place) {
    if (found.size() >= limit) return;
    btCollisionObject standing;
    standing.setCollisionShape(ShapeOf(solid, part));
    standing.setWorldTransform(place);
    RayHit hit;
    // What touches at the start is reported at the origin, with a normal against the way, since a
    // cast yields no useful surface point there.
    if (world.AreTouching(moving, standing, 0)) {
      hit.point = unit.origin;
      hit.normal = -unit.direction;
    } else {
      btCollisionWorld::ClosestConvexResultCallback first(from.getOrigin(), to.getOrigin());
      btCollisionWorld::objectQuerySingle(swept.get(), from, to, &standing, standing.getCollisionShape(), place, first,
                                          0);
      if (!first.hasHit()) return;
      // The cast gives a share of the way: 0.25 of a length of 8 is a distance of 2.
      hit.distance = first.m_closestHitFraction * length;
      hit.point = FromBullet(first.m_hitPointWorld);
      hit.normal = FromBullet(first.m_hitNormalWorld);
    }
    hit.collider = part.collider;
    hit.transform = solid.GetAnchor().GetSceneObject()->GetTransform();
    found.push_back(std::move(hit));
  });
  btVector3 way = to.getOrigin() - from.getOrigin(), start = from.getOrigin(), zero(0, 0, 0);
  // Splits the way by sign so that the box covers start and end: the way (3, -2, 0) gives ahead
  // (3, 0, 0) and behind (0, -2, 0). On a slanted way the box is much larger than the path, and
  // the tests above sort out the rest.
  btVector3 ahead = way, behind = way;
  ahead.setMax(zero);
  behind.setMin(zero);
  world.broadphase.aabbTest(start + low + behind, start + high + ahead, test);
}

void Physics::OverlapSphereInto(std::vector<Ref<Collider>>& found, size_t limit, Vector3 center, float radius,
                                uint32_t layers) {
  PhysicsWorld& world = PhysicsWorld::Get();
  found.clear();
  if (!IsFinite(center) || !(radius >= 0)) return;
  world.Update();
  // An endless radius is allowed and is cut here, so that the box below stays finite.
  radius = std::min(radius, PhysicsLimits::kPlace);
  EachPart test(layers, [&](const Solid&, const Part& part, const btTransform& place) {
    auto closest = found.size() < limit ? Closest(part.placed, place, center, radius) : std::nullopt;
    if (closest && Distance(*closest, center) <= radius) found.push_back(part.collider);
  });
  btVector3 half(radius, radius, radius);
  world.broadphase.aabbTest(ToBullet(center) - half, ToBullet(center) + half, test);
}

void Physics::OverlapColliderInto(std::vector<Ref<Collider>>& found, size_t limit, const Ref<Collider>& region,
                                  float gap, uint32_t layers) {
  PhysicsWorld& world = PhysicsWorld::Get();
  Vector3 position = region->GetTransform()->GetPosition();
  // The collider is kept here because the region may lie in the list that is cleared below, so it
  // must not be used after that.
  Part own(&*region);
  own.placed = Place(*region, {position});
  found.clear();  // the region may be one of them
  if (own.placed.IsNothing() || !own.placed.IsWithinLimits() || !IsWithin(position, PhysicsLimits::kPlace)) return;
  // The part was placed relative to its own position, so that the limits on size were checked
  // without the distance from the origin. Now it goes to its place in the world.
  own.placed.pose.position += position;
  world.Update();
  // Taken as dynamic to get a hull from a triangle mesh, since Bullet does not test two triangle
  // meshes against each other.
  std::unique_ptr<btCollisionShape> shape = MakeShape(own, 0, true);
  btCollisionObject first, second;
  first.setCollisionShape(shape.get());
  first.setWorldTransform(ToBullet(own.placed.pose));
  EachPart test(layers, [&](const Solid& solid, const Part& part, const btTransform& place) {
    if (part.collider == own.collider || found.size() >= limit) return;
    second.setCollisionShape(ShapeOf(solid, part));
    second.setWorldTransform(place);
    if (world.AreTouching(first, second, gap)) found.push_back(part.collider);
  });
  // The box grows by the gap, or parts that are near but do not overlap it would not be visited.
  btVector3 low, high, slack(gap, gap, gap);
  shape->getAabb(first.getWorldTransform(), low, high);
  world.broadphase.aabbTest(low - slack, high + slack, test);
}

// Works from the transform alone, without the world, so it needs no update and sees the present
// place. A collider with nothing to it or out of bounds gives the point back, as does a search
// that finds nothing.
Vector3 Collider::ClosestPoint(Vector3 point) const {
  PlacedShape placed = Place(*this, {GetTransform()->GetPosition()});
  if (placed.IsNothing() || !placed.IsWithinLimits() || !IsFinite(point)) return point;
  placed.pose.position += GetTransform()->GetPosition();
  float reach = Distance(point, placed.pose.position) + placed.extents.Magnitude();
  return Closest(placed, ToBullet(placed.pose), point, reach).value_or(point);
}

}  // namespace rt
