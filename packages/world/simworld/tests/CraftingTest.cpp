#include <filesystem>
#include <fstream>
#include <random>
#include <regex>

#include "engine/files/AppFolders.h"
#include "engine/physics/Collider.h"
#include "scripting/quilox/lib/motions/TypedMotions.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "scripting/quilox/variables/VRef.h"
#include "tests/support/OtherProcess.h"
#include "world/simworld/automations/EntityActions.h"
#include "world/simworld/automations/EntityConditions.h"
#include "world/simworld/crafting/EntityCraftingProcessor.h"
#include "world/simworld/drag/EntityDropProcessor.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/matter/MatterConf.h"
#include "world/simworld/matter/MatterContainers.h"
#include "world/simworld/slots/SlotKinds.h"
#include "world/simworld/tests/LivingWorld.h"
#include "world/simworld/tests/NoteAction.h"

// Crafts in a whole world: what they use up, what they give, and what is there when they don't come to their end.
namespace Kestrum::Nimbo::SimWorld::Crafting {
namespace {

using rt::New;
using rt::Ref;
using Test::LivingWorld;
using Test::NoteActionPU;
using Test::Notes;
using Texts = std::vector<std::string>;

// ---- The oven, which turns the dough in its left slot into bread in its right one.

// The recipe's entries look at the slots of their own positions; what it makes goes into the slot `outputSlot`.
std::string Workflow(const std::string& name, const std::string& input, const std::string& output, int outputSlot,
                     const std::string& rest) {
  return "            - !Kestrum.Nimbo.SimWorld.Crafting.CompositeRecipeCraftWorkflowConf\n"
         "              _name: " +
         name + R"(
              _coreLogic: !Kestrum.Nimbo.SimWorld.Crafting.CompositeRecipeCraftLogic
                options:
                  outputSlotMappings:
                    - {recipeSlotIndex: 0 entitySlotIndex: )" +
         std::to_string(outputSlot) + R"(}
                _recipeGroup: !Kestrum.Nimbo.SimWorld.Crafting.CompositeRecipeGroup
                  _recipes:
                    - _craftTime: 0.5
                      _inputEntires:
)" + input +
         "                      _outputEntries:\n" + output + rest;
}

const std::string kDough = R"(                        - !Kestrum.Nimbo.SimWorld.Crafting.EntityRecipeInput
                          required: true
                          entityId: dough
                          matchSetting: {variantPolicy: Ignore}
)";
std::string Product(const std::string& id) {
  return "                        - !Kestrum.Nimbo.SimWorld.Crafting.EntityRecipeOutput\n"
         "                          outputEntityId: " +
         id + "\n";
}
const std::string kBread = std::regex_replace(kDough, std::regex("dough"), "bread");
std::string Bake(const std::string& name, const std::string& rest, const std::string& product = "bread") {
  return Workflow(name, kDough, Product(product), 1, rest);
}

const std::string kMilkIn = R"(                        - !Kestrum.Nimbo.SimWorld.Crafting.MatterRecipeInput
                          exactSlotIndexMatch: false
                          required: true
                          matterId: milk
                          dumpAmount: 2
)";
const std::string kMilkOut = R"(                        - !Kestrum.Nimbo.SimWorld.Crafting.MatterRecipeOutput
                          matterId: milk
                          fillAmount: 2
)";

std::string Presenter(const std::string& fields = "") {
  return "              _resultPresentConf: !Kestrum.Nimbo.SimWorld.Crafting.CompositeCraftResultPresenterConf\n" +
         Notes("actionsOnPresent", {"present"}, 16) +
         "                presentConfs:\n"
         "                  - !Kestrum.Nimbo.SimWorld.Crafting.GeneralEntityCraftResultPresenterConf\n" +
         Notes("onPresentResult", {"placed"}, 20) + fields +
         "                  - !Kestrum.Nimbo.SimWorld.Crafting.GeneralMatterCraftResultPresenterConf\n";
}

std::string Timer(bool isShared) {
  return "              _progress: !Kestrum.Nimbo.SimWorld.Crafting.CommonActionsCraftProgressConf\n"
         "                shareAllProgress: " +
         std::string(isShared ? "true" : "false") + "\n" + "                customCancelActions: true\n" +
         Notes("actionsOnStart", {"start"}, 16) + Notes("actionsOnEnd", {"end"}, 16) +
         Notes("actionsOnCancelled", {"cancelled"}, 16);
}

const std::string kMotor =
    "              _progress: !Kestrum.Nimbo.SimWorld.Crafting.LogicUnitCraftProgressConf\n"
    "                logicContainer: &motor\n";

std::string Oven() {
  return R"(object Oven
  Kestrum.Nimbo.SimWorld.SWEntity
    _instanceId: 77
    _entityId: oven
    _sceneEntityBits: 1
    entityConf:
      persistenceConf: {mode: Normal}
      _sections:
)" + Test::kTwoSlots +
         R"(            - ioConf: !Kestrum.Nimbo.SimWorld.Slots.SelfSlotIOConf
        - !Kestrum.Nimbo.SimWorld.Matters.MatterContainerGroupConf
          containers:
            - capacity: 5
              filter: !Kestrum.Nimbo.SimWorld.Matters.MatterFilterConf
        - !Kestrum.Nimbo.SimWorld.Crafting.EntityCraftingConf
          workflows:
)" + Bake("bake", Timer(true) + Presenter()) +
         Bake("toast", Timer(false) + Presenter()) + Bake("spin", kMotor + Presenter()) +
         Bake("swap", Presenter("                    syncInputParent: true\n")) +
         Bake("dream", Presenter(), "nothing") +
         Workflow("unbake", kBread, Product("dough"), 1, Presenter("                    syncInputParent: true\n")) +
         Workflow("melt", kDough, kMilkOut, 2, Presenter()) +
         Workflow("curdle", kMilkIn, Product("bread"), 1, Presenter()) + R"(  object Left &left
    Transform
      localPosition: 1 0 0
  object Right &right
  object Motor
    Quillfox.SimpleLogicContainer &motor
      playOnEnable: false
      _logicUnit:
        _instructions:
          - !Quillfox.Lib.IN_Wait
            duration: {_referenceType: !Quillfox.BasicFloatRefType {val: 0.2}}
)";
}

std::string Food(const std::string& id) {
  return "object " + id + "\n  Kestrum.Nimbo.SimWorld.SWEntity\n    _entityId: " + id +
         R"(
    entityConf:
      persistenceConf: {mode: Normal}
      _sections:
        - !Kestrum.Nimbo.SimWorld.EntityTouchConf {moveConf: !Kestrum.Nimbo.SimWorld.EntityDragConf {}}
)";
}
// It grows into bread, wherever it is.
std::string Bud() {
  return Food("bud") + R"(        - !Kestrum.Nimbo.SimWorld.Slots.SlotGroupConf {slots: [{ioConf: !Kestrum.Nimbo.SimWorld.Slots.SelfSlotIOConf {}}]}
        - !Kestrum.Nimbo.SimWorld.Crafting.EntityCraftingConf
          workflows:
)" + Workflow("grow",
              "                        - !Kestrum.Nimbo.SimWorld.Crafting.EntityRecipeInput {required: true entityId: bud}\n",
              Product("bread"), 0, Presenter("                    syncInputParent: true\n"));
}

// Templates that take some frames to load.
struct SlowTemplates : rt::Object, virtual IEntityProvider {
  RT_LOCAL_OBJECT(SlowTemplates, IEntityProvider)
  explicit SlowTemplates(Ref<IEntityProvider> provider) : templates(provider) {}
  Ref<SWEntity> LoadEntity(std::string id, std::string variant) override { return templates->LoadEntity(id, variant); }
  rt::Task<Ref<SWEntity>> LoadEntityAsync(std::string id, std::string variant, rt::CancelToken) override {
    co_await rt::DelayFrames(3);
    co_return templates->LoadEntity(id, variant);
  }
  Ref<EntitProviderInfo> GetInfo(const std::string&, const std::string&) const override { return nullptr; }
  Ref<IEntityProvider> templates;
};

struct Cellar : rt::Object, virtual Matters::IMatterProvider {
  RT_LOCAL_OBJECT(Cellar, Matters::IMatterProvider)
  Ref<Matters::MatterConf> GetInfo(const RecordText&) const override { return New<Matters::MatterConf>(); }
};

constexpr const char* kFolder = "KILLED_OVEN_FOLDER";

class CraftingTest : public testing::Test {
 protected:
  CraftingTest() {
    for (const char* id : {"dough", "bread"}) world.templates->Add(id, Food(id));
    world.Begin();
    Open();
  }
  void Open(bool isSlow = false) {
    SimWorldMan::RegisterProcessor<EntityCraftingProcessor>();
    SimWorldMan::RegisterProcessor<EntityDropProcessorV1>();
    if (isSlow) SimWorldMan::SetInstance(Ref<IEntityProvider>(New<SlowTemplates>(world.templates)));
    SimWorldMan::SetInstance(Ref<Matters::IMatterProvider>(New<Cellar>()));
    unit = NoteActionPU::Install();
    world.PlaceStage("room");
    oven = world.Place(Oven())->GetComponent<SWEntity>();
    world.loop.Step();
  }
  void Restart(bool isSlow = false) {
    oven = nullptr;
    world.Restart();
    Open(isSlow);
  }
  // Goes on with the world that is saved there.
  void MoveTo(const std::string& folder) {
    oven = nullptr;
    world.End();
    rt::AppFolders::Set(world.app / "app/base.apk", folder + "/data", folder + "/cache");
    world.Begin();
    Open(true);
  }
  Ref<SWEntity> AddDough() {
    const Ref<SWEntity> dough = SimWorldMan::GetEntitySpawner()->SpawnById("dough", "");
    EXPECT_TRUE(EntityRelationship::DirectlySetParent(dough, oven, 0, ResetTransformPolicy::All, true));
    return dough;
  }
  void Craft(const std::string& name) { EntityCraftingProcessor::GetInstance()->TryCraft(oven, name); }
  // What food there is and where, as "dough in Left".
  static std::string GetFood() {
    std::string text;
    for (const Ref<SWEntity>& entity : SimWorldMan::GetEntityRegistry()->GetEntities()->Copy()) {
      if (entity->GetEntityId() == "oven" || entity->GetDestroyed()) continue;
      const Ref<rt::Transform> parent = entity->GetTransform()->GetParent();
      text += (text.empty() ? "" : ", ") + entity->GetEntityId() + " in " + (parent ? parent->GetName() : "the room");
    }
    return text;
  }
  static Ref<SWEntity> GetBread() {
    for (const Ref<SWEntity>& entity : SimWorldMan::GetEntityRegistry()->GetEntities()->Copy())
      if (entity->GetEntityId() == "bread" && !entity->GetDestroyed()) return entity;
    return nullptr;
  }
  Texts TakeNotes() { return std::exchange(unit->notes, {}); }

  LivingWorld world;
  Ref<NoteActionPU> unit;
  Ref<SWEntity> oven;
};

TEST_F(CraftingTest, ATimedCraftTurnsWhatIsInOneSlotIntoWhatIsInAnother) {
  AddDough();
  auto action = New<TriggerCraftActionConf>();
  action->workflowName = "bake";
  EntityActionProcessor::GetInstance()->Process(oven, action);
  EXPECT_TRUE(EntityCraftingExtensions::IsCrafting(oven));
  world.loop.Pass(0.4);
  EXPECT_EQ(GetFood(), "dough in Left");
  EXPECT_EQ(TakeNotes(), Texts{"start"});
  world.loop.Pass(0.2);
  EXPECT_EQ(GetFood(), "bread in Right");
  EXPECT_EQ(TakeNotes(), (Texts{"end", "placed", "present"}));
  EXPECT_FALSE(EntityCraftingExtensions::IsCrafting(oven));
  Restart();
  EXPECT_EQ(GetFood(), "bread in Right");
  EXPECT_EQ(world.log.Lines(rt::LogType::Error), Texts());
}

TEST_F(CraftingTest, ACancelledCraftChangesNothing) {
  AddDough();
  Craft("toast");
  Craft("toast");
  EXPECT_TRUE(world.log.Contains("当前正在合成中.."));
  Craft("bake");
  Craft("toast");
  EXPECT_TRUE(world.log.Contains("被进度被独占"));
  EntityCraftingProcessor::GetInstance()->TryCancel(oven, "toast");
  EXPECT_EQ(TakeNotes(), (Texts{"start", "start", "cancelled"}));
  EntityCraftingProcessor::GetInstance()->TryCancelAll(oven);
  world.loop.Pass(1);
  EXPECT_EQ(GetFood(), "dough in Left");
  EXPECT_EQ(TakeNotes(), Texts{"cancelled"});

  // What the start sets off may cancel the craft.
  unit->acts["start"] = [](const Ref<SWEntity>& entity) {
    EntityCraftingProcessor::GetInstance()->TryCancelAll(entity);
  };
  Craft("bake");
  world.loop.Pass(1);
  EXPECT_EQ(GetFood(), "dough in Left");
  // It may fail too.
  unit->acts["start"] = [](const Ref<SWEntity>&) { throw rt::InvalidOperationException("hot"); };
  EXPECT_THROW(Craft("bake"), rt::InvalidOperationException);
  EXPECT_FALSE(EntityCraftingExtensions::IsCrafting(oven));
  world.loop.Pass(1);
  EXPECT_EQ(GetFood(), "dough in Left");
}

TEST_F(CraftingTest, WhatAFingerTakesOutIsNotBaked) {
  for (bool isFinger : {true, false}) {
    const Ref<SWEntity> dough = AddDough();
    Craft("bake");
    world.loop.Pass(0.2);
    isFinger ? EntityStateExtensions::GotoState(dough, EntityStates::Drag)
             : void(EntityRelationship::RemoveFromParent(dough, true));
    world.loop.Pass(1);
    EXPECT_EQ(GetFood(), isFinger ? "dough in the room" : "bread in Right");
    if (isFinger) dough->Destroy(true);
  }
}

TEST_F(CraftingTest, WhatGrowsInAHandComesDown) {
  world.templates->Add("bud", Bud());
  New<rt::SceneObject>("floor")->AddComponent<rt::BoxCollider>()->SetCenter({0, -0.5f, 0});
  for (const auto& [state, height] : {std::pair(EntityStates::Drag, 0.f), {EntityStates::Settle, 3.f}}) {
    const Ref<SWEntity> bud = SimWorldMan::GetEntitySpawner()->SpawnById("bud", "");
    bud->GetTransform()->SetPosition({0, 3, 0});
    EntityStateExtensions::GotoState(bud, state);
    EntityCraftingProcessor::GetInstance()->TryCraft(bud, "grow");
    world.loop.Pass(0.5);
    EXPECT_NEAR(GetBread()->GetTransform()->GetPosition().y, height, 1e-3f) << state;
    GetBread()->Destroy(true);
    world.loop.Step();
  }
}

TEST_F(CraftingTest, WhatIsMadeInABowlLiesWhereItsIngredientLay) {
  const Ref<SWEntity> bowl = world.Place(R"(object Bowl
  Transform
    localPosition: 5 0 0
  Kestrum.Nimbo.SimWorld.SWEntity
    _instanceId: 78
    _entityId: bowl
    _sceneEntityBits: 1
    entityConf:
      persistenceConf: {mode: Normal}
      _sections:
        - !Kestrum.Nimbo.SimWorld.Slots.SlotGroupConf
          slots: [{ioConf: !Kestrum.Nimbo.SimWorld.Slots.BoundsAreaIOConf {transform: &inner boundsCollider: &area}}]
        - !Kestrum.Nimbo.SimWorld.Crafting.EntityCraftingConf
          workflows:
)" + Workflow("knead", kDough, Product("bread"), 0, Presenter()) + R"(  object Inner
    Transform &inner
    BoxCollider &area
      size: 3 1 3
      isTrigger: true
)")->GetComponent<SWEntity>();
  const Ref<SWEntity> dough = SimWorldMan::GetEntitySpawner()->SpawnById("dough", "");
  dough->GetTransform()->SetPosition({5.5f, 0.2f, 1});
  ASSERT_TRUE(EntityRelationship::DirectlySetParent(dough, bowl, 0, ResetTransformPolicy::Dont, true));
  EntityCraftingProcessor::GetInstance()->TryCraft(bowl, "knead");
  world.loop.Step();
  ASSERT_TRUE(GetBread());
  EXPECT_EQ(GetBread()->GetTransform()->GetPosition(), rt::Vector3(5.5f, 0.2f, 1));
}

TEST_F(CraftingTest, ALogicUnitTellsWhenTheCraftIsOver) {
  AddDough();
  // The next craft begins where the first one ends.
  unit->acts["present"] = [this](const Ref<SWEntity>&) {
    if (GetFood() != "bread in Right") return;
    GetBread()->Destroy(true);
    AddDough();
    Craft("spin");
  };
  Craft("spin");
  world.loop.Pass(0.1);
  EXPECT_EQ(GetFood(), "dough in Left");
  world.loop.Pass(0.15);
  EXPECT_EQ(GetFood(), "dough in Left");
  EXPECT_EQ(TakeNotes(), (Texts{"placed", "present"}));
  unit->acts.clear();
  world.loop.Pass(0.3);
  EXPECT_EQ(GetFood(), "bread in Right");

  // A unit that ends badly gives nothing; without one, nothing begins.
  GetBread()->Destroy(true);
  AddDough();
  auto spin =
      rt::Cast<CompositeRecipeCraftWorkflowConf>(oven->entityConf->GetSection<EntityCraftingConf>()->workflows->at(2));
  auto motor = rt::Cast<LogicUnitCraftProgressConf>(spin->_progress)->logicContainer;
  Craft("spin");
  rt::Destroy(motor->GetSceneObject());
  world.loop.Pass(0.5);
  EXPECT_FALSE(EntityCraftingExtensions::IsCrafting(oven, spin));
  EXPECT_THROW(Craft("spin"), rt::ArgumentException);
  EXPECT_EQ(GetFood(), "dough in Left");
}

TEST_F(CraftingTest, AnOvenThatIsHiddenGoesOnWhenItIsSeenAgain) {
  auto spin =
      rt::Cast<CompositeRecipeCraftWorkflowConf>(oven->entityConf->GetSection<EntityCraftingConf>()->workflows->at(2));
  Ref<Quillfox::BaseLogicContainer>& motor = rt::Cast<LogicUnitCraftProgressConf>(spin->_progress)->logicContainer;
  // This one puts its unit back to the start when it is hidden.
  const Ref<rt::SceneObject> wheel = New<rt::SceneObject>("wheel");
  wheel->SetActive(false);
  wheel->GetTransform()->SetParent(oven->GetTransform());
  auto line = wheel->AddComponent<Quillfox::OneLineLogicContainer>();
  auto turn = New<Quillfox::Lib::IN_MotionVector>();
  turn->duration = Quillfox::VRef::Basic::Float(0.2f);
  turn->from = Quillfox::VRef::Basic::Vector3({});
  turn->to = turn->result = Quillfox::VRef::Basic::Vector3({0, 1, 0});
  rt::Cast<Quillfox::OneLineInstrLogicUnit>(line->GetLogicUnit())->instruction = turn;
  line->playOnEnable = false;
  wheel->SetActive(true);

  for (const Ref<Quillfox::BaseLogicContainer>& kind : {motor, Ref<Quillfox::BaseLogicContainer>(line)}) {
    motor = kind;
    for (bool plays : {false, true}) {
      SCOPED_TRACE(fmt::format("{} {}", kind->GetName(), plays));
      kind->playOnEnable = kind->restartOnPlay = plays;
      AddDough();
      Craft("spin");
      world.loop.Pass(0.1);
      oven->GetSceneObject()->SetActive(false);
      world.loop.Pass(0.5);
      oven->GetSceneObject()->SetActive(true);
      world.loop.Pass(0.05);
      EXPECT_EQ(GetFood(), "dough in Left");
      world.loop.Pass(0.5);
      EXPECT_EQ(GetFood(), "bread in Right");
      GetBread()->Destroy(true);
      world.loop.Step();
    }
  }
}

TEST_F(CraftingTest, AProductCanTakeThePlaceOfItsIngredient) {
  const Ref<SWEntity> dough = AddDough();
  // The slot would keep the dough, but the craft uses it up all the same.
  auto never = New<EntityConditions::Or>();
  auto slots = oven->entityConf->GetSection<Slots::SlotGroupConf>();
  rt::Cast<Slots::BasicSlotIOConf>(slots->slots->at(0)->ioConf)->_dettachCondition = never;
  Craft("swap");
  EXPECT_EQ(GetFood(), "bread in Left");
  EXPECT_EQ(GetBread()->GetEntityData()->parentInfo.parentData.SlotIndex, 0);
  Restart();
  EXPECT_EQ(GetFood(), "bread in Left");
  GetBread()->Destroy(true);

  // There is nothing left to make it from.
  Craft("swap");
  EXPECT_TRUE(world.log.Contains("合成不成功"));
  Craft("bark");
  EXPECT_TRUE(world.log.Contains("找不到名为\"bark\"的craft workflow"));
}

TEST_F(CraftingTest, ProductsPileUpWhereTheirSlotIsFull) {
  const auto bread = world.templates->Resolve("bread", rt::SceneObject::StaticType());
  rt::Cast<rt::SceneObject>(bread)->AddComponent<rt::BoxCollider>();
  oven->GetTransform()->SetPosition({5, 0, 0});
  std::vector<rt::Vector3> places;
  for (int i = 0; i < 3; ++i) {
    AddDough();
    Craft("bake");
    // Also on what is hidden with the oven.
    oven->GetSceneObject()->SetActive(i != 1);
    world.loop.Pass(0.6);
    oven->GetSceneObject()->SetActive(true);
  }
  for (const Ref<SWEntity>& entity : SimWorldMan::GetEntityRegistry()->GetEntities()->Copy())
    if (entity != oven) places.push_back(entity->GetTransform()->GetPosition());
  EXPECT_EQ(places, (std::vector<rt::Vector3>{{5, 0, 0}, {5, 1, 0}, {5, 2, 0}}));
}

TEST_F(CraftingTest, AFailedProductCostsNothing) {
  AddDough();
  Craft("dream");
  world.loop.Pass(0.1);
  EXPECT_EQ(GetFood(), "dough in Left");
  EXPECT_EQ(TakeNotes(), Texts{"present"});
  // This one goes as soon as somebody hears of it.
  auto eater = New<Cellar>();
  Quillfox::SignalBus::ProbeWeak("SimWorld/EntityEvent/Common/#", eater, [](const Quillfox::SignalTopicInfo&) {
    if (const Ref<SWEntity> bread = GetBread()) bread->Destroy(false);
  });
  Craft("swap");
  EXPECT_EQ(GetFood(), "dough in Left");
  eater = nullptr;
  Craft("swap");
  EXPECT_EQ(GetFood(), "bread in Left");
}

TEST_F(CraftingTest, AnIngredientServesOneCraftOnly) {
  Restart(true);
  AddDough();
  Craft("swap");
  Craft("swap");
  EXPECT_EQ(GetFood(), "dough in Left");
  world.loop.Pass(0.2);
  EXPECT_EQ(GetFood(), "bread in Left");
  EXPECT_EQ(TakeNotes(), (Texts{"present", "placed"}));

  // The same with matter.
  oven->GetController<Matters::EntityMattersController>()->TryFill(0, "milk", 2, true);
  Craft("curdle");
  Craft("curdle");
  world.loop.Pass(0.2);
  EXPECT_EQ(GetFood(), "bread in Left, bread in Right");
}

TEST_F(CraftingTest, AnEggTurnsIntoAChick) {
  world.templates->Add("chick", Food("chick"));
  auto layEgg = [&] {
    return world.Place(R"(object Egg
  Transform
    localPosition: 3 0 0
  Kestrum.Nimbo.SimWorld.SWEntity
    _instanceId: 78
    _entityId: egg
    _sceneEntityBits: 1
    entityConf:
      persistenceConf: {mode: Normal}
      _sections:
        - !Kestrum.Nimbo.SimWorld.Slots.SlotGroupConf
          slots:
            - ioConf: !Kestrum.Nimbo.SimWorld.Slots.SelfSlotIOConf
        - !Kestrum.Nimbo.SimWorld.Crafting.EntityCraftingConf
          workflows:
)" + Workflow("hatch", R"(                        - !Kestrum.Nimbo.SimWorld.Crafting.EntityRecipeInput
                          required: true
                          entityId: egg
                          matchSetting: {variantPolicy: Ignore}
)",
              Product("chick"), 0, Presenter("                    syncInputParent: true\n")));
  };
  rt::Ref<SWEntity> egg = layEgg()->GetComponent<SWEntity>();
  world.loop.Step();
  EntityCraftingProcessor::GetInstance()->TryCraft(egg, "hatch");
  EXPECT_TRUE(egg->GetDestroyed());
  egg = nullptr;
  EXPECT_EQ(GetFood(), "chick in the room");
  Restart();
  layEgg();
  world.loop.Step();
  EXPECT_EQ(GetFood(), "chick in the room");
  for (const Ref<SWEntity>& entity : SimWorldMan::GetEntityRegistry()->GetEntities()->Copy())
    if (entity != oven) EXPECT_EQ(entity->GetTransform()->GetPosition(), rt::Vector3(3, 0, 0));
}

// Dough melts into milk, and milk curdles into bread.
TEST_F(CraftingTest, MatterAndEntitiesTurnIntoEachOther) {
  auto getMilk = [&] { return oven->GetController<Matters::EntityMattersController>()->GetInfo(0).amount; };
  Restart(true);
  AddDough();
  Craft("melt");
  EXPECT_EQ(GetFood(), "");
  EXPECT_EQ(getMilk(), 2);
  Restart(true);
  EXPECT_EQ(getMilk(), 2);
  Craft("curdle");
  EXPECT_EQ(getMilk(), 2);
  // The milk is taken when the bread is there.
  world.loop.Pass(0.2);
  EXPECT_EQ(GetFood(), "bread in Right");
  EXPECT_EQ(getMilk(), 0);
  Craft("curdle");
  EXPECT_TRUE(world.log.Contains("合成不成功"));
}

// In each frame of a craft in turn, the app ends, or one of those who take part goes.
TEST_F(CraftingTest, EndsAnywhereWithTheIngredientOrTheProduct) {
  std::set<std::string> outcomes;
  for (int frame = 0; frame < 12; ++frame) {
    SCOPED_TRACE(frame);
    Restart(true);
    AddDough();
    world.loop.Step();
    Craft("swap");
    for (int i = 0; i < frame; ++i) world.loop.Step();
    Restart(true);
    EXPECT_TRUE(GetFood() == "dough in Left" || GetFood() == "bread in Left") << GetFood();
    outcomes.insert(GetFood());
    for (const Ref<SWEntity>& entity : SimWorldMan::GetEntityRegistry()->GetEntities()->Copy())
      if (entity != oven) entity->Destroy(true);
  }
  EXPECT_EQ(outcomes.size(), 2u);
  for (const char* name : {"bake", "spin", "swap"}) {
    for (bool isOven : {true, false}) {
      Restart(true);
      const Ref<SWEntity> dough = AddDough();
      Craft(name);
      world.loop.Step();
      TakeNotes();
      // The oven only leaves the scene, the dough is eaten.
      isOven ? oven->Destroy(false) : dough->Destroy(true);
      world.loop.Pass(1);
      const std::string product = std::string(name) == "swap" ? "" : "bread in Right";
      EXPECT_EQ(GetFood(), isOven ? "" : product) << name;
      if (isOven) EXPECT_EQ(TakeNotes(), Texts()) << name;
      Restart(true);
      EXPECT_EQ(GetFood(), isOven ? "dough in Left" : product) << name;
      for (const Ref<SWEntity>& entity : SimWorldMan::GetEntityRegistry()->GetEntities()->Copy())
        if (entity != oven) entity->Destroy(true);
    }
  }
  EXPECT_EQ(world.log.Lines(rt::LogType::Exception), Texts());
}

// The process that is killed: it bakes bread, turns it back into dough, and so on.
TEST_F(CraftingTest, DISABLED_Bakes) {
  const char* folder = getenv(kFolder);
  if (!folder) GTEST_SKIP();
  MoveTo(folder);
  if (GetFood().empty()) AddDough();
  for (int i = 0;; ++i) {
    Craft(GetBread() ? "unbake" : "swap");
    // Time goes by fast, so that much is written.
    for (int frame = 0; frame < 5; ++frame) world.loop.Step(0.1);
    // By now the first dough has been saved.
    if (i == 20) std::ofstream(std::string(folder) + "/bakes");
  }
}

TEST_F(CraftingTest, IsKilledWithTheIngredientOrTheProduct) {
  const std::string folder = world.app / "killed";
  std::filesystem::create_directories(folder + "/data");
  setenv(kFolder, folder.c_str(), 1);
  const char* wanted = getenv("KILLED_WORLDS");
  test::OtherProcess baker("CraftingTest.DISABLED_Bakes");
  std::mt19937 random(7);
  for (int round = 0, rounds = wanted ? std::atoi(wanted) : 3; round < rounds; ++round) {
    SCOPED_TRACE(round);
    std::filesystem::remove(folder + "/bakes");
    baker.Start();
    ASSERT_TRUE(baker.WaitForFile(folder + "/bakes"));
    usleep(std::uniform_int_distribution<useconds_t>(0, 200'000)(random));
    baker.Kill();
    MoveTo(folder);
    EXPECT_TRUE(GetFood() == "dough in Left" || GetFood() == "bread in Left") << GetFood();
  }
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Crafting
