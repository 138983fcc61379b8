#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/graphics/Mesh.h"
#include "engine/physics/Physics2D.h"
#include "engine/physics/SpringJoint2D.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/SceneManager.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace rt {

class ContactEar2D : public Behaviour, public CollisionReceiver2D, public TriggerReceiver2D {
  RT_OBJECT(ContactEar2D)
  static inline std::vector<std::string> heard;
  static inline Ref<Collision2D> last;
  int touches = 0, visits = 0;  // steps in which they lasted
  void Note(const char* what, const std::string& other) { heard.push_back(GetName() + " " + what + " " + other); }
  void OnCollisionEnter(const Ref<Collision2D>& c) override {
    last = c;
    Note("hits", c->object->GetName());
  }
  void OnCollisionStay(const Ref<Collision2D>&) override { ++touches; }
  void OnTriggerStay(const Ref<Collider2D>&) override { ++visits; }
  void OnCollisionExit(const Ref<Collision2D>& c) override { Note("leaves", c->object->GetName()); }
  void OnTriggerEnter(const Ref<Collider2D>& c) override { Note("sees enter", c->GetName()); }
  void OnTriggerExit(const Ref<Collider2D>& c) override { Note("sees leave", c->GetName()); }
};

RT_CLASS(ContactEar2D, RT_BASES(Behaviour, CollisionReceiver2D, TriggerReceiver2D));

struct Physics2DTest : testing::Test {
  using Heard = std::vector<std::string>;
  TestLoop loop;
  Physics2DTest() { ContactEar2D::heard.clear(); }
  ~Physics2DTest() {
    ContactEar2D::last = nullptr;
    SceneManager::Reset();
    Physics2D::GetLayerPairs().Set(0, 0, true);
  }
  static Ref<BoxCollider2D> Box(const std::string& name, Vector3 position, Vector2 size = Vector2::One()) {
    auto object = New<SceneObject>(name);
    object->GetTransform()->SetPosition(position);
    object->AddComponent<ContactEar2D>();
    auto box = object->AddComponent<BoxCollider2D>();
    box->size = size;
    return box;
  }
  static Ref<RigidBody2D> Body(Vector3 position) {
    return Box("body", position)->GetSceneObject()->AddComponent<RigidBody2D>();
  }
  static Vector3 PlaceOf(const Ref<Component>& thing) { return thing->GetTransform()->GetPosition(); }
  static Heard Take() { return std::exchange(ContactEar2D::heard, {}); }
};

TEST_F(Physics2DTest, DragAndConstraintsHoldBodiesBack) {
  auto slowed = Body({0, 0, 0}), railed = Body({20, 0, 0}), hung = Body({40, 0, 0}), pinned = Body({60, 0, 0});
  slowed->linearDrag = slowed->angularDrag = 5;
  railed->constraints = Constraints2D::FreezePositionY;
  hung->constraints = Constraints2D::FreezePositionX;
  hung->SetFixedRotation(true);
  pinned->constraints = Constraints2D::FreezePosition;
  for (auto& body : {slowed, railed, hung, pinned}) {
    body->velocity = {1, 0};
    body->angularVelocity = 45;
  }
  loop.Pass(2);
  EXPECT_NEAR(slowed->velocity.y, -9.81f / 5, 0.01f);
  EXPECT_NEAR(slowed->angularVelocity, 0, 0.1f);
  EXPECT_LT(Distance(PlaceOf(railed), {22, 0, 0}), 0.05f);
  EXPECT_NEAR(PlaceOf(hung).x, 40, 0.01f);
  EXPECT_LT(PlaceOf(hung).y, -15);
  EXPECT_EQ(hung->GetTransform()->GetEulerAngles().z, 0);
  EXPECT_LT(Distance(PlaceOf(pinned), {60, 0, 0}), 0.01f);
  EXPECT_NEAR(pinned->GetTransform()->GetEulerAngles().z, 90, 2);
}

TEST_F(Physics2DTest, MaterialsCountAlsoWhenTheyChange) {
  Box("floor", {0, -0.5f, 0}, {100, 1});
  auto slider = Body({0, 0.52f, 0}), ball = Body({-10, 3, 0});
  slider->material = New<PhysicsMaterial2D>();
  slider->material->friction = 0;
  slider->velocity = {2, 0};
  ball->material = slider->material;
  (ball->GetComponent<Collider2D>()->material = New<PhysicsMaterial2D>())->bounciness = 1;
  loop.Pass(1);
  EXPECT_NEAR(slider->velocity.x, 2, 0.01f);
  EXPECT_GT(ball->velocity.y, 3);
  slider->material->friction = 1;
  loop.Pass(1);
  EXPECT_NEAR(slider->velocity.x, 0, 0.01f);
}

TEST_F(Physics2DTest, APolygonHasHolesAndALoopIsClosed) {
  auto frame = New<SceneObject>("frame")->AddComponent<PolygonCollider2D>();
  frame->GetTransform()->SetPosition({10, 0, 0});
  frame->GetTransform()->SetLocalScale({-1, 1, 1});
  frame->paths = {
      {{-3, -3}, {3, -3}, {3, 3}, {-3, 3}}, {{-2, -2}, {2, -2}, {2, 2}, {-2, 2}}, {{0, 0}, {NAN, 1}, {1, 1}}};
  Ref<Mesh> mesh = frame->CreateMesh();
  frame->paths.back() = {{0, 0}, {1, 0}, {0.5f, 0.0001f}};  // a sliver
  float area = 0;
  auto vertices = mesh->GetVertices();
  auto corners = mesh->GetTriangles();
  for (size_t i = 0; i < corners.size(); i += 3)
    area -=
        Cross(vertices[corners[i + 1]] - vertices[corners[i]], vertices[corners[i + 2]] - vertices[corners[i]]).z / 2;
  EXPECT_FLOAT_EQ(area, 20);
  for (Bounds bounds : {mesh->GetBounds(), frame->GetBounds()})
    EXPECT_TRUE(bounds.center == (Vector3{10, 0, 0}) && bounds.extents == (Vector3{3, 3, 0}));
  EXPECT_TRUE(frame->Contains({12.5f, 0, 0}) && !frame->Contains({10, 1, 0}) && !frame->Contains({14, 0, 0}));

  auto chain = New<SceneObject>("chain")->AddComponent<EdgeCollider2D>();
  chain->points = {{-2, -2}, {-2, 2}, {2, 2}, {2, -2}};
  chain->loop = true;
  auto inHole = Body({10, 1, 0}), inChain = Body({});
  auto wedge = New<SceneObject>("wedge")->AddComponent<PolygonCollider2D>();
  wedge->paths = {{{9, 4}, {11, 4}, {10, 5}}};
  wedge->GetSceneObject()->AddComponent<RigidBody2D>();
  loop.Pass(2);
  EXPECT_NEAR(PlaceOf(inHole).y, -1.5f, 0.03f);
  EXPECT_NEAR(PlaceOf(inChain).y, -1.5f, 0.03f);
  EXPECT_NEAR(PlaceOf(wedge).y, -1, 0.03f);
}

TEST_F(Physics2DTest, ABodyThatWasHeldIsLetGoAtRest) {
  auto body = Body({0, 50, 0});
  loop.Pass(1);
  EXPECT_LT(body->velocity.y, -9);
  body->kind = BodyKind2D::Static;
  loop.Pass(0.1);
  body->kind = BodyKind2D::Dynamic;
  loop.Pass(0.1);
  EXPECT_NEAR(body->velocity.y, -1, 0.3f);
}

TEST_F(Physics2DTest, ASpringCarriesItsBodyUntilTheOtherOneIsDeleted) {
  auto hook = Body({0, 5, 0}), weight = Body({0, 3, 0});
  hook->kind = BodyKind2D::Kinematic;
  auto spring = weight->GetSceneObject()->AddComponent<SpringJoint2D>();
  spring->connectedBody = hook;
  spring->distance = 3;
  spring->dampingRatio = 1;
  loop.Pass(3);
  EXPECT_NEAR(PlaceOf(weight).y, 2 - 9.81f / (4 * kPi * kPi), 0.02f);
  hook->Delete();
  EXPECT_FALSE(hook->GetSceneObject());
  loop.Pass(1);
  EXPECT_LT(PlaceOf(weight).y, -2);
}

TEST_F(Physics2DTest, ARopeOfRodsKeepsItsLength) {
  auto link = Body({});
  link->kind = BodyKind2D::Static;
  for (int i = 1; i <= 9; ++i) {
    auto next = New<SceneObject>("link")->AddComponent<RigidBody2D>();
    next->GetTransform()->SetPosition({0, -0.5f * float(i), 0});
    next->GetSceneObject()->AddComponent<CircleCollider2D>()->radius = i == 9 ? 0.35f : 0.1f;
    auto rod = next->GetSceneObject()->AddComponent<SpringJoint2D>();
    rod->connectedBody = std::exchange(link, next);
    rod->distance = 0.5f;
    rod->frequency = 0;
  }
  loop.Pass(5);
  EXPECT_NEAR(PlaceOf(link).y, -4.5f, 0.1f);
  link->GetComponent<SpringJoint2D>()->distance = 1;
  loop.Pass(3);
  EXPECT_NEAR(PlaceOf(link).y, -5, 0.1f);
  link->GetComponent<SpringJoint2D>()->SetEnabled(false);
  loop.Pass(1);
  EXPECT_LT(PlaceOf(link).y, -8);
}

TEST_F(Physics2DTest, ALanternThatRestsGoesWithItsHook) {
  auto hook = Body({}), lantern = Body({0, -2, 0});
  hook->kind = BodyKind2D::Static;
  auto rod = hook->GetSceneObject()->AddComponent<SpringJoint2D>();
  rod->connectedBody = lantern;
  rod->distance = 2;
  rod->frequency = 0;
  loop.Pass(2);
  hook->GetTransform()->SetPosition({0, 3, 0});
  loop.Pass(2);
  EXPECT_NEAR(PlaceOf(lantern).y, 1, 0.1f);
}

TEST_F(Physics2DTest, WhatFloatsSwingsThroughItsPlaceAndBouncesHoweverSlow) {
  auto leaf = Body({}), bubble = Body({20, 0, 0});
  leaf->gravityScale = bubble->gravityScale = 0;
  auto spring = leaf->GetSceneObject()->AddComponent<SpringJoint2D>();
  spring->distance = 0;
  leaf->GetTransform()->SetPosition({-2, 0, 0});
  Box("wall", {21.2f, 0, 0});
  bubble->material = New<PhysicsMaterial2D>();
  bubble->material->bounciness = 1;
  bubble->velocity = {0.5f, 0};
  loop.Pass(0.5);
  EXPECT_GT(PlaceOf(leaf).x, 1.5f) << "half a swing later";
  loop.Pass(0.5);
  EXPECT_LT(PlaceOf(leaf).x, -1);
  EXPECT_NEAR(bubble->velocity.x, -0.5f, 0.01f);
}

TEST_F(Physics2DTest, ABodyFallsOntoTheFloorAndRests) {
  auto floor = Box("floor", {0, -0.5f, 3}, {10, 1});
  auto box = Box("box", {0, 1, 7});
  box->GetTransform()->SetRotation(Quaternion::Euler(0, 180, 0));
  auto body = box->GetSceneObject()->AddComponent<RigidBody2D>();
  loop.Pass(3);
  Vector3 place = box->GetTransform()->GetPosition();
  EXPECT_NEAR(place.y, 0.5f, 0.03f);
  EXPECT_EQ(place.z, 7);
  EXPECT_NEAR(box->GetTransform()->GetForward().z, -1, 1e-3f) << "still turned away";
  EXPECT_EQ(Take(), (Heard{"floor hits box", "box hits floor"}));
  EXPECT_FALSE(ContactEar2D::last->body);
  ASSERT_FALSE(ContactEar2D::last->contacts.empty());
  EXPECT_GT(ContactEar2D::last->contacts[0].normal.y, 0.99f);

  body->velocity = {0, 5};
  loop.Pass(0.2);
  EXPECT_EQ(Take(), (Heard{"floor leaves box", "box leaves floor"}));
  floor->GetTransform()->SetPosition({0, -9, 0});
  loop.Pass(2);
  EXPECT_LT(box->GetTransform()->GetPosition().y, -1);
}

TEST_F(Physics2DTest, AWalkerPassesTheSeamsOfFlatGroundButNoStep) {
  for (bool isPolygon : {false, true}) {
    const float ground = isPolygon ? 50 : 0;
    if (isPolygon) {
      auto polygon = New<SceneObject>("ground")->AddComponent<PolygonCollider2D>();
      polygon->paths = {{{0, 50}, {0.9f, 50}, {3.1f, 50}, {4.7f, 50}, {9.2f, 50}, {30, 50}, {30, 48}, {0, 48}}};
    } else {
      for (int x = 0; x < 30; ++x) Box("tile", {float(x) + 0.5f, -0.5f, 0});
    }
    Box("step", {20, ground + 0.1f, 0}, {1, 0.2f});
    for (float width : {0.3f, 0.6f, 1.f, 1.2f}) {
      auto walker = Box("walker", {1, ground + 0.5f, 0}, {width, 1})->GetSceneObject()->AddComponent<RigidBody2D>();
      walker->SetFixedRotation(true);
      for (int i = 0; i < 480; ++i) {
        walker->velocity.x = 2 + 2 * width;
        loop.Step();
      }
      EXPECT_NEAR(PlaceOf(walker).x, 19.5f - width / 2, 0.05f) << width;
      walker->GetSceneObject()->DestroyImmediate();
    }
  }
}

TEST_F(Physics2DTest, WhatIsWidestAtItsFootStaysBeforeAWall) {
  Box("floor", {0, -0.5f, 0}, {20, 1});
  Box("wall", {-5, 1.5f, 0}, {2, 3});
  New<SceneObject>("thin wall")->AddComponent<EdgeCollider2D>()->points = {{4, 0}, {4, 3}};
  for (float side : {-1.f, 1.f}) {
    auto bell = New<SceneObject>("bell")->AddComponent<PolygonCollider2D>();
    bell->paths = {{{-0.5f, 0}, {0.5f, 0}, {0.2f, 1}, {-0.2f, 1}}};
    auto body = bell->GetSceneObject()->AddComponent<RigidBody2D>();
    body->SetFixedRotation(true);
    for (int i = 0; i < 240; ++i) {
      body->velocity.x = side * 3;
      loop.Step();
      ASSERT_LT(side * PlaceOf(body).x, 3.52f);
    }
  }
}

TEST_F(Physics2DTest, WhatIsSmallStaysInACorner) {
  Box("floor", {0, -0.5f, 0}, {4, 1});
  Box("wall", {0, 1, 0}, {1, 4});
  std::vector<Ref<RigidBody2D>> crumbs;
  for (float size : {0.02f, 0.04f, 0.1f}) {
    auto ball = New<SceneObject>("ball")->AddComponent<CircleCollider2D>();
    ball->GetTransform()->SetPosition({-1, size, 0});
    ball->radius = size / 2;
    crumbs.push_back(ball->GetSceneObject()->AddComponent<RigidBody2D>());
    crumbs.push_back(Box("crumb", {-1.2f, size, 0}, {size, size})->GetSceneObject()->AddComponent<RigidBody2D>());
  }
  for (int i = 0; i < 120; ++i) {
    for (auto& crumb : crumbs) crumb->velocity.x = 2;
    loop.Step();
  }
  for (auto& crumb : crumbs) EXPECT_TRUE(PlaceOf(crumb).y > 0 && PlaceOf(crumb).x < -0.49f) << crumb->GetName();
}

TEST_F(Physics2DTest, ACarriedBodyFallsFromTheHand) {
  auto body = Body({0, 5, 0});
  for (int i = 0; i < 180; ++i) {
    body->GetTransform()->SetPosition({0.01f * float(i), 5, 0});
    loop.Step();
  }
  EXPECT_GT(body->velocity.y, -0.5f);
}

TEST_F(Physics2DTest, WhatTheSceneMovesTakesAlongAndKicksButDoesNotFlingWhenItJumps) {
  auto platform = Body({0, 0, 0}), rider = Body({0, 1, 0}), leg = Body({-20, 0, 0}), ball = Body({-18.8f, 0, 0});
  platform->kind = leg->kind = BodyKind2D::Kinematic;
  platform->GetComponent<BoxCollider2D>()->size = {3, 1};
  ball->gravityScale = 0;
  for (int i = 1; i <= 120; ++i) {
    platform->GetTransform()->SetPosition({0.01f * float(i), 0, 0});
    leg->GetTransform()->SetPosition({-20 + 0.05f * float(std::min(i, 20)), 0, 0});
    loop.Step();
    ASSERT_EQ(PlaceOf(platform), (Vector3{0.01f * float(i), 0, 0}));
  }
  EXPECT_LT(Distance(PlaceOf(rider), PlaceOf(platform) + Vector3{0, 1, 0}), 0.1f);
  EXPECT_EQ(platform->velocity, Vector2());
  EXPECT_GT(ball->velocity.x, 2);
  platform->GetTransform()->SetPosition({50, 0, 0});
  loop.Step();
  EXPECT_LT(rider->velocity.Magnitude(), 2);
}

TEST_F(Physics2DTest, TriggersSeeKinematicBodiesAndEachOther) {
  auto zone = Box("zone", {0, 0, 0}, {4, 4});
  zone->isTrigger = true;
  Box("static", {0, 0, 0});
  auto visitor = Box("visitor", {10, 0, 0});
  visitor->isTrigger = true;
  auto body = visitor->GetSceneObject()->AddComponent<RigidBody2D>();
  body->kind = BodyKind2D::Kinematic;
  loop.Pass(0.1);
  EXPECT_EQ(Take(), Heard());
  visitor->GetTransform()->SetPosition({2, 0, 0});
  loop.Pass(0.1);
  EXPECT_EQ(Take(), (Heard{"zone sees enter visitor", "visitor sees enter zone"}));
  body->velocity = {20, 0};
  loop.Pass(0.5);
  EXPECT_NEAR(visitor->GetTransform()->GetPosition().x, 12, 0.5f);
  EXPECT_EQ(Take(), (Heard{"zone sees leave visitor", "visitor sees leave zone"}));
}

TEST_F(Physics2DTest, TriggersWeighNothing) {
  Box("floor", {0, -1, 0}, {50, 1});
  auto guard = Box("guard", {0, 0, 0}), sight = Box("sight", {3, 0.5f, 0}, {4, 2});
  sight->isTrigger = true;
  sight->GetTransform()->SetParent(guard->GetTransform());
  guard->GetSceneObject()->AddComponent<RigidBody2D>();
  loop.Pass(2);
  EXPECT_GT(guard->GetTransform()->GetUp().y, 0.99f);
}

TEST_F(Physics2DTest, ABodyBelowAnotherMovesByItself) {
  for (bool isChildFirst : {false, true}) {
    SCOPED_TRACE(isChildFirst);
    auto first = Body({0, 0, 0}), second = Body({5, 0, 0});
    const auto &child = isChildFirst ? first : second, &parent = isChildFirst ? second : first;
    parent->angularVelocity = 90;
    child->GetTransform()->SetParent(parent->GetTransform());
    auto shelf = Box("shelf", PlaceOf(child) + Vector3{0, -2, 0}, {2, 1});
    loop.Pass(3);
    EXPECT_LT(PlaceOf(parent).y, -30);
    EXPECT_NEAR(PlaceOf(child).y, -1, 0.03f);
    EXPECT_EQ(child->velocity, Vector2());
    EXPECT_GT(child->GetTransform()->GetUp().y, 0.99f);
    for (const Ref<Component>& each : {Ref<Component>(parent), Ref<Component>(shelf)})
      each->GetSceneObject()->DestroyImmediate();
  }
}

TEST_F(Physics2DTest, ACircleStaysRoundUnderAnyScale) {
  auto wheel = New<SceneObject>("wheel")->AddComponent<CircleCollider2D>();
  wheel->GetTransform()->SetLocalScale({4, 1, 1});
  auto box = Body({0, 4, 0});
  box->SetFixedRotation(true);
  loop.Pass(2);
  EXPECT_NEAR(PlaceOf(box).y, 2.5f, 0.03f);
  EXPECT_TRUE(wheel->Contains({0, 1.9f, 0}) && !wheel->Contains({0, 2.1f, 0}) && !wheel->Contains({1.5f, 1.5f, 0}));
}

TEST_F(Physics2DTest, ContactsLastStepByStep) {
  Box("floor", {0, -0.5f, 0}, {10, 1});
  Box("zone", {0, 0, 0}, {4, 4})->isTrigger = true;
  auto box = Box("box", {0, 0.5f, 0});
  box->GetSceneObject()->AddComponent<RigidBody2D>();
  for (int step = 0; step < 100; ++step) loop.Step(0.02);  // it falls asleep on the way
  EXPECT_EQ(box->GetComponent<ContactEar2D>()->touches, 99);
  EXPECT_EQ(box->GetComponent<ContactEar2D>()->visits, 99);
}

TEST_F(Physics2DTest, ASmallShapeFarFromItsBodyFalls) {
  for (float offset : {30.0f, 77.7f, 123.4f, 1000.0f}) {
    auto crumb = New<SceneObject>("crumb")->AddComponent<CircleCollider2D>();
    crumb->radius = 0.01f;
    crumb->offset = {offset, 0};
    crumb->GetSceneObject()->AddComponent<RigidBody2D>();
    loop.Pass(1);
    EXPECT_NEAR(crumb->GetTransform()->GetPosition().y, -5, 0.3f) << offset;
  }
}

TEST_F(Physics2DTest, WildThingsAreNamedOnceAndLeftOut) {
  using Spoil = void (*)(BoxCollider2D&, RigidBody2D&);
  const Spoil cases[] = {
      [](BoxCollider2D& box, RigidBody2D&) { box.size.x = NAN; },
      [](BoxCollider2D& box, RigidBody2D&) { box.size.y = 1e30f; },
      [](BoxCollider2D& box, RigidBody2D&) { box.offset.x = INFINITY; },
      [](BoxCollider2D& box, RigidBody2D&) {
        box.GetTransform()->SetPosition({1e30f, 0, 0});
      },
      [](BoxCollider2D&, RigidBody2D& body) { body.gravityScale = NAN; },
      [](BoxCollider2D&, RigidBody2D& body) { body.angularVelocity = 1e38f; },
  };
  Box("floor", {0, -0.5f, 0}, {10, 1});
  auto box = Box("box", {0, 0.5f, 0});
  box->GetSceneObject()->AddComponent<RigidBody2D>();
  for (const Spoil& spoil : cases) {
    SCOPED_TRACE(&spoil - cases);
    LogCapture log;
    auto wild = Box("wild", {0, 1.5f, 0});
    spoil(*wild, *wild->GetSceneObject()->AddComponent<RigidBody2D>());
    loop.Pass(0.1);
    EXPECT_NEAR(box->GetTransform()->GetPosition().y, 0.5f, 0.03f);
    ASSERT_EQ(log.Lines(LogType::Error).size(), 1u);
    EXPECT_NE(log.Lines(LogType::Error)[0].find("wild"), std::string::npos);
    wild->GetSceneObject()->DestroyImmediate();
  }
  EXPECT_THROW(Physics2D::SetGravity({0, NAN}), ArgumentOutOfRangeException);
}

TEST_F(Physics2DTest, ALineOfEdgesIsOneColliderThatFollowsItsPoints) {
  auto line = New<SceneObject>("line")->AddComponent<EdgeCollider2D>();
  line->GetTransform()->SetLocalScale({1, 2, 1});
  line->points = {{-3, -0.5f}, {0, -0.5f}, {0, -0.5f}, {3, -0.5f}};
  auto box = Box("box", {0, 1, 0});
  box->GetSceneObject()->AddComponent<RigidBody2D>();
  loop.Pass(2);
  EXPECT_NEAR(box->GetTransform()->GetPosition().y, -0.5f, 0.03f);
  EXPECT_EQ(Take(), Heard{"box hits line"});
  line->points.clear();
  loop.Pass(1);
  EXPECT_LT(box->GetTransform()->GetPosition().y, -2);
}

TEST_F(Physics2DTest, LayersFlatShapesAndWrongNumbers) {
  Box("floor", {0, -0.5f, 0}, {10, 0});
  auto box = Box("box", {0, 1, 0});
  box->GetSceneObject()->AddComponent<RigidBody2D>();
  Physics2D::GetLayerPairs().Set(0, 0, false);
  Box("lost", {NAN, 0, 0})->GetSceneObject()->AddComponent<RigidBody2D>();
  loop.Pass(1);
  EXPECT_LT(box->GetTransform()->GetPosition().y, -1);
  Physics2D::GetLayerPairs().Set(0, 0, true);
  box->GetTransform()->SetPosition({0, 1, 0});
  loop.Pass(1.5);
  EXPECT_NEAR(box->GetTransform()->GetPosition().y, 0, 0.05f);
}

}  // namespace rt
