#include <gtest/gtest.h>

#include "engine/scene/SceneObject.h"
#include "engine/scene/Transform.h"
#include "saving/keelmoor/tests/MemoryStore.h"
#include "saving/stowbin-hybrid/UnloadableUnionFormatter.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/serializing/DataBagManProcessor.h"
#include "world/simworld/serializing/EntityPersistenceController.h"
#include "world/simworld/stage/InMemoryDatabase.h"
#include "world/simworld/stage/StageData.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using Keelmoor::Test::FailureOf;
using Keelmoor::Test::MemoryStore;
using Keelmoor::Test::Texts;
using rt::New;
using rt::Ref;

class Note : public ObservableRecord, public virtual IEntityDataSection {
 public:
  int32_t GetText() const { return _text; }
  void SetText(int32_t text) { SetValue(_text, text, "Text"); }

 private:
  int32_t _text = 0;
  RT_TEMPLATE_OBJECT(Note, RT_BASES(ObservableRecord, IEntityDataSection), STOWBIN_RECORD, STOWBIN_FIELD(0, _text))
};

// A stage's tree over a store in memory.
struct SavedEntities : testing::Test {
  SavedEntities() {
    Keelmoor::KmIdConverter::RegisterConverter<uint32_t>(New<InstanceIdConverter>());
    notes.RegisterTypes(9, {{900, &Note::StaticType()}});
    Load();
  }
  ~SavedEntities() override {
    store->RunJobs();
    notes.UnRegisterTypes(9);
    Keelmoor::KmIdConverter::UnregisterConverter<uint32_t>();
  }
  void Load() {
    stage = store->FreshReadSync<StageData>("hall");
    if (!stage) {
      stage = New<StageData>();
      stage->SetKmId("hall");
      store->FreshSaveSync(stage);
    }
    stage->SetSerializer(store);
  }
  static Ref<EntityChildData> Link(uint32_t id, const char* kind = "cup") {
    auto link = New<EntityChildData>();
    link->SetParent(EntityParentData{1, EntityChildKind::Slot});
    link->SetEntityData(New<EntityData>(id, kind, std::nullopt));
    return link;
  }
  static void AddChild(const Ref<EntityData>& parent, uint32_t id) {
    if (!parent->GetChildren()) parent->SetChildren(New<EntityData::ChildLinks::Source>());
    parent->GetChildren()->Add(id, Link(id));
  }
  Ref<EntityData> Entity(uint32_t id) { return stage->GetCommonEntities()->Get(id)->GetEntityData(); }
  Texts TakeWritten() {
    Texts paths = store->TakeWritten();
    std::ranges::sort(paths);
    paths.erase(std::unique(paths.begin(), paths.end()), paths.end());
    return paths;
  }

  Stowbin::Hybrid::UnloadableUnionFormatterOf<IEntityDataSection> notes;
  Ref<MemoryStore> store = New<MemoryStore>();
  Ref<StageData> stage;
};

TEST_F(SavedEntities, OneChangedPropertyWritesThatEntityAlone) {
  for (uint32_t id : {0x1au, 2u, 3u}) stage->GetCommonEntities()->Add(id, Link(id));
  AddChild(Entity(0x1a), 7);
  AddChild(Entity(0x1a)->GetChildren()->Get(7)->GetEntityData(), 8);
  Entity(0x1a)->SetPropertyData(New<EntityPropertyData>());
  const Texts afterChange = {"hall.CommonEntities/1a", "hall.CommonEntities/1a.EntityData"};
  for (bool isReloaded : {false, true}) {
    if (isReloaded) Load();
    TakeWritten();
    Entity(0x1a)->GetPropertyData()->GetIntProps()->Set("Score", isReloaded ? 6 : 5);
    EXPECT_EQ(TakeWritten(), afterChange) << isReloaded;
  }
  Load();
  EXPECT_EQ(Entity(0x1a)->GetPropertyData()->GetIntProps()->Get("Score"), 6);
  auto grandchild = Entity(0x1a)->GetChildren()->Get(7)->GetEntityData()->GetChildren()->Get(8);
  EXPECT_EQ(grandchild->GetEntityData()->GetInstanceId(), 8u);
  EXPECT_EQ(grandchild->GetParent(), (EntityParentData{1, EntityChildKind::Slot}));
  EXPECT_EQ(Entity(3)->GetChildren()->GetCount(), 0);
}

TEST_F(SavedEntities, AMovedEntityTakesAllItsRecordsAlong) {
  for (uint32_t id : {1u, 2u}) stage->GetCommonEntities()->Add(id, Link(id));
  AddChild(Entity(1), 7);
  Entity(1)->GetOrCreateSection<Note>()->SetText(5);
  Load();
  // The new link is written before the old one goes.
  Ref<EntityData> moving = Entity(1);
  Entity(2)->GetChildren()->Add(1, New<EntityChildData>());
  Entity(2)->GetChildren()->Get(1)->SetEntityData(moving);
  stage->GetCommonEntities()->Remove(1);
  moving->GetChildren()->Get(7)->GetEntityData()->SetCurrentState("Drag");
  moving->SetCurrentState("Parented");
  Load();
  EXPECT_FALSE(stage->GetCommonEntities()->ContainsKey(1));
  auto moved = Entity(2)->GetChildren()->Get(1)->GetEntityData();
  EXPECT_EQ(moved->GetCurrentState(), "Parented");
  EXPECT_EQ(moved->GetSection<Note>()->GetText(), 5);
  EXPECT_EQ(moved->GetChildren()->Get(7)->GetEntityData()->GetCurrentState(), "Drag");
  for (const auto& [path, bytes] : store->records) EXPECT_FALSE(path.starts_with("hall.CommonEntities/1")) << path;
}

TEST_F(SavedEntities, WhatAnInterruptedMoveLeftTwiceIsDropped) {
  for (uint32_t id : {1u, 2u}) stage->GetCommonEntities()->Add(id, Link(id));
  AddChild(Entity(1), 7);
  AddChild(Entity(2), 1);
  AddChild(Entity(2)->GetChildren()->Get(1)->GetEntityData(), 7);
  stage->GetPresetEntities()->Add(5, Link(5));
  stage->GetDeletedPresetEntities()->Add(5);
  AddChild(Entity(2), 5);
  for (int restart = 0; restart < 2; ++restart) {
    Load();
    if (restart == 0) stage->DropDoubledEntities();
    EXPECT_EQ(Entity(1)->GetChildren()->GetCount(), 1);
    EXPECT_FALSE(Entity(2)->GetChildren()->ContainsKey(1));
    EXPECT_TRUE(Entity(2)->GetChildren()->ContainsKey(5));
    EXPECT_EQ(stage->GetPresetEntities()->GetCount(), 0);
  }
}

TEST_F(SavedEntities, ALinkHoldsARecordOrAPointer) {
  stage->GetCommonEntities()->Add(1, Link(1));
  AddChild(Entity(1), 7);
  auto link = stage->GetCommonEntities()->Get(1);
  link->SetDataBagPointer({""});
  link->ValidateAndThrow();
  link->SetDataBagPointer({"bag"});
  EXPECT_EQ(FailureOf([&] { link->ValidateAndThrow(); }),
            "InvalidOperationException: DataBagPointer和EntityData不能同时被赋值");
  link->SetEntityData(nullptr);
  EXPECT_FALSE(link->GetPaused());
  link->ValidateAndThrow();
  Load();
  EXPECT_EQ(store->records.size(), 2u) << "the stage and the link, nothing of the record and its child";
  link = stage->GetCommonEntities()->Get(1);
  link->ValidateAndThrow();
  link->SetDataBagPointer({});
  EXPECT_EQ(FailureOf([&] { link->ValidateAndThrow(); }),
            "InvalidOperationException: EntityData或DataBagPointer二者必须其一被赋值");
}

TEST_F(SavedEntities, OnlyRealChangesAreReported) {
  auto data = New<EntityData>(1, "cup", "red");
  Texts heard;
  data->AddPropertyChanged([&](Ref<Keelmoor::ISavable>, std::string_view name) { heard.emplace_back(name); });
  data->SetDirty(false, false);
  data->SetCurrentState(std::nullopt);
  data->SetIdentity({"cup", "red"});
  EXPECT_FALSE(data->GetIsDirty());
  data->SetCurrentState("");
  data->SetPropertyData(New<EntityPropertyData>());
  data->GetPropertyData()->SetKmId("PropertyData");
  EXPECT_EQ(heard, (Texts{"CurrentState", "PropertyData"}));
  EXPECT_TRUE(data->GetIsDirty());
}

TEST_F(SavedEntities, SectionsAreFoundByClass) {
  auto data = New<EntityData>();
  EXPECT_TRUE(data->GetPaused());
  EXPECT_FALSE(data->GetChildren() || data->GetSections() || data->GetSection<Note>() || data->RemoveSection<Note>());
  Ref<Note> first = data->GetOrCreateSection<Note>(), second = New<Note>();
  EXPECT_EQ(data->GetOrCreateSection<Note>(), first);
  EXPECT_EQ(first->GetKmId(), "0");
  data->GetSections()->Add(second);
  EXPECT_TRUE(data->RemoveSection<Note>());
  EXPECT_EQ(data->GetSections()->GetCount(), 1);
  EXPECT_EQ(data->GetSection<Note>(), first);
}

TEST_F(SavedEntities, ArePausedByTheirController) {
  auto object = New<rt::SceneObject>("toy");
  object->SetActive(false);
  auto entity = object->AddComponent<SWEntity>();
  auto controller = New<EntityPersistenceController>(entity);
  EXPECT_THROW(controller->Initialize(), rt::NullReferenceException);
  auto link = Link(1);
  entity->SetEntityData(link->GetEntityData());
  EXPECT_TRUE(link->GetPaused());
  controller->Initialize();
  EXPECT_FALSE(link->GetPaused());
  controller->SetPaused(true);
  EXPECT_TRUE(link->GetPaused());
  EXPECT_THROW(EntityPersistenceControllerExtensions::GetDataBagRef(entity), rt::NotSupportedException);
  EXPECT_FALSE(EntityPersistenceControllerExtensions::GetDataBagRef(nullptr)->GetValue());
  object->DestroyImmediate();
}

TEST_F(SavedEntities, TransformsAreStoredWhenTheyDifferByMoreThanRounding) {
  auto object = New<rt::SceneObject>("toy");
  Ref<rt::Transform> transform = object->GetTransform();
  auto data = New<EntityTransformData>();
  Texts heard;
  data->AddPropertyChanged([&](Ref<Keelmoor::ISavable>, std::string_view name) { heard.emplace_back(name); });
  auto changesOf = [&] {
    data->SetTransform(transform, true);
    return std::exchange(heard, {});
  };
  EXPECT_EQ(changesOf(), (Texts{"Rotation", "Scale"}));
  transform->SetLocalPosition({1e-6f, 0, 0});
  transform->SetLocalEulerAngles({0, 0.1f, 0});
  EXPECT_EQ(changesOf(), Texts{});
  transform->SetLocalPosition({1e-4f, 0, 0});
  transform->SetLocalEulerAngles({0, 1, 0});
  EXPECT_EQ(changesOf(), (Texts{"Position", "Rotation"}));
  EXPECT_THROW(data->SetTransform(nullptr, true), rt::NullReferenceException);
  object->DestroyImmediate();
}

TEST(InstanceIds, AreHexadecimalTexts) {
  auto converter = New<InstanceIdConverter>();
  InstanceIdConverter& ids = *converter;
  for (auto [id, text] : {std::pair(0u, "0"), {255u, "ff"}, {4096u, "1000"}, {0xFFFFFFFFu, "ffffffff"}}) {
    EXPECT_EQ(ids.ConvertTo(id), text);
    EXPECT_EQ(ids.ConvertFrom(text), id);
  }
  EXPECT_EQ(ids.ConvertFrom("FF"), 255u);
  EXPECT_EQ(ids.ConvertFrom(""), 0u);
  EXPECT_EQ(FailureOf([&] { ids.ConvertFrom("g1"); }),
            "ArgumentException: Invalid character in instance ID span: g at index 0.");
}

TEST(InMemoryTables, KeepTheirTypes) {
  auto memory = New<InMemoryDatabase>();
  InMemoryDatabase& database = *memory;
  database.GetOrCreateTable<uint32_t, bool>("x")->items[7] = true;
  EXPECT_TRUE((database.GetOrCreateTable<uint32_t, bool>("x")->items.at(7)));
  EXPECT_EQ(FailureOf([&] { database.GetOrCreateTable<uint32_t, Ref<EntityChildData>>("x"); }),
            "InvalidCastException: table x is type: Dictionary<UInt32, Boolean> but not "
            "Dictionary<UInt32, Kestrum.Nimbo.SimWorld.EntityChildData>");
  EXPECT_TRUE(database.DropTable("x"));
  EXPECT_FALSE(database.DropTable("x") || database.HasTable("x"));
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld
