/*
 * Checks how entities are registered by id and sorted into groups by a computed key, first in a
 * registry of the fixture's own, then through the logic regions and stages of a world that has
 * been set up. A group set does not notice when the source of a key changes: an entity moves when
 * it is refreshed, while validation merely logs the difference. The tests therefore change the
 * source first, look at the log or the groups, and then refresh.
 */
#include "engine/scene/SceneManager.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntityId.h"
#include "world/simworld/entity/EntityRegistryDebugProcessor.h"
#include "world/simworld/entity/LogicRegionMan.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/stage/StageEntitiesProcessor.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using rt::New;
using rt::Ref;

class EntityRegistryTest : public testing::Test {
 protected:
  // The objects from Make are mostly left undestroyed by the tests, so the scenes are reset to
  // keep them out of the next one.
  ~EntityRegistryTest() override { rt::SceneManager::Reset(); }
  // An entity that sleeps and is not registered, with data unless its id is 0.
  Ref<SWEntity> Make(uint32_t id) {
    const auto object = New<rt::SceneObject>("entity");
    // Must come before AddComponent, so that the entity is never part of an active object.
    object->SetActive(false);
    const auto entity = object->AddComponent<SWEntity>();
    if (id != 0) entity->SetEntityData(New<EntityData>(id, "fish", std::nullopt));
    return entity;
  }
  // Besides collecting the ids, checks that each entity is listed under its own id and that no id
  // comes twice, which the returned set alone would hide.
  static std::set<uint32_t> Ids(const Ref<EntityGroup>& group) {
    std::set<uint32_t> ids;
    for (auto [id, entity] : *group) {
      EXPECT_EQ(entity->GetInstanceId(), id);
      EXPECT_TRUE(ids.insert(id).second);
    }
    return ids;
  }
  using Set = std::set<uint32_t>;

  rt::TestLoop loop;
  rt::LogCapture log;
  Ref<EntityRegistry> registry = New<EntityRegistry>();
};

TEST_F(EntityRegistryTest, KnowsEachEntityByItsId) {
  const auto first = Make(1), twin = Make(1), second = Make(2);
  registry->RegisterEntity(first);
  registry->RegisterEntity(second);
  EXPECT_THROW(registry->RegisterEntity(twin), rt::ArgumentException);
  // The end of the one that was refused does not take the other away.
  registry->UnregisterEntity(twin);
  EXPECT_EQ(registry->GetEntity(1), first);
  EXPECT_EQ(Ids(registry->GetEntities()), (Set{1, 2}));
  // The removal itself succeeds and the loop fails when it goes on, so one of the two entities is
  // left afterwards.
  EXPECT_THROW(for (auto [id, entity]
                    : *registry->GetEntities()) registry->UnregisterEntity(entity),
               rt::InvalidOperationException);
  EXPECT_EQ(registry->GetEntities()->size(), 1u);
  // Null is ignored here, while RegisterEntity refuses it, and refuses a destroyed entity in the
  // same way.
  registry->UnregisterEntity(nullptr);
  second->GetSceneObject()->DestroyImmediate();
  EXPECT_THROW(registry->RegisterEntity(second), rt::ArgumentNullException);
  EXPECT_THROW(registry->RegisterEntity(nullptr), rt::ArgumentNullException);
}

TEST_F(EntityRegistryTest, KeepsItsGroupsUpToDate) {
  std::map<uint32_t, int> sizes = {{1, 5}, {2, 5}, {3, 9}};
  registry->RegisterEntity(Make(1));
  // Entity 1 is registered before the set exists and the others after it, so both ways into a
  // group are covered. A negative size gives no key, which keeps the entity out of the groups.
  const auto set = registry->CreateGroupSet<int>("Size", [&](const Ref<SWEntity>& ent) -> std::optional<int> {
    const int size = sizes[ent->GetInstanceId()];
    return size < 0 ? std::nullopt : std::optional(size);
  });
  const auto second = Make(2), third = Make(3);
  registry->RegisterEntity(second);
  registry->RegisterEntity(third);
  EXPECT_EQ(Ids(set->GetGroup(5)), (Set{1, 2}));
  EXPECT_EQ(Ids(set->GetGroup(9)), (Set{3}));
  EXPECT_EQ(Ids(set->GetGroup(7)), Set());
  set->Validate();
  EXPECT_TRUE(log.Lines().empty());
  // Changes the keys behind the set's back: 2 should move from 5 to 9, and 3 should leave.
  // Validate reports both but moves neither.
  sizes = {{1, 5}, {2, 9}, {3, -1}};
  set->Validate();
  EXPECT_TRUE(log.Contains("[GroupSet Size] 当前Entity 2 的计算后的GroupKey为 9, 和当前的key 5 不符"));
  EXPECT_TRUE(log.Contains("[GroupSet Size] 当前Entity 3 的计算后被遗弃, 但当前还存在于GroupSet中"));
  set->Refresh(second);
  set->Refresh(third);
  EXPECT_EQ(Ids(set->GetGroup(5)), (Set{1}));
  EXPECT_EQ(Ids(set->GetGroup(9)), (Set{2}));
  registry->UnregisterEntity(second);
  EXPECT_EQ(Ids(set->GetGroup(9)), Set());
  // Groups 5 and 9 remain, although 9 is now empty. Asking for group 7 earlier did not add one.
  EXPECT_EQ(set->GetGroups().GetCount(), 2u);
  EXPECT_THROW(set->Refresh(Ref<SWEntity>()), rt::ArgumentNullException);

  EXPECT_EQ(registry->GetGroupSet<int>("Size"), set);
  EXPECT_FALSE(registry->GetGroupSet<int>("Weight"));
  EXPECT_THROW(registry->GetGroupSet<std::string>("Size"), rt::InvalidCastException);
  EXPECT_THROW(registry->GetGroupSet<int>(""), rt::ArgumentNullException);
  auto none = [](const Ref<SWEntity>&) { return std::optional<int>(); };
  EXPECT_THROW(registry->CreateGroupSet<int>("Size", none), rt::ArgumentException);
  EXPECT_THROW(registry->CreateGroupSet<int>("", none), rt::ArgumentNullException);
  EXPECT_THROW(registry->CreateGroupSet<int>("Weight", nullptr), rt::ArgumentNullException);
  set->Dispose();
  const auto next = registry->CreateGroupSet<int>("Size", none);
  // Disposing of the old set again must not remove the new one that has taken its name.
  set->Dispose();
  EXPECT_EQ(registry->GetGroupSet<int>("Size"), next);
}

TEST_F(EntityRegistryTest, SortsByRegionAndStage) {
  test::TempAppFolders app;
  SimWorldMan::RunSetupProcedure(nullptr, nullptr, nullptr);
  const auto world = SimWorldMan::GetEntityRegistry();
  const auto regions = SimWorldMan::GetLogicRegions();
  const auto stages = StageEntitiesProcessor::GetInstance();
  const auto fish = Make(1);
  // The entity without data is registered too, but appears in no region, not even the default one.
  for (const auto& entity : {fish, Make(0)}) world->RegisterEntity(entity);
  EXPECT_EQ(Ids(regions->GetEntities(LogicRegionNames::Default)), (Set{1}));
  Ref<EntityGroup> group;
  EXPECT_FALSE(stages->TryGetGroup("pond", group));
  fish->GetEntityData()->logicRegionName = "deep";
  fish->GetEntityData()->stageInfo.stageName = "pond";
  // Regions and stages are separate group sets, so each has to be told of the change.
  regions->RefreshGroup(fish);
  stages->RefreshEntity(fish);
  EXPECT_EQ(Ids(regions->GetEntities("deep")), (Set{1}));
  EXPECT_EQ(Ids(regions->GetEntities(LogicRegionNames::Default)), Set());
  // An empty name is answered with an empty group and a line in the log, not with an exception.
  EXPECT_EQ(Ids(regions->GetEntities("")), Set());
  EXPECT_TRUE(log.Contains("regionName 为空"));
  EXPECT_TRUE(stages->TryGetGroup("pond", group));
  EXPECT_EQ(Ids(group), (Set{1}));
  // A game that looks for an error is told of the entity that nobody has sorted anew.
  SimWorldMan::RegisterProcessor<EntityRegistryDebugProcessor>();
  fish->GetEntityData()->logicRegionName = "shallow";
  // The stale key is not reported at once: after 4.9 the log is still silent, and after 10 more
  // the mismatch is there.
  loop.Pass(4.9);
  EXPECT_FALSE(log.Contains("shallow"));
  loop.Pass(10);
  EXPECT_TRUE(log.Contains("[GroupSet LogicRegions] 当前Entity 1 的计算后的GroupKey为 shallow, 和当前的key deep 不符"));
  // An entity with an empty stage name belongs to no stage, so refreshing takes it out of pond.
  fish->GetEntityData()->stageInfo.stageName = "";
  stages->RefreshEntity(fish);
  EXPECT_EQ(Ids(stages->GetGroup("pond")), Set());
  SimWorldMan::TearDown();
  // The group obtained earlier can still be walked after the world has been torn down.
  EXPECT_EQ(Ids(group), Set());
}

TEST_F(EntityRegistryTest, GivesIdsThatAreNeverZeroNorRepeated) {
  Set ids;
  // Ids merely drawn at random from 32 bits would be expected to repeat about once here: 100,000²
  // / 2 / 2³² is roughly 1.2.
  for (int i = 0; i < 100'000; ++i) EXPECT_TRUE(ids.insert(EntityRegistry::GenerateId()).second);
  EXPECT_FALSE(ids.contains(0));
  const std::hash<EntityId> hash;
  // A missing second part equals an empty one, so their hashes must agree as well, or a hashed
  // container could miss the entry. Case does matter.
  EXPECT_EQ((EntityId{"a", std::nullopt}), (EntityId{"a", ""}));
  EXPECT_EQ(hash({"a", std::nullopt}), hash({"a", ""}));
  EXPECT_FALSE((EntityId{"a", "b"}) == (EntityId{"a", "B"}));
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld
