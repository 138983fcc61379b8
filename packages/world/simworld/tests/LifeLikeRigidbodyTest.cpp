#include "engine/physics/RigidBody.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/settings/PhysicsSettings.h"
#include "world/simworld/slots/SlotKinds.h"
#include "world/simworld/tests/EntityWorld.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using rt::New;
using rt::Ref;
using rt::Vector3;

struct FallingToys : testing::Test, Test::EntityWorld {
  FallingToys() {
    PhysicsSettings::GetCurrent();  // has the world's gravity
    auto ground = MakeAsleep("ground", {0, -1, 0});
    ground->GetComponent<rt::BoxCollider>()->SetSize({30, 1, 30});
    floor = Wake(ground);
    Note(floor, "BeingLand");
  }
  static Ref<SWEntity> MakeToy(const char* name, Vector3 position) {
    auto toy = MakeAsleep(name, position);
    toy->GetSceneObject()->AddComponent<rt::RigidBody>();
    toy->entityConf->AddSection(New<LifeLikeRigidbodyConf>());
    Wake(toy);
    toy->GetComponent<LifeLikeEntityRigidbodyComponent>()->ForceToSleep();
    return toy;
  }
  static std::string StateOf(const Ref<SWEntity>& toy) { return OrEmpty(toy->GetEntityData()->GetCurrentState()); }
  static bool IsAwake(const Ref<SWEntity>& toy) { return !toy->GetComponent<rt::RigidBody>()->isKinematic; }
  static float HeightOf(const Ref<SWEntity>& toy) { return toy->GetTransform()->GetPosition().y; }
  void Note(const Ref<SWEntity>& entity, const char* event) {
    Quillfox::SignalBus::Probe(EntitySignalHelper::BuildTopic(entity->GetInstanceId(), event), entity,
                               [this, event] { notes.push_back(event); });
  }
  // Writes down the states that a toy goes through, and its landings.
  void Listen(const Ref<SWEntity>& toy) {
    Quillfox::SignalBus::Probe<EntityStateTransitionSignal>(
        EntitySignalHelper::BuildTopic(toy->GetInstanceId(), "StateTransition"), toy,
        [this](const Quillfox::SignalTopicInfo&, const EntityStateTransitionSignal& signal) {
          notes.push_back(*signal.InStateName);
        });
    Note(toy, "OnLand");
  }

  Ref<SWEntity> floor;
  std::vector<std::string> notes;
};

TEST_F(FallingToys, LandAndSettle) {
  struct Case {
    float height;
    std::vector<std::string> notes;
  };
  for (const Case& c : {Case{0.5f, {"Drop", "OnLand", "BeingLand", "Settle"}},
                        Case{6, {"Drop", "Fall", "OnLand", "BeingLand", "Settle"}}}) {
    SCOPED_TRACE(c.height);
    auto toy = MakeToy("toy", {0, c.height, 0});
    notes.clear();
    Listen(toy);
    loop.Pass(0.2);
    EXPECT_EQ(HeightOf(toy), c.height) << "asleep";
    EntityStateExtensions::GotoState(toy, EntityStates::Drop);
    EXPECT_TRUE(IsAwake(toy));
    loop.Pass(3);
    EXPECT_EQ(notes, c.notes);
    EXPECT_FALSE(IsAwake(toy));
    EXPECT_NEAR(HeightOf(toy), 0, 0.05f);
    toy->Destroy(true);
    loop.Step();
  }
}

TEST_F(FallingToys, APileFallsWhenItsLowestIsTaken) {
  std::vector<Ref<SWEntity>> pile;
  for (int i = 0; i < 4; ++i) pile.push_back(MakeToy("toy", {0, float(i), 0}));
  auto beside = MakeToy("beside", {1.05f, 0, 0}), held = MakeToy("held", {0, 4, 0});
  EntityStateExtensions::GotoState(held, EntityStates::Disabled);
  EntityStateExtensions::GotoState(pile[0], EntityStates::Drag);
  EXPECT_FALSE(IsAwake(pile[0]) || IsAwake(beside) || IsAwake(held));
  EXPECT_TRUE(IsAwake(pile[1]) && IsAwake(pile[2]) && IsAwake(pile[3]));
  pile[0]->GetTransform()->SetPosition({5, 5, 0});
  loop.Pass(4);
  for (int i = 1; i < 4; ++i) {
    EXPECT_NEAR(HeightOf(pile[i]), float(i - 1), 0.1f);
    EXPECT_FALSE(IsAwake(pile[i]));
  }
  EXPECT_EQ(HeightOf(held), 4);
  EXPECT_EQ(HeightOf(pile[0]), 5);
}

// A post that has fallen over, a table of parts, and a scaled brick.
TEST_F(FallingToys, WhatLiesOnAThingFallsWhenThatIsTaken) {
  auto post = MakeToy("post", {0, 0.5f, 0}), table = MakeToy("table", {6, 0, 0}), brick = MakeToy("brick", {-6, 0, 0});
  post->GetComponent<rt::BoxCollider>()->SetCenter({});
  post->GetComponent<rt::BoxCollider>()->SetSize({1, 3, 1});
  post->GetTransform()->SetRotation(rt::Quaternion::Euler(0, 0, 90));
  brick->GetTransform()->SetLocalScale({3, 3, 3});
  rt::DestroyImmediate(table->GetComponent<rt::BoxCollider>());
  for (const rt::Bounds& bounds : {rt::Bounds{{-1.3f, 0.9f, 0}, {0.1f, 0.9f, 1}}, {{1.3f, 0.9f, 0}, {0.1f, 0.9f, 1}},
                                   {{0, 1.9f, 0}, {1.5f, 0.1f, 1.5f}}}) {
    auto part = New<rt::SceneObject>("part")->AddComponent<rt::BoxCollider>();
    part->GetTransform()->SetParent(table->GetTransform(), false);
    part->SetCenter(bounds.center);
    part->SetSize(bounds.GetSize());
  }
  std::vector<std::pair<Ref<SWEntity>, Ref<SWEntity>>> pairs;
  for (const auto& [below, place] : {std::pair(post, Vector3(1.3f, 1, 0)), {table, {6, 2, 0}}, {brick, {-6, 3, 0}}})
    pairs.emplace_back(below, MakeToy("toy", place));
  for (const auto& [below, toy] : pairs) {
    EXPECT_TRUE(LifeLikeEntityRigidbodyComponent::HasGround(toy->GetTransform()));
    EntityStateExtensions::GotoState(below, EntityStates::Drag);
    below->GetTransform()->SetPosition({0, 0, 15});
  }
  loop.Pass(4);
  for (const auto& [below, toy] : pairs) EXPECT_NEAR(HeightOf(toy), 0, 0.1f) << below->GetEntityId();
}

// A basket with an apple is put down: the apple's body must not push the basket's.
TEST_F(FallingToys, WhatAToyCarriesDoesNotPushIt) {
  auto basket = MakeToy("basket", {0, 0.5f, 0}), apple = MakeToy("apple", {0, 0.8f, 0});
  apple->GetTransform()->SetParent(basket->GetTransform(), true);
  EntityStateExtensions::GotoState(apple, EntityStates::Parented);
  EntityStateExtensions::GotoState(basket, EntityStates::Drop);
  loop.Pass(3);
  EXPECT_LT(rt::Distance(basket->GetTransform()->GetPosition(), {0, 0, 0}), 0.1f);
}

TEST_F(FallingToys, OneThatTipsOverAnEdgeDoesNotStopHalfWay) {
  MakeToy("lower", {0, 0, 0});
  auto toy = MakeToy("toy", {0.52f, 1, 0});
  EntityStateExtensions::GotoState(toy, EntityStates::Drop);
  loop.Pass(8);
  EXPECT_FALSE(IsAwake(toy));
  EXPECT_NEAR(toy->GetComponent<rt::Collider>()->GetBounds().center.y, 0.5f, 0.05f);

  // A bridge has nothing below its middle either, and rests.
  for (float x : {8.f, 10.f}) MakeToy("pillar", {x, 0, 0});
  auto bridge = MakeToy("bridge", {9, 1.2f, 0});
  bridge->GetComponent<rt::BoxCollider>()->SetSize({2.4f, 1, 1});
  EntityStateExtensions::GotoState(bridge, EntityStates::Drop);
  loop.Pass(5);
  EXPECT_EQ(StateOf(bridge), EntityStates::Settle);
  EXPECT_NEAR(HeightOf(bridge), 1, 0.05f);
}

TEST_F(FallingToys, WhoLiesOnAToyThatGoesIntoABasketFalls) {
  auto basket = MakeAsleep("basket", {9, 0, 0});
  auto conf = New<Slots::BasicSlotIOConf>();
  conf->transform = New<rt::SceneObject>("nest")->GetTransform();
  conf->transform->SetParent(basket->GetTransform(), false);
  auto group = New<Slots::SlotGroupConf>();
  group->slots = {New<Slots::SlotConf>()};
  group->slots->front()->ioConf = conf;
  basket->entityConf->AddSection(group);
  Wake(basket);
  auto lower = MakeToy("lower", {0, 0, 0}), upper = MakeToy("upper", {0, 1, 0});
  ASSERT_TRUE(EntityRelationship::DirectlySetParent(lower, basket, 0, ResetTransformPolicy::All, true));
  loop.Pass(4);
  EXPECT_NEAR(HeightOf(upper), 0, 0.05f);
}

TEST_F(FallingToys, WhoLiesOnTheContentOfABagFallsWhenThatIsTaken) {
  auto bag = MakeToy("bag", {0, 0, 0}), content = MakeToy("content", {0, 1, 0}), upper = MakeToy("upper", {0, 2, 0});
  content->GetTransform()->SetParent(bag->GetTransform());
  EntityStateExtensions::GotoState(content, EntityStates::Parented);
  EntityStateExtensions::GotoState(bag, EntityStates::Drag);
  bag->GetTransform()->SetPosition({9, 0, 0});
  loop.Pass(4);
  EXPECT_NEAR(HeightOf(upper), 0, 0.05f);
  EXPECT_EQ(HeightOf(content), 1);
}

TEST_F(FallingToys, OneThatAppearsInAnotherStaysInTheRoom) {
  MakeToy("lower", {0, 0, 0});
  auto upper = MakeToy("upper", {0.1f, 0.2f, 0});
  EntityStateExtensions::GotoState(upper, EntityStates::Drop);
  float highest = 0;
  for (int i = 0; i < 100; ++i) {
    loop.Pass(0.05);
    highest = std::max(highest, HeightOf(upper));
  }
  EXPECT_LT(highest, 4);
  EXPECT_EQ(StateOf(upper), EntityStates::Settle);
}

// A finger that crosses the screen in no time may have pushed the first one.
TEST_F(FallingToys, OneThatIsHitByAFastOneStaysInTheRoom) {
  auto fast = MakeToy("fast", {0, 0, -3}), other = MakeToy("other", {0.1f, 0, 0});
  for (const auto& toy : {fast, other}) EntityStateExtensions::GotoState(toy, EntityStates::Drop);
  fast->GetComponent<rt::RigidBody>()->velocity = {0, 0, 60};
  loop.Pass(4);
  EXPECT_NEAR(HeightOf(other), 0, 0.1f);
  EXPECT_EQ(StateOf(other), EntityStates::Settle);
}

TEST_F(FallingToys, WhatASlopeCatchesHasNotLanded) {
  floor->GetTransform()->SetRotation(rt::Quaternion::Euler(0, 0, 40));
  auto toy = MakeToy("toy", {0, 1.5f, 0});
  toy->GetTransform()->SetRotation(rt::Quaternion::Euler(0, 0, 40));
  Listen(toy);
  EntityStateExtensions::GotoState(toy, EntityStates::Drop);
  loop.Pass(0.6);
  EXPECT_EQ(std::ranges::count(notes, "OnLand"), 0);
  EXPECT_GT(toy->GetComponent<rt::RigidBody>()->velocity.Magnitude(), 0);

  LifeLikeRigidbodyController::RigidbodyActionArgs both;
  both.sleep = both.wakeUp = true;
  EXPECT_THROW(LifeLikeRigidbodyController::ProcessArgs(toy, both), rt::InvalidOperationException);
  LifeLikeRigidbodyController::ProcessArgs(floor, both);
  auto bare = New<rt::SceneObject>("bare")->AddComponent<LifeLikeEntityRigidbodyComponent>();
  loop.Step();
  EXPECT_FALSE(bare);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld
