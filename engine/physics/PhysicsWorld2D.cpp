#include <box2d.h>

#include <cmath>

#include "engine/core/StateReset.h"
#include "engine/physics/ContactLog.h"
#include "engine/physics/Physics2D.h"
#include "engine/physics/SolidSet.h"
#include "engine/physics/SpringJoint2D.h"
#include "engine/physics/internal/CarriedWay.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"

namespace rt {
namespace {

using PhysicsLimits::IsWithin;

constexpr Vector2 kUsualGravity{0, -9.81f};
Vector2 gravity = kUsualGravity;
LayerPairs layerPairs;
const StateReset reset([] {
  gravity = kUsualGravity;
  layerPairs = {};
});

constexpr int kVelocityRounds = 8, kPositionRounds = 3;
// Box2D ends the program over flat shapes.
constexpr float kSmallestExtent = 0.005f;
constexpr float kHighestFrequency = 1000;
constexpr float kSpringReach = 100;  // More than a body moves in a step.
constexpr float kSeamDepth = 0.03f;  // So far may a seam reach into a body that has sunk in a little.
constexpr float kSameSide = 0.7f;    // The cosine of the angle between two normals of one ground.

b2Vec2 ToBox(Vector2 v) { return {v.x, v.y}; }
Vector2 FromBox(b2Vec2 v) { return {v.x, v.y}; }

struct Pose2D {
  Vector2 position;
  float angle = 0;  // radians
  bool IsNearerThan(float limit) const { return IsWithin(position, limit) && std::isfinite(angle); }
};

Pose2D PoseOf(const Transform& transform) {
  Vector3 right = transform.GetRight();
  return {transform.GetPosition().XY(), std::atan2(right.y, right.x)};
}

struct PlacedShape2D {
  ColliderShape2D::Kind kind{};
  Vector2 extents;
  Pose2D pose;
  // Edges have their points here, and their extents and pose are those of the box around them. A polygon has the three
  // corners of each of its triangles.
  std::vector<Vector2> points;

  bool IsWithinLimits() const {
    return IsWithin(extents, PhysicsLimits::kSize) && pose.IsNearerThan(PhysicsLimits::kSize) &&
           std::ranges::all_of(points, [](Vector2 point) { return IsWithin(point, PhysicsLimits::kSize); });
  }
  bool IsLike(const PlacedShape2D& other, float tolerance) const {
    auto isNear = [&](Vector2 a, Vector2 b) { return (a - b).SqrMagnitude() <= tolerance * tolerance; };
    return kind == other.kind && isNear(extents, other.extents) && isNear(pose.position, other.pose.position) &&
           std::cos(pose.angle - other.pose.angle) > 1 - 1e-5f && std::ranges::equal(points, other.points, isNear);
  }
};

b2Vec2 PlacePoint(Vector2 point, const Transform& transform, const Pose2D& solid) {
  return b2MulT(b2Rot(solid.angle), ToBox(transform.TransformPoint({point.x, point.y, 0}).XY() - solid.position));
}

float GetArea(const Vector2* corners) {
  return std::abs(b2Cross(ToBox(corners[1] - corners[0]), ToBox(corners[2] - corners[0]))) / 2;
}
Vector3 GetSides(const Vector2* corners) {
  return {Distance(corners[0], corners[1]), Distance(corners[1], corners[2]), Distance(corners[2], corners[0])};
}

// Slivers are left out. The triangles are found before they are placed, so that a moving body keeps the same ones.
PlacedShape2D PlacePolygon(const ColliderShape2D& shape, const Transform& transform, const Pose2D& solid) {
  PlacedShape2D placed{shape.kind};
  std::vector<Vector2> corners = shape.points;
  for (Vector2& corner : corners) corner = FromBox(PlacePoint(corner + shape.offset, transform, solid));
  for (size_t i = 0; i + 2 < corners.size(); i += 3) {
    Vector3 sides = GetSides(&corners[i]);
    float longest = std::max({sides.x, sides.y, sides.z});
    if (2 * GetArea(&corners[i]) > longest * std::max(kSmallestExtent, longest * 1e-5f))
      placed.points.insert(placed.points.end(), &corners[i], &corners[i] + 3);
  }
  return placed;
}

PlacedShape2D PlaceEdges(const ColliderShape2D& shape, const Transform& transform, const Pose2D& solid) {
  PlacedShape2D placed{shape.kind};
  b2Vec2 low{0, 0}, high{0, 0};
  for (Vector2 point : shape.points) {
    b2Vec2 local = PlacePoint(point + shape.offset, transform, solid);
    if (placed.points.empty())
      low = high = local;
    else if (Distance(placed.points.back(), FromBox(local)) < kSmallestExtent)
      continue;
    low = b2Min(low, local);
    high = b2Max(high, local);
    placed.points.push_back(FromBox(local));
  }
  placed.extents = FromBox(b2Max(0.5f * (high - low), {kSmallestExtent, kSmallestExtent}));
  placed.pose.position = FromBox(0.5f * (low + high));
  return placed;
}

PlacedShape2D Place(const Collider2D& collider, const Pose2D& solid) {
  const ColliderShape2D& shape = collider.GetShape();
  const Transform& transform = *collider.GetTransform();
  if (shape.kind == ColliderShape2D::Kind::Edges) return PlaceEdges(shape, transform, solid);
  if (shape.kind == ColliderShape2D::Kind::Polygon) return PlacePolygon(shape, transform, solid);
  const Vector2 extents = shape.GetExtents(transform.GetLossyScale().XY());
  PlacedShape2D placed{shape.kind, {std::max(extents.x, kSmallestExtent), std::max(extents.y, kSmallestExtent)}};
  placed.pose = {FromBox(PlacePoint(shape.offset, transform, solid)), PoseOf(transform).angle - solid.angle};
  return placed;
}

using Part = SolidPart<Collider2D, PlacedShape2D>;

struct Solid {
  explicit Solid(RigidBody2D* body) : body(body) {}
  ~Solid() { TakeOut(); }
  RigidBody2D* body;
  bool isStale = true, isWild = false;
  std::vector<Part> parts;
  uint32_t version = 0;
  b2Body* object = nullptr;
  Pose2D pose;     // as in the scene
  Vector2 heldAt;  // where the scene put its centre of mass
  Constraints2D constraints{};
  // As last handed to Box2D, or read from it.
  Vector2 velocity;
  float angularVelocity = 0;
  CarriedWay carried;

  const Transform& GetAnchor() const { return body ? *body->GetTransform() : *parts.front().collider->GetTransform(); }
  bool CanMove() const { return body && body->kind != BodyKind2D::Static; }
  void TakeOut() {
    if (object) object->GetWorld()->DestroyBody(object);
    object = nullptr;
  }
};

const char* FindFault(const Solid& solid) {
  if (!solid.pose.IsNearerThan(PhysicsLimits::kPlace)) return "its place";
  if (!solid.CanMove()) return nullptr;
  const RigidBody2D& body = *solid.body;
  if (!IsWithin(body.gravityScale, PhysicsLimits::kRate)) return "its gravity scale";
  if (!IsWithin(Vector2{body.linearDrag, body.angularDrag}, PhysicsLimits::kRate)) return "its drag";
  if (!IsWithin(body.velocity, PhysicsLimits::kRate) || !IsWithin(body.angularVelocity, PhysicsLimits::kRate))
    return "its velocity";
  return nullptr;
}

Part& PartOf(b2Fixture& fixture) { return *reinterpret_cast<Part*>(fixture.GetUserData().pointer); }
Solid& SolidOf(b2Fixture& fixture) { return *reinterpret_cast<Solid*>(fixture.GetBody()->GetUserData().pointer); }

struct LayerFilter : b2ContactFilter {
  bool ShouldCollide(b2Fixture* a, b2Fixture* b) override { return layerPairs.Get(PartOf(*a).layer, PartOf(*b).layer); }
};

// A surface that a body touches, and where. The normal points into the surface.
struct Touched : b2WorldManifold {
  Touched(const b2Contact& contact, const b2Body& body) : count(contact.GetManifold()->pointCount) {
    contact.GetWorldManifold(this);
    if (contact.GetFixtureB()->GetBody() == &body) normal = -normal;
  }
  bool LiesOn(const Touched& other) const {
    return std::all_of(points, points + count, [&](b2Vec2 point) {
      return std::abs(b2Dot(other.normal, point - other.points[0])) < kSeamDepth;
    });
  }
  int count;
};

// What touches a body only where the body stands on something else is no wall, but the seam between two floors.
struct SeamRules : b2ContactListener {
  void PreSolve(b2Contact* contact, const b2Manifold*) override {
    const b2Fixture &a = *contact->GetFixtureA(), &b = *contact->GetFixtureB();
    if (IsSeam(*contact, *a.GetBody(), b) || IsSeam(*contact, *b.GetBody(), a)) contact->SetEnabled(false);
  }
  static bool IsSeam(const b2Contact& contact, const b2Body& body, const b2Fixture& ground) {
    if (body.GetType() != b2_dynamicBody || ground.GetBody()->GetType() == b2_dynamicBody) return false;
    const Touched seam(contact, body);
    for (const b2ContactEdge* edge = body.GetContactList(); edge; edge = edge->next) {
      const b2Contact& other = *edge->contact;
      if (&other == &contact || !other.IsTouching() || edge->other->GetType() == b2_dynamicBody) continue;
      if (other.GetFixtureA()->IsSensor() || other.GetFixtureB()->IsSensor()) continue;
      const Touched floor(other, body);
      if (std::abs(b2Dot(floor.normal, seam.normal)) > kSameSide || !seam.LiesOn(floor)) continue;
      if (floor.LiesOn(seam)) continue;  // In a corner, what is small touches both surfaces where they meet.
      // Before a wall, what is widest at its foot touches it there alone, but a wall goes on above the floor.
      b2CircleShape above;
      above.m_p = seam.points[0] - 2 * kSeamDepth * floor.normal;
      above.m_radius = kSeamDepth;
      const b2Transform& place = ground.GetBody()->GetTransform();
      if (!b2TestOverlap(&above, 0, ground.GetShape(), 0, b2Transform({0, 0}, b2Rot(0)), place)) return true;
    }
    return false;
  }
};

// Calls with the area, the centre and the inertia for a unit of mass of each piece of the solid. Triggers weigh
// nothing, unless there is nothing else.
template <class Visit>
void VisitPieces(const Solid& solid, Visit visit) {
  const bool hasTriggersAlone = std::ranges::all_of(solid.parts, &Part::isTrigger);
  for (const Part& part : solid.parts) {
    if (part.isTrigger && !hasTriggersAlone) continue;
    const PlacedShape2D& shape = part.placed;
    if (shape.kind == ColliderShape2D::Kind::Polygon) {
      for (const Vector2* c = shape.points.data(); c != shape.points.data() + shape.points.size(); c += 3)
        visit(GetArea(c), (c[0] + c[1] + c[2]) / 3, GetSides(c).SqrMagnitude() / 36);
    } else {
      bool isCircle = shape.kind == ColliderShape2D::Kind::Circle;
      visit(shape.extents.x * shape.extents.y * (isCircle ? kPi : 4), shape.pose.position,
            shape.extents.SqrMagnitude() / (isCircle ? 4 : 3));
    }
  }
}

// A unit of area weighs 1. Box2D's own sums lose a small shape far from the body's origin to rounding, and end the
// program over it.
void SetMass(Solid& solid) {
  float mass = 0, inertia = 0;
  Vector2 center;
  VisitPieces(solid, [&](float area, Vector2 middle, float) {
    mass += area;
    center += middle * area;
  });
  if (mass == 0) {
    b2MassData point{1, {0, 0}, 0};
    return solid.object->SetMassData(&point);
  }
  center = center / mass;
  VisitPieces(solid, [&](float area, Vector2 middle, float own) {
    inertia += area * (own + (middle - center).SqrMagnitude());
  });
  // It is handed over as seen from the origin, and something must be left when that is taken back.
  float shift = mass * center.SqrMagnitude();
  b2MassData data{mass, ToBox(center), shift + std::max(inertia, shift * 1e-5f)};
  solid.object->SetMassData(&data);
}

// What is no number counts as 0.
float Limit(float value, float most) { return value > 0 ? std::min(value, most) : 0; }

// Returns the friction, the bounciness, and the speed below which what meets the part comes to rest in place of
// bouncing. What floats never rests.
std::tuple<float, float, float> SurfaceOf(const Solid& solid, const Part& part) {
  const bool floats = gravity == Vector2() ||
                      (solid.body && solid.body->kind == BodyKind2D::Dynamic && solid.body->gravityScale == 0);
  const float slowest = floats ? 0 : b2FixtureDef().restitutionThreshold;
  const auto& material = part.collider->material || !solid.body ? part.collider->material : solid.body->material;
  if (!material) return {PhysicsMaterial2D::kDefaultFriction, 0, slowest};
  return {Limit(material->friction, PhysicsLimits::kRate), Limit(material->bounciness, 1), slowest};
}

// Of a solid whose fixtures are those of its parts.
bool HasOtherSettings(const Solid& solid) {
  for (b2Fixture* fixture = solid.object->GetFixtureList(); fixture; fixture = fixture->GetNext())
    if (SurfaceOf(solid, PartOf(*fixture)) !=
        std::tuple(fixture->GetFriction(), fixture->GetRestitution(), fixture->GetRestitutionThreshold()))
      return true;
  return solid.body && solid.constraints != solid.body->constraints;
}

void AddFixtures(Solid& solid, Part& part) {
  auto add = [&](const b2Shape& shape) {
    b2FixtureDef fixture;
    fixture.shape = &shape;
    fixture.isSensor = part.isTrigger;
    fixture.userData.pointer = reinterpret_cast<uintptr_t>(&part);
    std::tie(fixture.friction, fixture.restitution, fixture.restitutionThreshold) = SurfaceOf(solid, part);
    solid.object->CreateFixture(&fixture);
  };
  const PlacedShape2D& placed = part.placed;
  if (placed.kind == ColliderShape2D::Kind::Circle) {
    b2CircleShape circle;
    circle.m_p = ToBox(placed.pose.position);
    circle.m_radius = placed.extents.x;
    add(circle);
  } else if (placed.kind == ColliderShape2D::Kind::Box) {
    b2PolygonShape box;
    box.SetAsBox(placed.extents.x, placed.extents.y, ToBox(placed.pose.position), placed.pose.angle);
    add(box);
  } else if (placed.kind == ColliderShape2D::Kind::Polygon) {
    for (size_t i = 0; i < placed.points.size(); i += 3) {
      b2Vec2 corners[] = {ToBox(placed.points[i]), ToBox(placed.points[i + 1]), ToBox(placed.points[i + 2])};
      b2PolygonShape triangle;
      triangle.Set(corners, 3);
      add(triangle);
    }
  } else {
    for (size_t i = 1; i < placed.points.size(); ++i) {
      b2EdgeShape edge;
      edge.SetTwoSided(ToBox(placed.points[i - 1]), ToBox(placed.points[i]));
      add(edge);
    }
  }
}

b2BodyType TypeOf(const Solid& solid) {
  if (!solid.CanMove()) return b2_staticBody;
  return solid.body->kind == BodyKind2D::Dynamic ? b2_dynamicBody : b2_kinematicBody;
}

// Keeps the bodies and colliders of the scenes in step with the simulation.
struct World {
  LayerFilter filter;
  SeamRules seams;
  b2World world{{0, 0}};
  b2Body* ground;  // what joints hold on to that have no second body
  uint32_t layersVersion = 0;
  SolidSet<Solid, Collider2D, RigidBody2D> solids;
  std::vector<Collider2D*> colliders;  // those that are active, in the order of their coming
  std::vector<SpringJoint2D*> springs;
  ContactLog<Collision2D, CollisionReceiver2D, TriggerReceiver2D> contacts;

  // It stays for good: components may leave it very late.
  static World& Get() {
    static World* world = new World;
    return *world;
  }

  World() {
    world.SetContactFilter(&filter);
    world.SetContactListener(&seams);
    b2BodyDef still;
    ground = world.CreateBody(&still);
  }

  void Update() {
    solids.Settle();
    bool layersChanged = std::exchange(layersVersion, layerPairs.GetVersion()) != layerPairs.GetVersion();
    // By index: a fault is logged, and who hears of that may make others.
    for (size_t i = 0; i < solids.GetSolids().size(); ++i) Update(*solids.GetSolids()[i], layersChanged);
  }

  void Update(Solid& solid, bool layersChanged) {
    if (solid.isStale || solid.version != solid.GetAnchor().GetVersion()) solid.pose = PoseOf(solid.GetAnchor());
    float tolerance = 1e-5f * (1 + solid.pose.position.Magnitude());
    solid.isStale |= layersChanged || !solid.object || solid.object->GetType() != TypeOf(solid);
    for (Part& part : solid.parts)
      solid.isStale |= part.Update([&](const Collider2D& c) { return Place(c, solid.pose); }, tolerance);
    if (LeaveOutIfWild(solid, FindFault(solid))) return;
    if (solid.isStale || HasOtherSettings(solid))
      Build(solid);
    else if (solid.version != solid.GetAnchor().GetVersion())
      Move(solid);
    if (solid.CanMove()) {
      SetMotion(solid);
    } else if (solid.body) {  // Who holds a body and lets it go again does not throw it.
      solid.velocity = solid.body->velocity = {};
      solid.angularVelocity = solid.body->angularVelocity = 0;
    }
  }

  void Build(Solid& solid) {
    solid.isStale = false;
    solid.version = solid.GetAnchor().GetVersion();
    b2BodyDef definition;
    definition.type = TypeOf(solid);
    definition.position = ToBox(solid.pose.position);
    definition.angle = solid.pose.angle;
    definition.linearVelocity = ToBox(solid.velocity);
    definition.angularVelocity = solid.angularVelocity * kDegToRad;
    if (solid.body) solid.constraints = solid.body->constraints;
    definition.fixedRotation = solid.body && solid.body->GetFixedRotation();
    definition.userData.pointer = reinterpret_cast<uintptr_t>(&solid);
    solid.TakeOut();
    solid.object = world.CreateBody(&definition);
    for (Part& part : solid.parts) AddFixtures(solid, part);
    SetMass(solid);
    solid.heldAt = FromBox(solid.object->GetWorldCenter());
  }

  // The scene has moved it. A kinematic body goes there in the next step, and takes along who stands on it.
  static void Move(Solid& solid) {
    solid.version = solid.GetAnchor().GetVersion();
    const float way = Distance(solid.pose.position, FromBox(solid.object->GetPosition()));
    const bool jumps = TypeOf(solid) != b2_kinematicBody || way > CarriedWay::kJump;
    if (jumps) solid.object->SetTransform(ToBox(solid.pose.position), solid.pose.angle);
    solid.heldAt = FromBox(solid.object->GetWorldCenter());
    solid.object->SetAwake(true);
    for (b2ContactEdge* edge = solid.object->GetContactList(); edge; edge = edge->next) edge->other->SetAwake(true);
    for (b2JointEdge* edge = solid.object->GetJointList(); edge; edge = edge->next) edge->other->SetAwake(true);
  }

  static void SetMotion(Solid& solid) {
    RigidBody2D& body = *solid.body;
    if (solid.object->GetGravityScale() != body.gravityScale) {
      solid.object->SetGravityScale(body.gravityScale);
      solid.object->SetAwake(true);
    }
    solid.object->SetLinearDamping(std::max(body.linearDrag, 0.0f));
    solid.object->SetAngularDamping(std::max(body.angularDrag, 0.0f));
    if (body.GetFixedRotation() && body.kind == BodyKind2D::Dynamic)
      solid.object->SetAngularVelocity(body.angularVelocity = 0);
    if (solid.velocity == body.velocity && solid.angularVelocity == body.angularVelocity) return;
    solid.object->SetLinearVelocity(ToBox(body.velocity));
    solid.object->SetAngularVelocity(body.angularVelocity * kDegToRad);
    solid.velocity = body.velocity;
    solid.angularVelocity = body.angularVelocity;
  }

  void SlowCarried(float seconds) {
    for (Solid* solid : solids.GetBodies()) {
      RigidBody2D& body = *solid->body;
      solid->carried.Follow(body.GetTransform()->GetPosition(), seconds);
      if (body.kind == BodyKind2D::Dynamic && solid->velocity == body.velocity)
        body.velocity = solid->carried.Slow({body.velocity.x, body.velocity.y, 0}).XY();
    }
  }

  // Joints are made anew for each step, so that they need not follow the bodies, which are built anew for many reasons.
  // Only a rod stays as long as it fits: Box2D remembers how hard it pulls, or a rope of several would stretch.
  void Simulate(float seconds) {
    std::vector<b2Joint*> last;
    for (b2Joint* joint = world.GetJointList(); joint; joint = joint->GetNext()) last.push_back(joint);
    std::vector<Solid*> led;
    for (auto& solid : solids.GetSolids()) {
      if (!solid->object) continue;
      if (TypeOf(*solid) == b2_dynamicBody) Hold(*solid);
      if (TypeOf(*solid) == b2_kinematicBody && Lead(*solid, seconds)) led.push_back(solid.get());
    }
    for (const SpringJoint2D* spring : springs) Join(*spring, last);
    for (b2Joint* joint : last) world.DestroyJoint(joint);
    world.Step(seconds, kVelocityRounds, kPositionRounds);
    for (Solid* solid : led) Arrive(*solid, seconds);
  }

  // Lends a body that the scene has moved the velocity that brings it there.
  static bool Lead(Solid& solid, float seconds) {
    const Vector2 pace = solid.carried.GetPace().XY(), way = solid.pose.position - FromBox(solid.object->GetPosition());
    const float turn = std::remainder(solid.pose.angle - solid.object->GetAngle(), 2 * kPi);
    if (pace == Vector2() && way == Vector2() && turn == 0) return false;
    solid.object->SetLinearVelocity(ToBox(solid.velocity + pace));
    solid.object->SetAngularVelocity(solid.angularVelocity * kDegToRad + turn / seconds);
    return true;
  }
  static void Arrive(Solid& solid, float seconds) {
    const float spin = solid.angularVelocity * kDegToRad;
    solid.object->SetLinearVelocity(ToBox(solid.velocity));
    solid.object->SetAngularVelocity(spin);
    solid.object->SetTransform(ToBox(solid.pose.position + solid.velocity * seconds),
                               solid.pose.angle + spin * seconds);
  }

  void Hold(const Solid& solid) {
    auto join = [&](auto joint) {
      joint.bodyA = ground;
      joint.bodyB = solid.object;
      joint.localAnchorA = ToBox(solid.heldAt);
      joint.localAnchorB = solid.object->GetLocalCenter();
      world.CreateJoint(&joint);
    };
    bool holdsX = solid.body->IsFrozen(Constraints2D::FreezePositionX);
    bool holdsY = solid.body->IsFrozen(Constraints2D::FreezePositionY);
    if (holdsX && holdsY) {
      join(b2RevoluteJointDef());
    } else if (holdsX || holdsY) {
      b2WheelJointDef rail;
      rail.localAxisA = holdsX ? b2Vec2(0, 1) : b2Vec2(1, 0);
      join(rail);
    }
  }

  // Takes a rod that is kept out of the list of the last joints.
  void Join(const SpringJoint2D& spring, std::vector<b2Joint*>& last) {
    auto objectOf = [&](const Ref<RigidBody2D>& body) {
      Solid* solid = solids.Find(body.Get());
      return solid ? solid->object : nullptr;
    };
    auto toWorld = [](const Component& on, Vector2 point) {
      return on.GetTransform()->TransformPoint({point.x, point.y, 0}).XY();
    };
    const Ref<RigidBody2D>& other = spring.connectedBody;
    b2Body *a = objectOf(spring.GetComponent<RigidBody2D>()), *b = other.IsNull() ? ground : objectOf(other);
    if (!a || !b || a == b) return;
    Vector2 from = toWorld(spring, spring.anchor),
            to = other ? toWorld(*other, spring.connectedAnchor) : spring.connectedAnchor;
    if (!IsWithin(from, PhysicsLimits::kPlace) || !IsWithin(to, PhysicsLimits::kPlace)) return;
    const float length = Limit(spring.distance, PhysicsLimits::kSize);
    b2DistanceJointDef joint;
    joint.collideConnected = true;
    if (spring.frequency > 0) {
      // Box2D lets no body pass the other anchor, so that one is moved away from it, along the spring.
      b2Vec2 way = ToBox(to - from);
      way.Normalize();
      joint.Initialize(a, b, ToBox(from), ToBox(to) + kSpringReach * way);
      joint.length = length + kSpringReach;
      joint.minLength = 0;
      joint.maxLength = b2_maxFloat;
      b2LinearStiffness(joint.stiffness, joint.damping, Limit(spring.frequency, kHighestFrequency),
                        Limit(spring.dampingRatio, 1), a, b);
    } else {
      const auto known = std::ranges::find_if(last, [&](b2Joint* each) {
        return each->GetType() == e_distanceJoint && each->GetBodyA() == a && each->GetBodyB() == b &&
               std::abs(static_cast<b2DistanceJoint*>(each)->GetMaxLength() - length) <= b2_linearSlop &&
               b2Distance(each->GetAnchorA(), ToBox(from)) < b2_linearSlop &&
               b2Distance(each->GetAnchorB(), ToBox(to)) < b2_linearSlop;
      });
      if (known != last.end()) {
        a->SetAwake(true);
        last.erase(known);
        return;
      }
      joint.Initialize(a, b, ToBox(from), ToBox(to));
      joint.length = joint.minLength = joint.maxLength = length;
    }
    world.CreateJoint(&joint);
  }

  void FollowGravity() {
    if (FromBox(world.GetGravity()) == gravity) return;
    world.SetGravity(ToBox(gravity));
    for (b2Body* body = world.GetBodyList(); body; body = body->GetNext()) body->SetAwake(true);
  }

  // Brings what the simulation has moved into the scenes.
  void Publish() {
    for (auto& solid : solids.GetSolids()) {
      if (!solid->CanMove() || !solid->object) continue;
      if (solid->object->IsAwake()) PutInScene(*solid);
      // Box2D stops those that fall asleep.
      solid->velocity = solid->body->velocity = FromBox(solid->object->GetLinearVelocity());
      solid->angularVelocity = solid->body->angularVelocity = solid->object->GetAngularVelocity() * kRadToDeg;
    }
    solids.PlaceThoseBelow(&IsSimulated, &PutInScene);
    for (Solid* solid : solids.GetBodies()) solid->carried.Leave(solid->GetAnchor().GetPosition());
  }
  static bool IsSimulated(const Solid& solid) { return solid.object && solid.object->GetType() == b2_dynamicBody; }

  // Puts a body's object where the simulation has it. Depth, and whatever turns the object out of the plane, stay as
  // they are.
  static void PutInScene(Solid& solid) {
    Transform& transform = *solid.body->GetTransform();
    // Kinematic ones go along with what they lie below.
    if (IsSimulated(solid) && solid.version != transform.GetVersion()) {
      solid.pose = PoseOf(transform);
      solid.version = transform.GetVersion();
    }
    const Pose2D pose{FromBox(solid.object->GetPosition()), solid.object->GetAngle()};
    if (pose.position == solid.pose.position && pose.angle == solid.pose.angle) return;
    const Quaternion turn = Quaternion::AngleAxis((pose.angle - solid.pose.angle) * kRadToDeg, Vector3::Forward());
    transform.SetPositionAndRotation({pose.position.x, pose.position.y, transform.GetPosition().z},
                                     turn * transform.GetRotation());
    solid.pose = pose;
    solid.version = transform.GetVersion();
  }

  void ReportContacts() {
    for (b2Contact* contact = world.GetContactList(); contact; contact = contact->GetNext()) {
      b2Fixture &a = *contact->GetFixtureA(), &b = *contact->GetFixtureB();
      if (!contact->IsTouching() || a.IsSensor() || b.IsSensor()) continue;
      b2WorldManifold manifold;
      contact->GetWorldManifold(&manifold);
      ContactPoint2D points[b2_maxManifoldPoints];
      size_t count = contact->GetManifold()->pointCount;
      for (size_t i = 0; i < count; ++i) points[i] = {FromBox(manifold.points[i]), -FromBox(manifold.normal)};
      contacts.Report(*PartOf(a).collider, *PartOf(b).collider, {points, count}, false);
    }
  }

  // Box2D looks at pairs with a dynamic body alone, but triggers also see kinematic ones.
  void ReportTriggers() {
    for (auto& solid : solids.GetSolids()) {
      if (!solid->object) continue;
      for (b2Fixture* fixture = solid->object->GetFixtureList(); fixture; fixture = fixture->GetNext())
        if (fixture->IsSensor()) ReportInside(*fixture);
    }
  }

  void ReportInside(b2Fixture& trigger) {
    struct Query : b2QueryCallback {
      std::vector<b2Fixture*> found;
      bool ReportFixture(b2Fixture* fixture) override {
        found.push_back(fixture);
        return true;
      }
    } query;
    b2AABB area;
    trigger.GetShape()->ComputeAABB(&area, trigger.GetBody()->GetTransform(), 0);
    world.QueryAABB(&query, area);
    for (b2Fixture* other : query.found) {
      if (&SolidOf(*other) == &SolidOf(trigger) || !(SolidOf(*other).CanMove() || SolidOf(trigger).CanMove())) continue;
      Collider2D &own = *PartOf(trigger).collider, &visitor = *PartOf(*other).collider;
      bool isSecondReport = other->IsSensor() && own.GetInstanceID() > visitor.GetInstanceID();
      if (isSecondReport || !filter.ShouldCollide(&trigger, other)) continue;
      if (b2TestOverlap(trigger.GetShape(), 0, other->GetShape(), 0, trigger.GetBody()->GetTransform(),
                        other->GetBody()->GetTransform()))
        contacts.Report(own, visitor, {}, true);
    }
  }

  void Step() {
    if (solids.IsEmpty() && contacts.IsEmpty()) return;
    const float seconds = Time::GetPhysicsStep();
    FollowGravity();
    SlowCarried(seconds);
    Update();
    Simulate(seconds);
    ReportContacts();
    ReportTriggers();
    Publish();
    contacts.Send();
  }
};

const MainLoop::OwnStep step(MainLoop::kPhysicsUpdate, MainLoop::kPhysicsWaits,
                             {"Physics2D", [] { World::Get().Step(); }});

}  // namespace

const std::vector<Collider2D*>& Collider2D::GetActive() { return World::Get().colliders; }
void Collider2D::Enter() {
  World::Get().solids.Add(*this);
  World::Get().colliders.push_back(this);
}
void Collider2D::Leave() {
  World::Get().solids.Remove(*this);
  std::erase(World::Get().colliders, this);
}
void Collider2D::OnParentChanged() { World::Get().solids.Move(*this); }
void RigidBody2D::Enter() { World::Get().solids.Add(*this); }
void RigidBody2D::Leave() { World::Get().solids.Remove(*this); }
void SpringJoint2D::Enter() { World::Get().springs.push_back(this); }
void SpringJoint2D::Leave() { std::erase(World::Get().springs, this); }

Vector2 Physics2D::GetGravity() { return gravity; }
void Physics2D::SetGravity(Vector2 newGravity) {
  if (!IsWithin(newGravity, PhysicsLimits::kRate)) throw ArgumentOutOfRangeException("gravity");
  gravity = newGravity;
}
LayerPairs& Physics2D::GetLayerPairs() { return layerPairs; }

}  // namespace rt
