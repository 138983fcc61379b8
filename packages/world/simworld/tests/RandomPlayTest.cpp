// Whatever is done to the entities of a world, and whenever its process ends, the next start brings back what was there.
#include <filesystem>
#include <random>

#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "saving/stowbin-hybrid/UnloadableUnionFormatter.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/serializing/CentralSaveProcessor.h"
#include "world/simworld/serializing/EntityPersistenceController.h"
#include "world/simworld/stage/StageRegistry.h"
#include "world/simworld/tests/FileOperations.h"
#include "world/simworld/tests/LivingWorld.h"

namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

namespace fs = std::filesystem;
using rt::Ref;

// A section that a game adds to its toys. On some days its code is missing.
class Sticker : public ObservableRecord, public virtual IEntityDataSection {
 public:
  int32_t GetNumber() const { return _number; }
  void SetNumber(int32_t number) { SetValue(_number, number, "Number"); }

 private:
  int32_t _number = 0;
  RT_TEMPLATE_OBJECT(Sticker, RT_BASES(ObservableRecord, IEntityDataSection), STOWBIN_RECORD, STOWBIN_FIELD(0, _number))
};

// A toy with a score and room for two others. `saving` is where it is kept, and `rest` further fields of the entity.
std::string ToyText(const std::string& id, const std::string& saving, const std::string& rest = "") {
  return "object Toy\n  Kestrum.Nimbo.SimWorld.SWEntity\n    _entityId: " + id + "\n" + rest + R"(    properties:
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
         saving + "\n      _sections:\n" + kTwoSlots + kLeftAndRight;
}

// The same below another object.
std::string Inside(std::string text) {
  for (const std::string name : {"&left", "&right"})
    for (size_t at = 0; (at = text.find(name, at)) != text.npos; at += name.size()) text.insert(at + 1, "inner");
  for (size_t line = 0; line < text.size(); line = text.find('\n', line) + 1) text.insert(line, "  ");
  return text;
}

struct Toy {
  std::string kind, place, state;
  uint32_t parent = 0;  // what it hangs in, be it in a slot or not
  int score = 0, sticker = 0;
  bool operator==(const Toy&) const = default;
};
using Picture = std::map<uint32_t, Toy>;

std::string ToText(const Picture& picture) {
  std::string text;
  for (const auto& [id, toy] : picture)
    text += fmt::format("{}: {} {}, {}, score {}, sticker {}\n", id, toy.state, toy.kind, toy.place, toy.score, toy.sticker);
  return text;
}

class RandomPlay {
 public:
  explicit RandomPlay(int seed) : _random(seed) { Begin(); }
  ~RandomPlay() {
    world.End();
    SetStickers(false);
  }

  // Ends the world and begins it again, on some days without balls or without the stickers' code.
  void Restart(bool hasBalls, bool hasStickers) {
    const Picture all = Expect();
    world.End();
    _hasBalls = hasBalls;
    SetStickers(hasStickers);
    Begin();
    _away.clear();
    Picture rest = all;
    for (const auto& [id, toy] : all)
      if (!hasBalls && toy.kind == "ball") TakeAway(id, rest, _away);
  }
  // The same after the process has ended somewhere else, and left these files.
  void RestartFrom(const std::string& files) {
    world.End();
    fs::remove_all(GetFolder());
    fs::copy(files, GetFolder(), fs::copy_options::recursive);
    _hasBalls = true;
    SetStickers(true);
    Begin();
    _away.clear();
  }
  static std::string GetFolder() { return rt::AppFolders::GetPersistentData() + "/appdata/simworld"; }

  // What is there, and what is only stored at the moment.
  Picture Expect() const {
    Picture all = _away;
    for (const Ref<SWEntity>& entity : GetAll()) all[entity->GetInstanceId()] = Describe(entity);
    return all;
  }

  void PlayOn() {
    const std::vector<Ref<SWEntity>> all = GetAll();
    const Ref<SWEntity> one = all.empty() ? nullptr : all[Below(all.size())];
    const int what = Below(20);
    if (!one || what == 0) return Spawn("box");
    const uint32_t id = one->GetInstanceId();
    switch (what) {
      case 1: return Spawn(_hasBalls ? "ball" : "box");
      case 2: return SpawnPet(Below(2) ? "dog" : "cat");
      case 3: return Note("wait"), world.loop.Pass(Below(8) ? 0.02 : 6);
      case 4: return OpenOrClose(kStages[Below(kStages.size())]);
      case 5: return DestroyToy(one);
      case 6: return Leave(one);
      case 7:
      case 8: return Note("{} to a stage", id), void(EntityRelationship::GoToStage(one, AnyStage(), true, true));
      case 9: return PutDown(one);
      case 10: return PlayUnsaved(one, all[Below(all.size())]);
      case 11:
      case 12: return Stick(one);
      case 13:
      case 14: return Note("score of {}", id), ScoreOf(one)->SetValue(Below(1000));
      default: return MoveInto(one, all[Below(all.size())]);
    }
  }

  LivingWorld world;
  std::string trace;

 private:
  static constexpr std::array kStages{"hall", "room", "yard"};

  template <class... A>
  void Note(fmt::format_string<A...> text, A&&... values) {
    trace += fmt::format(text, std::forward<A>(values)...) + "; ";
  }
  int Below(size_t count) { return int(_random() % count); }
  static std::vector<Ref<SWEntity>> GetAll() {
    std::vector<Ref<SWEntity>> all;
    for (const Ref<SWEntity>& entity : SimWorldMan::GetEntityRegistry()->GetEntities()->Copy())
      if (entity && !entity->GetDestroyed()) all.push_back(entity);
    std::ranges::sort(all, {}, [](const Ref<SWEntity>& entity) { return entity->GetInstanceId(); });
    return all;
  }
  static Ref<EntityProps::ValueProperty<int>> ScoreOf(const Ref<SWEntity>& entity) {
    return rt::Cast<EntityProps::ValueProperty<int>>(entity->properties->GetProperty("Score"));
  }
  Toy Describe(const Ref<SWEntity>& entity) const {
    const Ref<EntityData> data = entity->GetEntityData();
    const Ref<rt::Transform> above = entity->GetTransform()->GetParent();
    const Ref<SWEntity> holder = above ? above->GetComponentInParent<SWEntity>(true) : nullptr;
    const uint32_t id = entity->GetInstanceId(), parent = holder ? holder->GetInstanceId() : 0;
    const std::string stage = OrEmpty(data->stageInfo.stageName);
    const rt::Vector3 place = parent != 0 ? entity->GetTransform()->GetLocalPosition() : entity->GetTransform()->GetPosition();
    Toy toy{entity->GetEntityId(), "", OrEmpty(data->GetCurrentState()), parent, ScoreOf(entity)->GetValue()};
    toy.place = parent == 0 ? "on " + stage : fmt::format("part of {}", parent);
    if (data->parentInfo.parentId != 0)
      toy.place = fmt::format("in {}/{}", data->parentInfo.parentId, data->parentInfo.parentData.SlotIndex);
    toy.place += fmt::format(" at {:.1f}", place.x);
    if (toy.state == EntityStates::Drag) toy.state = EntityStates::Settle;
    const auto sticker = data->GetSection<Sticker>();
    const auto known = _stickers.find(id);
    toy.sticker = sticker ? sticker->GetNumber() : !_hasStickers && known != _stickers.end() ? known->second : 0;
    return toy;
  }

  void SetStickers(bool areThere) {
    if (std::exchange(_hasStickers, areThere) == areThere) return;
    if (areThere)
      _sections.RegisterTypes(9, {{900, &Sticker::StaticType()}});
    else
      _sections.UnRegisterTypes(9);
  }
  void Begin() {
    SetStickers(_hasStickers);
    world.templates = rt::New<TextTemplates>();
    for (const char* id : {"box", "ball"})
      if (_hasBalls || *id != 'b' || id[1] != 'a') world.templates->Add(id, ToyText(id, "{mode: Normal}"));
    world.templates->Add("dog", ToyText("dog", "{mode: DataBag dataBagConf: {dataBagId: dog}}"));
    world.templates->Add("cat", ToyText("cat", "{mode: DataBag dataBagConf: {dataBagId: cat ensureUniqueness: true}}"));
    world.Begin();
    _closed.clear();
    for (const char* stage : kStages) Open(stage);
    // What lies in a part of a thing that is in another part comes a frame after that.
    world.loop.Pass(0.1);
  }
  void Open(const std::string& stage) {
    world.PlaceStage(stage);
    const auto number = std::ranges::find(kStages, stage) - kStages.begin();
    // A box with another one in it.
    auto text = [&](int first) {
      return ToyText("box", "{mode: Normal}",
                     fmt::format("    _instanceId: {}\n    _sceneEntityBits: 1\n    _presetStageName: {}\n"
                                 "    _stageLinkingMode: Custom\n",
                                 first + number, stage));
    };
    world.Place(text(77) + Inside(text(87)));
  }
  void OpenOrClose(const std::string& stage) {
    if (_closed.erase(stage)) {
      Note("open {}", stage);
      Open(stage);
      world.loop.Step();
      for (const Ref<SWEntity>& entity : GetAll()) _away.erase(entity->GetInstanceId());
    } else if (_closed.size() + 1 < kStages.size()) {
      Note("close {}", stage);
      const Picture before = Expect();
      rt::Destroy(SimWorldMan::GetStageRegistry()->GetStage(stage)->GetSceneObject());
      world.loop.Step();
      _away = before;
      for (const Ref<SWEntity>& entity : GetAll()) _away.erase(entity->GetInstanceId());
      _closed.insert(stage);
    }
  }
  Ref<SimWorldStage> AnyStage() {
    std::vector<Ref<SimWorldStage>> open;
    for (const char* each : kStages)
      if (!_closed.contains(each)) open.push_back(SimWorldMan::GetStageRegistry()->GetStage(each));
    return open[Below(open.size())];
  }

  void Spawn(const std::string& id) {
    EntitySpawnOptions options;
    options.specifyStage = AnyStage()->GetStageName();
    options.transformData = rt::New<EntityTransformData>(rt::Vector3(float(Below(100)), 0, 0),
                                                         rt::Quaternion::Identity(), rt::Vector3::One());
    const Ref<SWEntity> made = SimWorldMan::GetEntitySpawner()->SpawnById(id, "", options);
    Note("{} is a new {}", made ? made->GetInstanceId() : 0, id);
  }
  void SpawnPet(const std::string& id) {
    if (std::ranges::none_of(Expect(), [&](const auto& each) { return each.second.kind == id; })) Spawn(id);
  }
  // Moves what lies in it along, and with `alsoLoose` what only rides on it.
  static void TakeAway(uint32_t id, Picture& from, Picture& to, bool alsoLoose = true) {
    if (auto node = from.extract(id)) to.insert(std::move(node));
    for (const auto& [other, toy] : Picture(from))
      if (toy.parent == id && (alsoLoose || toy.place.starts_with("in "))) TakeAway(other, from, to, alsoLoose);
  }
  void DestroyToy(const Ref<SWEntity>& entity) {
    Picture all = Expect(), gone;
    TakeAway(entity->GetInstanceId(), all, gone, false);
    // A pet's bag would bring all that it held to its next life.
    if (std::ranges::any_of(gone, [](const auto& each) { return each.second.kind == "dog" || each.second.kind == "cat"; }))
      return;
    Note("{} is destroyed", entity->GetInstanceId());
    for (const auto& [id, toy] : gone) _away.erase(id);
    entity->Destroy(true);
    world.loop.Step();
  }
  void Leave(const Ref<SWEntity>& entity) {
    // A part comes back with its whole only.
    if (entity->GetTransform()->GetParent() && entity->GetEntityData()->parentInfo.parentId == 0) return;
    Picture all = Expect();
    const uint32_t id = entity->GetInstanceId();
    Note("{} leaves", id);
    entity->Destroy(false);
    world.loop.Step();
    TakeAway(id, all, _away);
  }
  void PutDown(const Ref<SWEntity>& entity) {
    if (entity->GetTransform()->GetParent()) return;
    Note("put down {}", entity->GetInstanceId());
    EntityStateExtensions::GotoState(entity, EntityStates::Drag);
    entity->GetTransform()->SetPosition({float(Below(100)), 0, 0});
    EntityStateExtensions::GotoState(entity, EntityStates::Drop);
  }
  void Stick(const Ref<SWEntity>& entity) {
    if (!_hasStickers) return;
    Note("sticker for {}", entity->GetInstanceId());
    entity->GetEntityData()->GetOrCreateSection<Sticker>()->SetNumber(_stickers[entity->GetInstanceId()] = 1 + Below(1000));
  }
  void MoveInto(const Ref<SWEntity>& entity, const Ref<SWEntity>& parent) {
    const int slot = Below(2);
    const std::string place = fmt::format("in {}/{} ", parent->GetInstanceId(), slot);
    // What is only stored comes back there.
    if (std::ranges::any_of(_away, [&](const auto& each) { return each.second.place.starts_with(place); })) return;
    const bool isInItself = parent->GetTransform()->IsChildOf(entity->GetTransform());
    const bool moved = EntityRelationship::DirectlySetParent(entity, parent, slot, ResetTransformPolicy::All, true);
    EXPECT_FALSE(moved && isInItself);
    if (moved) Note("{} {}", entity->GetInstanceId(), place);
  }
  // While it is not saved, it changes and moves.
  void PlayUnsaved(const Ref<SWEntity>& entity, const Ref<SWEntity>& other) {
    Note("pause {}", entity->GetInstanceId());
    const auto saving = entity->GetController<EntityPersistenceController>();
    saving->SetPaused(true);
    ScoreOf(entity)->SetValue(Below(1000));
    if (Below(2)) MoveInto(entity, other);
    saving->SetPaused(false);
  }

  std::mt19937 _random;
  Picture _away;
  std::set<std::string> _closed;
  std::map<uint32_t, int> _stickers;
  Stowbin::Hybrid::UnloadableUnionFormatterOf<IEntityDataSection> _sections;
  bool _hasBalls = true, _hasStickers = false;
};

// RANDOM_PLAYS=100 RANDOM_SEED=7 sets how many plays, and the first one's seed.
template <class F>
void ForEachSeed(int usual, F play) {
  const char *count = getenv("RANDOM_PLAYS"), *seed = getenv("RANDOM_SEED");
  const int first = seed ? std::atoi(seed) : 1;
  for (int i = first; i < first + (count ? std::atoi(count) : usual) && !testing::Test::HasFailure(); ++i) {
    SCOPED_TRACE(fmt::format("seed {}", i));
    play(i);
  }
}

Lines TakeFailures(RandomPlay& play) {
  Lines failures = play.world.log.Lines(rt::LogType::Exception);
  std::erase_if(failures, [](const std::string& line) { return line.find("no template ball") != line.npos; });
  return failures;
}

TEST(RandomPlayTest, TheNextStartBringsBackWhatWasThere) {
  ForEachSeed(3, [](int seed) {
    RandomPlay play(seed);
    play.Restart(true, true);
    for (int day = 0; day < 6; ++day) {
      play.trace.clear();
      for (int i = 0; i < 25; ++i) play.PlayOn();
      const Picture evening = play.Expect();
      play.Restart((seed + day) % 3 > 0, (seed + day) % 4 > 0);
      // First what failed, since that may be why something is missing.
      ASSERT_EQ(TakeFailures(play), Lines()) << day << ": " << play.trace;
      ASSERT_EQ(ToText(play.Expect()), ToText(evening)) << day << ": " << play.trace;
    }
  });
}

TEST(RandomPlayTest, AnEndAtAnyFileOperationBringsBackOneMoment) {
  struct End {
    std::string files, trace = {};
    std::vector<Picture> moments = {};
  };
  int ends = 0;
  ForEachSeed(2, [&](int seed) {
    RandomPlay play(seed);
    play.Restart(true, true);
    std::mt19937 chance(seed), moment(seed);  // files are also written on the saves' own thread
    std::vector<End> left;
    int frame = 0;
    FileOperations::OnNext([&] {
      if (moment() % 12 || left.size() >= 8) return;
      left.push_back({play.world.app / "end" + std::to_string(left.size())});
      fs::copy(RandomPlay::GetFolder(), left.back().files, fs::copy_options::recursive);
    });
    for (; frame < 30; ++frame) {
      play.trace.clear();
      std::vector<Picture> moments{play.Expect()};
      for (int deeds = int(chance() % 4); deeds >= 0; --deeds) {
        play.PlayOn();
        moments.push_back(play.Expect());
      }
      play.world.loop.Step();
      for (int i = 0; i < 3; ++i) CentralSaveProcessor::GetInstance()->GetAsyncIO()->ForceComplete();
      moments.push_back(play.Expect());
      for (End& end : left)
        if (end.moments.empty()) end.moments = moments, end.trace = play.trace;
    }
    FileOperations::OnNext(nullptr);
    for (const End& end : left) {
      play.RestartFrom(end.files);
      ++ends;
      const Picture now = play.Expect();
      if (std::ranges::find(end.moments, now) == end.moments.end())
        ADD_FAILURE() << end.trace << "\nbefore\n" << ToText(end.moments.front()) << "after\n" << ToText(end.moments.back()) << "now\n" << ToText(now);
      play.Restart(true, true);
      EXPECT_EQ(ToText(play.Expect()), ToText(now)) << "the second start differs: " << end.trace;
      EXPECT_EQ(TakeFailures(play), Lines());
    }
  });
  std::printf("%d ends\n", ends);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
