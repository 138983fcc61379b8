#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "engine/ui/events/EventSystem.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/automations/EntityConditions.h"
#include "world/simworld/camera/SimWorldInputModule.h"
#include "world/simworld/camera/SimWorldRaycaster.h"
#include "world/simworld/drag/DragHoverDetection.h"
#include "world/simworld/drag/DragKinds.h"
#include "world/simworld/drag/EntityDropProcessor.h"
#include "world/simworld/drag/EntitySlide.h"
#include "world/simworld/drag/EntityTouchConf.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/drag/PhantomDrag.h"
#include "world/simworld/drag/ProxyDrag.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySpawningGroup.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/settings/PhysicsSettings.h"
#include "world/simworld/slots/SlotKinds.h"
#include "world/simworld/slots/TriggerSlot.h"
#include "world/simworld/tests/EntityWorld.h"
#include "world/simworld/tests/NoteAction.h"
#include "world/simworld/time-zone/TimeZoneMan.h"

// A child plays: fingers on the screen drag toys over a floor. The camera looks down on it.
namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

using rt::InputFeed;
using rt::New;
using rt::Ref;
using rt::Vector2;
using rt::Vector3;

struct Dragging : testing::Test, EntityWorld {
  Dragging() {
    SimWorldMan::RegisterProcessor<EntityDropProcessorV1>();
    unit = NoteActionPU::Install();
    auto view = New<rt::SceneObject>("view");
    view->SetTag("MainCamera");
    view->GetTransform()->SetPosition({0, 5, -8});
    view->GetTransform()->SetLocalRotation(rt::Quaternion::Euler(30, 0, 0));
    camera = view->AddComponent<rt::Camera>();
    view->AddComponent<SimWorldRaycaster>();
    auto events = New<rt::SceneObject>("events");
    events->AddComponent<rt::EventSystem>();
    events->AddComponent<SimWorldInputModule>();
    auto floor = New<rt::SceneObject>("floor")->AddComponent<rt::BoxCollider>();
    floor->SetCenter({0, -0.5f, 0});
    floor->SetSize({40, 1, 40});
    Quillfox::SignalBus::ProbeFast(
        "SimWorld/EntityEvent/Common/#", unit, [this](const Quillfox::SignalTopicInfo& topic) {
          const std::string name(topic.GetSegment(3));
          if (name.find("Hover") == name.npos && name.find("Rejected") == name.npos) return;
          notes.push_back(NameOf(topic.GetSegment(4)) + " " + name +
                          (topic.GetSegmentCount() > 5 ? " " + NameOf(topic.GetSegment(5)) : ""));
        });
    Quillfox::SignalBus::ProbeFast<EntityStateTransitionSignal>(
        "SimWorld/EntityEvent/Common/StateTransition/#", unit,
        [this](const Quillfox::SignalTopicInfo& topic, const EntityStateTransitionSignal& signal) {
          notes.push_back(NameOf(topic.GetSegment(4)) + " " + OrEmpty(signal.InStateName));
        });
  }
  ~Dragging() override {
    InputFeed::Reset();
    for (rt::LogType type : {rt::LogType::Error, rt::LogType::Exception})
      EXPECT_EQ(log.Lines(type), std::vector<std::string>());
    unit->Dispose();
  }
  static std::string NameOf(std::string_view id) {
    auto entity = SimWorldMan::GetEntityRegistry()->GetEntity(SimWorldUtil::SpanToInstanceId(id));
    return entity ? entity->GetSceneObject()->GetName() : "?";
  }

  // An entity that moves as the record says.
  template <class TConf>
  static Ref<SWEntity> MakeAsleepWith(const char* name, Vector3 position, Ref<TConf> conf) {
    auto entity = MakeAsleep(name, position);
    auto touch = New<EntityTouchConf>();
    touch->touchMode = EntityTouchConf::TouchMode::MoveOnly;
    touch->moveConf = conf;
    entity->entityConf->AddSection(touch);
    return entity;
  }
  static Ref<SWEntity> MakeToy(const char* name, Vector3 position, bool hasBody = false) {
    auto toy = MakeAsleepWith(name, position, New<EntityDragConf>());
    if (hasBody) {
      toy->GetComponent<rt::BoxCollider>()->SetCenter({});
      toy->GetSceneObject()->AddComponent<rt::RigidBody>();
      toy->entityConf->AddSection(New<LifeLikeRigidbodyConf>());
    }
    return Wake(toy);
  }
  // Entities that take others.
  static Ref<SWEntity> MakeBasket(const char* name, Vector3 position, Ref<Slots::BasicSlotIOConf> conf) {
    return MakeBasket(MakeAsleep(name, position), conf);
  }
  static Ref<SWEntity> MakeBasket(const Ref<SWEntity>& basket, Ref<Slots::BasicSlotIOConf> conf) {
    auto group = New<Slots::SlotGroupConf>();
    group->slots = {New<Slots::SlotConf>()};
    group->slots->front()->ioConf = conf;
    conf->transform = New<rt::SceneObject>("place")->GetTransform();
    conf->transform->SetParent(basket->GetTransform());
    conf->transform->SetLocalPosition({0, 1, 0});
    basket->entityConf->AddSection(group);
    return Wake(basket);
  }

  // The toys are seen through a camera of their own from now on, and the main one looks elsewhere.
  void AddMainCamera() {
    camera->GetSceneObject()->SetTag("");
    auto main = New<rt::SceneObject>("main");
    main->SetTag("MainCamera");
    main->GetTransform()->SetPosition({0, 90, 0});
    main->AddComponent<rt::Camera>();
  }
  Vector2 ScreenOf(Vector3 place) const { return camera->WorldToScreenPoint(place).XY(); }
  Vector2 ScreenOf(const Ref<SWEntity>& entity) const { return ScreenOf(PlaceOf(entity) + Vector3{0, 0.5f, 0}); }
  static Vector3 PlaceOf(const Ref<SWEntity>& toy) { return toy->GetTransform()->GetPosition(); }
  static std::string StateOf(const Ref<SWEntity>& toy) { return OrEmpty(toy->GetEntityData()->GetCurrentState()); }
  void Down(Vector2 place, int finger = 0) { Do(&InputFeed::TouchDown, finger, place); }
  void Move(Vector2 place, int finger = 0) { Do(&InputFeed::TouchMove, finger, place); }
  void Up(int finger = 0) {
    InputFeed::TouchUp(finger);
    loop.Step();
  }
  void Do(void (*act)(int, Vector2), int finger, Vector2 place) {
    act(finger, place);
    loop.Step();
  }
  void Drag(const Ref<SWEntity>& toy, Vector2 target) {
    Down(ScreenOf(toy));
    Move(target);
    loop.Pass(0.3);
  }

  Ref<NoteActionPU> unit;
  Ref<rt::Camera> camera;
  std::vector<std::string> notes;
};

TEST_F(Dragging, AToyIsDraggedOverAnotherFallsAndComesToRest) {
  SimWorldMan::RegisterProcessor<DefaultDragHoverDetectionProcessor>();
  auto ball = MakeToy("ball", {-3, 0, 0}, true), car = MakeToy("car", {0, 0, 0}), duck = MakeToy("duck", {2, 0, 0});
  notes.clear();
  Down(ScreenOf(ball));
  Move(ScreenOf(car));
  Move(ScreenOf(duck));
  loop.Pass(0.6);
  EXPECT_LT(rt::Distance(ScreenOf(PlaceOf(ball)), ScreenOf(duck)), 3);
  Move(ScreenOf({4, 0, -1}));
  Up();
  ASSERT_TRUE(loop.RunUntil([&] { return StateOf(ball) == "Settle"; }));
  EXPECT_EQ(notes, (std::vector<std::string>{
                       "ball Drag", "ball OnHoverOver car", "car OnBeingHoverOvered ball", "ball OnHoverEnd car",
                       "car OnBeingHoverEnded ball", "ball OnHoverOver duck", "duck OnBeingHoverOvered ball",
                       "ball OnHoverStay duck", "duck OnBeingHoverStayed ball", "ball OnHoverEnd duck",
                       "duck OnBeingHoverEnded ball", "ball Drop", "ball Settle"}));
  EXPECT_LT(rt::Distance(PlaceOf(ball), {4, 0.5f, -1}), 0.2f);
  // It can be taken up again.
  Down(ScreenOf(ball));
  EXPECT_EQ(StateOf(ball), "Drag");
  Up();
}

// With a detection of its own, a toy tells of each rest; otherwise of the first one over each that it comes to.
TEST_F(Dragging, ARestOverAnotherIsTold) {
  SimWorldMan::RegisterProcessor<DefaultDragHoverDetectionProcessor>();
  auto box = MakeToy("box", {2, 0, 0});
  for (bool isOwnDetection : {false, true}) {
    auto toy = MakeAsleepWith("toy", {0, 0, float(isOwnDetection)}, New<EntityDragConf>());
    if (isOwnDetection) toy->entityConf->AddSection(New<DragHoverDetectionConf>());
    Wake(toy);
    notes.clear();
    Drag(toy, ScreenOf(box));
    for (int i = 0; i < 3; ++i) {
      loop.Pass(0.6);
      Move(ScreenOf(box) + Vector2(float(i + 1), 0));
    }
    EXPECT_EQ(std::ranges::count(notes, "toy OnHoverStay box"), isOwnDetection ? 3 : 1);
    const auto detection = toy->GetController<DragHoverDetectionController>();
    if (isOwnDetection) EXPECT_EQ(detection->GetHoveringInstanceId(), box->GetInstanceId());
    // A game that stops takes the toy back.
    for (bool isPaused : {true, false}) SimWorldMan::GetTimeZones()->TrySetPause(TimeZoneNames::Game, isPaused);
    loop.Pass(0.3);
    EXPECT_EQ(StateOf(toy), "Settle");
    EXPECT_EQ(std::ranges::count(notes, "box OnBeingHoverEnded toy"), 1);
    Up();
    toy->Destroy(true);
    loop.Step();
  }
}

TEST_F(Dragging, AToyKeepsItsDistanceFromTheFinger) {
  for (bool keeps : {false, true}) {
    auto conf = New<EntityDragConf>();
    conf->keepMouseOffset = keeps;
    auto toy = Wake(MakeAsleepWith("toy", {}, conf));
    const Vector2 press = ScreenOf(Vector3{0.4f, 0.8f, 0});
    Down(press);
    loop.Pass(0.5);
    EXPECT_EQ(rt::Distance(PlaceOf(toy), {}) < 0.01f, keeps);
    Move(press + Vector2(60, 0));
    loop.Pass(0.5);
    const Vector2 expected = (keeps ? ScreenOf(Vector3()) : press) + Vector2(60, 0);
    EXPECT_LT(rt::Distance(ScreenOf(PlaceOf(toy)), expected), 0.5f);
    // The toy may end with a finger on it, and so may the world.
    if (keeps) break;
    toy->Destroy(true);
    Up();
  }
}

TEST_F(Dragging, AHoldBecomesADrag) {
  auto toy = MakeAsleepWith("toy", {}, New<EntityDragConf>());
  auto touch = toy->entityConf->GetSection<EntityTouchConf>();
  touch->touchMode = EntityTouchConf::TouchMode::TapAndMove;
  touch->tapConf = New<EntityTouchConf::TapData>();
  touch->tapConf->holdMode = EntityTouchConf::TapData::HoldMode::RedirectToMove;
  Wake(toy);
  Down(ScreenOf(toy));
  loop.Pass(0.1);
  EXPECT_EQ(StateOf(toy), "Settle");
  loop.Pass(0.2);
  EXPECT_EQ(StateOf(toy), "Drag");
  Up();
}

TEST_F(Dragging, ASlideRunsTheActionsOfItsDirection) {
  auto conf = New<EntitySlideConf>();
  conf->useCameraPlane = true;
  conf->directions.emplace();
  for (auto [note, direction] :
       {std::pair("left", Vector3(-1, 0, 0)), {"right", Vector3(1, 0, 0)}, {"any", Vector3()}}) {
    auto entry = New<EntitySlideConf::DirectionData>();
    entry->direction = direction;
    entry->toleranceAngle = 30;
    auto action = New<NoteActionConf>();
    action->note = note;
    entry->actions = {action};
    conf->directions->push_back(entry);
  }
  auto door = MakeAsleepWith("door", {}, conf);
  Wake(door);
  AddMainCamera();
  const Vector2 start = ScreenOf(door);
  // With MoveOnly a drag begins with the press, and a mere tap slides nothing.
  for (const auto mode : {EntityTouchConf::TouchMode::TapAndMove, EntityTouchConf::TouchMode::MoveOnly}) {
    door->entityConf->GetSection<EntityTouchConf>()->touchMode = mode;
    unit->notes.clear();
    for (Vector2 way : {Vector2(50, 5), {-50, 5}, {0, 50}, {}}) {
      Down(start);
      if (way != Vector2()) Move(start + way);
      Move(start);
      Up();
    }
    EXPECT_EQ(unit->notes, (std::vector<std::string>{"right", "left", "any"}));
  }
  EXPECT_EQ(StateOf(door), "Settle");
}

TEST_F(Dragging, ADroppedToyGoesIntoASlotOrBack) {
  auto open = New<Slots::BasicSlotIOConf>(), picky = New<Slots::BasicSlotIOConf>();
  picky->_rejectFilter = New<EntityFilterConf>();
  picky->_rejectCondition = New<EntityConditions::And>();
  picky->_filter = New<EntityFilterConf>();
  picky->_filter->invertResult = true;
  open->useChildColliderToAttach = true;
  auto basket = MakeBasket("basket", {-2, 0, 0}, open), cat = MakeBasket("cat", {2, 0, 0}, picky);
  auto toy = MakeToy("toy", {}), other = MakeToy("other", {0, 0, 3});

  notes.clear();
  Drag(toy, ScreenOf(cat));
  Up();
  loop.Pass(0.2);
  EXPECT_EQ(notes,
            (std::vector<std::string>{"toy Drag", "toy OnAttachRejected", "cat OnChildAttachRejected", "toy Settle"}));
  EXPECT_LT(rt::Distance(PlaceOf(toy), {}), 1e-4f);

  // A toy that may not be left anywhere still finds its slot.
  rt::Cast<EntityDragConf>(toy->entityConf->GetSection<EntityTouchConf>()->moveConf)->releasable = false;
  for (int i = 0; i < 2; ++i) {
    Drag(toy, ScreenOf(basket));
    Up();
    loop.Pass(0.2);
    EXPECT_EQ(StateOf(toy), "Parented");
    EXPECT_EQ(toy->GetEntityData()->parentInfo.parentId, basket->GetInstanceId());
    if (i == 1) break;
    Drag(toy, ScreenOf({0, 0, -2}));
    EXPECT_EQ(toy->GetEntityData()->parentInfo.parentId, 0u);
    Up();
    loop.Pass(0.2);
    EXPECT_EQ(toy->GetEntityData()->parentInfo.parentId, basket->GetInstanceId()) << "back in its slot";
    EXPECT_LT(rt::Distance(PlaceOf(toy), {-2, 1, 0}), 1e-4f);
  }
  // What is dropped on a child of the slot goes into the slot too, whatever the state of that is.
  EntityStateExtensions::GotoState(toy, "Settle");
  Drag(other, ScreenOf(toy));
  Up();
  loop.Pass(0.2);
  EXPECT_EQ(other->GetEntityData()->parentInfo.parentId, basket->GetInstanceId());
}

// Toys without a body stand on each other, and others hang above and beside them, as their author wanted. A finger
// holds the lowest and takes it away, or it is gone. A lawn counts all of them as its own, and holds none.
TEST_F(Dragging, APileComesDownWhenItsLowestGoes) {
  auto region = New<rt::SceneObject>("region")->AddComponent<rt::BoxCollider>();
  region->SetIsTrigger(true);
  region->SetSize({3, 9, 3});
  auto slots = New<Slots::SlotGroupConf>();
  slots->slots = {New<Slots::SlotConf>()};
  auto mat = New<Slots::OnTriggerEnterIOConf>();
  slots->slots->front()->ioConf = mat;
  mat->triggerCollider = region;
  auto lawn = MakeAsleep("lawn", {9, 0, 0});
  lawn->entityConf->AddSection(slots);
  Wake(lawn);
  for (bool isDragged : {true, false}) {
    std::vector<Ref<SWEntity>> toys;
    for (Vector3 place : {Vector3(0, 0, 0), {0, 1, 0}, {0, 2, 0}, {0, 3.5f, 0}, {1.1f, 0.3f, 0}})
      toys.push_back(MakeToy("toy", place));
    if (isDragged) {
      Drag(toys[0], ScreenOf(PlaceOf(toys[0])));
      loop.Pass(1);
      EXPECT_EQ(PlaceOf(toys[1]).y, 1);
      Move(ScreenOf({4, 0, -2}));
    } else {
      toys[0]->Destroy(true);
    }
    loop.Pass(1);
    if (isDragged) Up();
    for (int i : {1, 2}) {
      EXPECT_NEAR(PlaceOf(toys[i]).y, float(i - 1), 0.01f) << isDragged;
      EXPECT_EQ(toys[i]->GetEntityData()->parentInfo.parentId, lawn->GetInstanceId());
    }
    EXPECT_EQ(PlaceOf(toys[3]).y, 3.5f);
    EXPECT_EQ(PlaceOf(toys[4]).y, 0.3f);
    for (const auto& toy : toys)
      if (toy) toy->Destroy(true);
    loop.Pass(0.3);
  }
}

TEST_F(Dragging, WhatHangsFromTheStartOrIsHeldByOthersStays) {
  const auto take = [&](const Ref<SWEntity>& toy) {
    EntityStateExtensions::GotoState(toy, "Drag");
    toy->GetTransform()->SetPosition({0, 0, 9});
    loop.Pass(0.5);
  };
  std::vector<Ref<SWEntity>> magnets, blocks;
  for (float y : {2.f, 3.f, 4.f, 5.f}) magnets.push_back(MakeToy("magnet", {0, y, 0}));
  for (int i : {2, 0}) take(magnets[i]);
  EXPECT_EQ(PlaceOf(magnets[1]).y, 3);
  EXPECT_EQ(PlaceOf(magnets[3]).y, 5);

  for (float x : {5.f, 6.5f, 8.f}) blocks.push_back(MakeToy("block", {x, 0, 0}));
  auto plank = MakeToy("plank", {6.5f, 1, 0});
  plank->GetComponent<rt::BoxCollider>()->SetSize({5, 1, 1});
  take(blocks[1]);
  EXPECT_EQ(PlaceOf(plank).y, 1) << "on the other two";

  auto balloon =
      MakeBasket(MakeAsleepWith("balloon", {-5, 1, 0}, New<EntityDragConf>()), New<Slots::BasicSlotIOConf>());
  auto gift = MakeToy("gift", {-9, 0, 0});
  ASSERT_TRUE(EntityRelationship::DirectlySetParent(gift, balloon, 0, ResetTransformPolicy::All, true));
  gift->GetTransform()->SetPosition({-5, 0, 0});
  take(gift);
  EXPECT_EQ(PlaceOf(balloon).y, 1) << "does not lie on what it carries";
}

// It lies on a slide, which nothing but the machine's author holds.
TEST_F(Dragging, WhatASlotLetsRollComesDownWhenItsGroundIsTaken) {
  auto conf = New<Slots::BasicSlotIOConf>();
  conf->_stateOnPlaced = "Drop";
  auto machine = MakeBasket("machine", {}, conf);
  auto slide = MakeToy("slide", {0, 1.5f, 0}), marble = MakeToy("marble", {0, 3, 0}, true);
  ASSERT_TRUE(EntityRelationship::DirectlySetParent(marble, machine, 0, ResetTransformPolicy::Dont, true));
  loop.Pass(2);
  ASSERT_NEAR(PlaceOf(marble).y, 3, 0.05f);
  EntityStateExtensions::GotoState(slide, "Drag");
  slide->GetTransform()->SetPosition({0, 0, 9});
  loop.Pass(2);
  EXPECT_NEAR(PlaceOf(marble).y, 1.5f, 0.05f);
}

// It is on its way there, or still in a hand.
TEST_F(Dragging, AToyComesDownWhereWhatItWasToStandOnHasGone) {
  for (bool isDropped : {true, false}) {
    auto below = MakeToy("below", {}), toy = MakeToy("toy", {0, 1, 0});
    Drag(toy, ScreenOf({0, 1, 0}));
    if (isDropped) Up();
    below->Destroy(true);
    if (!isDropped) toy->GetController<EntityDragControllerBase>()->InvokeResetDrag();
    loop.Pass(1);
    EXPECT_EQ(StateOf(toy), "Settle");
    EXPECT_LT(rt::Distance(PlaceOf(toy), {}), 0.01f) << isDropped;
    if (!isDropped) Up();
    toy->Destroy(true);
    loop.Step();
  }
}

TEST_F(Dragging, AToyIsDraggedWhereItIsSeen) {
  AddMainCamera();
  auto conf = New<EntityDragConf>();
  conf->keepMouseOffset = true;
  auto toy = Wake(MakeAsleepWith("toy", {}, conf));
  const Vector2 press = ScreenOf(toy), way = ScreenOf({1, 0, 0}) - ScreenOf(Vector3());
  Drag(toy, press + way);
  EXPECT_LT(rt::Distance(PlaceOf(toy), {1, 0, 0}), 0.02f);
  Up();
  loop.Pass(0.3);
  EXPECT_LT(rt::Distance(PlaceOf(toy), {1, 0, 0}), 0.02f);
}

// A drawer has a picture of its own before the room. While a finger holds what came out of it, the game shows the next
// room.
TEST_F(Dragging, AToyComesAlongIntoAnotherPicture) {
  const auto addView = [&](Vector3 place) {
    auto view = New<rt::SceneObject>("view");
    view->GetTransform()->SetPosition(place);
    view->GetTransform()->SetLocalRotation(rt::Quaternion::Euler(30, 0, 0));
    view->AddComponent<SimWorldRaycaster>();
    return view->AddComponent<rt::Camera>();
  };
  auto drawer = addView({0, 55, -8});
  drawer->SetDepth(1);
  drawer->SetClearFlags(rt::CameraClear::Depth);
  auto toy = MakeToy("toy", {0, 50, 0});
  Down(ScreenOf({0, 0.5f, 0}));
  Move(ScreenOf({2, 0, 0}));
  Up();
  loop.Pass(0.3);
  EXPECT_LT(rt::Distance(PlaceOf(toy), {2, 0, 0}), 0.2f);
  MakeToy("other", {-2, 50, 0});
  Drag(toy, ScreenOf({-2, 0, 0}));
  EXPECT_LT(PlaceOf(toy).y, 9) << "one of the room does not go into the drawer's picture";

  Move(ScreenOf({3, 0, 0}));
  camera->GetSceneObject()->SetActive(false);
  addView({10, 5, -8})->GetSceneObject()->SetTag("MainCamera");
  Move(ScreenOf({1, 0, 0}));
  Up();
  loop.Pass(0.3);
  EXPECT_LT(rt::Distance(PlaceOf(toy), {11, 0, 0}), 0.2f);
}

// The game tidies up, and the finger goes on. One of the toys must lie in a slot as long as it is in this hall.
TEST_F(Dragging, WhatTheGamePutsIntoASlotHasLeftTheHand) {
  auto basket = MakeBasket("basket", {-2, 0, 0}, New<Slots::BasicSlotIOConf>());
  auto shelf = MakeBasket("shelf", {0, 0, 3}, New<Slots::BasicSlotIOConf>());
  for (const auto& [flies, isKept] : {std::pair(false, false), {true, false}, {false, true}, {true, true}}) {
    auto toy = MakeToy("toy", {});
    if (isKept) {
      for (const auto& each : {toy, basket, shelf}) {
        each->entityConf->persistenceConf->mode = EntityPersistenceConf::Mode::Normal;
        each->entityConf->persistenceConf->policyOnThinStage = EntityPersistenceConf::ThinStagePolicy::Deny;
      }
      ASSERT_TRUE(EntityRelationship::DirectlySetParent(toy, shelf, 0, ResetTransformPolicy::All, true));
    }
    std::vector<EntityDragResult> results;
    Quillfox::SignalBus::ProbeFast<EntityDragResult>(
        EntitySignalHelper::BuildTopic(toy->GetInstanceId(), "OnDragResult"), unit,
        [&](const Quillfox::SignalTopicInfo&, const EntityDragResult& result) { results.push_back(result); });
    if (isKept) {
      Drag(toy, ScreenOf({0, 0.5f, 2.5f}));
      Up();
      loop.Pass(0.5);
      EXPECT_LT(rt::Distance(PlaceOf(toy), {0, 1, 3}), 1e-4f) << "let go over its own shelf";
      results.clear();
    }
    Drag(toy, ScreenOf({2, 0, 0}));
    EXPECT_GT(PlaceOf(toy).x, 1);
    if (flies)
      EntityRelationship::SetParent(toy, basket, Slots::InputSlotExtensions::GetSlotData(basket, 0), {}, {});
    else
      EntityRelationship::DirectlySetParent(toy, basket, 0, ResetTransformPolicy::All, true);
    loop.Pass(0.3);
    Move(ScreenOf({3, 0, 0}));
    Up();
    loop.Pass(0.3);
    EXPECT_EQ(results, std::vector{EntityDragResult::Parented});
    EXPECT_EQ(StateOf(toy), "Parented");
    EXPECT_LT(rt::Distance(PlaceOf(toy), {-2, 1, 0}), 1e-4f);
    if (isKept) log.Clear();  // each slot tells of a toy that does not belong into this hall
  }
}

// It has no body that could fall.
TEST_F(Dragging, AToyThatWouldHangInTheAirGoesBack) {
  auto wall = New<rt::SceneObject>("wall")->AddComponent<rt::BoxCollider>();
  wall->SetCenter({0, 5, 30});
  wall->SetSize({90, 90, 1});
  auto toy = MakeToy("toy", {});
  PhysicsSettings::GetCurrent()->maxRaycastDistance = 60;
  Drag(toy, ScreenOf({0, 5, 29.5f}));
  Up();
  loop.Pass(0.3);
  EXPECT_EQ(StateOf(toy), "Settle");
  EXPECT_LT(rt::Distance(PlaceOf(toy), {}), 1e-4f);
  Drag(toy, ScreenOf({1, 0, -2}));
  Up();
  loop.Pass(0.3);
  EXPECT_LT(rt::Distance(PlaceOf(toy), {1, 0, -2}), 0.01f);
}

// The side of the ball leans towards the wall.
TEST_F(Dragging, AToyThatIsDroppedOnABallAtTheWallStaysInTheRoom) {
  auto wall = New<rt::SceneObject>("wall")->AddComponent<rt::BoxCollider>();
  wall->SetCenter({3.1f, 5, 0});
  wall->SetSize({0.2f, 10, 40});
  auto ball = MakeAsleep("ball", {2.5f, 0, 0});
  rt::DestroyImmediate(ball->GetComponent<rt::BoxCollider>());
  ball->GetSceneObject()->AddComponent<rt::SphereCollider>()->SetCenter({0, 0.5f, 0});
  Wake(ball);
  for (bool hasBody : {false, true}) {
    for (float x : {2.6f, 2.7f, 2.8f, 2.9f}) {
      auto toy = MakeToy("toy", {-2, 0, 0}, hasBody);
      Drag(toy, ScreenOf({x, 0.5f + std::sqrt(0.25f - (x - 2.5f) * (x - 2.5f)), 0}));
      Up();
      loop.Pass(hasBody ? 3 : 0.3);
      EXPECT_LT(PlaceOf(toy).x, 3) << hasBody << " " << x;
      toy->Destroy(true);
      loop.Step();
    }
  }
}

TEST_F(Dragging, AStoppedDragIsOver) {
  EntityActionProcessor::GetInstance()->AddUnit(StopDraggingActionConf::StaticType(), New<StopDraggingActionPU>());
  auto toy = MakeToy("toy", {});
  int results = 0;
  Quillfox::SignalBus::ProbeFast<EntityDragResult>(
      EntitySignalHelper::BuildTopic(toy->GetInstanceId(), "OnDragResult"), unit,
      [&](const Quillfox::SignalTopicInfo&, const EntityDragResult& result) {
        ++results;
        EXPECT_EQ(result, EntityDragResult::Reset);
        // Stops nothing any more.
        EntityActionProcessor::GetInstance()->Process(toy, New<StopDraggingActionConf>());
      });
  Drag(toy, ScreenOf({2, 0, 0}));
  EntityActionProcessor::GetInstance()->Process(toy, New<StopDraggingActionConf>());
  // The finger is still down.
  Move(ScreenOf({3, 0, 0}));
  loop.Pass(0.2);
  Up();
  loop.Pass(0.2);
  EXPECT_EQ(results, 1);
  EXPECT_EQ(StateOf(toy), "Settle");
  EXPECT_LT(rt::Distance(PlaceOf(toy), {}), 1e-4f);
}

TEST_F(Dragging, AToyThatWasSwitchedOffWhileDraggedCanBeTouchedAgain) {
  auto toy = MakeToy("toy", {});
  const int layer = toy->GetSceneObject()->GetLayer();
  Drag(toy, ScreenOf({2, 0, 0}));
  for (const char* state : {"Disabled", "Drag", "Disabled"}) {
    EntityStateExtensions::GotoState(toy, state);
    EXPECT_EQ(toy->GetSceneObject()->GetLayer(), 2) << state;
  }
  EntityStateExtensions::GotoState(toy, "Settle");
  EXPECT_EQ(toy->GetSceneObject()->GetLayer(), layer);

  Up();
  loop.Pass(0.3);
  Drag(toy, ScreenOf({2, 0, 0}));
  toy->GetSceneObject()->SetActive(false);
  loop.Pass(0.3);
  toy->GetSceneObject()->SetActive(true);
  EXPECT_EQ(StateOf(toy), "Settle");
  EXPECT_EQ(toy->GetSceneObject()->GetLayer(), layer);
}

// Each time somebody else ends, at another moment.
TEST_F(Dragging, WhoIsDraggedOrHoveredMayEnd) {
  SimWorldMan::RegisterProcessor<DefaultDragHoverDetectionProcessor>();
  for (bool isOwnDetection : {false, true}) {
    for (const char* moment : {"OnHoverOver", "OnHoverEnd", "later"}) {
      for (bool endsDragged : {false, true}) {
        SCOPED_TRACE(moment);
        auto toy = MakeAsleepWith("toy", {}, New<EntityDragConf>());
        if (isOwnDetection) toy->entityConf->AddSection(New<DragHoverDetectionConf>());
        Wake(toy);
        auto box = MakeToy("box", {2, 0, 0});
        auto victim = endsDragged ? toy : box;
        auto owner = New<Plainkit::SimpleDestroyable>();
        Quillfox::SignalBus::Probe(EntitySignalHelper::BuildTopicWithArg(toy->GetInstanceId(), moment, ""), owner,
                                   [&] { victim->Destroy(true); });
        notes.clear();
        Drag(toy, ScreenOf(box));
        if (std::string_view(moment) == "later") victim->Destroy(true);
        loop.Pass(0.1);
        Move(ScreenOf({0, 0, -2}));
        Up();
        loop.Pass(0.3);
        owner->Dispose();
        // The hover has ended for whoever is left.
        const std::string end = endsDragged ? "box OnBeingHoverEnded" : "toy OnHoverEnd";
        EXPECT_EQ(std::ranges::count_if(notes, [&](const auto& note) { return note.starts_with(end); }), 1);
        EXPECT_FALSE(victim);
        auto left = endsDragged ? box : toy;
        EXPECT_EQ(StateOf(left), "Settle");
        left->Destroy(true);
        loop.Step();
      }
    }
  }
}

TEST_F(Dragging, AToyFollowsTheFingerThatDragsIt) {
  auto toy = MakeToy("toy", {});
  // Both are on the toy before it moves.
  InputFeed::TouchDown(0, ScreenOf(toy) - Vector2{3, 0});
  InputFeed::TouchDown(1, ScreenOf(toy) + Vector2{3, 0});
  loop.Step();
  Move(ScreenOf({-2, 0, 0}), 0);
  Move(ScreenOf({2, 0, 0}), 1);
  loop.Pass(0.3);
  EXPECT_LT(PlaceOf(toy).x, -1.5f);
  Up(1);
  loop.Pass(0.3);
  EXPECT_EQ(StateOf(toy), "Drag");
  Up(0);
  loop.Pass(0.3);
  EXPECT_EQ(StateOf(toy), "Settle");
  EXPECT_LT(PlaceOf(toy).x, -1.5f);
}

TEST_F(Dragging, ADragEndsWithTheInput) {
  auto toy = MakeToy("toy", {});
  Drag(toy, ScreenOf({1, 0, -2}));
  auto events = rt::EventSystem::GetCurrent();
  events->SetEnabled(false);
  loop.Pass(0.3);
  EXPECT_EQ(StateOf(toy), "Settle");
  events->SetEnabled(true);
  Up();
  loop.Pass(0.3);
  Drag(toy, ScreenOf({-1, 0, -2}));
  EXPECT_EQ(StateOf(toy), "Drag");
  Up();
}

// At each moment of a drag, somebody who listens ends the toy, hides it, or stops its clock.
TEST_F(Dragging, AToyMayEndAtEachMomentOfItsDrag) {
  auto owner = New<Plainkit::SimpleDestroyable>();
  for (int act = 0; act < 3; ++act) {
    for (int moment = 0; moment < 10; ++moment) {
      SCOPED_TRACE(testing::Message() << "act " << act << " moment " << moment);
      auto toy = MakeToy("toy", {});
      bool isDone = false;
      auto interfere = [&, toy] {
        if (std::exchange(isDone, true)) return;
        if (act == 0) toy->Destroy(true);
        if (act == 1) toy->GetSceneObject()->SetActive(false);
        if (act == 2) toy->GetTimeZone()->SetPauseState(true);
      };
      auto listen = [&](const Ref<EntityMoveControllerBase::PointerEvent>& event) {
        event->AddListener([interfere](EntityMoveControllerBase::Data) { interfere(); });
      };
      auto mover = toy->GetController<EntityMoveControllerBase>();
      const Ref<EntityMoveControllerBase::PointerEvent> events[] = {
          mover->EventMouseDown, mover->EventBeginDrag, mover->EventDrag, mover->EventEndDrag, mover->EventMouseUp};
      if (moment < 5) listen(events[moment]);
      const char* signals[] = {"StateTransition", "OnDragResult"};
      int count = 0;
      const int wanted = moment < 9 ? moment - 5 : 0;
      if (moment >= 5)
        Quillfox::SignalBus::ProbeFast(EntitySignalHelper::BuildTopic(toy->GetInstanceId(), signals[moment == 9]), unit,
                                       [&, interfere, wanted](const Quillfox::SignalTopicInfo&) {
                                         if (count++ == wanted) interfere();
                                       });
      Drag(toy, ScreenOf({1, 0, -2}));
      Up();
      loop.Pass(0.4);
      if (act == 0) {
        EXPECT_EQ(bool(toy), !isDone);
      } else {
        toy->GetSceneObject()->SetActive(true);
        if (act == 2) toy->GetTimeZone()->SetPauseState(false);
        loop.Pass(0.4);
        EXPECT_NE(StateOf(toy), "Drag");
      }
      if (toy) toy->Destroy(true);
      loop.Step();
    }
  }
}

TEST_F(Dragging, APhantomIsDraggedUntilASlotTakesTheToy) {
  auto basket = MakeBasket("basket", {-2, 0, 0}, New<Slots::BasicSlotIOConf>());
  auto toy = MakeAsleepWith("toy", {}, New<PhantomDragConf>());
  auto look = New<Entity3DPhantomConf>();
  look->prefab = New<rt::SceneObject>("ghost");
  toy->entityConf->AddSection(look);
  Wake(toy);
  auto findGhost = [&] {
    auto place = toy->GetTransform();
    return place->GetChildCount() ? place->GetChild(0) : nullptr;
  };

  Drag(toy, ScreenOf({2, 0, 0}));
  ASSERT_TRUE(findGhost());
  EXPECT_LT(rt::Distance(ScreenOf(findGhost()->GetPosition()), ScreenOf({2, 0, 0})), 3);
  EXPECT_EQ(PlaceOf(toy), Vector3());
  EXPECT_EQ(StateOf(toy), "Settle");
  InputFeed::TouchCancel(0);
  loop.Step();
  loop.Pass(0.3);
  EXPECT_FALSE(findGhost()->GetSceneObject()->GetActiveSelf());

  Drag(toy, ScreenOf(basket));
  EXPECT_TRUE(findGhost()->GetSceneObject()->GetActiveSelf());
  Up();
  EXPECT_FALSE(findGhost()->GetSceneObject()->GetActiveSelf());
  loop.Pass(0.2);
  EXPECT_EQ(toy->GetEntityData()->parentInfo.parentId, basket->GetInstanceId());
}

TEST_F(Dragging, ABoxHandsOutToys) {
  templates->AddEntity("ball", R"(    entityConf:
      _sections:
        - !Kestrum.Nimbo.SimWorld.EntityTouchConf
          touchMode: MoveOnly
          moveConf: !Kestrum.Nimbo.SimWorld.EntityDragConf
            releasable: true
)",
                       "  BoxCollider\n");
  SimWorldMan::SetInstance(Ref<IEntityProvider>(templates->MakeProvider()));
  std::vector<Ref<SWEntity>> boxes;
  for (float x : {-3, 3}) {
    auto conf = New<ProxyDragConf>();
    conf->proxySelector = New<SpawnerProxyDragSelector>();
    auto box = MakeAsleepWith("box", {x, 0, 0}, conf);
    auto spawning = New<EntitySpawningConf>();
    spawning->entityId = "ball";
    auto group = New<EntitySpawningGroupConf>();
    group->confs = {spawning};
    box->entityConf->AddSection(group);
    boxes.push_back(Wake(box));
  }
  auto findBalls = [](bool onlyActive) {
    std::vector<Ref<SWEntity>> balls;
    for (const auto& [id, entity] : *SimWorldMan::GetEntityRegistry()->GetEntities())
      if (entity->GetEntityId() == "ball" && (!onlyActive || entity->GetSceneObject()->GetActiveSelf()))
        balls.push_back(entity);
    return balls;
  };

  // Two fingers get a ball each, from two boxes.
  Down(ScreenOf(boxes[0]), 0);
  Down(ScreenOf(boxes[1]), 1);
  Move(ScreenOf({-1, 0, -2}), 0);
  Move(ScreenOf({1, 0, -2}), 1);
  loop.Pass(0.3);
  ASSERT_EQ(findBalls(true).size(), 2u);
  Up(0);
  Up(1);
  loop.Pass(0.3);
  for (const auto& ball : findBalls(true)) {
    EXPECT_EQ(StateOf(ball), "Settle");
    EXPECT_LT(rt::Distance(PlaceOf(ball), {PlaceOf(ball).x < 0 ? -1.f : 1.f, 0, -2}), 0.6f);
  }

  // One that is handed back hides, and comes out again for the same box alone.
  Down(ScreenOf(boxes[0]));
  EXPECT_EQ(findBalls(true).size(), 3u);
  boxes[0]->GetController<ProxyDragController>()->InvokeResetDrag();
  loop.Pass(0.3);
  EXPECT_EQ(findBalls(true).size(), 2u);
  EXPECT_EQ(findBalls(false).size(), 3u);
  Up();
  Down(ScreenOf(boxes[1]));
  EXPECT_EQ(findBalls(false).size(), 4u);
  Up();
  Down(ScreenOf(boxes[0]));
  EXPECT_EQ(findBalls(false).size(), 4u);
  Up();

  // A box that hides just when the finger lets go leaves no ball in the air.
  Drag(boxes[0], ScreenOf({-1, 0, -2}));
  boxes[0]->GetController<ProxyDragController>()->EventEndDrag->AddListener(
      [&](EntityMoveControllerBase::Data) { boxes[0]->GetSceneObject()->SetActive(false); });
  Up();
  loop.Pass(0.3);
  for (const auto& ball : findBalls(true)) EXPECT_EQ(StateOf(ball), "Settle");
}

TEST_F(Dragging, ABoxTakesBackWhatCannotBeDragged) {
  templates->AddEntity("bell", R"(    entityConf:
      _sections:
        - !Kestrum.Nimbo.SimWorld.EntityTouchConf
          touchMode: MoveOnly
          moveConf: !Kestrum.Nimbo.SimWorld.EntitySlideConf {useCameraPlane: true}
)",
                       "  BoxCollider\n");
  SimWorldMan::SetInstance(Ref<IEntityProvider>(templates->MakeProvider()));
  auto conf = New<ProxyDragConf>();
  auto selector = New<SpawnerProxyDragSelector>();
  selector->trigger->random = true;
  auto box = MakeAsleepWith("box", {}, conf);
  EXPECT_THROW(New<ProxyDragController>(box), rt::NullReferenceException) << "there is no selector yet";
  conf->proxySelector = selector;
  auto spawning = New<EntitySpawningConf>();
  spawning->entityId = "bell";
  auto group = New<EntitySpawningGroupConf>();
  group->confs = {spawning};
  box->entityConf->AddSection(group);
  Wake(box);
  for (int i = 0; i < 2; ++i) {
    Ref<SWEntity> bell;
    Down(ScreenOf(box));
    for (const auto& [id, entity] : *SimWorldMan::GetEntityRegistry()->GetEntities())
      if (entity->GetEntityId() == "bell") bell = entity;
    ASSERT_TRUE(bell);
    EXPECT_TRUE(bell->GetSceneObject()->GetActiveSelf());
    Up();
    EXPECT_FALSE(bell->GetSceneObject()->GetActiveSelf());
  }
}

TEST_F(Dragging, ADragKeepsToItsPlanesAndTheScreen) {
  auto& screen = rt::Screen::Get();
  const rt::Screen before = screen;
  auto toy = MakeToy("toy", {});
  auto data = New<rt::PointerEventData>(rt::EventSystem::GetCurrent());
  auto conf = New<EntityDragConf>();
  conf->pivotOffset = {0, 1, 0};

  auto planes = New<PlanesDragCalculator>();
  auto place = [](Vector3 position) {
    auto object = New<rt::SceneObject>("plane");
    object->GetTransform()->SetPosition(position);
    return object->GetTransform();
  };
  planes->dragPlanes = {place({0, -3, 0}), place({0, 2, 0}), nullptr};
  data->position = ScreenOf({1, 2, 1});
  EXPECT_LT(rt::Distance(planes->Calcuate(toy, {nullptr, conf, {}}, data), {1, 3, 1}), 1e-3f);
  // Behind the camera there is nothing to drag along.
  planes->dragPlanes = {place(camera->GetTransform()->GetPosition() - camera->GetTransform()->GetForward())};
  EXPECT_EQ(planes->Calcuate(toy, {nullptr, conf, {}}, data), PlaceOf(toy));

  struct Case {
    int width, height;
    ScreenDragLimit::ScreenAdapterType type;
    float banner;
    Vector2 from, to;
  };
  using Type = ScreenDragLimit::ScreenAdapterType;
  for (const Case& c : {Case{2048, 1536, Type::Adapter4x3, 0, {5, 1600}, {60, 1536}},
                        {1920, 1080, Type::Adapter16x9, 1, {1900, 1000}, {1878, 810}},
                        {1024, 768, Type::Adapter4x3, 1, {500, -9}, {500, 0}},
                        {1024, 768, Type::Adapter4x3, 1, {500, 700}, {500, 614.4f}}}) {
    screen.SetResolution(c.width, c.height);
    auto limit = New<ScreenDragLimit>();
    limit->screenAdapterType = c.type;
    limit->bannerLimitAreaScale = c.banner;
    const Vector3 limited = limit->LimitPos(camera->ScreenToWorldPoint({c.from.x, c.from.y, 7}));
    EXPECT_LT(rt::Distance(camera->WorldToScreenPoint(limited), {c.to.x, c.to.y, 7}), 0.1f) << c.width;
  }
  screen = before;
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
