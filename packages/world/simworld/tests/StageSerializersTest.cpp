#include "saving/keelmoor/tests/MemoryStore.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/slots/SlotKinds.h"
#include "world/simworld/tests/EntityWorld.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using Ids = std::vector<uint32_t>;
using Keelmoor::Test::FailureOf;
using rt::Ref;
using Test::EntityWorld;

Ref<SWEntity> SavedToy(uint32_t id, bool isPreset) {
  auto entity = EntityWorld::MakeAsleep("toy");
  entity->entityConf->persistenceConf->mode = EntityPersistenceConf::Mode::Normal;
  entity->SetInstanceId(id);
  SWEntity::StaticType().FindField("_sceneEntityBits")->Set(&*entity, uint8_t(isPreset));
  return entity;
}

TEST(StageSerializers, RememberWhoIsThereAndWhoIsGone) {
  for (PersistenceMethod method : {PersistenceMethod::InMemory, PersistenceMethod::ToFile}) {
    SCOPED_TRACE(rt::EnumName(method));
    EntityWorld world(method);
    Ref<IStageSerializer> stored = world.stage->GetSerializer();
    auto toy = EntityWorld::Wake(SavedToy(0x1a, false)), lamp = EntityWorld::Wake(SavedToy(7, true));
    auto gone = EntityWorld::Wake(SavedToy(9, true));
    EXPECT_EQ(stored->GetCommonInstances(), Ids{0x1a});
    EXPECT_EQ(stored->GetPresetInstances(), (Ids{7, 9}));
    const Ref<EntityChildData> link = stored->GetEntityData(toy);
    stored->AddEntity(toy);
    EXPECT_EQ(stored->GetEntityData(0x1a, StageEntityKind::Common), link);
    auto impostor = SavedToy(0x1a, false);
    impostor->SetEntityData(rt::New<EntityData>(0x1a, "toy", ""));
    EXPECT_EQ(FailureOf([&] { stored->AddEntity(impostor); }), "ArgumentException: 相同的instanceId：26");
    EXPECT_THROW(stored->AddEntity(nullptr), rt::NullReferenceException);

    stored->RemoveEntity(lamp);
    EXPECT_TRUE(stored->IsEntityDeleted(7));
    EXPECT_EQ(stored->GetPresetInstances(), Ids{9});
    stored->RemoveEntity(lamp);
    stored->AddEntity(lamp);
    EXPECT_FALSE(stored->IsEntityDeleted(7)) << "also where it was noted twice";
    stored->RemoveEntity(gone);
    toy->GetEntityData()->SetCurrentState("Fall");

    // The world ends and begins again.
    world.End();
    world.Start(method);
    stored = world.stage->GetSerializer();
    EXPECT_EQ(stored->GetCommonInstances(), Ids{0x1a});
    EXPECT_EQ(stored->GetPresetInstances(), Ids{7});
    EXPECT_TRUE(stored->IsEntityDeleted(9));
    EXPECT_EQ(stored->GetEntityData(0x1a, StageEntityKind::Common)->GetEntityData()->GetCurrentState(), "Fall");
  }
}

TEST(StageSerializers, KeepAChildWithItsParent) {
  EntityWorld world(PersistenceMethod::ToFile);
  auto slot = rt::New<Slots::SlotConf>();
  auto place = rt::New<Slots::BasicSlotIOConf>();
  slot->ioConf = place;
  auto group = rt::New<Slots::SlotGroupConf>();
  group->slots = {slot};
  auto table = SavedToy(1, false), toy = SavedToy(2, false);
  place->transform = table->GetTransform();
  table->entityConf->AddSection(group);
  EntityWorld::Wake(table);
  EntityWorld::Wake(toy);
  ASSERT_TRUE(EntityRelationship::DirectlySetParent(toy, table, 0, ResetTransformPolicy::All, true));
  toy->GetEntityData()->SetCurrentState("Fall");

  world.End();
  world.Start(PersistenceMethod::ToFile);
  Ref<IStageSerializer> stored = world.stage->GetSerializer();
  EXPECT_EQ(stored->GetCommonInstances(), Ids{1});
  auto links = stored->GetEntityData(1, StageEntityKind::Common)->GetEntityData()->GetChildren();
  ASSERT_TRUE(links && links->ContainsKey(2));
  EXPECT_EQ(links->Get(2)->GetParent(), (EntityParentData{0, EntityChildKind::Slot}));
  EXPECT_EQ(links->Get(2)->GetEntityData()->GetCurrentState(), "Fall");
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld
