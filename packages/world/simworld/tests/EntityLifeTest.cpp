#include "engine/scene/SceneManager.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/controllers/EntityLayerController.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/stage/StageRegistry.h"
#include "world/simworld/tests/LivingWorld.h"

// Entities in a whole world: how they come, where they hang, and what is there after a restart.
namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

using rt::Ref;

// A preset that is saved, with two slots and a timer.
const std::string kShelf = R"(object Shelf
  Transform
    localPosition: 0 2 0
  Kestrum.Nimbo.SimWorld.SWEntity
    _instanceId: 77
    _entityId: shelf
    _sceneEntityBits: 1
    timers:
      _timers:
        - {name: "tick" timeout: 0.1}
    entityConf:
      persistenceConf: {mode: Normal}
      _sections:
)" + kTwoSlots + kLeftAndRight;

const std::string kCup = R"(object Cup
  Kestrum.Nimbo.SimWorld.SWEntity
    _entityId: cup
    entityConf:
      persistenceConf: {mode: Normal}
)";

class EntityLife : public testing::Test {
 protected:
  EntityLife() {
    world.templates->Add("cup", kCup);
    world.Begin();
  }
  void PlaceRoom() {
    world.PlaceStage("room");
    shelf = world.Place(kShelf)->GetComponent<SWEntity>();
    world.loop.Step();
  }
  Ref<SWEntity> SpawnCup() { return SimWorldMan::GetEntitySpawner()->SpawnById("cup", ""); }
  // "cup in Right, Parented"
  static std::string PlaceOf(const Ref<SWEntity>& entity) {
    if (!entity) return "gone";
    const Ref<rt::Transform> parent = entity->GetTransform()->GetParent();
    return entity->GetEntityId() + " in " + (parent ? parent->GetName() : "the room") + ", " +
           OrEmpty(entity->GetEntityData()->GetCurrentState());
  }

  LivingWorld world;
  Ref<SWEntity> shelf;
};

TEST_F(EntityLife, ASceneEntityWakesWithOneControllerOfEachClass) {
  world.PlaceStage("room");
  shelf = world.Place(kShelf)->GetComponent<SWEntity>();
  EXPECT_EQ(world.TakeEvents(), Lines{"Assembled shelf"});
  EXPECT_EQ(world.Find(77), shelf);
  Lines controllers;
  for (const auto& controller : shelf->GetAllControllers())
    controllers.push_back(std::string(controller->GetType().GetName()));
  EXPECT_EQ(controllers, (Lines{"EntityPersistenceController", "EntityStateController", "EntityTransformController",
                                "EntityLayerController", "EntityPlacementController", "BasicSlotIOController"}));
  world.loop.Step();
  EXPECT_EQ(world.TakeEvents(),
            (Lines{"StateTransition shelf", "SelfInitialized shelf", "CompletelyInitialized shelf"}));
  world.loop.Pass(0.15);
  EXPECT_EQ(world.TakeEvents(), Lines{"TimerTriggered shelf"});
  shelf->Destroy(false);
  EXPECT_EQ(world.TakeEvents(), Lines{"OnDestroy shelf"});
  EXPECT_EQ(world.Find(77), shelf);
  world.loop.Step();
  EXPECT_FALSE(world.Find(77));
  EXPECT_EQ(world.log.Lines(rt::LogType::Error), Lines());
}

TEST_F(EntityLife, APushedLayerReachesAsFarDownAsItIsTold) {
  PlaceRoom();
  const Ref<SWEntity> cup = SpawnCup();
  EXPECT_TRUE(EntityRelationship::DirectlySetParent(cup, shelf, 1, ResetTransformPolicy::All, true));
  const auto layers = shelf->GetController<EntityLayerController>();
  const int own = cup->GetSceneObject()->GetLayer();
  // The place on the shelf is one further object.
  for (const auto& [depth, reaches] : {std::pair(2, false), {3, true}, {-1, true}}) {
    layers->PushLayerSetting(2, depth);
    EXPECT_EQ(shelf->GetSceneObject()->GetLayer(), 2);
    EXPECT_EQ(cup->GetSceneObject()->GetLayer(), reaches ? 2 : own) << depth;
    layers->PopLayerSetting();
    EXPECT_EQ(cup->GetSceneObject()->GetLayer(), own) << depth;
  }
}

TEST_F(EntityLife, ThreeWorldsLeaveNothingBehind) {
  int64_t objects = 0;
  size_t topics = 0;
  for (int i = 0; i < 4; ++i) {
    PlaceRoom();
    EntityRelationship::DirectlySetParent(SpawnCup(), shelf, i % 2, ResetTransformPolicy::All, true);
    shelf = nullptr;
    world.TakeEvents();
    world.Restart();
    world.log.Clear();
    if (i > 1) EXPECT_EQ(rt::Object::GetLiveCount(), objects);
    if (i > 1) EXPECT_EQ(Quillfox::SignalBus::CountNodes(), topics);
    objects = rt::Object::GetLiveCount();
    topics = Quillfox::SignalBus::CountNodes();
  }
}

TEST_F(EntityLife, ChildrenComeBackIntoTheirSlots) {
  PlaceRoom();
  const Ref<SWEntity> cup = SpawnCup(), other = SpawnCup();
  const uint32_t id = cup->GetInstanceId(), otherId = other->GetInstanceId();
  other->GetTransform()->SetPosition({5, 0, 0});
  EntityStateExtensions::GotoState(other, EntityStates::Drop);
  world.TakeEvents();
  EXPECT_TRUE(EntityRelationship::DirectlySetParent(cup, shelf, 1, ResetTransformPolicy::All, true));
  EXPECT_EQ(world.TakeEvents(), (Lines{"StateTransition cup", "OnTimeZoneChange cup", "OnLogicRegionChange cup",
                                       "OnParentChange cup", "OnAttach cup", "OnChildAttach shelf"}));
  EXPECT_EQ(PlaceOf(cup), "cup in Right, Parented");
  for (int i = 0; i < 2; ++i) {
    world.Restart();
    PlaceRoom();
    EXPECT_EQ(PlaceOf(world.Find(id)), "cup in Right, Parented");
    EXPECT_EQ(PlaceOf(world.Find(otherId)), "cup in the room, Drop");
    EXPECT_EQ(world.Find(otherId)->GetTransform()->GetPosition(), (rt::Vector3{5, 0, 0}));
  }
  world.TakeEvents();
  EXPECT_TRUE(EntityRelationship::RemoveFromParent(world.Find(id), true));
  EXPECT_EQ(world.TakeEvents(), (Lines{"OnTimeZoneChange cup", "OnLogicRegionChange cup", "OnParentChange cup",
                                       "OnDettach cup", "OnChildDettach shelf", "StateTransition cup"}));
  world.Find(otherId)->Destroy(true);
  world.Restart();
  PlaceRoom();
  EXPECT_EQ(PlaceOf(world.Find(id)), "cup in the room, Settle");
  EXPECT_EQ(PlaceOf(world.Find(otherId)), "gone");
  EXPECT_EQ(world.log.Lines(rt::LogType::Error), Lines());
}

TEST_F(EntityLife, WhoIsRefusedGoesBackToItsOldSlot) {
  PlaceRoom();
  const Ref<SWEntity> cup = SpawnCup(), other = SpawnCup();
  const Ref<SWEntity> rack = world.Place(kShelf)->GetComponent<SWEntity>();
  EXPECT_TRUE(EntityRelationship::DirectlySetParent(cup, shelf, 1, ResetTransformPolicy::All, true));
  cup->GetTransform()->SetLocalPosition({0, 1, 0});
  EXPECT_FALSE(EntityRelationship::DirectlySetParent(cup, other, 0, ResetTransformPolicy::All, true));
  EXPECT_EQ(PlaceOf(cup), "cup in Right, Parented");
  EXPECT_EQ(cup->GetTransform()->GetLocalPosition(), (rt::Vector3{0, 1, 0}));
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
