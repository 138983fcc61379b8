#include "engine/physics/RigidBody.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/automations/EntityConditions.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/controllers/EntityTransformController.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/slots/BoundsAreaSlot.h"
#include "world/simworld/slots/EntityPlacementController.h"
#include "world/simworld/slots/EntityPoppers.h"
#include "world/simworld/slots/SlotKinds.h"
#include "world/simworld/slots/TriggerSlot.h"
#include "world/simworld/tests/EntityWorld.h"

namespace Kestrum::Nimbo::SimWorld::Slots {
namespace {

using rt::New;
using rt::Ref;
using rt::Vector3;

// A condition that can be switched.
struct Door : Automations::ConditionBase<SWEntity>, virtual IEntityCondition {
  RT_LOCAL_OBJECT(Door, IEntityCondition)
  bool Check(Ref<SWEntity>) const override { return isOpen; }
  bool isOpen = true;
};

struct SlotsOfEntities : testing::Test, Test::EntityWorld {
  static Ref<SWEntity> Make(const char* name, Vector3 position = {}, Ref<SlotGroupConf> slots = nullptr) {
    auto entity = MakeAsleep(name, position);
    if (slots) entity->entityConf->AddSection(slots);
    return Wake(entity);
  }
  static Ref<SlotGroupConf> Group(std::vector<Ref<ISlotIOConf>> kinds, Ref<IEntityPopperConf> popper = nullptr) {
    auto group = New<SlotGroupConf>();
    group->slots.emplace();
    for (auto& kind : kinds) {
      auto slot = New<SlotConf>();
      slot->ioConf = kind;
      slot->popper = popper;
      group->slots->push_back(slot);
    }
    return group;
  }
  // Drops the toy straight down onto what lies below the point.
  bool Drop(const Ref<SWEntity>& toy, const Ref<SWEntity>& target, Vector3 from) {
    rt::Ray ray{from, {0, -1, 0}};
    auto hits = rt::Physics::RaycastAll(ray);
    std::ranges::sort(hits, {}, &rt::RayHit::distance);
    auto hit = std::ranges::find_if(hits, [&](auto& hit) { return SWEntityExtensions::GetSWEntity(hit.collider) == target; });
    bool isTaken = hit != hits.end() && EntityRelationship::SetParent(toy, target, ray, *hit).GetResult();
    loop.Pass(0.3);
    return isTaken;
  }
  static Vector3 PlaceOf(const Ref<SWEntity>& toy) { return toy->GetTransform()->GetPosition(); }
  static Ref<rt::Transform> Point(const char* name, Vector3 position) {
    auto object = New<rt::SceneObject>(name);
    object->GetTransform()->SetPosition(position);
    return object->GetTransform();
  }
  static std::string StateOf(const Ref<SWEntity>& toy) { return OrEmpty(toy->GetEntityData()->GetCurrentState()); }
};

TEST_F(SlotsOfEntities, AFullSlotPopsItsFirstChildForTheNext) {
  auto conf = New<BasicSlotIOConf>();
  conf->maxChildCount = 1;
  conf->transform = Point("nest", {0, 2, 0});
  auto popper = New<BasicEntityPopperConf>();
  popper->shootPoint = Point("exit", {0, 0, 9});
  conf->customCollider = Point("rim", {0, 4, 0})->GetSceneObject()->AddComponent<rt::BoxCollider>();
  auto basket = Make("basket", {}, Group({conf}, popper));
  EXPECT_EQ(SWEntityExtensions::GetSWEntity(conf->customCollider), basket);
  auto pear = Make("pear", {5, 0, 0}), plum = Make("plum", {6, 0, 0});
  auto body = pear->GetSceneObject()->AddComponent<rt::RigidBody>();
  body->useGravity = false;

  EXPECT_TRUE(Drop(pear, basket, {0, 9, 0}));
  EXPECT_EQ(pear->GetTransform()->GetParent(), conf->transform);
  EXPECT_EQ(PlaceOf(pear), Vector3(0, 2, 0));
  EXPECT_EQ(StateOf(pear), "Parented");
  EXPECT_EQ(pear->GetEntityData()->parentInfo,
            (EntityParentRefInfo{basket->GetInstanceId(), {0, EntityChildKind::Slot}}));

  EXPECT_TRUE(Drop(plum, basket, {0, 9, 0}));
  EXPECT_EQ(plum->GetTransform()->GetParent(), conf->transform);
  EXPECT_EQ(pear->GetEntityData()->parentInfo.parentId, 0u);
  EXPECT_FALSE(pear->GetTransform()->GetParent());
  EXPECT_EQ(StateOf(pear), "Drop");
  EXPECT_EQ(body->velocity, Vector3(0, 5, 0));
  EXPECT_GT(PlaceOf(pear).y, 0.5f);

  popper->popPolicy = EntityPopPolicy::TheOnePending;
  EXPECT_TRUE(Drop(pear, basket, {0, 9, 0}));
  EXPECT_EQ(pear->GetEntityData()->parentInfo.parentId, basket->GetInstanceId());
  EXPECT_EQ(plum->GetEntityData()->parentInfo.parentId, basket->GetInstanceId());
}

TEST_F(SlotsOfEntities, WhoIsRefusedStaysWhereItWas) {
  auto shelfConf = New<BasicSlotIOConf>(), boxConf = New<BasicSlotIOConf>();
  auto door = New<Door>();
  shelfConf->transform = Point("shelf place", {0, 2, 0});
  shelfConf->_dettachCondition = door;
  boxConf->transform = Point("box place", {5, 2, 0});
  boxConf->maxChildCount = 1;
  auto popper = New<BasicEntityPopperConf>();
  popper->shootPoint = Point("exit", {3, 0, 0});
  auto shelf = Make("shelf", {}, Group({shelfConf}, popper)), box = Make("box", {5, 0, 0}, Group({boxConf}));
  auto pear = Make("pear", {9, 0, 0}), plum = Make("plum", {9, 0, 0});
  ASSERT_TRUE(EntityRelationship::DirectlySetParent(pear, shelf, 0, ResetTransformPolicy::All, true));
  ASSERT_TRUE(EntityRelationship::DirectlySetParent(plum, box, 0, ResetTransformPolicy::All, true));

  // The box is full and has no popper.
  EXPECT_FALSE(Drop(pear, box, {5, 9, 0}));
  EXPECT_FALSE(EntityRelationship::DirectlySetParent(pear, box, 0, ResetTransformPolicy::All, true));
  // The shelf does not let it go, so its popper does not touch it either.
  door->isOpen = false;
  EXPECT_FALSE(EntityRelationship::RemoveFromParent(pear, false));
  EXPECT_TRUE(log.Contains("父实体拒绝了本次RemoveFromParent操作"));
  EXPECT_EQ(pear->GetTransform()->GetParent(), shelfConf->transform);
  EXPECT_EQ(PlaceOf(pear), Vector3(0, 2, 0));
  EXPECT_EQ(pear->GetEntityData()->parentInfo.parentId, shelf->GetInstanceId());

  // Nobody comes to lie in itself.
  ASSERT_TRUE(EntityRelationship::DirectlySetParent(box, shelf, 0, ResetTransformPolicy::All, true));
  auto placement = box->GetController<EntityPlacementController>();
  EXPECT_FALSE(placement->CanAddChild(shelf, 0, false) || placement->CanAddChild(box, 0, false));
  EXPECT_TRUE(log.Contains("不能放入自己的子Entity"));
  EXPECT_THROW(placement->DirectlyAddChildBySlotIndex(pear, -1, false), rt::ArgumentOutOfRangeException);
  EXPECT_FALSE(placement->DirectlyAddChildBySlotIndex(pear, 1, false));
}

TEST_F(SlotsOfEntities, WhoIsOnItsWayCanBeSentElsewhere) {
  std::vector<Ref<SWEntity>> boxes;
  std::vector<Ref<rt::Transform>> places;
  for (float x : {0, 5, 15}) {
    auto conf = New<BasicSlotIOConf>();
    places.push_back(conf->transform = Point("place", {x, 2, 0}));
    boxes.push_back(Make("box", {x, 0, 0}, Group({conf})));
  }
  auto pear = Make("pear", {9, 0, 0});
  rt::Ray ray{{5, 9, 0}, {0, -1, 0}};
  const auto hits = rt::Physics::RaycastAll(ray);
  ASSERT_FALSE(hits.empty());
  // To a third box, out of all, and back to the first.
  for (int next : {2, -1, 0}) {
    EntityRelationship::DirectlySetParent(pear, boxes[0], 0, ResetTransformPolicy::All, true);
    ASSERT_TRUE(EntityRelationship::SetParent(pear, boxes[1], ray, hits[0]).GetHasTask());
    loop.Step();
    if (next < 0) EXPECT_TRUE(EntityRelationship::RemoveFromParent(pear, true));
    else EXPECT_TRUE(EntityRelationship::DirectlySetParent(pear, boxes[next], 0, ResetTransformPolicy::All, true));
    loop.Pass(0.5);
    EXPECT_EQ(pear->GetTransform()->GetParent(), next < 0 ? nullptr : places[next]);
    EXPECT_EQ(pear->GetEntityData()->parentInfo.parentId, next < 0 ? 0 : boxes[next]->GetInstanceId());
  }
}

TEST_F(SlotsOfEntities, WhoGetsTheStateOfASlotKnowsWhoseItIs) {
  auto isInBed = New<EntityConditions::CheckParentByFilter>();
  auto bedsOnly = New<FilterByEntityIds>();
  bedsOnly->toInclude = {"bed"};
  isInBed->filter = New<EntityFilterConf>();
  isInBed->filter->rules = {bedsOnly};
  auto conf = New<BasicSlotIOConf>();
  conf->transform = Point("place", {0, 2, 0});
  const Ref<SWEntity> bed = Make("bed", {}, Group({conf})), doll = Make("doll", {9, 0, 0});
  std::vector<bool> answers;
  Quillfox::SignalBus::ProbeFast("SimWorld/EntityEvent/Common/StateTransition/#", isInBed,
                                 [&] { answers.push_back(isInBed->Check(doll)); });
  EXPECT_TRUE(Drop(doll, bed, {0, 9, 0}));
  EXPECT_TRUE(EntityRelationship::RemoveFromParent(doll, true));
  EXPECT_TRUE(EntityRelationship::DirectlySetParent(doll, bed, 0, ResetTransformPolicy::All, true));
  EXPECT_EQ(answers, (std::vector<bool>{true, false, true}));
}

TEST_F(SlotsOfEntities, OfTwoThatAreDroppedIntoEachOtherOneGivesWay) {
  std::vector<Ref<SWEntity>> boxes;
  for (float x : {0, 5}) {
    auto conf = New<BasicSlotIOConf>();
    boxes.push_back(Make("box", {x, 0, 0}, Group({conf})));
    conf->transform = Point("place", {x, 2, 0});
    conf->transform->SetParent(boxes.back()->GetTransform());
  }
  for (int into : {1, 0}) {
    rt::Ray ray{{into * 5.f, 9, 0}, {0, -1, 0}};
    const auto hits = rt::Physics::RaycastAll(ray);
    ASSERT_FALSE(hits.empty());
    EXPECT_EQ(EntityRelationship::SetParent(boxes[1 - into], boxes[into], ray, hits[0]).GetResult(), into == 1);
  }
  loop.Pass(0.3);
  EXPECT_EQ(boxes[0]->GetEntityData()->parentInfo.parentId, boxes[1]->GetInstanceId());
  EXPECT_EQ(boxes[1]->GetEntityData()->parentInfo.parentId, 0u);
}

TEST_F(SlotsOfEntities, AFailedPlacementLeavesTheChildWhereItWas) {
  auto shelfConf = New<BasicSlotIOConf>();
  shelfConf->transform = Point("shelf place", {0, 2, 0});
  auto shelf = Make("shelf", {}, Group({shelfConf})), bowl = Make("bowl", {5, 0, 0}, Group({New<BoundsAreaIOConf>()}));
  auto pear = Make("pear", {9, 0, 0});
  ASSERT_TRUE(EntityRelationship::DirectlySetParent(pear, shelf, 0, ResetTransformPolicy::All, true));
  // The area has no collider.
  auto slot = InputSlotExtensions::GetSlotData(bowl, 0);
  EXPECT_ANY_THROW(EntityRelationship::SetParent(pear, bowl, slot, {}, {}));
  EXPECT_EQ(pear->GetTransform()->GetParent(), shelfConf->transform);
  EXPECT_EQ(pear->GetEntityData()->parentInfo.parentId, shelf->GetInstanceId());
}

TEST_F(SlotsOfEntities, APileClosesTheGapOfWhoLeaves) {
  auto conf = New<StackingSlotIOConf>();
  conf->transform = Point("pile", {0, 1, 0});
  auto tray = Make("tray", {}, Group({conf}));
  std::vector<Ref<SWEntity>> toys = {Make("a", {9, 0, 0}), Make("b", {9, 0, 0}), Make("c", {9, 0, 0})};
  for (const auto& toy : toys) EXPECT_TRUE(Drop(toy, tray, {0, 9, 0}));
  for (int i = 0; i < 3; ++i) EXPECT_EQ(PlaceOf(toys[i]), Vector3(0, 1 + i, 0));
  EXPECT_TRUE(EntityRelationship::RemoveFromParent(toys[0], true));
  EXPECT_EQ(PlaceOf(toys[1]), Vector3(0, 1, 0));
  EXPECT_EQ(PlaceOf(toys[2]), Vector3(0, 2, 0));
}

// They have fallen over before. Some have their pivot at the foot and others in the middle, and an author may lift
// them, or sink them into each other. When the lowest one leaves, the others come to where they would be without it.
TEST_F(SlotsOfEntities, WhatIsPiledUpStandsOnTheOthers) {
  auto conf = New<StackingSlotIOConf>();
  conf->transform = Point("pile", {0, 1, 0});
  auto tray = Make("tray", {}, Group({conf}));
  const struct {
    float middle, lift, step;
  } cases[] = {{1, 0, 2}, {0, 0, 2}, {0, 1, 2}, {0, 0.1f, 2}, {1, -0.5f, 1.5f}};
  for (const auto& [middle, lift, step] : cases) {
    std::vector<Ref<SWEntity>> toys;
    for (int i = 0; i < 3; ++i) {
      toys.push_back(MakeAsleep("toy", {9, 0, 0}));
      toys[i]->GetTransform()->SetRotation(rt::Quaternion::Euler(0, 0, 90));
      toys[i]->GetComponent<rt::BoxCollider>()->SetSize({1, 2, 1});
      toys[i]->GetComponent<rt::BoxCollider>()->SetCenter({0, middle, 0});
      auto regulation = New<TransformRegulationConf>();
      regulation->pivotOffset = {0, lift, 0};
      toys[i]->entityConf->AddSection(regulation);
      EXPECT_TRUE(Drop(Wake(toys[i]), tray, {0, 99, 0}));
      EXPECT_LT(rt::Distance(PlaceOf(toys[i]), {0, 1 + lift + step * float(i), 0}), 1e-4f) << middle << " " << lift;
    }
    EXPECT_TRUE(EntityRelationship::RemoveFromParent(toys[0], true));
    for (int i : {1, 2})
      EXPECT_NEAR(PlaceOf(toys[i]).y, 1 + lift + step * float(i - 1), 1e-4f) << middle << " " << lift;
    for (const auto& toy : toys) toy->Destroy(true);
    loop.Step();
  }
}

TEST_F(SlotsOfEntities, AnAreaTakesChildrenInAndOn) {
  using Method = BoundsAreaIOConf::Method;
  auto area = Point("area", {0, 0, 0})->GetSceneObject()->AddComponent<rt::BoxCollider>();
  area->SetCenter({0, 0.5f, 0});
  area->SetSize({2, 1, 2});
  auto conf = New<BoundsAreaIOConf>();
  conf->boundsCollider = area;
  conf->transform = area->GetTransform();
  auto bowl = Make("bowl", {0, -5, 0}, Group({conf}));
  auto toy = Make("toy", {9, 0, 0});
  toy->GetComponent<rt::BoxCollider>()->SetCenter({});
  for (auto [method, place] : {std::pair(Method::InsideBounds, Vector3(0.5f, 0.5f, 0)),
                               {Method::OutsideBounds, Vector3(0.9f, 1.5f, 0)},
                               {Method::AtEntryPoint, Vector3(0.9f, 1, 0)}}) {
    conf->method = method;
    EXPECT_TRUE(Drop(toy, bowl, {0.9f, 5, 0}));
    EXPECT_LT(rt::Distance(PlaceOf(toy), place), 1e-5f) << static_cast<int>(method);
    EXPECT_EQ(toy->GetTransform()->GetParent(), conf->transform);
    EXPECT_TRUE(EntityRelationship::RemoveFromParent(toy, true));
  }
  conf->method = Method::RandomInsideBounds;
  EXPECT_TRUE(Drop(toy, bowl, {0.9f, 5, 0}));
  EXPECT_TRUE(area->GetBounds().Contains(PlaceOf(toy)));
}

// Boards lean, bowls are scaled, and the colliders of models lie on their parts.
TEST_F(SlotsOfEntities, AnAreaCountsAsItStands) {
  using Method = BoundsAreaIOConf::Method;
  auto toy = Make("toy", {9, 0, 0});
  rt::DestroyImmediate(toy->GetComponent<rt::BoxCollider>());
  Point("part", {9, 0, 0})->SetParent(toy->GetTransform());
  toy->GetTransform()->GetChild(0)->GetSceneObject()->AddComponent<rt::BoxCollider>();
  auto drop = [&](const Ref<rt::Collider>& area, Method method, Vector3 from) {
    auto conf = New<BoundsAreaIOConf>();
    conf->method = method;
    conf->boundsCollider = area;
    conf->transform = Point("inner", {});
    auto holder = Make("holder", {0, -9, 0}, Group({conf}));
    EXPECT_TRUE(Drop(toy, holder, from));
    const Vector3 place = PlaceOf(toy);
    EXPECT_TRUE(EntityRelationship::RemoveFromParent(toy, true));
    rt::DestroyImmediate(area->GetSceneObject());
    return place;
  };
  auto board = Point("board", {})->GetSceneObject()->AddComponent<rt::BoxCollider>();
  board->SetSize({4, 0.01f, 4});
  board->GetTransform()->SetRotation(rt::Quaternion::Euler(0, 0, 45));
  EXPECT_LT(rt::Distance(drop(board, Method::AtEntryPoint, {-1, 5, 0}), {-1, -1, 0}), 0.05f);
  auto bowl = Point("bowl", {})->GetSceneObject()->AddComponent<rt::SphereCollider>();
  bowl->GetTransform()->SetLocalScale({4, 4, 4});
  EXPECT_LT(rt::Distance(drop(bowl, Method::InsideBounds, {0, 5, 0}), {0, -1.5f, 0}), 0.05f);
}

TEST_F(SlotsOfEntities, ARowStandsOnOneShelf) {
  auto conf = New<StackingSlotIOConf>();
  conf->transform = Point("row", {0, 1, 0});
  conf->transform->SetRotation(rt::Quaternion::Euler(0, 180, 0));  // to the left
  conf->stackDirection = StackingSlotIOConf::StackDirection::X;
  auto shelf = Make("shelf", {}, Group({conf}));
  // The first toy has its pivot at the foot, or its side where the author has seen to that.
  for (float first : {0.f, -0.5f}) {
    std::vector<Ref<SWEntity>> toys;
    for (int i = 0; i < 3; ++i) {
      toys.push_back(MakeAsleep("toy", {9, 0, 0}));
      auto regulation = New<TransformRegulationConf>();
      regulation->pivotOffset = {first, 0, 0};
      toys.back()->entityConf->AddSection(regulation);
      ASSERT_TRUE(EntityRelationship::DirectlySetParent(Wake(toys.back()), shelf, 0, ResetTransformPolicy::All, true));
      EXPECT_LT(rt::Distance(PlaceOf(toys.back()), {first - float(i), 1, 0}), 1e-5f);
    }
    EXPECT_TRUE(EntityRelationship::RemoveFromParent(toys[0], true));
    EXPECT_LT(rt::Distance(PlaceOf(toys[2]), {first - 1, 1, 0}), 1e-5f);
    for (const auto& toy : toys) toy->Destroy(true);
    loop.Step();
  }
}

// A hit on the tray means each of its places. One turns and enlarges what lies in it, and nobody named a point for what is
// thrown out.
TEST_F(SlotsOfEntities, ATrayFillsAllItsPlaces) {
  std::vector<Ref<ISlotIOConf>> places;
  for (int i = 0; i < 2; ++i) {
    auto conf = New<BasicSlotIOConf>();
    conf->maxChildCount = 1;
    conf->transform = Point("place", {float(i), 2, 0});
    conf->transform->SetRotation(rt::Quaternion::Euler(0, 0, 90));
    conf->transform->SetLocalScale({2, 2, 2});
    places.push_back(conf);
  }
  auto group = Group(places);
  group->slots->back()->popper = New<BasicEntityPopperConf>();
  auto tray = Make("tray", {}, group);
  std::vector<Ref<SWEntity>> cups;
  for (int slot : {0, 1, 1}) {
    cups.push_back(Make("cup", {9, 0, 0}));
    EXPECT_TRUE(Drop(cups.back(), tray, {0.4f, 9, 0}));
    EXPECT_EQ(cups.back()->GetEntityData()->parentInfo.parentData.SlotIndex, slot);
    EXPECT_NEAR(cups.back()->GetTransform()->GetEulerAngles().z, 90, 0.1f);
  }
  EXPECT_EQ(cups[1]->GetEntityData()->parentInfo.parentId, 0u);
  EXPECT_LT(PlaceOf(cups[1]).z, -0.9f) << "it lies before the tray";
  EXPECT_NEAR(cups[1]->GetTransform()->GetEulerAngles().z, 0, 0.1f);
  EXPECT_LT(rt::Distance(cups[1]->GetTransform()->GetLocalScale(), Vector3::One()), 1e-5f);
}

TEST_F(SlotsOfEntities, AMatHoldsWhatStandsOnIt) {
  auto region = Point("region", {0, 0, 0})->GetSceneObject()->AddComponent<rt::BoxCollider>();
  region->SetIsTrigger(true);
  auto conf = New<OnTriggerEnterIOConf>();
  conf->triggerCollider = region;
  conf->maxChildCount = 1;
  auto mat = Make("mat", {0, 0, 0}, Group({conf}));
  auto cat = Make("cat", {0, 0.2f, 0}), dog = Make("dog", {0.2f, 0, 0});
  for (const auto& entity : {mat, cat, dog}) entity->GetSceneObject()->SetLayer(10);
  auto children = [&] { return mat->GetController<OnTriggerEnterIOController>()->GetEntities(conf); };
  Quillfox::SignalBus::Probe(EntitySignalHelper::BuildTopicWithArg(mat->GetInstanceId(), "OnChildAttach", ""), mat,
                             [&] { EXPECT_EQ(children().size(), 1u) << "whoever hears of it counts it"; });
  loop.Step();
  ASSERT_EQ(children().size(), 1u);
  Ref<SWEntity> first = children()[0], other = first == cat ? dog : cat;
  EXPECT_EQ(first->GetEntityData()->parentInfo.parentId, mat->GetInstanceId());
  EXPECT_FALSE(first->GetTransform()->GetParent());

  first->GetTransform()->SetPosition({9, 0, 0});
  loop.Step();
  loop.Step();
  EXPECT_EQ(first->GetEntityData()->parentInfo.parentId, 0u);
  EXPECT_TRUE(children() == std::vector{other});

  // Who has gone into a basket meanwhile stays there.
  auto basketConf = New<BasicSlotIOConf>();
  basketConf->transform = Point("nest", {20, 0, 0});
  auto basket = Make("basket", {20, 0, 0}, Group({basketConf}));
  ASSERT_TRUE(EntityRelationship::DirectlySetParent(other, basket, 0, ResetTransformPolicy::All, true));
  loop.Step();
  EXPECT_EQ(other->GetEntityData()->parentInfo.parentId, basket->GetInstanceId());
  EXPECT_TRUE(children().empty());
  mat->Destroy(false);
  loop.Step();
}

TEST_F(SlotsOfEntities, AMatLeavesABasketWhatIsInIt) {
  auto region = Point("region", {0, 0, 0})->GetSceneObject()->AddComponent<rt::BoxCollider>();
  region->SetSize({4, 3, 4});
  region->SetIsTrigger(true);
  auto mat = New<OnTriggerEnterIOConf>();
  mat->triggerCollider = region;
  Make("mat", {0, -5, 0}, Group({mat}));
  auto nest = New<BasicSlotIOConf>();
  nest->transform = Point("nest", {20, 0, 0});
  auto basket = Make("basket", {20, 0, 0}, Group({nest}));
  nest->transform->SetParent(basket->GetTransform());
  auto pear = Make("pear", {9, 0, 0}), plum = Make("plum", {0, 5, 0}), fig = Make("fig", {0, 0, 1});
  for (const auto& entity : {basket, pear, plum, fig}) entity->GetSceneObject()->SetLayer(10);
  auto parentOf = [](const Ref<SWEntity>& toy) { return toy->GetEntityData()->parentInfo.parentId; };
  auto moveInto = [&](const Ref<SWEntity>& toy) {
    EXPECT_TRUE(EntityRelationship::SetParent(toy, basket, InputSlotExtensions::GetSlotData(basket, 0), {}, {}).GetResult());
    loop.Pass(0.3);
    EXPECT_EQ(parentOf(toy), basket->GetInstanceId()) << toy->GetEntityId();
  };
  loop.Step();
  EXPECT_NE(parentOf(fig), 0u);
  moveInto(fig);
  ASSERT_TRUE(EntityRelationship::DirectlySetParent(pear, basket, 0, ResetTransformPolicy::All, true));
  basket->GetTransform()->SetPosition({});
  loop.Pass(0.1);
  EXPECT_NE(parentOf(basket), 0u);
  EXPECT_EQ(parentOf(pear), basket->GetInstanceId());
  moveInto(plum);
}

// Whoever hears that a child has left may end the mat on the spot.
TEST_F(SlotsOfEntities, AMatEndsWhileAChildLeaves) {
  auto region = Point("region", {0, 0, 0})->GetSceneObject()->AddComponent<rt::BoxCollider>();
  auto conf = New<OnTriggerEnterIOConf>();
  conf->triggerCollider = region;
  auto mat = Make("mat", {0, -5, 0}, Group({conf})), cat = Make("cat");
  cat->GetSceneObject()->SetLayer(10);
  loop.Step();
  ASSERT_EQ(cat->GetEntityData()->parentInfo.parentId, mat->GetInstanceId());
  Quillfox::SignalBus::ProbeFast(EntitySignalHelper::BuildTopic(cat->GetInstanceId(), "OnDettach"), cat,
                                 [mat] { rt::DestroyImmediate(mat->GetSceneObject()); });
  cat->GetTransform()->SetPosition({9, 0, 0});
  loop.Pass(0.1);
  EXPECT_FALSE(mat);
  EXPECT_EQ(cat->GetEntityData()->parentInfo.parentId, 0u);
}

TEST_F(SlotsOfEntities, ReadOnlyKindsTellTheirContent) {
  auto self = New<SelfSlotIOConf>();
  auto hovering = New<HoveringEntityIOConf>();
  auto toy = Make("toy", {}, Group({self, hovering}));
  Ref<SlotIOControllerBase> selfSlot = toy->GetController<SelfSlotIOController>();
  EXPECT_TRUE(selfSlot->GetEntities(0) == std::vector{toy});
  EXPECT_EQ(self->GetController(), selfSlot);
  EXPECT_THROW(selfSlot->GetEntities(2), rt::IndexOutOfRangeException);
  auto hoverSlot = toy->GetController<HoveringEntityIOController>();
  EXPECT_THROW(hoverSlot->GetEntities(hovering), rt::NullReferenceException);
  auto other = Make("other");
  EXPECT_FALSE(EntityRelationship::DirectlySetParent(other, toy, 0, ResetTransformPolicy::All, true));
  EXPECT_FALSE(toy->GetController<EntityPlacementController>()->TryReject(other, {}, {}));
}

// A game's own kind of slot: its task has ended when it is returned.
class QuickSlotController : public BasicSlotIOController {
  RT_LOCAL_OBJECT(QuickSlotController, BasicSlotIOController)
  using BasicSlotIOController::BasicSlotIOController;
  ResultWithOptionTask<bool> TryPlaceEntity(const Conf& conf, const Entity& child, const rt::Ray&,
                                            const rt::RayHit&) override {
    DirectlyAddChild(conf, child, ResetTransformPolicy::All);
    const auto task = New<RunningTaskManual>("quick");
    task->ManualFinish(RunningTask::FinishReason::Success);
    return {true, task};
  }
};
struct QuickSlotConf : BasicSlotIOConf {
  RT_LOCAL_OBJECT(QuickSlotConf, BasicSlotIOConf)
  Ref<EntityControllerBase> Create(Ref<SWEntity> entity) override { return New<QuickSlotController>(entity); }
};
TEST_F(SlotsOfEntities, MayPlaceAToyAtOnce) {
  const auto conf = New<QuickSlotConf>();
  conf->transform = Point("place", {0, 2, 0});
  const Ref<SWEntity> box = Make("box", {}, Group({conf})), pear = Make("pear", {9, 0, 0});
  EXPECT_TRUE(EntityRelationship::SetParent(pear, box, InputSlotExtensions::GetSlotData(box, 0), {}, {}).GetResult());
  EXPECT_EQ(pear->GetEntityData()->parentInfo.parentId, box->GetInstanceId());
  EXPECT_EQ(PlaceOf(pear), Vector3(0, 2, 0));
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Slots
