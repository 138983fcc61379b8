// No toy is lost, and none comes back to another place than it was left at.
#include <filesystem>
#include <future>
#include <regex>

#include "engine/files/AppFolders.h"
#include "engine/physics/Collider.h"
#include "saving/stowbin-hybrid/UnloadableUnionFormatter.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/EntityWrapper.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/serializing/CentralSaveProcessor.h"
#include "world/simworld/serializing/EntityPersistenceController.h"
#include "world/simworld/slots/SlotKinds.h"
#include "world/simworld/stage/StageRegistry.h"
#include "world/simworld/tests/FileOperations.h"
#include "world/simworld/tests/LivingWorld.h"

namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

using rt::Ref;

class Sticker : public ObservableRecord, public virtual IEntityDataSection {
 public:
  int32_t number = 0;

 private:
  RT_TEMPLATE_OBJECT(Sticker, RT_BASES(ObservableRecord, IEntityDataSection), STOWBIN_RECORD, STOWBIN_FIELD(0, number))
};

constexpr const char* kBrick = R"(object brick
  BoxCollider
    center: 0 0.5 0
  RigidBody
  Kestrum.Nimbo.SimWorld.SWEntity
    _entityId: brick
    entityConf:
      persistenceConf: {mode: Normal}
      _sections:
        - !Kestrum.Nimbo.SimWorld.LifeLikeRigidbodyConf
)";

struct KeptToys : testing::Test {
  static constexpr const char *kSaved = "{mode: Normal}", *kInBag = "{mode: DataBag dataBagConf: {dataBagId: pet}}";
  static std::string Text(const std::string& id, const std::string& saving, int presetId = 0) {
    const std::string placed =
        presetId == 0 ? "" : fmt::format("    _instanceId: {}\n    _sceneEntityBits: 1\n", presetId);
    return "object " + id + "\n  Kestrum.Nimbo.SimWorld.SWEntity\n    _entityId: " + id + "\n" + placed +
           "    entityConf:\n      persistenceConf: " + saving + "\n      _sections:\n" + kTwoSlots + kLeftAndRight;
  }
  // The same object below another one.
  static std::string Below(std::string text) {
    for (size_t line = 0; line < text.size(); line = text.find('\n', line) + 1) text.insert(line, "  ");
    return text;
  }
  KeptToys() {
    for (const char* id : {"box", "ball"}) world.templates->Add(id, Text(id, kSaved));
    world.templates->Add("pet", Text("pet", kInBag));
    Start();
  }
  void Start(std::vector<const char*> stages = {"room", "yard"}) {
    world.End();
    world.Begin();
    EntityStates::AddCustomState("Worn");
    for (const char* stage : stages) world.PlaceStage(stage);
    world.loop.Step();
  }
  void ForgetSaves() {
    world.End();
    std::filesystem::remove_all(rt::AppFolders::GetPersistentData() + "/appdata/simworld");
  }
  uint32_t Spawn(const char* id) { return world.Spawn(id)->GetInstanceId(); }
  bool Put(uint32_t toy, uint32_t below, int slot = 0) {
    return EntityRelationship::DirectlySetParent(world.Find(toy), world.Find(below), slot, ResetTransformPolicy::All, true);
  }
  static Ref<SimWorldStage> Stage(const char* name) { return SimWorldMan::GetStageRegistry()->GetStage(name); }
  void OpenWithFloor() {
    Start({"room"});
    const auto floor = rt::New<rt::SceneObject>("floor")->AddComponent<rt::BoxCollider>();
    floor->SetCenter({0, -1, 0});
    floor->SetSize({20, 2, 20});
  }
  // "in 5/0", "on room", or "gone".
  std::string PlaceOf(uint32_t id) {
    const Ref<SWEntity> toy = world.Find(id);
    if (!toy) return "gone";
    const EntityParentRefInfo& parent = toy->GetEntityData()->parentInfo;
    return parent.parentId == 0 ? "on " + OrEmpty(toy->GetEntityData()->stageInfo.stageName)
                                : fmt::format("in {}/{}", parent.parentId, parent.parentData.SlotIndex);
  }
  static std::string In(uint32_t id, int slot = 0) { return fmt::format("in {}/{}", id, slot); }

  LivingWorld world;
};

TEST_F(KeptToys, ComeToAStageThatIsOpen) {
  rt::Destroy(Stage("room")->GetSceneObject());
  world.loop.Step();
  const uint32_t toy = Spawn("ball");
  EXPECT_EQ(PlaceOf(toy), "on yard");
  Start();
  EXPECT_EQ(PlaceOf(toy), "on yard");
}

// Its content is missing for a day, on which the box that it lies in moves and another toy takes its place.
TEST_F(KeptToys, WaitForTheirContent) {
  const uint32_t box = Spawn("box"), ball = Spawn("ball"), marble = Spawn("ball"), other = Spawn("box");
  EXPECT_TRUE(Put(ball, box, 0) && Put(marble, box, 1));
  const Ref<TextTemplates> all = std::exchange(world.templates, rt::New<TextTemplates>());
  world.templates->Add("box", Text("box", kSaved));
  Start();
  EXPECT_EQ(PlaceOf(ball), "gone");
  EXPECT_TRUE(EntityRelationship::GoToStage(world.Find(box), Stage("yard"), true, true));
  EXPECT_TRUE(Put(other, box, 0));
  world.templates = all;
  Start();
  EXPECT_EQ(PlaceOf(box), "on yard");
  EXPECT_EQ(PlaceOf(marble), In(box, 1));
  EXPECT_NE(PlaceOf(other), PlaceOf(ball));
  for (uint32_t toy : {other, ball}) EXPECT_TRUE(PlaceOf(toy) == In(box) || PlaceOf(toy) == "on yard") << PlaceOf(toy);
  const std::string place = PlaceOf(ball);
  Start();
  EXPECT_EQ(PlaceOf(ball), place) << "it has found a place of its own";
}

// The class of a section is missing at a start. The other toys come all the same, and the section waits.
TEST_F(KeptToys, KeepWhatCannotBeRead) {
  Stowbin::Hybrid::UnloadableUnionFormatterOf<IEntityDataSection> sections;
  sections.RegisterTypes(9, {{900, &Sticker::StaticType()}});
  const uint32_t plain = Spawn("ball"), stickered = Spawn("ball"), box = Spawn("box");
  auto sticker = rt::New<Sticker>();
  sticker->number = 5;
  world.Find(stickered)->GetEntityData()->SetSections(rt::New<Keelmoor::List<Ref<IEntityDataSection>>>());
  world.Find(stickered)->GetEntityData()->GetSections()->Add(sticker);
  world.End();
  sections.UnRegisterTypes(9);
  Start();
  EXPECT_EQ(PlaceOf(plain), "on room");
  EXPECT_TRUE(Put(stickered, box));
  world.End();
  sections.RegisterTypes(9, {{900, &Sticker::StaticType()}});
  Start();
  ASSERT_EQ(PlaceOf(stickered), In(box));
  ASSERT_TRUE(world.Find(stickered)->GetEntityData()->GetSection<Sticker>());
  EXPECT_EQ(world.Find(stickered)->GetEntityData()->GetSection<Sticker>()->number, 5);
  world.End();
  sections.UnRegisterTypes(9);
}

TEST_F(KeptToys, MoveWhileTheyAreNotSaved) {
  const uint32_t box = Spawn("box"), toy = Spawn("ball"), pet = Spawn("pet");
  auto numbersOf = [&](uint32_t id) { return world.Find(id)->GetEntityData()->GetPropertyData()->GetIntProps(); };
  for (uint32_t id : {toy, pet}) {
    world.Find(id)->GetEntityData()->SetPropertyData(rt::New<EntityPropertyData>());
    numbersOf(id)->Set("Score", 1);
    world.Find(id)->GetController<EntityPersistenceController>()->SetPaused(true);
    numbersOf(id)->Set("Score", 2);
  }
  EXPECT_TRUE(Put(toy, box, 0) && Put(pet, box, 1));
  Start();
  EXPECT_EQ(PlaceOf(toy), In(box, 0));
  EXPECT_EQ(PlaceOf(pet), In(box, 1));
  for (uint32_t id : {toy, pet}) EXPECT_EQ(numbersOf(id)->Get("Score"), 1);
}

// Within one frame it is taken out of a box, laid on the stage and put into another box.
TEST_F(KeptToys, AreNeverFoundOnTheWay) {
  const uint32_t toy = Spawn("ball"), first = Spawn("box"), second = Spawn("box");
  EXPECT_TRUE(Put(toy, first));
  Start();
  const std::string folder = rt::AppFolders::GetPersistentData() + "/appdata/simworld";
  const auto ends = FileOperations::CopiesDuring(folder, world.app / "ends", 2, [&] {
    EXPECT_TRUE(EntityRelationship::GoToStage(world.Find(toy), Stage("yard"), true, true));
    EXPECT_TRUE(Put(toy, second));
    world.End();
  });
  EXPECT_GT(ends.size(), 2u);
  for (const std::string& end : ends) {
    world.End();
    std::filesystem::remove_all(folder);
    std::filesystem::rename(end, folder);
    Start();
    EXPECT_TRUE(PlaceOf(toy) == In(first) || PlaceOf(toy) == In(second)) << end << ": " << PlaceOf(toy);
  }
}

TEST_F(KeptToys, StandOnTheirMatUntilTheyLeaveIt) {
  const std::string conf = "    entityConf:\n      persistenceConf: {mode: Normal}\n";
  world.templates->AddEntity("mat", conf + R"(      _sections:
        - !Kestrum.Nimbo.SimWorld.Slots.SlotGroupConf
          slots:
            - ioConf: !Kestrum.Nimbo.SimWorld.Slots.OnTriggerEnterIOConf {triggerCollider: &Region maxChildCount: 1}
)",
                             "  object Region\n    BoxCollider &Region\n      isTrigger: true\n");
  world.templates->AddEntity("cat", conf, "  BoxCollider\n");
  const uint32_t mat = Spawn("mat"), cat = Spawn("cat");
  world.loop.Step();
  EXPECT_EQ(PlaceOf(cat), In(mat));
  Start();
  // There is no room for another one.
  const uint32_t other = Spawn("cat");
  world.loop.Pass(0.1);
  EXPECT_EQ(PlaceOf(cat), In(mat));
  EXPECT_EQ(PlaceOf(other), "on room");
  world.Find(cat)->GetTransform()->SetPosition({9, 0, 0});
  world.loop.Pass(0.1);
  EXPECT_EQ(PlaceOf(cat), "on room");
  EXPECT_EQ(PlaceOf(other), In(mat));
  EXPECT_TRUE(EntityRelationship::GoToStage(world.Find(mat), Stage("yard"), true, true));
  rt::Destroy(Stage("room")->GetSceneObject());
  world.loop.Pass(0.1);
  EXPECT_EQ(PlaceOf(cat), "gone");
  EXPECT_EQ(PlaceOf(other), In(mat));
}

// In a scene or not. The bag that is used no more is unloaded after some seconds.
TEST_F(KeptToys, StayThemselvesWhenAnUpdateSavesThemElsewhere) {
  const char* inOtherBag = "{mode: DataBag dataBagConf: {dataBagId: dog}}";
  using Update = std::pair<const char*, const char*>;
  for (const int presetId : {0, 20}) {
    for (const auto& [before, after] : {Update{kInBag, kSaved}, Update{kInBag, inOtherBag}, Update{kSaved, kInBag}}) {
      SCOPED_TRACE(fmt::format("{}: {}, {}", presetId, before, after));
      auto start = [&](const char* saving) {
        world.End();
        world.templates = rt::New<TextTemplates>();
        world.templates->Add("pet", Text("pet", saving));
        world.Begin();
        world.PlaceStage("room");
        if (presetId != 0) world.Place(Text("pet", saving, presetId));
        world.loop.Pass(0.1);
      };
      ForgetSaves();
      start(before);
      const uint32_t pet = presetId != 0 ? presetId : Spawn("pet");
      for (const char* state : {EntityStates::Fall, EntityStates::Disabled}) {
        EntityStateExtensions::GotoState(world.Find(pet), state);
        start(after);
        ASSERT_TRUE(world.Find(pet));
        EXPECT_EQ(world.Find(pet)->GetEntityData()->GetCurrentState(), state);
        world.loop.Pass(20);
      }
    }
  }
}

// The next version of the room lacks its box for a day.
TEST_F(KeptToys, ComeOutOfWhatTheSceneHasNoMore) {
  auto open = [&](bool hasBox) {
    world.End();
    world.Begin();
    world.PlaceStage("room");
    if (hasBox) world.Place(Text("box", kSaved, 20));
    world.loop.Step();
  };
  open(true);
  const uint32_t ball = Spawn("ball");
  EXPECT_TRUE(Put(ball, 20));
  open(true);
  EXPECT_EQ(PlaceOf(ball), In(20));
  for (const bool hasBox : {false, true}) {
    open(hasBox);
    EXPECT_EQ(PlaceOf(ball), "on room") << hasBox;
  }
}

// A pet that a data bag holds stands in two rooms. The next one comes while the last one fades.
TEST_F(KeptToys, ComeWithTheirPetFromRoomToRoom) {
  const Ref<rt::SceneObject> last = world.Place(Text("pet", kInBag, 20));
  world.loop.Step();
  const uint32_t ball = Spawn("ball");
  EXPECT_TRUE(Put(ball, 20));
  world.Place(Text("pet", kInBag, 20));
  world.loop.Step();
  rt::Destroy(last);
  world.loop.Pass(0.1);
  EXPECT_EQ(PlaceOf(20), "on room");
  EXPECT_EQ(PlaceOf(ball), In(20));
}

TEST_F(KeptToys, StandOnEachOtherAsHighAsTheyCanBeSaved) {
  std::vector<uint32_t> tower{Spawn("box")}, other{Spawn("box")};
  for (uint32_t toy = Spawn("box"); Put(toy, tower.back()); toy = Spawn("box")) tower.push_back(toy);
  EXPECT_EQ(tower.size(), 30u);
  EXPECT_TRUE(Put(Spawn("box"), other[0]));
  EXPECT_FALSE(Put(other[0], tower[28])) << "they are two";
  Start();
  for (size_t i = 1; i < tower.size(); ++i) ASSERT_EQ(PlaceOf(tower[i]), In(tower[i - 1])) << i;
  EXPECT_EQ(PlaceOf(other[0]), "on room");
}

TEST_F(KeptToys, OutliveThePresentThatTheSceneHasThemIn) {
  const std::string gift = R"(object gift
  Kestrum.Nimbo.SimWorld.SWEntity
    _entityId: gift
    _instanceId: 20
    _sceneEntityBits: 1
    entityConf:
      persistenceConf: {mode: Normal}
      _sections:
        - !Kestrum.Nimbo.SimWorld.EntityWrapperConf {unwrapOnInitialize: false}
)";
  for (int day = 0; day < 3; ++day) {
    world.End();
    world.Begin();
    world.PlaceStage("room");
    world.Place(gift + Below(Text("ball", kSaved, 21)));
    world.loop.Step();
    if (day == 0) {
      world.Find(20)->GetController<EntityWrapperController>()->Unwrap();
      world.loop.Step();
    }
    EXPECT_EQ(PlaceOf(20), "gone");
    EXPECT_EQ(PlaceOf(21), "on room") << day;
  }
}

// A basket with a ball stands in the scene. Its template has another ball, or none.
TEST_F(KeptToys, StayWhereTheyWerePutThoughTheSceneHasThemElsewhere) {
  auto basketWith = [](const std::string& id, const std::string& below, const std::string& placed = "") {
    return "object Basket\n  Kestrum.Nimbo.SimWorld.SWEntity\n    _entityId: " + id + "\n" + placed +
           "    entityConf:\n      persistenceConf: {mode: Normal}\n" + below;
  };
  auto ballBelow = [](int presetId) { return Below(Text("ball", kSaved, presetId)); };
  std::string basket;
  auto sleep = [&] {
    Start({"room"});
    world.Place(basketWith(basket, ballBelow(21), "    _instanceId: 20\n    _sceneEntityBits: 1\n"));
    world.loop.Pass(0.1);
  };
  auto moveIn = [&](const std::string& id) {
    basket = id;
    ForgetSaves();
    sleep();
  };
  auto take = [&](uint32_t toy, float x) {
    EntityStateExtensions::GotoState(world.Find(toy), EntityStates::Drag);
    EXPECT_TRUE(EntityRelationship::RemoveFromParent(world.Find(toy), true));
    world.Find(toy)->GetTransform()->SetPosition({x, 0, 0});
    EntityStateExtensions::GotoState(world.Find(toy), EntityStates::Settle);
  };
  // Where the balls are, and whether they lie in the basket.
  auto balls = [&] {
    std::string text;
    for (const Ref<SWEntity>& toy : SimWorldMan::GetEntityRegistry()->GetEntities()->Copy())
      if (toy->GetEntityId() == "ball")
        text += fmt::format("{}{}", toy->GetTransform()->GetPosition().x,
                            toy->GetTransform()->IsChildOf(world.Find(20)->GetTransform()) ? " in it" : "");
    return text;
  };
  world.templates->Add("empty", basketWith("empty", ""));
  world.templates->Add("full", basketWith("full", ballBelow(0)));
  for (const char* id : {"empty", "full"}) {
    moveIn(id);
    take(20, 3);
    sleep();
    EXPECT_EQ(balls(), "3 in it");
    const uint32_t box = world.Spawn("box", {7, 0, 0})->GetInstanceId();
    EXPECT_TRUE(Put(20, box));
    for (int day = 0; day < 2; ++day) {
      sleep();
      EXPECT_EQ(PlaceOf(20), In(box));
      EXPECT_EQ(balls(), "3") << "it was set down before";
    }
    take(21, 5);
    for (int day = 0; day < 2; ++day) {
      sleep();
      EXPECT_EQ(balls(), "5");
    }
    take(20, 2);
    sleep();
    EXPECT_EQ(balls(), "5");
  }
  // Taken out while the basket still stands in the scene.
  moveIn("full");
  take(21, 5);
  sleep();
  EXPECT_EQ(balls(), "5");
  EXPECT_TRUE(Put(20, Spawn("box")));
  sleep();
  EXPECT_EQ(balls(), "5");
}

TEST_F(KeptToys, KeepTheirSizeInAGroupOfTheScene) {
  for (int day = 0; day < 3; ++day) {
    Start({"room"});
    world.Place("object Toys\n  Transform\n    localScale: 2 2 2\n" + Below(Text("ball", kSaved, 20)));
    world.loop.Pass(0.1);
    const Ref<SWEntity> ball = world.Find(20);
    EXPECT_FLOAT_EQ(ball->GetTransform()->GetPosition().x, day);
    EXPECT_FLOAT_EQ(ball->GetTransform()->GetLossyScale().x, 2);
    EXPECT_TRUE(EntityRelationship::RemoveFromParent(ball, true));
    ball->GetTransform()->SetPosition({day + 1.f, 0, 0});
    EntityStateExtensions::GotoState(ball, EntityStates::Disabled);
    EntityStateExtensions::GotoState(ball, EntityStates::Settle);
  }
}

// One pet stands in the scenes of two stages, where authors gave it two ids. It is put to bed in one of them, and
// destroyed in another.
TEST_F(KeptToys, KnowThePlacesOfOnePetInTwoScenes) {
  auto visit = [&](const char* stage, int id) {
    world.End();
    world.Begin();
    world.PlaceStage(stage);
    world.Place(Text("pet", kInBag, id));
    world.loop.Step();
    for (const Ref<SWEntity>& each : SimWorldMan::GetEntityRegistry()->GetEntities()->Copy())
      if (each->GetEntityId() == "pet") return each->GetInstanceId();
    return 0u;
  };
  const uint32_t pet = visit("hall", 10);
  EXPECT_EQ(visit("shed", 11), pet);
  const uint32_t bed = Spawn("box");
  EXPECT_TRUE(Put(pet, bed));
  EXPECT_EQ(visit("park", 12), pet);
  world.Find(pet)->Destroy(true);
  EXPECT_EQ(visit("park", 12), 0u);
  EXPECT_EQ(visit("shed", 11), pet);
  EXPECT_EQ(PlaceOf(pet), In(bed));
}

// It stands in one scene, and lies in a basket in the other.
TEST_F(KeptToys, StayInABasketThoughTheirCopyInAnotherSceneHasMoved) {
  for (int day = 0; day < 2; ++day) {
    Start({"shed"});
    world.Place(Text("basket", kSaved, 20) + Below(Text("pet", kInBag, 21)));
    world.loop.Pass(0.1);
    EXPECT_TRUE(world.Find(21)->GetTransform()->IsChildOf(world.Find(20)->GetTransform()));
    Start({"hall"});
    world.Place(Text("pet", kInBag, 10));
    world.loop.Pass(0.1);
    EXPECT_FLOAT_EQ(world.Find(21)->GetTransform()->GetPosition().x, 4 * day);
    world.Find(21)->GetTransform()->SetPosition({4, 0, 0});
    EntityStateExtensions::GotoState(world.Find(21), EntityStates::Disabled);
  }
}

// A basket with a pet stands in the scene. Its template has another pet, or none.
TEST_F(KeptToys, StayInTheRoomThoughADataBagHoldsThem) {
  std::string basket;
  auto sleep = [&] {
    Start({"room"});
    world.Place(Text(basket, kSaved, 20) + Below(Text("pet", kInBag, 21)));
    world.loop.Pass(0.1);
  };
  // Whether each pet lies in the basket.
  auto pets = [&] {
    std::string text;
    for (const Ref<SWEntity>& each : SimWorldMan::GetEntityRegistry()->GetEntities()->Copy())
      if (each->GetEntityId() == "pet")
        text += each->GetTransform()->IsChildOf(world.Find(20)->GetTransform()) ? "in it" : "outside";
    return text;
  };
  world.templates->Add("empty", Text("empty", kSaved));
  world.templates->Add("full", Text("full", kSaved) + Below(Text("pet", kInBag)));
  for (const char* id : {"empty", "full"}) {
    basket = id;
    ForgetSaves();
    sleep();
    const uint32_t box = world.Spawn("box", {7, 0, 0})->GetInstanceId();
    EXPECT_TRUE(Put(20, box));
    for (int day = 0; day < 2; ++day) {
      sleep();
      EXPECT_EQ(PlaceOf(20), In(box));
      EXPECT_EQ(pets(), "outside") << day;
    }
  }
}

// The basket is back in its scene the next day, without the ball.
TEST_F(KeptToys, StayInTheRoomToWhichABasketHasBroughtThemThatIsNotSaved) {
  auto open = [&] {
    Start();
    world.Place(Text("basket", "{mode: Off}", 20) + Below(Text("ball", kSaved, 21)));
    world.loop.Pass(0.1);
  };
  open();
  EXPECT_TRUE(EntityRelationship::GoToStage(world.Find(20), Stage("yard"), true, true));
  EXPECT_TRUE(EntityRelationship::GoToStage(world.Find(21), Stage("yard"), true, true));
  open();
  EXPECT_EQ(PlaceOf(20), "on room");
  EXPECT_EQ(PlaceOf(21), "on yard");
}

// It is replaced within a frame.
TEST_F(KeptToys, LieInTheNextCopyOfTheirBox) {
  const uint32_t box = Spawn("box"), ball = Spawn("ball");
  EXPECT_TRUE(Put(ball, box));
  const Ref<EntityData> record = world.Find(box)->GetEntityData();
  world.Find(box)->Destroy(false);
  SimWorldMan::GetEntitySpawner()->SpawnByData(record, {});
  world.loop.Step();
  EXPECT_EQ(PlaceOf(ball), In(box));
}

// A basket that a data bag holds stands with a ball in two scenes. In one of them it goes into a box, and is emptied.
TEST_F(KeptToys, StayInABasketThoughItsCopyInAnotherSceneIsEmpty) {
  const std::string saving = "{mode: DataBag dataBagConf: {dataBagId: basket}}";
  auto visit = [&](const char* stage, int id) {
    Start({stage});
    world.Place(Text("basket", saving, id) + Below(Text("ball", kSaved, id + 1)));
    world.loop.Pass(0.1);
  };
  world.templates->Add("basket", Text("basket", saving));
  visit("shed", 20);
  EXPECT_TRUE(Put(20, Spawn("box")));
  visit("shed", 20);
  EXPECT_TRUE(EntityRelationship::RemoveFromParent(world.Find(21), true));
  visit("hall", 30);
  EXPECT_EQ(PlaceOf(31), "on hall");
  visit("shed", 20);
  EXPECT_EQ(PlaceOf(21), "on shed");
}

// Otherwise the game would stand still for as long as the backup takes.
TEST_F(KeptToys, LeaveTheirBasketWhileABackupIsMade) {
  const uint32_t box = Spawn("box"), ball = Spawn("ball");
  EXPECT_TRUE(Put(ball, box));
  const auto queue = CentralSaveProcessor::GetInstance()->GetAsyncIO();
  queue->ForceComplete();
  std::promise<void> hasLeft;
  bool hasWaited = false;
  std::atomic<bool> hasBegun = false;
  const auto backup = rt::New<Keelmoor::AsyncVoidJob>(Keelmoor::AsyncJob::Key(), [&, left = hasLeft.get_future().share()] {
    hasBegun = true;
    hasWaited = left.wait_for(std::chrono::seconds(20)) == std::future_status::timeout;
  });
  backup->usesLiveState = false;
  queue->QueueJob(backup);
  world.loop.Step();
  while (!hasBegun) std::this_thread::yield();
  EXPECT_TRUE(EntityRelationship::RemoveFromParent(world.Find(ball), true));
  hasLeft.set_value();
  queue->ForceComplete();
  EXPECT_FALSE(hasWaited);
  EXPECT_EQ(PlaceOf(ball), "on room");
}

// It lies in an area on the wall, with a state of its own, also the next day. The game takes it out, or an update
// removes the slot.
TEST_F(KeptToys, FallFromASlotOnlyWhenTheyLeaveIt) {
  const std::string hook = R"(        - !Kestrum.Nimbo.SimWorld.Slots.SlotGroupConf
          slots:
            - ioConf: !Kestrum.Nimbo.SimWorld.Slots.BoundsAreaIOConf {transform: &left _stateOnPlaced: )";
  for (const char* state : {"Parented", "Settle", "Worn", ""}) {
    SCOPED_TRACE(state);
    world.templates->Add("brick", kBrick);
    world.templates->AddEntity("wall", "    entityConf:\n      persistenceConf: {mode: Normal}\n      _sections:\n" + hook +
                               (*state ? state : "Parented") + "}\n", "  object Left &left\n");
    OpenWithFloor();
    const uint32_t brick = world.Spawn("brick")->GetInstanceId();
    EXPECT_TRUE(Put(brick, world.Spawn("wall", {5, 4, 0})->GetInstanceId()));
    for (int day = 0; day < 2; ++day) {
      // What is taken away below it wakes only who stands there.
      world.Find(brick)->GetComponent<LifeLikeEntityRigidbodyComponent>()->WakeUpSelf(true);
      world.loop.Pass(0.5);
      EXPECT_EQ(world.Find(brick)->GetTransform()->GetPosition().y, 4) << day;
      if (day == 0) OpenWithFloor();
    }
    if (*state) {
      EXPECT_TRUE(EntityRelationship::RemoveFromParent(world.Find(brick), true));
    } else {
      world.End();
      world.templates->AddEntity("wall", "    entityConf:\n      persistenceConf: {mode: Normal}\n");
      OpenWithFloor();
    }
    world.loop.Pass(3);
    EXPECT_NEAR(world.Find(brick)->GetTransform()->GetPosition().y, 0, 0.1f);
    ForgetSaves();
  }
}

// The lowest of a tower is taken away, and the child leaves at once.
TEST_F(KeptToys, DoNotStayInTheAir) {
  world.templates->Add("brick", kBrick);
  OpenWithFloor();
  std::vector<uint32_t> tower;
  for (int i = 0; i < 3; ++i) tower.push_back(world.Spawn("brick", {0, float(i), 0})->GetInstanceId());
  world.loop.Pass(0.5);
  EntityStateExtensions::GotoState(world.Find(tower[0]), EntityStates::Drag);
  world.Find(tower[0])->GetTransform()->SetPosition({5, 0, 0});
  EntityStateExtensions::GotoState(world.Find(tower[0]), EntityStates::Settle);
  world.loop.Pass(0.1);
  OpenWithFloor();
  world.loop.Pass(3);
  for (int i : {1, 2}) EXPECT_NEAR(world.Find(tower[i])->GetTransform()->GetPosition().y, float(i - 1), 0.1f);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
