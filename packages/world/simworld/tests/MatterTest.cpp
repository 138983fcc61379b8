#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "scripting/quilox/blackboard/BlackboardReferencing.h"
#include "scripting/quilox/blackboard/VariablesConfig.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "scripting/quilox/variables/VRef.h"
#include "world/simworld/automations/EntityConditions.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/DataDriven.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/matter/MatterConf.h"
#include "world/simworld/matter/MatterPresenters.h"
#include "world/simworld/stage/SimWorldStage.h"
#include "world/simworld/tests/LivingWorld.h"
#include "world/simworld/tests/NoteAction.h"

// What entities hold.
namespace Kestrum::Nimbo::SimWorld::Matters {
namespace {

using rt::New;
using rt::Ref;
using Test::Lines;
using Test::NoteActionPU;

constexpr const char* kMatters = R"(Kestrum.Nimbo.SimWorld.Matters.SimpleMatterProvider matters
  _matters:
    - !Kestrum.Nimbo.SimWorld.Matters.MatterConf
      matterId: milk
      type: drink
      _metadata:
        - {key: Taste value: mild}
      _sections:
        - !Kestrum.Nimbo.SimWorld.MatterAppearance
          color: 1 0.5 0.25 1
    - !Kestrum.Nimbo.SimWorld.Matters.MatterConf
      matterId: tea
      type: drink
    - !Kestrum.Nimbo.SimWorld.Matters.MatterConf
      matterId: sand
      type: powder
)";

// A cup for five units of any drink, of which it tells in notes and properties.
std::string CupText() {
  return R"(    entityConf:
      persistenceConf: !Kestrum.Nimbo.SimWorld.EntityPersistenceConf
        mode: Normal
      _sections:
        - !Kestrum.Nimbo.SimWorld.Matters.MatterContainerGroupConf
          containers:
            - !Kestrum.Nimbo.SimWorld.Matters.MatterContainerConf
              capacity: 5
              filter: !Kestrum.Nimbo.SimWorld.Matters.MatterFilterConf
                rules:
                  - !Kestrum.Nimbo.SimWorld.Matters.FilterByMatterType
                    toInclude: [Drink]
              presenters:
                - !Kestrum.Nimbo.SimWorld.Matters.SyncWithPropertyPresenter
                  idPropName: Holds
                  amountPropName: Fill
)" + Test::Notes("actionsOnMatterChange", {"matter"}, 14) +
         Test::Notes("actionsOnAmountChange", {"amount"}, 14) + R"(    properties:
      _properties:
        - !Kestrum.Nimbo.SimWorld.EntityProps.StringProperty
          _name: Holds
        - !Kestrum.Nimbo.SimWorld.EntityProps.IntProperty
          _name: Fill
      _blackboard:
        _variables:
          -
            name: Holds
            variable: !Quillfox.StringRef
          -
            name: Fill
            variable: !Quillfox.IntRef
)";
}

class MatterTest : public testing::Test, protected Test::LivingWorld {
 protected:
  MatterTest() { templates->AddEntity("cup", CupText()); }
  // The stage brings back what was saved of it.
  void Open() {
    Begin();
    PlaceStage("hall");
    loop.Step();
  }
  void OnSetup() override {
    unit = NoteActionPU::Install();
    provider = rt::Cast<SimpleMatterProvider>(rt::DataAsset::Load(rt::ContentText(kMatters, "matters"), nullptr));
    SimWorldMan::SetInstance(Ref<IMatterProvider>(provider));
  }
  void ListenToSignals() {
    Quillfox::SignalBus::Probe<EntityMatterChangedSignal>(
        "SimWorld/EntityEvent/Common/MatterChanged/#", unit, [this](auto&, const EntityMatterChangedSignal& signal) {
          unit->notes.push_back(signal.type == EntityMatterChangedSignal::ChangeType::Id
                                    ? "id " + OrEmpty(signal.idValue)
                                    : "amount " + std::to_string(signal.amountValue));
        });
  }
  static Ref<EntityMattersController> MattersOf(const Ref<SWEntity>& entity) {
    return entity->GetController<EntityMattersController>();
  }
  static std::string PropertiesOf(const Ref<SWEntity>& cup) {
    auto text = rt::Cast<EntityProps::StringProperty>(cup->properties->GetProperty("Holds"));
    auto number = rt::Cast<EntityProps::IntProperty>(cup->properties->GetProperty("Fill"));
    return OrEmpty(text->GetValue()) + " " + std::to_string(number->GetValue());
  }

  Ref<NoteActionPU> unit;
  Ref<SimpleMatterProvider> provider;
};

TEST_F(MatterTest, AFillIsAnsweredAndSignalledAndComesBackAfterARestart) {
  Open();
  Ref<SWEntity> cup = Spawn("cup");
  ASSERT_TRUE(MattersOf(cup));
  auto hasMilk = New<EntityConditions::MatterFilterCondition>();
  hasMilk->containerIndex = -1;
  auto rule = New<FilterByMatterId>();
  rule->toInclude = {"MILK"};
  hasMilk->filter = New<MatterFilterConf>();
  hasMilk->filter->rules = {rule};
  EXPECT_FALSE(hasMilk->Check(cup));

  // Whoever answers a change finds all of it.
  auto expectMilk = [&](bool isThere) {
    for (const char* note : {"matter", "amount"})
      unit->acts[note] = [=](const Ref<SWEntity>& entity) { EXPECT_EQ(hasMilk->Check(entity), isThere) << note; };
  };
  expectMilk(true);
  ListenToSignals();
  EXPECT_EQ(MattersOf(cup)->TryFill(0, "milk", 3, false), 3);
  EXPECT_EQ(unit->notes, (Lines{"matter", "id milk", "amount", "amount 3"}));
  EXPECT_EQ(PropertiesOf(cup), "milk 3");
  EXPECT_TRUE(hasMilk->Check(cup));
  const uint32_t id = cup->GetInstanceId();

  End();
  Open();
  cup = SimWorldMan::GetEntityRegistry()->GetEntity(id);
  ASSERT_TRUE(cup);
  EXPECT_EQ(MattersOf(cup)->GetInfo(0), MatterContainerInfo(id, 0, "milk", 3, 5));
  EXPECT_EQ(PropertiesOf(cup), "milk 3");
  EXPECT_TRUE(hasMilk->Check(cup));
  EXPECT_EQ(unit->notes, Lines());
  expectMilk(false);
  unit->acts["amount"] = [=](const Ref<SWEntity>& entity) {
    EXPECT_FALSE(hasMilk->Check(entity));
    EXPECT_EQ(PropertiesOf(entity), "milk 0") << "what it was";
  };
  ListenToSignals();
  EXPECT_EQ(MattersOf(cup)->TryDump(0, "milk", 9, false), 3);
  EXPECT_EQ(unit->notes, (Lines{"amount", "amount 0", "matter", "id "}));
  EXPECT_EQ(PropertiesOf(cup), " 0");
  EXPECT_EQ(log.Lines(rt::LogType::Error), Lines());
}

TEST_F(MatterTest, AFailingActionLeavesNoHalfAChange) {
  Begin();
  const Ref<SWEntity> cup = Spawn("cup");
  auto matters = MattersOf(cup);
  auto fail = [](const Ref<SWEntity>&) { throw rt::InvalidOperationException("spilt"); };
  unit->acts["matter"] = fail;
  EXPECT_THROW(matters->TryFill(0, "milk", 3, true), rt::InvalidOperationException);
  EXPECT_EQ(matters->GetInfo(0).amount, 3);
  unit->acts = {{"amount", fail}};
  EXPECT_THROW(matters->TryDump(0, 3, true), rt::InvalidOperationException);
  EXPECT_EQ(matters->GetMatterId(0), std::nullopt);
}

// Each row is done to a cup that holds three units of tea.
TEST_F(MatterTest, ContainersKeepToTheirRules) {
  Begin();
  using Behavior = MatterContainerConf::MixIdFillBehavior;
  struct {
    const char* matter;
    int amount;
    bool isFull;
    Behavior behavior;
    int filled;
    const char* after;
  } fills[] = {
      {"tea", 9, false, Behavior::Reject, 2, "tea 5"},  {"tea", 3, true, Behavior::Reject, 0, "tea 3"},
      {"tea", 2, true, Behavior::Reject, 2, "tea 5"},   {"milk", 1, false, Behavior::Reject, 0, "tea 3"},
      {"milk", 4, false, Behavior::Clear, 4, "milk 4"}, {"milk", 9, true, Behavior::Clear, 5, "milk 5"},
      {"sand", 1, false, Behavior::Clear, 0, "tea 3"},  {"gold", 1, false, Behavior::Clear, 0, "tea 3"},
  };
  for (const auto& fill : fills) {
    SCOPED_TRACE(std::string(fill.matter) + " " + std::to_string(fill.amount));
    Ref<SWEntity> cup = Spawn("cup");
    MatterContainerExtensions::GetMatterContainer(cup, 0)->mixIdFillBehavior = fill.behavior;
    auto matters = MattersOf(cup);
    matters->TryFill(0, "tea", 3, true);
    EXPECT_EQ(matters->CanFill(0, fill.matter, fill.amount, fill.isFull), fill.filled > 0);
    EXPECT_EQ(matters->TryFill(0, fill.matter, fill.amount, fill.isFull), fill.filled);
    EXPECT_EQ(PropertiesOf(cup), fill.after);
  }
  struct {
    RecordText matter;
    int amount;
    bool isFull;
    int taken;
    const char* after;
  } dumps[] = {{std::nullopt, 2, true, 2, "tea 1"},
               {"tea", 4, true, 0, "tea 3"},
               {"tea", 4, false, 3, " 0"},
               {"milk", 1, false, 0, "tea 3"},
               {"", 1, false, 1, "tea 2"}};
  for (const auto& dump : dumps) {
    SCOPED_TRACE(OrEmpty(dump.matter) + " " + std::to_string(dump.amount));
    Ref<SWEntity> cup = Spawn("cup");
    auto matters = MattersOf(cup);
    matters->TryFill(0, "tea", 3, true);
    EXPECT_EQ(matters->CanDump(0, dump.matter, dump.amount, dump.isFull), dump.taken);
    EXPECT_EQ(PropertiesOf(cup), "tea 3");
    EXPECT_EQ(matters->TryDump(0, dump.matter, dump.amount, dump.isFull), dump.taken);
    EXPECT_EQ(PropertiesOf(cup), dump.after);
  }
  auto matters = MattersOf(Spawn("cup"));
  for (int index : {-1, 1}) {
    EXPECT_TRUE(matters->GetInfo(index).GetIsEmpty());
    EXPECT_EQ(matters->TryFill(index, "tea", 1, false) + matters->TryDump(index, 1, false), 0);
  }
  // A refused dump leaves the name of what was only promised.
  EXPECT_EQ(matters->TryFill(0, "tea", 0, false), 0);
  EXPECT_EQ(matters->TryDump(0, "milk", 1, false), 0);
  EXPECT_EQ(matters->GetMatterId(0), "tea");
}

TEST_F(MatterTest, WhoHearsOfAChangeMayEndTheCup) {
  Begin();
  Ref<SWEntity> cup = Spawn("cup");
  unit->acts["matter"] = [](const Ref<SWEntity>& entity) { entity->Destroy(false); };
  EXPECT_EQ(MattersOf(cup)->TryFill(0, "milk", 3, false), 3);
  EXPECT_EQ(unit->notes, Lines{"matter"});

  cup = Spawn("cup");
  auto matters = MattersOf(cup);
  MatterContainerExtensions::GetMatterContainer(cup, 0)->mixIdFillBehavior =
      MatterContainerConf::MixIdFillBehavior::Clear;
  unit->acts["matter"] = [&](const Ref<SWEntity>&) {
    if (matters->GetMatterId(0) == "milk") matters->TryFill(0, "tea", 1, false);
  };
  EXPECT_EQ(matters->TryFill(0, "milk", 3, false), 3);
  EXPECT_EQ(PropertiesOf(cup), "tea 1");
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines());
}

TEST_F(MatterTest, FiltersKnowOnlyWhatTheProviderKnows) {
  Begin();
  auto byId = New<FilterByMatterId>();
  byId->toInclude = {"milk", "SAND"};
  byId->toExclude = {"milk"};
  auto byType = New<FilterByMatterType>();
  byType->toInclude = {"drink"};
  using Mode = MatterFilterConf::Mode;
  struct {
    std::vector<Ref<IMatterFilterRule>> rules;
    Mode mode;
    const char* accepted;
    const char* inverted;
  } rows[] = {
      {{}, Mode::All, "milk tea sand ", ""},
      {{}, Mode::Any, "", "milk tea sand "},
      {{byId}, Mode::All, "sand ", "milk tea "},
      {{byId, byType}, Mode::All, "", "milk tea sand "},
      {{byId, byType}, Mode::Any, "milk tea sand ", ""},
  };
  for (const auto& row : rows) {
    auto filter = New<MatterFilterConf>();
    filter->rules = row.rules;
    filter->mode = row.mode;
    for (bool invert : {false, true}) {
      filter->invertResult = invert;
      std::string accepted;
      for (const char* id : {"milk", "tea", "sand", "gold", "Milk"})
        if (filter->Filter(id)) accepted += std::string(id) + " ";
      EXPECT_EQ(accepted, invert ? row.inverted : row.accepted);
    }
  }
  auto filter = New<MatterFilterConf>();
  filter->mode = Mode(7);
  EXPECT_THROW(filter->Filter("tea"), rt::NotSupportedException);
  SimWorldMan::SetInstance(Ref<IMatterProvider>());
  EXPECT_THROW(filter->Filter("tea"), rt::NullReferenceException);
}

TEST_F(MatterTest, MattersKeepTheirLookInAShippedGame) {
  Begin();
  EXPECT_EQ(provider->GetInfo("milk")->GetMetadata("taste"), "mild");
  PackEntries pack;
  // Metadata have no binary form, so the list stays as text.
  provider->MoveToPack("matters", pack);
  EXPECT_EQ(provider->GetInfo("milk")->GetMetadata("taste"), "mild");
  std::string text = kMatters;
  text.erase(text.find("      _metadata"), text.find("      _sections") - text.find("      _metadata"));
  provider = rt::Cast<SimpleMatterProvider>(rt::DataAsset::Load(rt::ContentText(text, "matters"), nullptr));
  provider->MoveToPack("matters", pack);
  EXPECT_FALSE(provider->GetInfo("milk"));
  provider->AfterLoad();
  auto look = provider->GetInfo("milk")->GetSection<MatterAppearance>();
  ASSERT_TRUE(look);
  EXPECT_EQ(look->color, (rt::Color{1, 0.5f, 0.25f, 1}));
  EXPECT_FALSE(provider->GetInfo("tea")->GetSection<MatterAppearance>());
}

TEST_F(MatterTest, PresentersShowTheLookOfTheContent) {
  Begin();
  Ref<SWEntity> cup = Spawn("cup");
  auto painter = New<ChangeAppearanceBBVariablePresenter>();
  painter->colorVariable = Quillfox::VRef::Basic::Color({});
  auto sync = New<SyncWithPropertyPresenter>();
  sync->idPropName = "Fill";
  sync->amountPropName = "Fill";
  DataDriven::Analyze(cup, painter);
  DataDriven::Analyze(cup, sync);
  auto update = [&](const Ref<IMatterContainerPresenter>& presenter, const RecordText& id, int amount) {
    rt::Cast<EntityMatterPresenterControllerBase>(presenter->GetController())
        ->Update(presenter, {cup->GetInstanceId(), 0, id, amount, 5});
  };
  update(painter, "milk", 1);
  const rt::Color milk{1, 0.5f, 0.25f, 1};
  EXPECT_EQ(painter->colorVariable->GetValue(), milk);
  update(painter, "tea", 1);
  EXPECT_TRUE(log.Contains("id为：tea的Matter没有外观配置数据"));
  update(painter, std::nullopt, 0);
  EXPECT_FALSE(log.Contains("找不到id为：的Matter")) << "an empty cup is no error";
  EXPECT_EQ(painter->colorVariable->GetValue(), milk);
  update(sync, "milk", 4);
  EXPECT_TRUE(log.Contains("没有找到名为: Fill的【字符串】属性"));
  EXPECT_EQ(PropertiesOf(cup), " 4");
  auto controller = rt::Cast<EntityMatterPresenterControllerBase>(sync->GetController());
  EXPECT_THROW(controller->Update(painter, {}), rt::NotSupportedException);
}

constexpr const char* kGlass = R"(object glass
  Kestrum.Nimbo.SimWorld.SWEntity &glass
    _entityId: glass
    entityConf:
      _sections:
        - !Kestrum.Nimbo.SimWorld.Matters.MatterContainerGroupConf
          containers:
            - !Kestrum.Nimbo.SimWorld.Matters.MatterContainerConf
              filter: !Kestrum.Nimbo.SimWorld.Matters.MatterFilterConf
              presenters:
                - !Kestrum.Nimbo.SimWorld.Matters.ChangeAppearanceBBVariablePresenter
                  colorVariable: !Quillfox.ColorRef
                    _referenceType: !Quillfox.BlackboardColorRefType
                      refInfo: {place: Target targetObject: &glass key: Tint}
    properties:
      _blackboard:
        _variables:
          -
            name: Tint
            variable: !Quillfox.ColorRef
)";

TEST_F(MatterTest, APackedGlassStillTakesTheColourOfItsContent) {
  Quillfox::VariablesConfig::RegisterBBRefSolver(New<Quillfox::BlackboardGUIRefSolver>());
  Open();
  Ref<rt::SceneObject> original = rt::SceneReader(rt::ContentText(kGlass, "glass"), nullptr).ReadObjects().at(0);
  PackEntries pack;
  original->GetComponent<SWEntity>()->MoveToPack("glass", pack);
  auto glass = rt::Copy(original)->GetComponent<SWEntity>();
  glass->TryInitialize({});
  ASSERT_TRUE(MattersOf(glass));
  EXPECT_EQ(MattersOf(glass)->TryFill(0, "milk", 1, false), 1);
  EXPECT_EQ(glass->GetBlackboard()->GetVariable("Tint")->GetRawValue(), rt::Box(rt::Color{1, 0.5f, 0.25f, 1}));
  EXPECT_EQ(log.Lines(rt::LogType::Error), Lines());
  rt::DestroyImmediate(original);
}

TEST_F(MatterTest, AGlassShowsTheColourOfItsContentAgainAfterARestart) {
  Quillfox::VariablesConfig::RegisterBBRefSolver(New<Quillfox::BlackboardGUIRefSolver>());
  std::string text = kGlass;
  text.insert(text.find("      _sections"), "      persistenceConf: {mode: Normal}\n");
  templates->Add("glass", text);
  Open();
  const uint32_t id = Spawn("glass")->GetInstanceId();
  EXPECT_EQ(MattersOf(Find(id))->TryFill(0, "milk", 1, false), 1);
  End();
  Open();
  ASSERT_TRUE(Find(id));
  EXPECT_EQ(Find(id)->GetBlackboard()->GetVariable("Tint")->GetRawValue(), rt::Box(rt::Color{1, 0.5f, 0.25f, 1}));
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Matters
