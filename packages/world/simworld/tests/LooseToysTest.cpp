// Toys that an author has put into others without a slot. All templates, carts and gifts have a doll in them.
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/EntityWrapper.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/serializing/EntityPersistenceController.h"
#include "world/simworld/stage/StageRegistry.h"
#include "world/simworld/tests/LivingWorld.h"

namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

using rt::Ref;
using Places = std::multiset<float>;

std::string Toy(const std::string& id, int presetId = 0) {
  const std::string placed = presetId ? fmt::format("    _instanceId: {}\n    _sceneEntityBits: 1\n", presetId) : "";
  const std::string wrapper = "        - !Kestrum.Nimbo.SimWorld.EntityWrapperConf {unwrapOnInitialize: false}\n";
  return "object " + id + "\n  Kestrum.Nimbo.SimWorld.SWEntity\n    _entityId: " + id + "\n" + placed +
         "    entityConf:\n      persistenceConf: {mode: Normal}\n      _sections:\n" + (id == "gift" ? wrapper : "") +
         kTwoSlots + kLeftAndRight;
}
std::string Below(std::string text) {
  for (size_t line = 0; line < text.size(); line = text.find('\n', line) + 1) text.insert(line, "  ");
  return text;
}

struct House {
  House() {
    for (const char* id : {"box", "doll"}) world.templates->Add(id, Toy(id));
    for (const char* id : {"cart", "gift"}) world.templates->Add(id, Toy(id) + Below(Toy("doll")));
    world.templates->Add("hamper", Toy("hamper") + Below(Toy("box") + Below(Toy("doll"))));
  }
  // With a kind, one of that kind stands in the scene of the room.
  void Start(const std::string& kind = "") {
    world.End();
    world.Begin();
    for (const char* stage : {"room", "yard"}) world.PlaceStage(stage);
    if (!kind.empty()) world.Place(Toy(kind, 20) + Below(Toy("doll", 21)));
    world.loop.Pass(0.1);
  }
  Ref<SWEntity> Spawn(const char* id, float x) {
    const Ref<SWEntity> toy = world.Spawn(id, {x, 0, 0});
    world.loop.Pass(0.1);
    return toy;
  }
  static bool Put(const Ref<SWEntity>& toy, const Ref<SWEntity>& into) {
    return EntityRelationship::DirectlySetParent(toy, into, 0, ResetTransformPolicy::All, true);
  }
  static Ref<SWEntity> FirstIn(const Ref<SWEntity>& whole) { return whole->GetComponentsInChildren<SWEntity>(true).at(1); }
  static Places Find(const std::string& id) {
    Places all;
    for (const Ref<SWEntity>& toy : SimWorldMan::GetEntityRegistry()->GetEntities()->Copy())
      if (toy->GetEntityId() == id && !toy->GetDestroyed()) all.insert(toy->GetTransform()->GetPosition().x);
    return all;
  }
  LivingWorld world;
};

// Both have colliders, and the doll has a body, which the gift would push out.
TEST(LooseToys, LieInTheirGiftEachDayAsItsTemplateHasThem) {
  House house;
  const std::string collider = "  BoxCollider\n    center: 0 0.5 0\n";
  auto insert = [](std::string toy, const std::string& parts) { return toy.insert(toy.find('\n') + 1, parts); };
  std::string doll = insert(Toy("doll"), "  Transform\n    localPosition: 0 0.3 0\n  RigidBody\n" + collider);
  doll.insert(doll.find("        - !"), "        - !Kestrum.Nimbo.SimWorld.LifeLikeRigidbodyConf\n");
  house.world.templates->Add("gift", insert(Toy("gift"), collider) + Below(doll));
  house.Start();
  house.world.Place(R"(object Pantry
  Kestrum.Nimbo.SimWorld.SWEntity
    _instanceId: 30
    _sceneEntityBits: 1
    entityConf:
      _sections:
        - !Kestrum.Nimbo.SimWorld.EntitySpawningGroupConf {confs: [{entityId: gift}]}
        - !Kestrum.Nimbo.SimWorld.ActionsOnReadyConf
          operations: [{actions: [!Kestrum.Nimbo.SimWorld.TriggerSpawnerActionConf {}]}]
)");
  for (int day = 0; day < 2; ++day) {
    house.world.loop.Pass(0.1);
    const Ref<rt::SceneObject> inGift = rt::SceneObject::Find("gift/doll");
    ASSERT_TRUE(inGift) << day;
    EXPECT_FLOAT_EQ(inGift->GetTransform()->GetPosition().y, 0.3f) << day;
    house.Start();
  }
}

TEST(LooseToys, OfASceneAreSetDownBeforeTheirCartSetsOutButNotFromAGift) {
  using Deed = void (*)(House&, const Ref<SWEntity>&);
  const Deed putAway = [](House& house, const Ref<SWEntity>& cart) { EXPECT_TRUE(House::Put(cart, house.Spawn("box", 7))); };
  const Deed send = [](House&, const Ref<SWEntity>& cart) {
    EXPECT_TRUE(EntityRelationship::GoToStage(cart, SimWorldMan::GetStageRegistry()->GetStage("yard"), true, true));
    cart->GetTransform()->SetPosition({7, 0, 0});
    EntityStateExtensions::GotoState(cart, EntityStates::Drop);
  };
  const Deed wipe = [](House& house, const Ref<SWEntity>& cart) { cart->Destroy(true), house.world.loop.Step(); };
  struct Case {
    const char* kind;
    Deed deed;
    Places wholes, dolls;
  };
  const Case cases[] = {{"cart", putAway, {7}, {3}}, {"cart", send, {7}, {3}}, {"cart", wipe, {}, {3}},
                        {"gift", putAway, {7}, {7}}, {"gift", send, {7}, {7}}, {"gift", wipe, {}, {}}};
  for (const Case& c : cases) {
    SCOPED_TRACE(&c - cases);
    House house;
    house.Start(c.kind);
    const Ref<SWEntity> whole = house.world.Find(20);
    whole->GetTransform()->SetPosition({3, 0, 0});
    EXPECT_EQ(House::Find("doll"), Places{3}) << "it rides along";
    c.deed(house, whole);
    for (int day = 0; day < 3; ++day) {
      EXPECT_EQ(House::Find(c.kind), c.wholes) << day;
      EXPECT_EQ(House::Find("doll"), c.dolls) << day;
      house.Start(c.kind);
    }
  }
}

TEST(LooseToys, OfATemplateAreThereOnceWhenTheyWereTakenOut) {
  for (const char* kind : {"cart", "hamper"}) {
    House house;
    house.Start();
    const Ref<SWEntity> whole = house.Spawn(kind, 2), part = House::FirstIn(whole);
    EXPECT_FALSE(House::Put(house.Spawn("box", 4), part)) << "nobody would remember that";
    EXPECT_TRUE(EntityRelationship::RemoveFromParent(part, true));
    part->GetTransform()->SetPosition({5, 0, 0});
    EntityStateExtensions::GotoState(part, EntityStates::Drop);
    const bool isHamper = kind == std::string("hamper");
    for (int day = 0; day < 3; ++day) {
      EXPECT_EQ(House::Find(kind), Places{2});
      // What was in the box lies beside it.
      EXPECT_EQ(House::Find("box"), (isHamper ? Places{4, 5} : Places{4}));
      EXPECT_EQ(House::Find("doll"), (isHamper ? Places{2} : Places{5})) << day;
      house.Start();
    }
  }
}

// An earlier version kept the doll of the scene's cart by a link without a slot, when that went to another room.
TEST(LooseToys, OfOlderSavesComeOut) {
  House house;
  house.Start();
  const Ref<SWEntity> entity = house.Spawn("cart", 2);
  const Ref<EntityData> cart = entity->GetEntityData(), doll = rt::New<EntityData>(21, "doll", "");
  doll->SetPauseStateGetter(Ref<ISavePausable>(entity->GetController<EntityPersistenceController>()));
  const auto link = rt::New<EntityChildData>();
  link->SetEntityData(doll);
  link->SetTransform(rt::New<EntityTransformData>(rt::Vector3(1, 0, 0), rt::Quaternion::Identity(), rt::Vector3::One()));
  if (!cart->GetChildren()) cart->SetChildren(rt::New<EntityData::ChildLinks::Source>());
  cart->GetChildren()->Add(21, link);
  for (int day = 0; day < 2; ++day) {
    house.Start();
    EXPECT_EQ(House::Find("doll"), Places{3}) << day;
    EXPECT_TRUE(house.world.Find(21));
  }
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
