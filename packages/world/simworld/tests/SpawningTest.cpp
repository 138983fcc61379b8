#include "engine/scene/SceneManager.h"
#include "engine/scene/Transform.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntitySpawningGroup.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/EntityWrapper.h"
#include "world/simworld/slots/SlotKinds.h"
#include "world/simworld/tests/LivingWorld.h"
#include "world/simworld/tests/NoteAction.h"

// How entities come into the world: by the spawner, by other entities, and out of packages.
namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

using Kestrum::Nimbo::SimWorld::EntitySpawner;

std::string Section(const std::string& kind, const std::string& fields) {
  return "    entityConf:\n      _sections:\n        - !Kestrum.Nimbo.SimWorld." + kind + "\n" + fields;
}

class SpawningTest : public testing::Test, protected LivingWorld {
 protected:
  void OnSetup() override {
    unit = NoteActionPU::Install();
    SimWorldMan::SetInstance(rt::Ref<IEntityProvider>(templates->MakeProvider()));
  }
  static size_t CountEntities() { return SimWorldMan::GetEntityRegistry()->GetEntities()->size(); }
  static rt::Ref<EntitySpawner> GetSpawner() { return SimWorldMan::GetEntitySpawner(); }
  // A template "shelf" with one slot of that kind.
  void AddShelf(const std::string& kind) {
    const std::string slots = "          slots: [{ioConf: !Kestrum.Nimbo.SimWorld.Slots." + kind + " {transform: &place}}]\n";
    templates->AddEntity("shelf", Section("Slots.SlotGroupConf", slots),
                         "  object Place\n    Transform &place\n      localPosition: 0 5 0\n");
  }
  // Writes down the names of these events of any entity, with their arguments.
  void Listen(std::set<std::string> names) {
    Quillfox::SignalBus::ProbeFast("SimWorld/EntityEvent/#", unit, [=, this](const Quillfox::SignalTopicInfo& topic) {
      std::string name(topic.GetSegment(3));
      if (names.contains(name))
        unit->notes.push_back(name + (topic.GetSegmentCount() > 5 ? " " + std::string(topic.GetSegment(5)) : ""));
    });
  }

  rt::Ref<NoteActionPU> unit;
};

TEST_F(SpawningTest, TheSpawnerTellsOfEntitiesMadeByIdAlone) {
  templates->AddEntity("cup", "");
  Begin();
  Listen({"OnSpawn"});
  rt::Ref<SWEntity> cup = Spawn("cup", {1, 2, 3});
  ASSERT_TRUE(cup);
  EXPECT_EQ(cup->GetTransform()->GetPosition(), (rt::Vector3{1, 2, 3}));
  EXPECT_EQ(cup->GetLifeTimeState(), EntityLifeTimeState::DoneInitialize);
  rt::Ref<SWEntity> other = GetSpawner()->SpawnByData(rt::New<EntityData>(77, "cup", ""));
  EXPECT_EQ(SimWorldMan::GetEntityRegistry()->GetEntity(77), other);
  EXPECT_FALSE(GetSpawner()->SpawnByData(rt::New<EntityData>(78, " ", "")));
  EXPECT_EQ(unit->notes, Lines{"OnSpawn"});
  EXPECT_THROW(Spawn("pot"), rt::NullReferenceException);

  SimWorldMan::SetInstance(rt::Ref<IEntityProvider>());
  EXPECT_FALSE(Spawn("cup"));
  EXPECT_TRUE(log.Contains("there is no entity provider"));
}

TEST_F(SpawningTest, AFailedSpawnLeavesNothingBehind) {
  templates->AddEntity("cup", "");
  Begin();
  auto link = rt::New<EntityChildData>();
  EXPECT_THROW(GetSpawner()->SpawnByChildData(link), rt::InvalidOperationException);
  link->SetEntityData(rt::New<EntityData>(77, "cup", ""));
  link->SetParent(EntityParentData{0, EntityChildKind::Slot});
  EXPECT_THROW(GetSpawner()->SpawnByChildData(link), rt::InvalidOperationException);
  loop.Step();
  EXPECT_EQ(CountEntities(), 0u);
}

// At each frame of a spawn in turn, its world or its parent ends.
TEST_F(SpawningTest, ASpawnEndsWithItsWorldAndItsParent) {
  templates->AddEntity("cup", "");
  enum class Gone { World, Parent, ParentById };
  for (Gone gone : {Gone::World, Gone::Parent, Gone::ParentById}) {
    const bool endsWorld = gone == Gone::World;
    for (int frame = 0; frame < 4; ++frame) {
      Begin();
      rt::Ref<SWEntity> table = Spawn("cup");
      EntitySpawnOptions options;
      if (gone == Gone::ParentById)
        options.parentId = table->GetInstanceId();
      else
        options.parent = table;
      options.parentData = {0, EntityChildKind::HardLink};
      rt::Task<rt::Ref<SWEntity>> spawn = GetSpawner()->SpawnByIdAsync("cup", "", options);
      for (int i = 0; i < frame; ++i) loop.Step();
      const bool isEarly = !spawn.IsCompleted();
      if (endsWorld)
        SimWorldMan::TearDown();
      else
        table->Destroy(false);
      ASSERT_TRUE(loop.RunUntil([&] { return spawn.IsCompleted(); }));
      loop.Step();
      if (isEarly) {
        EXPECT_FALSE(spawn.GetResult()) << frame;
        EXPECT_EQ(rt::SceneManager::GetAllRoots().size(), endsWorld ? 0u : 1u) << frame;
      }
      End();
    }
  }
}

TEST_F(SpawningTest, ASpawningEntityFillsItsArea) {
  templates->AddEntity("cup", "");
  templates->AddEntity("shelf", Section("EntitySpawningGroupConf", R"(          confs:
            - !Kestrum.Nimbo.SimWorld.EntitySpawningConf
              name: Tidy
              entityId: cup
              setRotationMode: MinMaxRandomize
              minRotationEuler: 0 10 0
              maxRotationEuler: 0 20 0
              setScaleMode: FixedValue
              scale: 2 2 2
)" + Notes("actionsOnEntitySpawn", {"filled"}, 14) + R"(            - !Kestrum.Nimbo.SimWorld.EntitySpawningConf
              entityId: cup
              spawnArea: !Kestrum.Nimbo.SimWorld.SpawnAreaSinglePoint
                targetPoint: &board
)"),
                       "  object Board &board\n    Transform\n      localPosition: 0 3 0\n");
  Begin();
  Listen({"OnSpawnsEntity"});
  rt::Ref<EntitySpawningController> shelf = Spawn("shelf", {5, 0, 0})->GetController<EntitySpawningController>();
  ASSERT_TRUE(shelf);
  for (const char* name : {"tidy", ""}) {
    rt::Ref<SWEntity> cup = shelf->TrySpawn(name);
    ASSERT_TRUE(cup);
    EXPECT_EQ(cup->GetTransform()->GetPosition(), (rt::Vector3{5, 0, 0}));
    EXPECT_EQ(cup->GetTransform()->GetLocalScale(), (rt::Vector3{2, 2, 2}));
    const float turn = cup->GetTransform()->GetEulerAngles().y;
    EXPECT_TRUE(turn > 9.9f && turn < 20.1f) << turn;
  }
  EXPECT_FALSE(shelf->TrySpawn("untidy"));
  EXPECT_TRUE(log.Contains("There is no spawner \"untidy\"."));
  EXPECT_EQ(std::exchange(unit->notes, {}), (Lines{"filled", "OnSpawnsEntity Tidy", "filled", "OnSpawnsEntity Tidy"}));

  // In the end both records have had their turn.
  int above = 0;
  for (int i = 0; i < 40; ++i) above += shelf->TrySpawnRandom()->GetTransform()->GetPosition() == rt::Vector3{5, 3, 0};
  EXPECT_TRUE(above > 0 && above < 40);
  EXPECT_EQ(std::ranges::count(unit->notes, "OnSpawnsEntity __no_name__"), above);
}

// One that spawns its like as soon as it is ready would do so without end.
TEST_F(SpawningTest, AChainOfSpawnsIsEndedAndReported) {
  templates->AddEntity("seed", Section("ActionsOnReadyConf", R"(          operations:
            -
              actions:
                - !Kestrum.Nimbo.SimWorld.TriggerSpawnerActionConf
        - !Kestrum.Nimbo.SimWorld.EntitySpawningGroupConf
          confs:
            - !Kestrum.Nimbo.SimWorld.EntitySpawningConf
              entityId: seed
)"));
  Begin();
  rt::Ref<SWEntity> seed = Spawn("seed");
  loop.Step();
  EXPECT_TRUE(seed);
  EXPECT_EQ(CountEntities(), 1u);
  EXPECT_TRUE(log.Contains("的动作循环触发，已中止"));
}

TEST_F(SpawningTest, APackageOpensItselfAndLetsGo) {
  templates->AddEntity("box", Section("EntityWrapperConf", "          stateOnUnwrap: Drop\n"), R"(  object First
    Transform
      localPosition: 1 0 0
    Kestrum.Nimbo.SimWorld.SWEntity
      _entityId: cup
  object Lid
  object Second
    object Inner
      Kestrum.Nimbo.SimWorld.SWEntity
        _entityId: cup
)");
  Begin();
  rt::Ref<SWEntity> box = Spawn("box", {0, 5, 0});
  rt::Ref<EntityWrapperController> wrapper = box->GetController<EntityWrapperController>();
  ASSERT_TRUE(wrapper);
  std::vector<rt::Ref<SWEntity>> cups = box->GetComponentsInChildren<SWEntity>(true);
  std::erase(cups, box);
  ASSERT_EQ(cups.size(), 2u);
  loop.Pass(0.1);
  EXPECT_FALSE(box);
  for (const auto& cup : cups) {
    ASSERT_TRUE(cup);
    EXPECT_EQ(cup->GetEntityData()->GetCurrentState(), "Drop");
  }
  EXPECT_EQ(cups[0]->GetTransform()->GetPosition(), (rt::Vector3{1, 5, 0}));
  EXPECT_FALSE(cups[0]->GetTransform()->GetParent());
}

// A state that does not exist is a mistake of the content. It must not leave a package half open.
TEST_F(SpawningTest, APackageOpensAlsoWhenItsContentFails) {
  templates->AddEntity("box", Section("EntityWrapperConf", "          stateOnUnwrap: Nonsense\n"), R"(  object First
    Kestrum.Nimbo.SimWorld.SWEntity
      _entityId: cup
  object Second
    Kestrum.Nimbo.SimWorld.SWEntity
      _entityId: cup
)");
  Begin();
  rt::Ref<SWEntity> box = Spawn("box");
  std::vector<rt::Ref<SWEntity>> entities = box->GetComponentsInChildren<SWEntity>(true);
  loop.Pass(0.1);
  EXPECT_FALSE(box);
  EXPECT_TRUE(entities.at(1) && entities.at(2));
  EXPECT_TRUE(log.Contains("不支持的EntityStateName: Nonsense (cup)"));
}

TEST_F(SpawningTest, APackageInASlotLeavesItsContentThere) {
  templates->AddEntity("cup", "");
  AddShelf("BasicSlotIOConf");
  templates->AddEntity("box", Section("EntityWrapperConf", "          unwrapOnInitialize: false\n"), R"(  object Cup
    Kestrum.Nimbo.SimWorld.SWEntity
      _entityId: cup
)");
  Begin();
  rt::Ref<SWEntity> shelf = Spawn("shelf");
  EntitySpawnOptions options;
  options.parent = shelf;
  options.parentData = {0, EntityChildKind::Slot};
  rt::Ref<SWEntity> box = GetSpawner()->SpawnById("box", "", options);
  std::vector<rt::Ref<SWEntity>> entities = box->GetComponentsInChildren<SWEntity>(true);
  loop.Step();
  box->GetController<EntityWrapperController>()->Unwrap();
  loop.Step();
  loop.Step();
  EXPECT_FALSE(box);
  ASSERT_TRUE(entities.at(1));
  EXPECT_EQ(entities[1]->GetEntityData()->parentInfo.parentId, shelf->GetInstanceId());
  EXPECT_TRUE(entities[1]->GetTransform()->GetParent());
  EXPECT_EQ(log.Lines(rt::LogType::Warning), Lines());
}

TEST_F(SpawningTest, APackageInAPileLeavesItsContentInOrder) {
  templates->AddEntity("cup", "");
  AddShelf("StackingSlotIOConf");
  templates->AddEntity("box", Section("EntityWrapperConf", "          unwrapOnInitialize: false\n"), R"(  object Upper
    Transform
      localPosition: 0 0.5 0
    Kestrum.Nimbo.SimWorld.SWEntity
      _entityId: cup
  object Lower
    Kestrum.Nimbo.SimWorld.SWEntity
      _entityId: cup
)");
  Begin();
  rt::Ref<SWEntity> shelf = Spawn("shelf");
  // A game fills the pile with things at their places.
  std::vector<rt::Ref<SWEntity>> pile;
  for (const char* id : {"box", "cup", "cup"}) {
    EntitySpawnOptions options;
    options.parent = shelf;
    options.parentData = {0, EntityChildKind::Slot};
    options.transformData = rt::New<EntityTransformData>(rt::Vector3(0, float(pile.size()), 0),
                                                         rt::Quaternion::Identity(), rt::Vector3::One());
    pile.push_back(GetSpawner()->SpawnById(id, "", options));
    EXPECT_EQ(pile.back()->GetTransform()->GetSiblingIndex(), std::ssize(pile) - 1);
  }
  const std::vector<rt::Ref<SWEntity>> entities = pile[0]->GetComponentsInChildren<SWEntity>(true);
  loop.Step();
  pile[0]->GetController<EntityWrapperController>()->Unwrap();
  loop.Step();
  loop.Step();
  EXPECT_FALSE(pile[0]);
  ASSERT_TRUE(entities.at(1) && entities.at(2));
  int index = 0;
  for (const auto& each : {entities[2], entities[1], pile[1], pile[2]})
    EXPECT_EQ(each->GetTransform()->GetSiblingIndex(), index++) << "from the lowest to the highest";
}

// An entity that is kept in a bag comes back from it, by the newest pointer alone.
TEST_F(SpawningTest, APointerToADataBagWorksOnce) {
  templates->AddEntity("table", "");
  templates->AddEntity("pet", R"(    entityConf:
      persistenceConf:
        mode: DataBag
        dataBagConf:
          dataBagId: kitty
          ensureUniqueness: true
    properties:
      _properties:
        - !Kestrum.Nimbo.SimWorld.EntityProps.IntProperty
          _name: Age
      _blackboard:
        _variables:
          -
            name: Age
            variable: !Quillfox.IntRef
)");
  Begin();
  auto ageOf = [](const rt::Ref<SWEntity>& pet) {
    return rt::Cast<EntityProps::ValueProperty<int>>(pet->properties->GetProperty("Age"));
  };
  rt::Ref<SWEntity> pet = Spawn("pet");
  ageOf(pet)->SetValue(3);
  // There cannot be two of it, and the attempt does the first no harm.
  pet->GetEntityData()->stageInfo.stageName = "hall";
  EXPECT_THROW(Spawn("pet"), rt::ArgumentException);
  EXPECT_EQ(pet->GetEntityData()->stageInfo.stageName, "hall");
  const uint32_t id = pet->GetInstanceId();
  Restart();

  rt::Ref<SWEntity> table = Spawn("table");
  auto link = rt::New<EntityChildData>();
  link->SetParent(EntityParentData{0, EntityChildKind::HardLink});
  link->SetDataBagPointer({"kitty", true, 0});
  table->GetEntityData()->SetChildren(rt::New<EntityData::ChildLinks::Source>());
  table->GetEntityData()->GetChildren()->Add(id, link);
  GetSpawner()->SpawnChildren(*table->GetEntityData()->GetChildren(), table);
  pet = SimWorldMan::GetEntityRegistry()->GetEntity(id);
  ASSERT_TRUE(pet);
  EXPECT_EQ(ageOf(pet)->GetValue(), 3);
  const DataBagPointerData renewed = link->GetDataBagPointer();
  EXPECT_NE(renewed.HashCode, 0);
  pet->Destroy(false);
  loop.Step();

  EXPECT_FALSE(GetSpawner()->SpawnByDataBagPointer({"kitty", true, 0}));
  EXPECT_TRUE(log.Contains("由于唯一性要求且hashCode不匹配"));
  EXPECT_FALSE(GetSpawner()->SpawnByDataBagPointer({"doggy", true, 0}));
  EXPECT_TRUE(log.Contains("无法通过PointerData加载id为:doggy的DataBag"));
  // Without a link to renew, the pointer stays good.
  for (int i = 0; i < 2; ++i) {
    pet = GetSpawner()->SpawnByDataBagPointer(renewed);
    ASSERT_TRUE(pet);
    pet->Destroy(false);
    loop.Step();
  }
}

// A bag refuses a second kind of pet. A room closes while the cat is loaded for it.
TEST_F(SpawningTest, WhatHasNoPlaceLeavesNothingBehind) {
  for (const char* kind : {"cat", "dog"})
    templates->AddEntity(kind, "    entityConf:\n      persistenceConf: {mode: DataBag dataBagConf: {dataBagId: pet}}\n");
  Begin();
  const rt::Ref<SimWorldStage> hall = PlaceStage("hall");
  PlaceStage("yard");
  EntitySpawnOptions options;
  options.specifyStage = "hall";
  const auto late = GetSpawner()->SpawnByIdAsync("cat", "", options);
  rt::DestroyImmediate(hall->GetSceneObject());
  ASSERT_TRUE(loop.RunUntil([&] { return late.IsCompleted(); }));
  EXPECT_EQ(CountEntities(), 0u);
  Spawn("cat");
  const size_t objects = rt::SceneManager::GetAllRoots().size();
  EXPECT_FALSE(Spawn("dog"));
  loop.Step();
  EXPECT_EQ(rt::SceneManager::GetAllRoots().size(), objects);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
