#include <random>

#include "engine/core/text/Text.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/serializing/EntityPersistenceController.h"
#include "world/simworld/stage/StageRegistry.h"
#include "world/simworld/tests/LivingWorld.h"

// Whatever is done to the entities of a world, the next start brings back what was there.
namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

using rt::Ref;

// A box with a score, and room for two others. `saving` is where it is kept, and `rest` further fields of the entity.
std::string BoxText(const std::string& saving, const std::string& rest = "") {
  return R"(object Box
  Kestrum.Nimbo.SimWorld.SWEntity
)" + rest +
         R"(    properties:
      _properties:
        - !Kestrum.Nimbo.SimWorld.EntityProps.IntProperty
          _name: Score
      _blackboard:
        _variables:
          -
            name: Score
            variable: !Quillfox.IntRef
    entityConf:
      persistenceConf: )" +
         saving + R"(
      _sections:
)" + kTwoSlots +
         kLeftAndRight;
}

const std::string kSaved = "{mode: Normal}", kInBag = "{mode: DataBag dataBagConf: {dataBagId: pet}}";

class RandomPlay {
 public:
  using Picture = std::map<uint32_t, std::string>;

  explicit RandomPlay(int seed) : _random(seed) {
    world.templates->Add("box", BoxText(kSaved, "    _entityId: box\n"));
    world.templates->Add("pet", BoxText(kInBag, "    _entityId: pet\n"));
    world.Begin();
    PlaceScene();
  }

  void Restart() {
    world.Restart();
    _paused.clear();
    PlaceScene();
  }

  void PlayOn() {
    const std::vector<Ref<SWEntity>> all = GetAll();
    const Ref<SWEntity> one = all.empty() ? nullptr : all[Below(all.size())];
    const int what = Below(12);
    if (!one || what < 2) return Spawn("box");
    if (what == 2) return HasPet(all) ? void() : Spawn("pet");
    if (what == 3) return world.loop.Step();
    // While it is not saved it can only change in itself.
    if (_paused.contains(one->GetInstanceId())) return SetScore(one);
    if (what == 4) return one->Destroy(true), world.loop.Step();
    if (what == 5) return void(EntityRelationship::GoToStage(one, GetStage(), true, true));
    const bool isInSlot = one->GetEntityData()->parentInfo.parentId != 0;
    if (what == 6 && !isInSlot) return PutDown(one);
    if (what == 7 && !isInSlot) return EntityStateExtensions::GotoState(one, EntityStates::Drag);
    if (what == 8) return Pause(one);
    if (what < 11) return MoveInto(one, all[Below(all.size())]);
    SetScore(one);
  }

  // What is there, as the next start should bring it back.
  Picture Look() {
    Picture picture;
    for (const Ref<SWEntity>& entity : GetAll()) {
      const uint32_t id = entity->GetInstanceId();
      const auto paused = _paused.find(id);
      picture[id] = paused == _paused.end() ? Describe(entity) : paused->second;
    }
    return picture;
  }

  LivingWorld world;

 private:
  int Below(size_t count) { return int(_random() % count); }
  Ref<SimWorldStage> GetStage() { return SimWorldMan::GetStageRegistry()->GetStage(Below(2) ? "room" : "yard"); }
  static bool HasPet(const std::vector<Ref<SWEntity>>& all) {
    return std::ranges::any_of(all, [](const Ref<SWEntity>& entity) { return entity->GetEntityId() == "pet"; });
  }
  static std::vector<Ref<SWEntity>> GetAll() {
    std::vector<Ref<SWEntity>> all;
    for (const Ref<SWEntity>& entity : SimWorldMan::GetEntityRegistry()->GetEntities()->Copy())
      if (entity && !entity->GetDestroyed()) all.push_back(entity);
    std::ranges::sort(all, {}, [](const Ref<SWEntity>& entity) { return entity->GetInstanceId(); });
    return all;
  }
  static auto ScoreOf(const Ref<SWEntity>& entity) {
    return rt::Cast<EntityProps::ValueProperty<int>>(entity->properties->GetProperty("Score"));
  }
  static std::string Describe(const Ref<SWEntity>& entity) {
    const Ref<EntityData> data = entity->GetEntityData();
    const EntityParentRefInfo& parent = data->parentInfo;
    const rt::Vector3 place = entity->GetTransform()->GetPosition();
    // Who came with the room stands there where the scene has it, and so does what it carries.
    const Ref<SWEntity> top = entity->GetTransform()->GetRoot()->GetComponent<SWEntity>();
    const bool isPlaced = !top->GetIsSceneEntity() || top->GetEntityData()->stageInfo.stageName == "yard";
    std::string state = OrEmpty(data->GetCurrentState());
    if (state == EntityStates::Drag) state = EntityStates::Settle;
    return fmt::format("{} {} on {} in {}/{} at {:.2f} score {}", state, entity->GetEntityId(),
                       parent.parentId == 0 ? OrEmpty(data->stageInfo.stageName) : "", parent.parentId,
                       parent.parentData.SlotIndex, isPlaced ? place.x : 0, ScoreOf(entity)->GetValue());
  }

  void PlaceScene() {
    for (const char* stage : {"room", "yard"}) world.PlaceStage(stage);
    for (int id : {77, 78}) {
      world.Place(
          BoxText(kSaved, fmt::format("    _entityId: box\n    _instanceId: {}\n    _sceneEntityBits: 1\n", id)));
    }
    world.loop.Step();
  }
  void Spawn(const char* id) {
    EntitySpawnOptions options;
    options.specifyStage = GetStage()->GetStageName();
    options.transformData = rt::New<EntityTransformData>(rt::Vector3(float(Below(100)), 0, 0),
                                                         rt::Quaternion::Identity(), rt::Vector3::One());
    SimWorldMan::GetEntitySpawner()->SpawnByIdAsync(id, "", options).Forget();
  }
  void SetScore(const Ref<SWEntity>& entity) { ScoreOf(entity)->SetValue(Below(1000)); }
  void PutDown(const Ref<SWEntity>& entity) {
    EntityStateExtensions::GotoState(entity, EntityStates::Drag);
    entity->GetTransform()->SetPosition({float(Below(100)), 0, 0});
    EntityStateExtensions::GotoState(entity, EntityStates::Drop);
  }
  void Pause(const Ref<SWEntity>& entity) {
    if (entity->GetEntityId() == "pet" || entity->GetEntityData()->parentInfo.parentId != 0) return;
    _paused[entity->GetInstanceId()] = Describe(entity);
    entity->GetController<EntityPersistenceController>()->SetPaused(true);
  }
  void MoveInto(const Ref<SWEntity>& entity, const Ref<SWEntity>& parent) {
    if (_paused.contains(parent->GetInstanceId())) return;
    bool isInItself = parent->GetTransform()->IsChildOf(entity->GetTransform());
    bool moved = EntityRelationship::DirectlySetParent(entity, parent, Below(2), ResetTransformPolicy::All, true);
    EXPECT_FALSE(moved && isInItself);
  }

  std::mt19937 _random;
  Picture _paused;
};

TEST(RandomPlayTest, TheNextStartBringsBackWhatWasThere) {
  const char* wanted = getenv("RANDOM_PLAYS");
  const int first = wanted ? std::atoi(wanted) : 1, count = wanted ? 100 : 3;
  for (int seed = first; seed < first + count; ++seed) {
    RandomPlay play(seed);
    for (int day = 0; day < 6; ++day) {
      SCOPED_TRACE(fmt::format("seed {}, day {}", seed, day));
      for (int i = 0; i < 25; ++i) play.PlayOn();
      const RandomPlay::Picture before = play.Look();
      play.Restart();
      // First what failed, since that may be why something is missing.
      ASSERT_EQ(play.world.log.Lines(rt::LogType::Exception), Lines());
      ASSERT_EQ(play.Look(), before);
    }
  }
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
