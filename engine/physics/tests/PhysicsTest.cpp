#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/SceneManager.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace rt {

// Notes what its object is told: "floor enter box".
class ContactEar : public Behaviour, public CollisionReceiver, public TriggerReceiver {
  RT_OBJECT(ContactEar)
  static inline std::vector<std::string> heard;
  static inline Ref<Collision> last;
  bool isQuiet = false;  // about contacts that last
  void Note(const char* what, const std::string& other) { heard.push_back(GetName() + " " + what + " " + other); }
  void OnCollisionEnter(const Ref<Collision>& c) override {
    last = c;
    Note("hits", c->object->GetName());
  }
  void OnCollisionStay(const Ref<Collision>& c) override {
    if (!isQuiet) Note("touches", c->object->GetName());
  }
  void OnCollisionExit(const Ref<Collision>& c) override { Note("leaves", c->object->GetName()); }
  void OnTriggerEnter(const Ref<Collider>& c) override { Note("sees enter", c->GetName()); }
  void OnTriggerStay(const Ref<Collider>& c) override {
    if (!isQuiet) Note("sees", c->GetName());
  }
  void OnTriggerExit(const Ref<Collider>& c) override { Note(c ? "sees leave" : "sees end", c->GetName()); }
};

RT_CLASS(ContactEar, RT_BASES(Behaviour, CollisionReceiver, TriggerReceiver));

struct OtherTransform : Transform {
  RT_LOCAL_OBJECT(OtherTransform, Transform)
};

struct PhysicsTest : testing::Test {
  using Heard = std::vector<std::string>;
  TestLoop loop;
  PhysicsTest() { ContactEar::heard.clear(); }
  ~PhysicsTest() {
    ContactEar::last = nullptr;
    SceneManager::Reset();
    Physics::SetGravity({0, -9.81f, 0});
    for (int i = 0; i < 32; ++i)
      for (int j = 0; j < 32; ++j) Physics::GetLayerPairs().Set(i, j, true);
  }
  static Ref<BoxCollider> Box(const std::string& name, Vector3 position, Vector3 size = Vector3::One()) {
    auto object = New<SceneObject>(name);
    object->GetTransform()->SetPosition(position);
    auto box = object->AddComponent<BoxCollider>();
    box->SetSize(size);
    return box;
  }
  static Ref<BoxCollider> Listen(const Ref<BoxCollider>& box) {
    box->GetSceneObject()->AddComponent<ContactEar>()->isQuiet = true;
    return box;
  }
  static Ref<RigidBody> Body(const Ref<BoxCollider>& box, bool isKinematic = false) {
    auto body = box->GetSceneObject()->AddComponent<RigidBody>();
    body->isKinematic = isKinematic;
    return body;
  }
  static Heard Take() { return std::exchange(ContactEar::heard, {}); }
  static Heard HitNames(const Ray& ray, float distance = Physics::kEndless,
                        uint32_t layers = Physics::kDefaultRayLayers) {
    Heard names;
    for (const RayHit& hit : Physics::RaycastAll(ray, distance, layers)) names.push_back(hit.collider->GetName());
    std::sort(names.begin(), names.end());
    return names;
  }
};

namespace {
// A square from (0, 0) to (1, 1) that faces -z, in two sub-meshes.
Ref<Mesh> Square() {
  auto mesh = New<Mesh>();
  mesh->SetVertices(std::vector<Vector3>{{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}});
  mesh->SetUVs(0, std::vector<Vector2>{{0, 0}, {0, 1}, {1, 1}, {1, 0}});
  mesh->SetSubMeshCount(2);
  mesh->SetTriangles(std::vector{0, 1, 2}, 0);
  mesh->SetTriangles(std::vector{0, 2, 3}, 1);
  return mesh;
}
// Two triangles that span a pyramid on the plane y = 0.
Ref<Mesh> OpenPyramid() {
  auto mesh = New<Mesh>();
  mesh->SetVertices(std::vector<Vector3>{{-1, 0, -1}, {1, 0, -1}, {1, 0, 1}, {-1, 0, 1}, {0, 1, 0}});
  mesh->SetTriangles(std::vector{0, 4, 1, 2, 4, 3});
  return mesh;
}
Ref<MeshCollider> Meshed(const std::string& name, Ref<Mesh> mesh, Vector3 position) {
  auto collider = New<SceneObject>(name)->AddComponent<MeshCollider>();
  collider->mesh = mesh;
  collider->GetTransform()->SetPosition(position);
  return collider;
}
}  // namespace

TEST_F(PhysicsTest, ARayTellsWhereOnAMeshItLands) {
  auto sheet = Meshed("sheet", Square(), {0, 0, 5});
  sheet->GetTransform()->SetLocalScale({-4, 2, 1});
  Ray ray{{-3, 0.5f, 0}, {0, 0, 1}};
  auto hit = Physics::Raycast(ray);
  ASSERT_TRUE(hit);
  EXPECT_EQ(hit->triangleIndex, 1);
  EXPECT_LT(Distance(hit->textureCoord, Vector2{0.75f, 0.25f}), 1e-5f);
  EXPECT_EQ(hit->textureCoord2, hit->textureCoord);
  EXPECT_LT(Distance(hit->normal, Vector3{0, 0, -1}) + std::abs(hit->distance - 5), 1e-5f);
  EXPECT_TRUE(Physics::Raycast({{-2, 1, 0}, {0, 0, 1}})) << "on the seam";
  EXPECT_FALSE(Physics::Raycast({{-3, 0.5f, 9}, {0, 0, -1}})) << "from behind";
  EXPECT_FALSE(Physics::Raycast(ray, 4.9f));

  sheet->mesh->SetUVs(1, std::vector<Vector2>{{0, 0}, {0, 2}, {2, 2}, {2, 0}});
  EXPECT_LT(Distance(Physics::Raycast(ray)->lightmapCoord, Vector2{1.5f, 0.5f}), 1e-5f);
  sheet->mesh->SetTriangles({}, 1);
  EXPECT_FALSE(Physics::Raycast(ray));
  sheet->mesh = Square();
  EXPECT_TRUE(Physics::Raycast(ray));
  sheet->mesh = nullptr;
  EXPECT_FALSE(Physics::Raycast(ray));
  LogCapture log;
  sheet->mesh = Square();
  sheet->mesh->SetVertices(std::vector<Vector3>{{0, 0, 0}, {0, NAN, 0}, {1, 1, 0}, {1, 0, 0}});
  EXPECT_FALSE(Physics::Raycast(ray));
}

TEST_F(PhysicsTest, AHullComesToRestOnTriangles) {
  auto floor = Meshed("floor", Square(), {-4, 0, -7});
  floor->GetTransform()->SetLocalScale({10, 10, 1});
  floor->GetTransform()->SetRotation(Quaternion::Euler(90, 0, 0));
  floor->GetSceneObject()->AddComponent<ContactEar>()->isQuiet = true;
  auto piece = Meshed("piece", OpenPyramid(), {0, 1, 0});
  piece->convex = true;
  piece->GetSceneObject()->AddComponent<RigidBody>();
  loop.Pass(3);
  EXPECT_NEAR(piece->GetTransform()->GetPosition().y, 0, 0.03f);
  EXPECT_EQ(Take().at(0), "floor hits piece");
  floor->mesh = nullptr;
  loop.Pass(1);
  EXPECT_LT(piece->GetTransform()->GetPosition().y, -2);
}

TEST_F(PhysicsTest, OverlapsAndClosestPointsFollowTheShapes) {
  auto box = Box("box", {10, 0, 0}, {2, 2, 4});
  box->GetTransform()->SetRotation(Quaternion::Euler(0, 90, 0));
  auto ball = New<SceneObject>("ball")->AddComponent<SphereCollider>();
  auto shell = Meshed("shell", OpenPyramid(), {20, 0, 0}), hull = Meshed("hull", OpenPyramid(), {30, 0, 0});
  hull->convex = true;
  auto rod = New<SceneObject>("rod")->AddComponent<CapsuleCollider>();
  rod->GetTransform()->SetPosition({40, 0, 0});
  rod->GetTransform()->SetLocalScale({2, 1, 1});
  rod->SetDirection(0);
  struct Case {
    Ref<Collider> collider;
    Vector3 from, closest;
  };
  std::vector<Ref<Collider>> found;
  for (const Case& c : {Case{box, {13, 2, 0}, {12, 1, 0}}, Case{box, {11, 0, 0}, {11, 0, 0}},
                        Case{ball, {0.6f, 0.8f, 0}, {0.3f, 0.4f, 0}}, Case{shell, {20, 0, 0.2f}, {20, 0.4f, 0.6f}},
                        Case{hull, {30, 0.2f, 0}, {30, 0.2f, 0}}, Case{hull, {30, -1, 0}, {30, 0, 0}},
                        Case{rod, {41, 2, 0}, {41, 0.5f, 0}}, Case{rod, {42.1f, 0.8f, 0}, {41.8f, 0.4f, 0}}}) {
    SCOPED_TRACE(c.collider->GetName());
    EXPECT_LT(Distance(c.collider->ClosestPoint(c.from), c.closest), 1e-4f);
    float gap = Distance(c.from, c.closest);
    Physics::OverlapSphereInto(found, 8, c.from, gap + 0.01f);
    EXPECT_TRUE(found == std::vector{c.collider});
    Physics::OverlapSphereInto(found, 8, c.from, gap - 0.01f);
    EXPECT_TRUE(found.empty());
  }
  Physics::OverlapSphereInto(found, 3, {}, 100);
  EXPECT_EQ(found.size(), 3u);
  ball->GetSceneObject()->SetLayer(4);
  Physics::OverlapSphereInto(found, 8, {}, 100, 1 << 4);
  EXPECT_EQ(found.size(), 1u);
}

TEST_F(PhysicsTest, ACollidersNeighboursAreFoundByTheirShapes) {
  auto region = New<SceneObject>("region")->AddComponent<SphereCollider>();
  region->SetRadius(1);
  region->SetIsTrigger(true);
  auto near = Box("near", {1.4f, 0, 0}), corner = Box("corner", {1.3f, 1.3f, 0});
  auto shell = Meshed("shell", OpenPyramid(), {0, -0.9f, 0});
  Box("far", {3, 0, 0});
  std::vector<Ref<Collider>> found;
  auto names = [&](float gap, size_t limit = 8) {
    Physics::OverlapColliderInto(found, limit, region, gap);
    std::vector<std::string> names;
    for (auto& collider : found) names.push_back(collider->GetName());
    std::ranges::sort(names);
    return names;
  };
  EXPECT_EQ(names(0), (std::vector<std::string>{"near", "shell"}));
  EXPECT_EQ(names(0.2f), (std::vector<std::string>{"corner", "near", "shell"}));
  EXPECT_EQ(names(0.2f, 2).size(), 2u);
  near->GetSceneObject()->SetLayer(4);
  Physics::OverlapColliderInto(found, 8, region, 0, 1 << 4);
  EXPECT_TRUE(found == (std::vector<Ref<Collider>>{near}));
}

TEST_F(PhysicsTest, ARayHitsAllInItsWay) {
  Box("near", {0, 0, 5});
  Box("far", {0, 0, 30000}, {100, 100, 2});
  Box("beside", {3, 0, 5});
  Box("hidden", {0, 0, 8})->GetSceneObject()->SetLayer(2);
  Box("around", {0, 0, 0}, {3, 3, 3});
  Box("off", {0, 0, 7})->SetEnabled(false);
  auto trigger = Box("trigger", {0, 0, 9});
  trigger->SetIsTrigger(true);
  Ray ray{{0.2f, 0, 0}, {0, 0, 1}};
  EXPECT_EQ(HitNames(ray), (Heard{"far", "near", "trigger"}));
  EXPECT_EQ(HitNames(ray, 6), (Heard{"near"}));
  EXPECT_EQ(HitNames(ray, 100, 1u << 2), (Heard{"hidden"}));

  EXPECT_EQ(Physics::Raycast(ray)->collider->GetName(), "near");
  EXPECT_FALSE(Physics::Raycast(ray, 4));

  auto hits = Physics::RaycastAll(ray, 6);
  EXPECT_NEAR(hits[0].distance, 4.5f, 1e-4f);
  EXPECT_NEAR((hits[0].point - Vector3{0.2f, 0, 4.5f}).Magnitude(), 0, 1e-4f);
  EXPECT_NEAR((hits[0].normal - Vector3{0, 0, -1}).Magnitude(), 0, 1e-3f);
}

TEST_F(PhysicsTest, RaysAreExactInAWideWorld) {
  Box("mountain", {90000, 0, 0});
  Box("bead", {0, 0, 5}, Vector3::One() * 0.02f);
  auto ball = New<SceneObject>("ball");
  ball->GetTransform()->SetPosition({3, 0, 5});
  ball->AddComponent<SphereCollider>();
  EXPECT_EQ(HitNames({{0.009f, 0, 0}, {0, 0, 1}}), (Heard{"bead"}));
  EXPECT_EQ(HitNames({{0.011f, 0, 0}, {0, 0, 1}}), Heard());
  auto hit = Physics::Raycast({{3.3f, 0, 0}, {0, 0, 1}});
  ASSERT_TRUE(hit);
  EXPECT_NEAR(hit->distance, 4.6f, 1e-4f);
  EXPECT_NEAR((hit->normal - Vector3{0.6f, 0, -0.8f}).Magnitude(), 0, 1e-4f);
  EXPECT_FALSE(Physics::Raycast({{3.355f, 0.355f, 0}, {0, 0, 1}})) << "just past it";
  EXPECT_FALSE(Physics::Raycast({{3, 0, 4.6f}, {0, 0, 1}})) << "from the inside";

  // Onto a table at a flat angle, with a direction that is no unit long.
  Box("table", {0, -10.5f, 50}, {10, 1, 20})->GetTransform()->SetRotation(Quaternion::Euler(0, 0, 180));
  hit = Physics::Raycast({{1, -9.5f, 0}, {0, -1, 100}});
  ASSERT_TRUE(hit);
  EXPECT_NEAR((hit->point - Vector3{1, -10, 50}).Magnitude(), 0, 1e-3f);
  EXPECT_NEAR(hit->distance, 50.0025f, 1e-3f);
  EXPECT_NEAR(hit->normal.y, 1, 1e-5f);
}

TEST_F(PhysicsTest, CapsulesAreRoundAtTheirEndsOnly) {
  auto rod = New<SceneObject>("rod")->AddComponent<CapsuleCollider>();
  rod->SetHeight(4);
  rod->GetTransform()->SetRotation(Quaternion::Euler(0, 0, 90));
  EXPECT_LT(Distance(rod->GetBounds().extents, {2, 0.5f, 0.5f}), 1e-5f);
  struct Case {
    Ray ray;
    float distance;  // negative: it misses
  };
  for (const Case& c : {Case{{{1.4f, 0, -5}, {0, 0, 1}}, 4.5f}, Case{{{1.8f, 0, -5}, {0, 0, 1}}, 4.6f},
                        Case{{{1.9f, 0.4f, -5}, {0, 0, 1}}, -1}, Case{{{9, 0, 0}, {-1, 0, 0}}, 7},
                        Case{{{9, 0.6f, 0}, {-1, 0, 0}}, -1}, Case{{{1.7f, 0, 0}, {1, 0, 0}}, -1}}) {
    auto hit = Physics::Raycast(c.ray);
    EXPECT_NEAR(hit ? hit->distance : -1, c.distance, 1e-4f) << c.ray.origin.x;
  }
  rod->GetSceneObject()->AddComponent<RigidBody>();
  Box("floor", {0, -2, 0}, {20, 1, 20});
  loop.Pass(2);
  EXPECT_NEAR(rod->GetTransform()->GetPosition().y, -1, 0.02f);
}

TEST_F(PhysicsTest, ASweptBodyMeetsWhatARayMisses) {
  Box("beside", {0.9f, 0, 5});
  Box("ahead", {0, 0, 8});
  Box("around", {0, 0, -0.4f});
  Box("behind", {0, 0, -3});
  Box("above", {0, 2, 6});
  auto sheet = Meshed("sheet", Square(), {-0.5f, -0.5f, 12});
  Ray ray{{}, {0, 0, 1}};
  std::vector<RayHit> hits;
  struct Case {
    SweptShape shape;
    Heard names;
  };
  for (const Case& c :
       {Case{SweptCapsule{0.3f}, {"ahead", "around", "sheet"}},
        Case{SweptCapsule{0.5f}, {"ahead", "around", "beside", "sheet"}},
        Case{SweptCapsule{0.3f, {}, {0, 1.4f, 0}}, {"above", "ahead", "around", "sheet"}},
        Case{SweptBox{{0.35f, 0.1f, 0.1f}}, {"ahead", "around", "sheet"}},
        Case{SweptBox{{0.35f, 0.1f, 0.35f}, Quaternion::Euler(0, 45, 0)}, {"ahead", "around", "beside", "sheet"}}}) {
    Physics::SweepInto(hits, 8, c.shape, ray);
    Heard names;
    for (const RayHit& hit : hits) names.push_back(hit.collider->GetName());
    std::ranges::sort(names);
    EXPECT_EQ(names, c.names);
  }
  Physics::SweepInto(hits, 2, SweptCapsule{0.5f}, ray);
  EXPECT_EQ(hits.size(), 2u);

  auto first = Physics::Sweep(SweptCapsule{0.5f}, ray);
  ASSERT_TRUE(first);
  EXPECT_EQ(first->collider->GetName(), "around");
  EXPECT_EQ(first->distance, 0);
  EXPECT_EQ(first->normal, Vector3(0, 0, -1));
  first = Physics::Sweep(SweptCapsule{0.25f}, {{0, 0, 2}, {0, 0, 1}});
  ASSERT_TRUE(first);
  EXPECT_NEAR(first->distance, 5.25f, 0.01f);
  EXPECT_LT(Distance(first->point, {0, 0, 7.5f}), 0.02f);
  EXPECT_LT(Distance(first->normal, {0, 0, -1}), 0.01f);
  EXPECT_FALSE(Physics::Sweep(SweptCapsule{0.25f}, {{0, 0, 2}, {0, 0, 1}}, 5));
  EXPECT_FALSE(Physics::Sweep(SweptCapsule{NAN}, ray));
}

TEST_F(PhysicsTest, ABodyAtRestSleepsUntilItIsWoken) {
  Box("floor", {0, -1, 0}, {20, 1, 20});
  auto body = Body(Box("box", {}));
  loop.Pass(1);
  EXPECT_FALSE(body->IsSleeping());
  loop.Pass(4);
  EXPECT_TRUE(body->IsSleeping());
  body->WakeUp();
  loop.Pass(0.1);
  EXPECT_FALSE(body->IsSleeping());
  // What the scene moves as it likes does not fly off when it is let go.
  body->isKinematic = true;
  for (int i = 0; i < 10; ++i) {
    body->GetTransform()->SetPosition({i * 0.2f, 3, 0});
    loop.Step();
  }
  body->velocity = {};
  body->isKinematic = false;
  loop.Pass(0.1);
  EXPECT_EQ(body->velocity.x, 0);
  EXPECT_LT(body->velocity.y, 0);
}

TEST_F(PhysicsTest, SlowIsNotAtRest) {
  Box("floor", {0, -1, 0}, {20, 1, 20});
  auto balloon = Body(Box("balloon", {0, 5, 0})), fish = Body(Box("fish", {0, 9, 0})), stone = Body(Box("stone", {}));
  balloon->useGravity = fish->useGravity = false;
  balloon->velocity = {0.2f, 0, 0};
  balloon->angularVelocity = {0, 0.3f, 0};
  for (int i = 0; i < 300; ++i) {
    fish->velocity = {0.2f, 0, 0};
    loop.Step();
  }
  for (auto& body : {balloon, fish}) EXPECT_NEAR(body->GetTransform()->GetPosition().x, 1, 0.02f) << body->GetName();
  EXPECT_NEAR(balloon->angularVelocity.y, 0.3f, 0.01f);

  // One that sleeps stands, and the same velocity as before moves it again.
  ASSERT_TRUE(stone->IsSleeping());
  EXPECT_EQ(stone->velocity, Vector3());
  fish->velocity = {};
  loop.Pass(3);
  ASSERT_TRUE(fish->IsSleeping());
  fish->velocity = {0.04f, 0, 0};
  loop.Pass(1);
  EXPECT_NEAR(fish->GetTransform()->GetPosition().x, 1.04f, 0.02f);
}

TEST_F(PhysicsTest, ABodyBelowAnotherMovesByItself) {
  for (bool isChildFirst : {false, true}) {
    SCOPED_TRACE(isChildFirst);
    auto child = Box("child", {0, 0, 0}), parent = Box("parent", {5, 0, 0});
    for (auto& box : isChildFirst ? std::array{child, parent} : std::array{parent, child}) Body(box);
    child->GetTransform()->SetParent(parent->GetTransform());
    auto shelf = Box("shelf", {0, -2, 0}, {2, 1, 2});
    loop.Pass(4);
    EXPECT_LT(parent->GetTransform()->GetPosition().y, -50);
    EXPECT_NEAR(child->GetTransform()->GetPosition().y, -1, 0.02f) << "asleep on the shelf, while its parent falls on";

    parent->GetComponent<RigidBody>()->isKinematic = true;
    parent->GetTransform()->SetPosition({5, 0, 0});
    loop.Step();
    parent->GetTransform()->SetPosition({9, 0, 0});
    const float x = child->GetTransform()->GetPosition().x;
    EXPECT_EQ(HitNames({{x, 99, 0}, {0, -1, 0}}), Heard{"child"}) << "a script takes it along";
    for (auto& box : {child, parent, shelf}) box->GetSceneObject()->DestroyImmediate();
  }
}

TEST_F(PhysicsTest, TwoBodiesOfOneObjectHoldNobodyUp) {
  auto ball = New<SceneObject>("ball");
  ball->AddComponent<SphereCollider>();
  for (float speed : {1.f, -1.f}) ball->AddComponent<RigidBody>()->velocity = {speed, 0, 0};
  loop.Pass(0.1);
  EXPECT_TRUE(ball);
}

TEST_F(PhysicsTest, ThingsSlideOverTheSeamsOfAMesh) {
  std::vector<Vector3> vertices;
  std::vector<int> triangles;
  constexpr int kSide = 12;
  for (int i = 0; i < kSide * kSide; ++i) {
    const float x = float(i / kSide), z = float(i % kSide) - 5;
    const int first = int(vertices.size());
    for (Vector3 corner : {Vector3{x, 0, z}, {x, 0, z + 1}, {x + 1, 0, z + 1}, {x + 1, 0, z}})
      vertices.push_back(corner);
    for (int corner : {0, 1, 2, 0, 2, 3}) triangles.push_back(first + corner);
  }
  auto mesh = New<Mesh>();
  mesh->SetVertices(vertices);
  mesh->SetTriangles(triangles);
  auto sheet = Meshed("sheet", mesh, {});
  sheet->GetTransform()->SetLocalScale({-1, 1, 2});  // it lies beside the table
  Box("table", {6, -0.5f, 0}, {12, 1, 24});
  auto send = [&](float side) {
    auto box = Box("box", {side * 2, 0.51f, 0.3f});
    Body(box)->velocity = {side * 7, 0, 0};
    float highest = 0;
    for (int i = 0; i < 150; ++i) {
      loop.Step();
      highest = std::max(highest, box->GetTransform()->GetPosition().y);
    }
    EXPECT_LT(highest, 0.515f);
    return std::abs(box->GetTransform()->GetPosition().x);
  };
  EXPECT_NEAR(send(-1), send(1), 0.3f);

  // An edge that sticks out is still one: a ball rolls down over the sheet's border.
  auto ball = New<SceneObject>("ball")->AddComponent<SphereCollider>();
  ball->GetTransform()->SetPosition({-11.5f, 0.5f, 4.3f});
  ball->GetSceneObject()->AddComponent<RigidBody>()->velocity = {-1, 0, 0};
  loop.Pass(2);
  EXPECT_LT(ball->GetTransform()->GetPosition().y, -1);
}

TEST_F(PhysicsTest, RaysSeeChangesAtOnce) {
  auto box = Box("box", {0, 0, 5});
  Ray ray{{0, 0, 0}, {0, 0, 1}};
  EXPECT_EQ(HitNames(ray).size(), 1u);
  box->GetTransform()->SetPosition({2, 0, 5});
  EXPECT_EQ(HitNames(ray).size(), 0u);
  box->SetSize({5, 1, 1});
  EXPECT_EQ(HitNames(ray).size(), 1u);
  box->GetTransform()->SetLocalScale({0.1f, 1, 1});
  EXPECT_EQ(HitNames(ray).size(), 0u);
  box->SetCenter({-20, 0, 0});
  EXPECT_EQ(HitNames(ray).size(), 1u);
  box->GetSceneObject()->SetActive(false);
  EXPECT_EQ(HitNames(ray).size(), 0u);
}

TEST_F(PhysicsTest, RaysSeeChangesOfWhatHasRestedLong) {
  auto house = New<SceneObject>("house"), room = New<SceneObject>("room");
  auto box = Box("box", {0, 0, 5});
  const Ref<SceneObject> object = box->GetSceneObject();
  room->GetTransform()->SetParent(house->GetTransform());
  object->GetTransform()->SetParent(room->GetTransform());
  auto ball = object->AddComponent<SphereCollider>();
  constexpr uint32_t kWithoutWater = ~(1u << 4);
  auto countHits = [&] { return Physics::RaycastAll({{0, 0, 0}, {0, 0, 1}}, 100, kWithoutWater).size(); };

  auto move = [](const Ref<SceneObject>& what, float x) { what->GetTransform()->SetPosition({x, 0, 0}); };
  auto moveBoth = [&](float x) {
    box->SetCenter({x, 0, 0});
    ball->SetCenter({x, 0, 0});
  };
  const std::function<void(bool)> changes[] = {
      [&](bool away) { move(house, away ? 9 : 0); },
      [&](bool away) { move(room, away ? 9 : 0); },
      [&](bool away) { object->SetLayer(away ? 4 : 0); },
      [&](bool away) { moveBoth(away ? 9 : 0); },
      [&](bool away) { moveBoth(away ? NAN : 0); },
      // Another transform takes the place of the one that was watched.
      [&](bool away) {
        if (away) object->AddComponent<OtherTransform>();
        object->GetTransform()->SetPosition({away ? 9.0f : 0, 0, 5});
      },
      [&](bool away) { move(house, away ? 9 : 0); },
  };
  for (int round = 0; round < 2; ++round) {
    for (size_t i = 0; i < std::size(changes); ++i) {
      SCOPED_TRACE(i);
      EXPECT_EQ(countHits(), 2u);
      changes[i](true);
      EXPECT_EQ(countHits(), 0u);
      changes[i](false);
    }
  }
  EXPECT_EQ(countHits(), 2u);
  DestroyImmediate(ball);
  EXPECT_EQ(countHits(), 1u);
}

TEST_F(PhysicsTest, BoundsOfATurnedBox) {
  auto box = Box("box", {1, 2, 3}, {2, 4, 6});
  box->SetCenter({1, 0, 0});
  box->GetTransform()->SetRotation(Quaternion::Euler(0, 90, 0));
  Bounds bounds = box->GetBounds();
  EXPECT_NEAR((bounds.center - Vector3{1, 2, 2}).Magnitude(), 0, 1e-5f);
  EXPECT_NEAR((bounds.GetSize() - Vector3{6, 4, 2}).Magnitude(), 0, 1e-5f);
}

TEST_F(PhysicsTest, ABodyFallsOntoTheFloorAndRests) {
  Listen(Box("floor", {0, -0.5f, 0}, {10, 1, 10}));
  auto box = Listen(Box("box", {0, 1, 0}));
  auto body = Body(box);
  loop.Pass(0.1);
  EXPECT_LT(body->velocity.y, -0.5f);
  loop.Pass(4);
  EXPECT_NEAR(box->GetTransform()->GetPosition().y, 0.5f, 0.02f);
  EXPECT_EQ(Take(), (Heard{"floor hits box", "box hits floor"})) << "one contact, however long it rests";
  // Both sides of the contact, the box being told last: its normal leads away from the floor.
  EXPECT_FALSE(ContactEar::last->body);
  EXPECT_EQ(ContactEar::last->object->GetName(), "floor");
  ASSERT_FALSE(ContactEar::last->contacts.empty());
  EXPECT_GT(ContactEar::last->contacts[0].normal.y, 0.99f);

  SceneObject::Find("floor")->DestroyImmediate();
  loop.Pass(1);
  EXPECT_LT(box->GetTransform()->GetPosition().y, -1) << "wakes when the floor goes";
  EXPECT_EQ(Take(), (Heard{"box leaves floor"}));
}

TEST_F(PhysicsTest, NothingFallsThroughAThinFloor) {
  auto sheet = Meshed("sheet", Square(), {-50, 0, -50});
  sheet->GetTransform()->SetLocalEulerAngles({90, 0, 0});
  sheet->GetTransform()->SetLocalScale({100, 100, 1});
  Box("plate", {100, -0.01f, 0}, {100, 0.02f, 100});
  Box("water", {0, 1, 0}, {300, 0.1f, 100})->SetIsTrigger(true);
  auto ghost = Box("ghost", {0, 2, 20});
  ghost->GetSceneObject()->SetLayer(7);
  Physics::GetLayerPairs().Set(0, 7, false);
  Body(ghost)->velocity = {0, -30, 0};
  std::vector<Ref<RigidBody>> toys;
  for (int i = 0; i < 60; ++i) {
    auto ball = New<SceneObject>("ball")->AddComponent<SphereCollider>();
    ball->SetRadius(0.05f + 0.05f * float(i % 3));
    auto card = Box("card", {}, {0.3f, 0.02f, 0.4f});
    for (const Ref<Collider>& toy : {Ref<Collider>(ball), Ref<Collider>(card)}) {
      toy->GetTransform()->SetPosition({i % 2 * 100 - 30 + float(i), 2 + 0.07f * float(i), toy == card ? 5.f : 0});
      toys.push_back(toy->GetSceneObject()->AddComponent<RigidBody>());
      toys.back()->velocity = {float(i % 5), -0.5f * float(i), 0};
    }
  }
  loop.Pass(2);
  for (const auto& toy : toys) EXPECT_GT(toy->GetTransform()->GetPosition().y, -0.02f) << toy->GetName();
  EXPECT_LT(ghost->GetTransform()->GetPosition().y, -20) << "its layer does not touch the floor's";
}

TEST_F(PhysicsTest, ACarriedBodyFallsFromTheHandAndAThrownOneFlies) {
  Physics::GetLayerPairs().Set(0, 0, false);
  auto carried = Body(Box("carried", {0, 5, 0})), thrown = Body(Box("thrown", {0, 5, 0})),
       wrapping = Body(Box("wrapping", {0, 5, 0})), flat = Body(Box("flat", {0, 5, 0}));
  for (double frame : {1 / 60.0, 1 / 12.0}) {
    wrapping->useGravity = flat->useGravity = false;
    wrapping->velocity = flat->velocity = {3, 0, 0};
    const float before = flat->GetTransform()->GetPosition().x;
    for (int i = 0; i < 60; ++i) {
      for (auto& body : {carried, thrown}) body->GetTransform()->SetPosition({0.01f * float(i), 5, 0});
      const Vector3 place = flat->GetTransform()->GetPosition();
      flat->GetTransform()->SetPosition({place.x, place.y, 0.1f * float(i % 2)});
      if (i % 8 == 0) wrapping->GetTransform()->SetPosition({-10, 5, 0});
      loop.Step(frame);
    }
    thrown->GetTransform()->SetPosition({0, 5, 0});
    thrown->velocity = {0, 8, 0};
    loop.Step(frame);
    EXPECT_GT(carried->velocity.y, -1.8f);
    EXPECT_GT(thrown->velocity.y, 6);
    EXPECT_EQ(wrapping->velocity.x, 3);
    EXPECT_NEAR(flat->GetTransform()->GetPosition().x - before, 3 * 61 * frame, 0.15);
  }
}

TEST_F(PhysicsTest, ARiderStaysOnItsPlatformAtEveryFrameRate) {
  for (int rate : {30, 60, 90}) {
    auto platform = Box("platform", {0, 0, 0}, {9, 1, 9}), rider = Box("rider", {0, 1, 0});
    Body(platform, true);
    Body(rider);
    for (int i = 0; i < 10 * rate; ++i) {
      platform->GetTransform()->SetPosition({2 - 2 * std::cos(float(i) / float(rate)), 0, 0});
      loop.Step(1.0 / rate);
    }
    EXPECT_NEAR(rider->GetTransform()->GetPosition().x, platform->GetTransform()->GetPosition().x, 0.1f) << rate;
    for (auto& box : {platform, rider}) box->GetSceneObject()->DestroyImmediate();
  }
}

TEST_F(PhysicsTest, ABodyThatGrowsInItsSleepComesOutOfTheFloor) {
  Box("floor", {0, -0.5f, 0}, {9, 1, 9});
  auto toy = Body(Box("toy", {0, 0.5f, 0}));
  loop.Pass(3);
  ASSERT_TRUE(toy->IsSleeping());
  toy->GetTransform()->SetLocalScale({2, 2, 2});
  loop.Pass(3);
  EXPECT_NEAR(toy->GetTransform()->GetPosition().y, 1, 0.05f);
}

TEST_F(PhysicsTest, ABallThatRollsLandsOnce) {
  auto ball = New<SceneObject>("ball")->AddComponent<SphereCollider>();
  ball->GetTransform()->SetPosition({0, 0.6f, 0});
  ball->GetSceneObject()->AddComponent<ContactEar>()->isQuiet = true;
  ball->GetSceneObject()->AddComponent<RigidBody>()->velocity = {1, 0, 0};
  Box("floor", {0, -0.5f, 0}, {200, 1, 100});
  loop.Pass(5);
  EXPECT_EQ(Take(), Heard{"ball hits floor"});
}

TEST_F(PhysicsTest, ABodyThatWasCaughtIsLetGoAtRest) {
  auto body = Body(Box("ball", {0, 50, 0}));
  loop.Pass(1);
  EXPECT_LT(body->velocity.y, -9);
  body->isKinematic = true;
  loop.Pass(0.1);
  EXPECT_EQ(body->velocity, Vector3());
  body->isKinematic = false;
  loop.Pass(0.1);
  EXPECT_NEAR(body->velocity.y, -1, 0.3f);
}

TEST_F(PhysicsTest, ContactsLastStepByStep) {
  Physics::SetGravity({});
  auto box = Box("box", {0, 0.5f, 0});
  Box("floor", {0, -0.5f, 0}, {10, 1, 10})->GetSceneObject()->AddComponent<ContactEar>();
  auto body = Body(box);
  loop.Step(0.02);
  loop.Step(0.02);
  loop.Step(0.02);
  EXPECT_EQ(Take(), (Heard{"floor hits box", "floor touches box", "floor touches box"}));
  body->velocity = {0, 10, 0};
  loop.Pass(0.1);
  EXPECT_EQ(Take().back(), "floor leaves box");
}

TEST_F(PhysicsTest, TriggersReportWhoIsInside) {
  auto zone = Listen(Box("zone", {0, 0, 0}, {4, 4, 4}));
  zone->SetIsTrigger(true);
  Box("static", {0, 0, 0});
  auto visitor = Listen(Box("visitor", {10, 0, 0}));
  loop.Pass(0.1);
  EXPECT_EQ(Take(), Heard()) << "nobody moves";
  Body(visitor, true);
  visitor->GetTransform()->SetPosition({1, 0, 0});
  loop.Pass(0.1);
  EXPECT_EQ(Take(), (Heard{"zone sees enter visitor", "visitor sees enter zone"}));
  visitor->GetTransform()->SetPosition({10, 0, 0});
  loop.Pass(0.1);
  EXPECT_EQ(Take(), (Heard{"zone sees leave visitor", "visitor sees leave zone"}));
  visitor->GetTransform()->SetPosition({1, 0, 0});
  loop.Pass(0.1);
  Take();
  visitor->GetSceneObject()->DestroyImmediate();
  loop.Pass(0.1);
  EXPECT_EQ(Take(), (Heard{"zone sees end visitor"}));
}

TEST_F(PhysicsTest, AFloorThatBecomesATriggerEndsTheContact) {
  auto floor = Box("floor", {0, -2, 0}, {10, 4, 10});
  auto ear = floor->GetSceneObject()->AddComponent<ContactEar>();
  Body(Box("box", {0, 0.5f, 0}));
  loop.Pass(0.1);
  floor->SetIsTrigger(true);
  ear->isQuiet = true;
  Take();
  loop.Pass(0.1);
  EXPECT_EQ(Take(), (Heard{"floor leaves box", "floor sees enter box"}));
  ear->isQuiet = false;
  loop.Step(0.02);
  EXPECT_EQ(Take(), (Heard{"floor sees box"}));
}

TEST_F(PhysicsTest, LayersThatDoNotMeet) {
  Box("floor", {0, -0.5f, 0}, {10, 1, 10})->GetSceneObject()->SetLayer(31);
  auto box = Box("box", {0, 0.6f, 0});
  Body(box);
  Physics::GetLayerPairs().Set(0, 31, false);
  EXPECT_FALSE(Physics::GetLayerPairs().Get(31, 0));
  loop.Pass(1);
  EXPECT_LT(box->GetTransform()->GetPosition().y, -1);
  Physics::GetLayerPairs().Set(31, 0, true);
  box->GetTransform()->SetPosition({0, 0.6f, 0});
  loop.Pass(1);
  EXPECT_NEAR(box->GetTransform()->GetPosition().y, 0.5f, 0.02f);
  EXPECT_THROW(Physics::GetLayerPairs().Set(0, 32, true), ArgumentOutOfRangeException);
}

TEST_F(PhysicsTest, CollidersBelowABodyMoveWithIt) {
  Box("floor", {0, -0.5f, 0}, {20, 1, 20});
  auto top = Box("top", {0, 3, 0});
  auto leg = Box("leg", {0, 2, 0}, {0.5f, 1, 0.5f});
  leg->GetTransform()->SetParent(top->GetTransform());
  auto body = Body(top);
  EXPECT_EQ(leg->GetAttachedBody(), body);
  loop.Pass(3);
  EXPECT_GT(top->GetTransform()->GetPosition().y, 1) << "stands on its leg, or lies on it";
  for (const RayHit& hit : Physics::RaycastAll({{0, 10, 0}, {0, -1, 0}}))
    EXPECT_EQ(hit.transform, hit.collider->GetName() == "floor" ? hit.collider->GetTransform() : top->GetTransform());

  leg->GetTransform()->SetParent(nullptr);
  EXPECT_FALSE(leg->GetAttachedBody());
  leg->GetTransform()->SetPosition({5, 5, 0});
  loop.Pass(0.5);
  EXPECT_EQ(leg->GetTransform()->GetPosition(), (Vector3{5, 5, 0})) << "on its own it stands still";
}

TEST_F(PhysicsTest, WrongNumbersDoNoHarm) {
  auto lost = Box("lost", {NAN, 0, 0});
  Body(lost);
  auto flat = Box("flat", {0, 0, 5}, {1, 1, 0});
  auto light = Body(flat);
  light->mass = 0;
  light->useGravity = false;
  loop.Pass(0.1);
  EXPECT_EQ(HitNames({{0, 0, 0}, {0, 0, 1}}), (Heard{"flat"}));
  EXPECT_TRUE(HitNames({{NAN, 0, 0}, {0, 0, 1}}).empty());
  lost->GetTransform()->SetPosition({0, 0, 3});
  EXPECT_EQ(HitNames({{0, 0, 0}, {0, 0, 1}}), (Heard{"flat", "lost"}));
}

TEST_F(PhysicsTest, WildThingsAreNamedOnceAndLeftOut) {
  using Spoil = void (*)(BoxCollider&, RigidBody&);
  const Spoil cases[] = {
      [](BoxCollider& box, RigidBody&) {
        box.SetSize({NAN, 1, 1});
      },
      [](BoxCollider& box, RigidBody&) {
        box.SetSize({1, 1e30f, 1});
      },
      [](BoxCollider& box, RigidBody&) {
        box.SetCenter({0, 0, INFINITY});
      },
      [](BoxCollider& box, RigidBody&) {
        box.GetTransform()->SetPosition({1e30f, 0, 0});
      },
      [](BoxCollider&, RigidBody& body) { body.mass = NAN; },
      [](BoxCollider&, RigidBody& body) { body.velocity.x = 1e38f; },
  };
  Box("floor", {0, -0.5f, 0}, {10, 1, 10});
  auto box = Box("box", {0, 0.5f, 0});
  Body(box);
  for (const Spoil& spoil : cases) {
    SCOPED_TRACE(&spoil - cases);
    LogCapture log;
    auto wild = Box("wild", {0, 1.5f, 0});
    spoil(*wild, *Body(wild));
    loop.Pass(0.1);
    EXPECT_EQ(HitNames({{0, 9, 0}, {0, -1, 0}}), (Heard{"box", "floor"}));
    EXPECT_NEAR(box->GetTransform()->GetPosition().y, 0.5f, 0.02f);
    ASSERT_EQ(log.Lines(LogType::Error).size(), 1u);
    EXPECT_NE(log.Lines(LogType::Error)[0].find("wild"), std::string::npos);
    wild->GetSceneObject()->DestroyImmediate();
  }
  EXPECT_THROW(Physics::SetGravity({0, NAN, 0}), ArgumentOutOfRangeException);
}

}  // namespace rt
