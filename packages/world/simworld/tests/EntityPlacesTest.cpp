#include "engine/physics/Collider.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/slots/SlotConf.h"
#include "world/simworld/stage/StageRegistry.h"
#include "world/simworld/tests/LivingWorld.h"

// Where entities are: in the scene, in their data and in what is stored, whatever happens while they change their
// place.
namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

using rt::Ref;

std::string Shelf(const std::string& id, const std::string& stage = "") {
  return "object Shelf\n  Kestrum.Nimbo.SimWorld.SWEntity\n    _instanceId: " + id + "\n    _presetStageName: \"" +
         stage +
         R"("
    _entityId: shelf
    _sceneEntityBits: 1
    entityConf:
      persistenceConf: {mode: Normal}
      _sections:
        - !Kestrum.Nimbo.SimWorld.Slots.SlotGroupConf
          slots:
            - ioConf: !Kestrum.Nimbo.SimWorld.Slots.BasicSlotIOConf
                transform: &board
                maxChildCount: 9
  object Board &board
)";
}

struct House {
  House() {
    world.templates->Add("cup", R"(object Cup
  Kestrum.Nimbo.SimWorld.SWEntity
    _entityId: cup
    entityConf:
      persistenceConf: {mode: Normal}
)");
    world.Begin();
    Place();
  }
  void Place() {
    for (const char* stage : {"room", "yard"}) world.PlaceStage(stage);
    for (const std::string& shelf : {Shelf("77"), Shelf("78"), Shelf("79", "yard")}) world.Place(shelf);
    world.loop.Step();
  }
  void Restart() {
    world.Restart();
    Place();
  }
  static Ref<SimWorldStage> GetStage(const char* name) { return SimWorldMan::GetStageRegistry()->GetStage(name); }
  static Ref<SWEntity> SpawnCup() { return SimWorldMan::GetEntitySpawner()->SpawnById("cup", ""); }
  static void Put(const Ref<SWEntity>& cup, uint32_t shelf) {
    EntityRelationship::DirectlySetParent(cup, SimWorldMan::GetEntityRegistry()->GetEntity(shelf), 0,
                                          ResetTransformPolicy::All, true);
  }
  static void SendToYard(const Ref<SWEntity>& cup) { EntityRelationship::GoToStage(cup, GetStage("yard"), true, true); }

  // "78 in room" for each cup, and what does not fit together.
  static std::string Look() {
    std::string text;
    const auto entities = SimWorldMan::GetEntityRegistry()->GetEntities()->Copy();
    for (const Ref<SWEntity>& entity : entities) {
      if (entity->GetDestroyed()) continue;
      const uint32_t id = entity->GetInstanceId(), parentId = EntityExtensions::GetParentId(entity);
      const std::string stage = OrEmpty(EntityExtensions::GetStageName(entity));
      if (entity->GetEntityId() == "cup") text += std::to_string(parentId) + " in " + stage;
      if (entity->GetLifeTimeState() != EntityLifeTimeState::DoneInitialize) text += " not ready";
      if (!GetStage(stage.c_str()) || !GetStage(stage.c_str())->GetEntities()->Contains(id)) text += " without a stage";
      const Ref<rt::Transform> board = entity->GetTransform()->GetParent();
      const Ref<SWEntity> holder = board ? SWEntityExtensions::GetSWEntity(board->GetParent()) : nullptr;
      if ((holder ? holder->GetInstanceId() : 0) != parentId) text += " in a foreign slot";
      int links = 0;
      for (const char* name : {"room", "yard"}) links += !!GetStage(name)->GetSerializer()->GetEntityData(entity);
      for (const Ref<SWEntity>& other : entities) {
        const auto children = other->GetEntityData()->GetChildren();
        links += children && children->ContainsKey(id);
      }
      if (links != 1) text += " stored " + std::to_string(links) + " times";
    }
    return text;
  }

  LivingWorld world;
};

TEST(EntityPlaces, FitTogetherWhateverListenersDo) {
  using Act = void (*)(House&, Ref<SWEntity> cup);
  const Act spawn = [](House& house, Ref<SWEntity>) { house.SpawnCup(); };
  const Act move = [](House& house, Ref<SWEntity> cup) { house.Put(cup, 78); };
  const Act send = [](House& house, Ref<SWEntity> cup) { house.SendToYard(cup); };
  const Act wipe = [](House&, Ref<SWEntity> cup) { cup->Destroy(true); };
  const Act load = [](House& house, Ref<SWEntity>) { house.Restart(); };
  const Act fail = [](House&, Ref<SWEntity>) { throw rt::Exception("a listener fails"); };
  const Act end = [](House&, Ref<SWEntity> cup) { cup->Destroy(false); };
  const Act endAtOnce = [](House&, Ref<SWEntity> cup) { cup->GetSceneObject()->DestroyImmediate(); };
  const Act putBack = [](House& house, Ref<SWEntity> cup) { house.Put(cup, 77); };
  struct Case {
    Act act;
    const char* event;
    Act deed;
    const char *now, *afterRestart;
  };
  const Case cases[] = {
      {spawn, "Assembled", endAtOnce, "", ""},
      {spawn, "CompletelyInitialized", fail, "", ""},
      {spawn, "SelfInitialized", end, "", "0 in room"},
      {move, "OnDettach", end, "", "78 in room"},
      {move, "OnParentChange", endAtOnce, "", "78 in room"},
      {send, "OnDettach", putBack, "77 in room", "77 in room"},
      {send, "OnDettach", fail, "0 in yard", "0 in yard"},
      {wipe, "OnDestroy", fail, "", ""},
      {wipe, "OnDettach", putBack, "", ""},
      {load, "SelfInitialized", move, "78 in room", "78 in room"},
      {load, "StateTransition", fail, "", "77 in room"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(std::to_string(&c - cases) + " " + c.event);
    House house;
    Ref<SWEntity> cup;
    if (c.act != spawn) house.Put(cup = house.SpawnCup(), 77);
    auto listener = rt::New<TextTemplates>();
    bool isDone = false;
    Quillfox::SignalBus::ProbeWeak(
        "SimWorld/EntityEvent/Common/#", listener, [&](const Quillfox::SignalTopicInfo& topic) {
          const Ref<SWEntity> entity = house.world.Find(EntitySignalHelper::GetInstanceId(topic));
          if (!entity || entity->GetEntityId() != "cup" || EntitySignalHelper::GetEventNameSpan(topic) != c.event)
            return;
          if (!std::exchange(isDone, true)) c.deed(house, entity);
        });
    try {
      c.act(house, cup);
    } catch (const rt::Exception& error) {
      EXPECT_EQ(error.GetMessage(), "a listener fails");
    }
    cup = nullptr;
    listener = nullptr;
    EXPECT_TRUE(isDone);
    house.world.loop.Step();
    EXPECT_EQ(house.Look(), c.now);
    house.Restart();
    EXPECT_EQ(house.Look(), c.afterRestart);
  }
}

// A cup flies from its box to a shelf, which is gone when it arrives. On the way it lies in both.
TEST(EntityPlaces, AToyInFlightHasTwo) {
  LivingWorld world;
  for (const char* id : {"box", "cup", "shelf"})
    world.templates->AddEntity(
        id, "    entityConf:\n      persistenceConf: {mode: Normal}\n      _sections:\n" + kTwoSlots, kLeftAndRight);
  world.Begin();
  world.PlaceStage("room");
  const Ref<SWEntity> box = world.Spawn("box", {5, 0, 0}), cup = world.Spawn("cup"), shelf = world.Spawn("shelf");
  ASSERT_TRUE(EntityRelationship::DirectlySetParent(cup, box, 0, ResetTransformPolicy::All, true));
  const auto slot = Slots::InputSlotExtensions::GetSlotData(shelf, 0);
  ASSERT_TRUE(EntityRelationship::SetParent(cup, shelf, slot, {}, {}).GetHasTask());
  for (const Ref<SWEntity>& holder : {box, shelf})
    EXPECT_FALSE(EntityRelationship::DirectlySetParent(holder, cup, 0, ResetTransformPolicy::All, true));
  world.loop.Step();
  shelf->Destroy(true);
  world.loop.Pass(0.5);
  const uint32_t id = cup->GetInstanceId();
  for (int day = 0; day < 2; ++day) {
    EXPECT_EQ(world.Find(id)->GetTransform()->GetPosition().x, 5) << day;
    world.Restart();
    world.PlaceStage("room");
    world.loop.Step();
  }
}

TEST(EntityPlaces, AToyInFlightHasArrivedWhenTheChildComesBack) {
  for (bool isRoomLeftFirst : {false, true}) {
    House house;
    const Ref<SWEntity> cup = house.SpawnCup(), shelf = house.world.Find(77);
    EntityRelationship::SetParent(cup, shelf, Slots::InputSlotExtensions::GetSlotData(shelf, 0), {}, {});
    house.world.loop.Step();
    EXPECT_EQ(house.Look(), "0 in room");
    if (isRoomLeftFirst) rt::DestroyImmediate(house.GetStage("room")->GetSceneObject());
    house.Restart();
    EXPECT_EQ(house.Look(), "77 in room");
  }
}

// It is still on its way to the floor, where the child has dropped it.
TEST(EntityPlaces, AToyThatTheGameCatchesStaysInItsSlot) {
  House house;
  const Ref<SWEntity> cup = house.SpawnCup();
  EntityExtensions::GotoPosition(cup, {9, 0, 0}, 0.15f, false);
  house.Put(cup, 77);
  house.world.loop.Pass(0.3);
  EXPECT_EQ(house.Look(), "77 in room");
  EXPECT_EQ(cup->GetTransform()->GetLocalPosition().x, 0);
}

// When the first cup on a shelf hears of its new clock, the second one leaves.
TEST(EntityPlaces, AToyThatLeavesMeanwhileDoesNotStopTheOthers) {
  House house;
  const Ref<SWEntity> first = house.SpawnCup(), second = house.SpawnCup();
  for (const Ref<SWEntity>& cup : {first, second}) house.Put(cup, 77);
  auto listener = rt::New<TextTemplates>();
  Quillfox::SignalBus::ProbeWeak(
      "SimWorld/EntityEvent/Common/OnTimeZoneChange/#", listener, [&](const Quillfox::SignalTopicInfo& topic) {
        if (EntitySignalHelper::GetInstanceId(topic) == first->GetInstanceId()) house.Put(second, 78);
      });
  house.world.TakeEvents();
  house.Put(house.world.Find(77), 79);
  EXPECT_TRUE(std::ranges::count(house.world.TakeEvents(), "OnAttach shelf"));
  EXPECT_EQ(house.Look(), "77 in yard78 in room");
}

TEST(EntityPlaces, WhatLiesInAnEntityGoesWithItToAnotherStage) {
  House house;
  const Ref<SWEntity> cup = house.SpawnCup(), shelf = house.world.Find(77);
  house.Put(cup, 77);
  house.SendToYard(shelf);
  EXPECT_EQ(house.Look(), "77 in yard");
  rt::Destroy(house.GetStage("room")->GetSceneObject());
  house.world.loop.Step();
  EXPECT_TRUE(shelf && cup);
}

// The active stage is another.
TEST(EntityPlaces, APresetEntityIsSavedOnTheStageThatItNames) {
  House house;
  house.Put(house.SpawnCup(), 79);
  for (int day = 0; day < 2; ++day) {
    EXPECT_EQ(house.Look(), "79 in yard") << day;
    house.Restart();
  }
  house.world.Find(79)->Destroy(true);
  house.world.loop.Step();
  house.Restart();
  EXPECT_FALSE(house.world.Find(79));
}

// Its file could not be read. The shelf may have gone to another stage, which has it with all that lies in it.
TEST(EntityPlaces, APresetEntityStaysAwayWithItsStage) {
  House house;
  house.world.Restart();
  house.world.PlaceStage("room");
  house.world.Place(Shelf("79", "yard"));
  house.world.loop.Step();
  EXPECT_FALSE(house.world.Find(79));
}

// When a shelf goes with its stage, the game puts a cup onto it that lay in another one.
TEST(EntityPlaces, WhatIsPutIntoAnEndingEntityIsKept) {
  House house;
  const Ref<SWEntity> cup = house.SpawnCup();
  house.SendToYard(cup);
  auto game = rt::New<TextTemplates>();
  Quillfox::SignalBus::ProbeWeak(
      "SimWorld/EntityEvent/Common/OnDestroy/#", game, [&](const Quillfox::SignalTopicInfo& topic) {
        if (EntitySignalHelper::GetInstanceId(topic) == 77) house.Put(cup, 77);
      });
  rt::Destroy(house.GetStage("room")->GetSceneObject());
  house.world.loop.Step();
  game = nullptr;
  house.Restart();
  EXPECT_EQ(house.Look(), "77 in room");
}

TEST(EntityPlaces, AStageThatEndsLeavesThatOfTheNextWorldAlone) {
  House house;
  SimWorldMan::TearDown();
  house.world.Begin();
  house.world.PlaceStage("room");
  const Ref<SWEntity> cup = house.SpawnCup();
  house.world.loop.Step();
  EXPECT_TRUE(cup);
  EXPECT_TRUE(house.GetStage("room"));
}

TEST(EntityPlaces, ACubeStandsOnSlopesThatLeanEitherWay) {
  House house;
  const Ref<SWEntity> cup = house.SpawnCup();
  cup->GetSceneObject()->AddComponent<rt::BoxCollider>()->SetCenter({0, 0.5f, 0});
  for (const float x : {-0.6f, 0.6f})
    for (const float z : {-1.f, 1.f})
      EXPECT_NEAR(EntityExtensions::GetPlaceOffset(cup, rt::Vector3{x, 0.8f * z, 0}), 0.7f - 0.4f * z, 1e-5f);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
