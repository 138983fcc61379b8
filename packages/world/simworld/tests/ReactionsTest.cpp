#include <fmt/ranges.h>

#include "engine/scene/SceneManager.h"
#include "engine/scene/content/SceneReader.h"
#include "saving/stowbin-hybrid/scene-objects/SerializeContext.h"
#include "scripting/quilox/lib/logics/StackLogicUnit.h"
#include "scripting/quilox/radio/LowLevelRadio.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/automations/EntityActions.h"
#include "world/simworld/automations/EntityConditions.h"
#include "world/simworld/automations/EntityEventProcessor.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/automations/EntityReactions.h"
#include "world/simworld/crafting/EntityCraftingProcessor.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityTimers.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/matter/MatterContainers.h"
#include "world/simworld/slots/SlotKinds.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using namespace EntityConditions;
using namespace EntityReactions;
using rt::New;
using rt::Ref;
using Lines = std::vector<std::string>;

// An entity with one property of each type, and a reaction that sets one.
constexpr const char* kLamp = R"(object Lamp
  Kestrum.Nimbo.SimWorld.SWEntity
    entityConf:
      reactions:
        -
          name: press
          triggers:
            - !Kestrum.Nimbo.SimWorld.EntityReactions.EntityCustomEventTrigger
              eventName: press
          condition: !Kestrum.Nimbo.SimWorld.EntityConditions.CheckIntPropertyValue
            propertyName: Score
            mode: LessThan
            targetValue: 2
          actions:
            - !Kestrum.Nimbo.SimWorld.SetIntPropertyActionConf
              propertyName: Score
              targetValue: 5
    properties:
      _properties:
        - !Kestrum.Nimbo.SimWorld.EntityProps.IntProperty
          _name: Score
        - !Kestrum.Nimbo.SimWorld.EntityProps.FloatProperty
          _name: Warmth
        - !Kestrum.Nimbo.SimWorld.EntityProps.StringProperty
          _name: Title
        - !Kestrum.Nimbo.SimWorld.EntityProps.BoolProperty
          _name: Lit
)";

// An action that writes itself down and then does what the test says.
struct SayActionConf : rt::Object, virtual IEntityActionConf {
  RT_LOCAL_OBJECT(SayActionConf, IEntityActionConf)
  std::string text;
  rt::Action<> then;
};
struct SayActionPU : EntityActionProcessUnitBase<SayActionConf> {
  RT_LOCAL_OBJECT(SayActionPU, EntityActionProcessUnitBase<SayActionConf>)
  explicit SayActionPU(std::string& said) : said(said) {}
  void Process(Ref<SWEntity>, Ref<SayActionConf> data) override {
    said += data->text;
    if (data->then) data->then();
  }
  std::string& said;
};

// A world with entities that are registered and have their data, but no life of their own.
class Reactions : public testing::Test {
 protected:
  Reactions() {
    SimWorldMan::RunSetupProcedure(Ref<SetupOptions>(), nullptr, nullptr);
    EntityActionProcessor::GetInstance()->AddUnit(SayActionConf::StaticType(), New<SayActionPU>(said));
    lamp = MakeLamp(42);
  }
  ~Reactions() override {
    SimWorldMan::TearDown();
    for (const Ref<rt::SceneObject>& object : objects) rt::DestroyImmediate(object);
    rt::SceneManager::Reset();
  }

  Ref<SWEntity> MakeLamp(uint32_t id) {
    objects.push_back(rt::SceneReader(rt::ContentText(kLamp, "lamp"), nullptr).ReadObjects().at(0));
    Ref<SWEntity> entity = objects.back()->GetComponent<SWEntity>();
    entity->SetInstanceId(id);
    entity->SetIdentity("lamp", "");
    entity->SetEntityData(New<EntityData>(id, "lamp", std::nullopt));
    entity->properties->Initialize(entity, {entity, nullptr}, true);
    SimWorldMan::GetEntityRegistry()->RegisterEntity(entity);
    return entity;
  }
  template <class T>
  static T Get(const Ref<SWEntity>& entity, const char* name) {
    return rt::Cast<EntityProps::ValueProperty<T>>(entity->properties->GetProperty(name))->GetValue();
  }
  template <class T>
  static void Set(const Ref<SWEntity>& entity, const char* name, T value) {
    Get<T>(entity, name);  // the first reading makes the variable
    rt::Cast<EntityProps::ValueProperty<T>>(entity->properties->GetProperty(name))->SetValue(value);
  }

  static Ref<SayActionConf> Say(const char* text, rt::Action<> then = nullptr) {
    auto say = New<SayActionConf>();
    say->text = text;
    say->then = std::move(then);
    return say;
  }
  // Gives the lamp a reaction.
  Ref<EntityReactionConf> React(const Ref<IEntityTrigger>& trigger, std::vector<Ref<IEntityActionConf>> actions) {
    auto reaction = New<EntityReactionConf>();
    if (!trigger.IsNull()) reaction->triggers->push_back(trigger);
    reaction->actions = std::move(actions);
    lamp->entityConf->reactions->push_back(reaction);
    return reaction;
  }
  std::string TakeSaid() { return std::exchange(said, ""); }

  rt::TestLoop loop;
  test::TempAppFolders app;
  rt::LogCapture log;
  std::string said;
  std::vector<Ref<rt::SceneObject>> objects;
  Ref<SWEntity> lamp;
};

template <class T>
Ref<T> Event(const char* name, RecordText argument = std::nullopt) {
  auto trigger = New<T>();
  trigger->eventName = name;
  if constexpr (requires { trigger->argument; }) trigger->argument = argument;
  if constexpr (requires { trigger->arg; }) trigger->arg = argument;
  return trigger;
}

TEST_F(Reactions, AnEventSetsAPropertyWhenTheConditionHolds) {
  Set(lamp, "Score", 0);
  EntitySignalHelper::Emit(lamp, "Press");
  EntitySignalHelper::EmitCustom(43, "Press");
  EXPECT_EQ(Get<int>(lamp, "Score"), 0) << "events of another type and of another entity";
  EntitySignalHelper::EmitCustom(42, "Press");
  EXPECT_EQ(Get<int>(lamp, "Score"), 5);
  Set(lamp, "Score", 3);
  EntitySignalHelper::EmitCustom(42, "Press");
  EXPECT_EQ(Get<int>(lamp, "Score"), 3);
}

TEST_F(Reactions, EachTriggerAnswersItsOwnKindOfEvent) {
  using MatchMode = ArgMatchingTrigger::MatchMode;
  using Phase = EntityStateTransitionTrigger::Phase;
  auto withArg = [](auto trigger, MatchMode mode, bool invert = false) {
    trigger->matchMode = mode;
    trigger->invertMatchResult = invert;
    return trigger;
  };
  auto transition = [](const char* state, Phase phase) {
    auto trigger = Event<EntityStateTransitionTrigger>(state);
    trigger->phase = phase;
    return trigger;
  };
  auto change = New<EntityStateChangeTrigger>();
  change->entityState = "Idle";
  auto message = New<EntityMessageTrigger>();
  message->name = "hello";
  const std::pair<const char*, Ref<IEntityTrigger>> triggers[] = {
      {"a", Event<EntityEventTrigger>("CLICK")},
      {"b", Event<EntityCustomEventTrigger>("Click")},
      {"c", Event<EntityCustomEventTrigger>("Click", "left")},
      {"d", withArg(Event<EntityEventTriggerWithArg>("Click", "LE"), MatchMode::StartsWith)},
      {"e", withArg(Event<EntityCustomEventTriggerWithArg>("Click", "ef"), MatchMode::Contains)},
      {"f", withArg(Event<EntityCustomEventTriggerWithArg>("Click", "left"), MatchMode::Equal, true)},
      {"g", withArg(Event<EntityCustomEventTriggerWithArg>("Click", "^l.*t$"), MatchMode::Regex)},
      {"h", withArg(Event<EntityEventTriggerWithArg>("Click", "FT"), MatchMode::EndsWith)},
      {"n", withArg(Event<EntityEventTriggerWithArg>("Click", "A/B#"), MatchMode::Equal)},
      {"o", withArg(Event<EntityCustomEventTriggerWithArg>("Click", "/B#"), MatchMode::EndsWith)},
      {"p", Event<EntityCustomEventTrigger>("Click", "+")},
      {"i", change},
      {"j", transition("Idle", Phase::In)},
      {"k", transition("Idle", Phase::Out)},
      {"l", transition("Idle", Phase::Not)},
      {"m", message},
  };
  for (const auto& [text, trigger] : triggers) React(trigger, {Say(text)});
  lamp->entityConf->reactions->insert(lamp->entityConf->reactions->begin(), nullptr);

  auto custom = [&](const char* argument) { EntitySignalHelper::EmitCustom(lamp->GetInstanceId(), "click", argument); };
  auto move = [&](const char* from, const char* to) {
    EntitySignalHelper::Emit(lamp, "StateTransition", EntityStateTransitionSignal{to, from});
  };
  auto tell = [&](RecordText name, RecordText argument) {
    EntityMessageProcessor::GetInstance()->SendMessage(lamp, name, argument);
  };
  const std::pair<rt::Action<>, const char*> cases[] = {
      {[&] { EntitySignalHelper::Emit(lamp, "click"); }, "a"},
      {[&] { EntitySignalHelper::EmitWithArg(lamp->GetInstanceId(), "Click", "Left"); }, "adh"},
      {[&] { EntitySignalHelper::EmitCustom(42, "Click"); }, "bf"},
      {[&] { custom("left"); }, "ceg"},
      {[&] { custom("LEFT"); }, "ce"},
      {[&] { EntitySignalHelper::EmitWithArg(lamp->GetInstanceId(), "Click", "a/b#"); }, "an"},
      {[&] { custom("a/b#"); }, "fo"},
      {[&] { custom("+"); }, "fp"},
      {[&] { custom("/"); }, "f"},
      {[&] { move("Walk", "Idle"); }, "ij"},
      {[&] { move("Idle", "Run"); }, "k"},
      {[&] { move("Walk", "Run"); }, "l"},
      {[&] { move("Walk", "idle"); }, "l"},
      {[&] { tell("Hello", ""); }, "m"},
      {[&] { tell("hello", "you"); }, ""},
  };
  for (size_t i = 0; i < std::size(cases); ++i) {
    cases[i].first();
    EXPECT_EQ(TakeSaid(), cases[i].second) << "case " << i;
  }
  EXPECT_THROW(tell("", "x"), rt::ArgumentNullException);
}

TEST_F(Reactions, RadioAndHoverReachThemThroughControllers) {
  auto radio = [](const char* argument, bool ranged) {
    auto trigger = New<RadioTrigger>();
    trigger->channel = "door";
    trigger->argument = argument;
    trigger->isRangedReceiver = ranged;
    return trigger;
  };
  React(radio("Open", false), {Say("a")});
  React(radio("open", true), {Say("b")});
  React(radio("shut", true), {Say("c")});
  React(New<EntityDragHoverTrigger>(), {Say("d")});
  Ref<EntityControllerBase> controllers[] = {radio("", false)->Create(lamp),
                                             New<EntityDragHoverTrigger>()->Create(lamp)};
  for (const auto& controller : controllers) controller->OnSelfInitialized();

  auto far = New<rt::SceneObject>("far");
  objects.push_back(far);
  far->GetTransform()->SetPosition({10, 0, 0});
  auto emit = [&](const char* text, float range) {
    Quillfox::LowLevelRadioEmitter::Emit("door", std::string(text), range, rt::Vector3::One(), far->GetTransform(),
                                         nullptr);
    return TakeSaid();
  };
  EXPECT_EQ(emit("OPEN", -1), "ab");
  EXPECT_EQ(emit("open", 20), "b");
  EXPECT_EQ(emit("shut", 20), "c");
  EXPECT_EQ(emit("shut", 5), "");
  EntitySignalHelper::EmitWithArg(42, "OnHoverStay", "7");
  EntitySignalHelper::EmitWithArg(43, "OnHoverStay", "42");
  EXPECT_EQ(TakeSaid(), "d");

  for (const auto& controller : controllers) controller->Dispose();
  emit("open", -1);
  EntitySignalHelper::EmitWithArg(42, "OnHoverStay", "7");
  EXPECT_EQ(said, "");
}

TEST_F(Reactions, OneThatTriggersItselfIsEndedAndReported) {
  auto again = New<TriggerReactionActionConf>();
  again->name = "LOOP";
  auto raise = New<CustomEventActionConf>();
  raise->eventName = "Step";
  // Two ways down at each step: without an end to all at once, this would take for ever.
  React(Event<EntityCustomEventTrigger>("Step"), {Say("."), raise, again, Say("!")})->name = "loop";
  React(Event<EntityCustomEventTrigger>("Step"), {Say("?")});
  EntitySignalHelper::EmitCustom(42, "Step");
  EXPECT_EQ(said, std::string(EntityActionProcessor::kMaxNestedLists, '.') + "?") << "and the next reaction goes on";
  EXPECT_EQ(log.Lines(rt::LogType::Error).size(), 1u);

  // It can run again, and nest as long as it comes to an end.
  said.clear();
  int left = 50;
  React(nullptr, {Say("x",
                      [&] {
                        if (--left > 0) EntityReactionHelper::Run(lamp, "Count");
                      })})
      ->name = "count";
  EntityReactionHelper::Run(lamp, "COUNT");
  EXPECT_EQ(said.size(), 50u);
}

TEST_F(Reactions, AnActionMayEndTheEntity) {
  Ref<rt::SceneObject> object = lamp->GetSceneObject();
  React(Event<EntityEventTrigger>("Burn"), {Say("a", [&] { rt::DestroyImmediate(object); }), Say("b")});
  React(Event<EntityEventTrigger>("Burn"), {Say("c")});
  EntitySignalHelper::Emit(lamp, "Burn");
  EXPECT_EQ(said, "ab");
  EntityReactionHelper::Run(lamp, "any");
  EXPECT_THROW(EntityActionProcessor::GetInstance()->Process(lamp, Say("d")), rt::ArgumentNullException);
}

TEST_F(Reactions, AnActionMayEndTheWorld) {
  React(Event<EntityEventTrigger>("Leave"), {Say("a", [] { SimWorldMan::TearDown(); }), Say("b")});
  React(Event<EntityEventTrigger>("Leave"), {Say("c")});
  EXPECT_NO_THROW(EntitySignalHelper::Emit(lamp, "Leave"));
  EXPECT_EQ(said, "a");
}

// The conditions, on an entity whose properties are 3, 1.5, "moon " and true, in the state "Idle".
TEST_F(Reactions, ConditionsCompareWhatTheEntityHas) {
  Set(lamp, "Score", 3);
  Set(lamp, "Warmth", 1.5f);
  Set(lamp, "Title", RecordText("moon "));
  Set(lamp, "Lit", true);
  lamp->GetEntityData()->SetCurrentState("Idle");
  auto integer = [](int mode, int target) {
    auto check = New<CheckIntPropertyValue>();
    check->propertyName = "Score";
    check->mode = CheckIntPropertyValue::Mode(mode);
    check->targetValue = target;
    return check;
  };
  auto number = [](int mode, float target) {
    auto check = New<CheckFloatPropertyValue>();
    check->propertyName = "Warmth";
    check->mode = CheckFloatPropertyValue::Mode(mode);
    check->targetValue = target;
    return check;
  };
  auto text = [](int mode, RecordText target) {
    auto check = New<CheckStringPropertyValue>();
    check->propertyName = "Title";
    check->mode = CheckStringPropertyValue::Mode(mode);
    check->targetValue = target;
    return check;
  };
  auto flag = [](const char* name, bool target) {
    auto check = New<CheckBoolPropertyValue>();
    check->propertyName = name;
    check->targetValue = target;
    return check;
  };
  auto state = [](RecordText target) {
    auto check = New<CheckEntityState>();
    check->targetState = target;
    return check;
  };
  const std::pair<Ref<IEntityCondition>, bool> cases[] = {
      {integer(0, 3), true},
      {integer(1, 3), false},
      {integer(2, 3), false},
      {integer(3, 3), true},
      {integer(4, 3), false},
      {integer(5, 3), true},
      {number(0, 1.5f), false},
      {number(0, 1), true},
      {number(1, 2), true},
      {text(0, "x"), false},
      {text(1, std::nullopt), true},
      {text(2, "moon"), false},
      {text(7, "moon "), true},
      {text(3, "oo"), true},
      {text(3, std::nullopt), true},
      {text(4, "a moon rose"), true},
      {text(4, "moon"), false},
      {flag("Lit", true), true},
      {flag("Lit", false), false},
      {flag("Score", true), false},
      {flag(" ", false), false},
      {state("IDLE"), true},
      {state(std::nullopt), false},
      {New<FilterCondition>(), false},
      {New<CheckParentByFilter>(), false},
      {New<MatterFilterCondition>(), false},
  };
  for (size_t i = 0; i < std::size(cases); ++i) EXPECT_EQ(cases[i].first->Check(lamp), cases[i].second) << "case " << i;
  EXPECT_EQ(log.Lines(rt::LogType::Error).size(), 2u) << "a property of another type, and a blank name";
  EXPECT_THROW(integer(6, 0)->Check(lamp), rt::NotSupportedException);
  EXPECT_THROW(number(2, 0)->Check(lamp), rt::NotSupportedException);
  lamp->GetEntityData()->SetCurrentState(std::nullopt);
  EXPECT_TRUE(state(std::nullopt)->Check(lamp));
}

TEST_F(Reactions, FiltersPickEntitiesOut) {
  lamp->entityConf->category = "light";
  lamp->entityConf->tags = {"Warm", std::nullopt, "small"};
  lamp->GetEntityData()->SetCurrentState("Idle");
  auto rule = []<class T>(std::type_identity<T>, decltype(T::toInclude) include, decltype(T::toExclude) exclude) {
    auto made = New<T>();
    made->toInclude = include;
    made->toExclude = exclude;
    return made;
  };
  constexpr std::type_identity<FilterByEntityIds> ids;
  constexpr std::type_identity<FilterByEntityCategories> categories;
  constexpr std::type_identity<FilterByEntityTypes> types;
  constexpr std::type_identity<FilterByEntityTags> tags;
  constexpr std::type_identity<FilterByEntityIdAdvance> variants;
  constexpr std::type_identity<FilterByEntityStates> states;
  using Texts = std::vector<RecordText>;
  using Pairs = std::vector<EntityFilterIdPair>;
  using States = std::vector<EntityFilterState>;
  const std::pair<Ref<IEntityFilterRule>, bool> cases[] = {
      {rule(ids, Texts{"cup", "LAMP"}, std::nullopt), true},
      {rule(ids, Texts{"cup"}, std::nullopt), false},
      {rule(ids, Texts(), Texts{"lamp"}), false},
      {rule(ids, Texts{"lamp"}, Texts{"lamp"}), false},
      {rule(categories, Texts{"Light"}, Texts{""}), true},
      {rule(types, std::nullopt, Texts{""}), false},
      {rule(tags, Texts{"cold", "WARM"}, std::nullopt), true},
      {rule(tags, Texts{"warm"}, Texts{"small"}), false},
      {rule(tags, Texts{"cold"}, Texts{"dark"}), false},
      {rule(variants, Pairs{{"lamp", ""}}, std::nullopt), true},
      {rule(variants, Pairs{{"lamp", std::nullopt}}, std::nullopt), false},
      {rule(variants, Pairs{{"Lamp", ""}}, std::nullopt), false},
      {rule(states, States{{"idle"}}, States{{std::nullopt}}), true},
  };
  for (size_t i = 0; i < std::size(cases); ++i)
    EXPECT_EQ(cases[i].first->Filter(lamp, lamp->entityConf), cases[i].second) << "case " << i;

  auto filter = New<EntityFilterConf>();
  const Ref<IEntityFilterRule> yes = cases[0].first, no = cases[1].first;
  struct {
    std::vector<Ref<IEntityFilterRule>> rules;
    bool all, any;
  } combinations[] = {{{}, true, false}, {{yes, no}, false, true}, {{no, no}, false, false}, {{yes, yes}, true, true}};
  for (const auto& c : combinations) {
    filter->rules = c.rules;
    for (bool invert : {false, true}) {
      filter->invertResult = invert;
      filter->mode = EntityFilterConf::Mode::All;
      EXPECT_EQ(filter->Filter(lamp), c.all != invert);
      filter->mode = EntityFilterConf::Mode::Any;
      EXPECT_EQ(filter->Filter(lamp), c.any != invert);
    }
  }
  filter->invertResult = true;
  filter->rules = {no};
  EXPECT_FALSE(filter->Filter(nullptr));
  filter->mode = EntityFilterConf::Mode(2);
  EXPECT_THROW(filter->Filter(lamp), rt::NotSupportedException);
}

TEST_F(Reactions, AnActionThatLacksSomethingLeavesTheOthersAlone) {
  auto wrongKind = New<SetIntPropertyActionConf>();
  wrongKind->propertyName = "Warmth";
  auto noTimer = New<TimerOperationActionConf>();
  noTimer->timerName = "gone";
  auto blankCraft = New<TriggerCraftActionConf>();
  blankCraft->workflowName = " ";
  const std::vector<Ref<IEntityActionConf>> actions = {nullptr,
                                                       New<StopDraggingActionConf>(),
                                                       New<SetBoolPropertyActionConf>(),
                                                       wrongKind,
                                                       New<TimerOperationActionConf>(),
                                                       noTimer,
                                                       New<ControlLogicUnitActionConf>(),
                                                       New<SendMessageToParentActionConf>(),
                                                       New<SendMessageToSlotChildrenActionConf>(),
                                                       New<TriggerSpawnerActionConf>(),
                                                       New<TriggerUnwrapActionConf>(),
                                                       blankCraft,
                                                       Say("end")};
  EntityActionProcessor::GetInstance()->Process(lamp, actions);
  EXPECT_EQ(said, "end");
  EXPECT_TRUE(log.Contains("找不到Kestrum.Nimbo.SimWorld.StopDraggingActionConf匹配的ProcessUnit"));
  EXPECT_EQ(log.Lines(rt::LogType::Error).size(), 8u);
  blankCraft->workflowName = "soup";
  EXPECT_THROW(EntityActionProcessor::GetInstance()->Process(lamp, blankCraft), rt::NullReferenceException);
}

TEST_F(Reactions, ActionsReachPropertiesParentsAndRadio) {
  Ref<SWEntity> parent = MakeLamp(7);
  parent->entityConf = lamp->entityConf;
  lamp->GetEntityData()->parentInfo.parentId = 7;
  auto heard = New<EntityMessageTrigger>();
  heard->name = "up";
  React(heard, {Say("told")});
  auto tell = New<SendMessageToParentActionConf>();
  tell->name = "Up";
  auto title = New<SetStringPropertyActionConf>();
  title->propertyName = "Title";
  title->targetValue = "sun";
  auto flip = New<TriggerPropertyActionConf>();
  flip->propertyName = "Lit";
  auto emit = New<EmitRadioActionConf>();
  emit->channelName = "hall";
  emit->argument = "news";
  auto receiver = New<Quillfox::LowLevelRadioReceiverOf<std::string>>();
  receiver->SetUp("hall", lamp, rt::Action<std::string>([&](std::string text) { said += "," + text; }));
  Set(lamp, "Title", RecordText());
  Set(lamp, "Lit", false);
  EntityActionProcessor::GetInstance()->Process(lamp, std::vector<Ref<IEntityActionConf>>{tell, title, flip, emit});
  EXPECT_EQ(said, "told,news");
  EXPECT_EQ(Get<RecordText>(lamp, "Title"), "sun");
  EXPECT_TRUE(Get<bool>(lamp, "Lit"));
  receiver->TearDown();
}

TEST_F(Reactions, SlotsAreAskedAndToldByTheirIndex) {
  auto container = New<rt::SceneObject>("basket");
  container->GetTransform()->SetParent(lamp->GetTransform());
  auto io = New<Slots::BasicSlotIOConf>();
  io->transform = container->GetTransform();
  auto slot = New<Slots::SlotConf>();
  slot->ioConf = io;
  auto group = New<Slots::SlotGroupConf>();
  group->slots = std::vector{slot};
  lamp->entityConf->AddSection(group);
  group->AfterDataDriven(lamp);

  auto filter = New<EntityFilterConf>();  // any but "old" ones
  auto fresh = New<FilterByEntityTags>();
  fresh->toExclude = {"old"};
  filter->rules = {fresh};
  auto passes = [&](CheckSlotChildrenByFilter::Mode mode, bool invert) {
    auto check = New<CheckSlotChildrenByFilter>();
    check->filter = filter;
    check->mode = mode;
    check->invertResult = invert;
    return check->Check(lamp);
  };
  auto count = [&](int index, const Ref<EntityFilterConf>& counted, int target) {
    auto check = New<CheckSlotChildrenCount>();
    check->slotIndex = index;
    check->filter = counted;
    check->targetValue = target;
    return check->Check(lamp);
  };
  using Mode = CheckSlotChildrenByFilter::Mode;
  EXPECT_TRUE(count(0, nullptr, 0));
  EXPECT_FALSE(count(1, nullptr, 0)) << "no such slot";
  EXPECT_FALSE(passes(Mode::All, false) || passes(Mode::Any, true)) << "nothing in it";

  for (uint32_t id : {7, 8}) {
    Ref<SWEntity> child = MakeLamp(id);
    child->GetTransform()->SetParent(container->GetTransform());
    child->entityConf->tags = {id == 7 ? "old" : "new"};
    auto heard = New<EntityMessageTrigger>();
    heard->name = "down";
    child->entityConf->reactions = {React(heard, {Say(id == 7 ? "7" : "8")})};
  }
  EXPECT_TRUE(count(0, nullptr, 2) && count(0, filter, 1));
  EXPECT_TRUE(passes(Mode::Any, false) && !passes(Mode::All, false) && passes(Mode::All, true));
  auto tell = New<SendMessageToSlotChildrenActionConf>();
  tell->name = "down";
  EntityActionProcessor::GetInstance()->Process(lamp, tell);
  EXPECT_EQ(said, "78");
}

// Stand-ins for what only some games have.
struct Kitchen : Crafting::EntityCraftingProcessor {
  RT_LOCAL_OBJECT(Kitchen, Crafting::EntityCraftingProcessor)
  void TryCraft(Ref<SWEntity>, const std::string& name) override { calls += "+" + name; }
  void TryCancel(Ref<SWEntity>, const std::string& name) override { calls += "-" + name; }
  void TryCancelAll(Ref<SWEntity>) override { calls += "-all"; }
  std::string calls;
};
struct Cellar : rt::Object, Matters::IMatterProvider {
  RT_LOCAL_OBJECT(Cellar, Matters::IMatterProvider)
  Ref<Matters::MatterConf> GetInfo(const RecordText& id) const override {
    asked += " " + OrEmpty(id);
    return nullptr;
  }
  mutable std::string asked;
};
struct TimeLine : Quillfox::Lib::StackLogicUnit {
  RT_LOCAL_OBJECT(TimeLine, Quillfox::Lib::StackLogicUnit)
  void Goto(float time, bool) override { at = time; }
  float at = -1;
};
struct Player : Quillfox::BaseLogicContainer {
  RT_LOCAL_OBJECT(Player, Quillfox::BaseLogicContainer)
  Ref<Quillfox::IBasicLogicUnit> GetLogicUnit() const override { return unit; }
  void Run() override { calls += "run "; }
  void Pause() override { calls += "pause "; }
  void Stop() override { calls += "stop "; }
  Ref<Quillfox::IBasicLogicUnit> unit;
  std::string calls;
};

TEST_F(Reactions, ReachCraftingMatterTimersAndLogicUnits) {
  EntityActionProcessor& actions = *EntityActionProcessor::GetInstance();
  auto kitchen = New<Kitchen>();
  SimWorldMan::RegisterProcessor(kitchen);
  auto craft = New<TriggerCraftActionConf>();
  auto cancel = New<CancelCraftActionConf>();
  craft->workflowName = cancel->workflowName = "soup";
  actions.Process(lamp, std::vector<Ref<IEntityActionConf>>{craft, cancel});
  cancel->cancelAll = true;
  actions.Process(lamp, cancel);
  EXPECT_EQ(kitchen->calls, "+soup-soup-all");

  auto cellar = New<Cellar>();
  SimWorldMan::SetInstance(Ref<Matters::IMatterProvider>(cellar));
  auto bowls = New<Matters::MatterContainerGroupConf>();
  auto content = New<Matters::MatterContainerSectionData::List>();
  for (const char* matter : {"milk", "salt"}) {
    bowls->containers->push_back(New<Matters::MatterContainerConf>());
    content->items.push_back(New<Matters::MatterContainerData>());
    content->items.back()->SetMatterId(matter);
  }
  lamp->entityConf->AddSection(bowls);
  lamp->GetEntityData()->GetOrCreateSection<Matters::MatterContainerSectionData>()->SetDataList(content);
  lamp->RegisterController(New<Matters::EntityMattersController>(lamp));
  auto holds = New<MatterFilterCondition>();
  holds->filter = New<Matters::MatterFilterConf>();
  EXPECT_FALSE(holds->Check(lamp));
  holds->containerIndex = 1;
  EXPECT_FALSE(holds->Check(lamp));
  EXPECT_EQ(cellar->asked, " milk salt salt");

  auto timer = New<EntityTimer>();
  timer->name = "Tick #1";
  lamp->timers = New<EntityTimers>();
  lamp->timers->Add(timer);
  auto operate = New<TimerOperationActionConf>();
  operate->timerName = "tick #1";
  for (auto [operation, enabled] : {std::pair(2, true), {1, false}, {0, true}, {7, true}}) {
    operate->operation = TimerOperationActionConf::Operation(operation);
    actions.Process(lamp, operate);
    EXPECT_EQ(timer->GetEnabled(), enabled) << operation;
  }
  // One that starts itself again goes on.
  operate->operation = TimerOperationActionConf::Operation::Restart;
  timer->SetEntity(lamp);
  timer->actionsOnCycle = {Say("tick "), operate};
  for (int i = 0; i < 2; ++i) timer->Update(1.5f);
  EXPECT_EQ(TakeSaid(), "tick tick ");
  timer->actionsOnCycle->pop_back();
  for (int i = 0; i < 2; ++i) timer->Update(1.5f);
  EXPECT_EQ(TakeSaid(), "tick ");

  auto stage = New<rt::SceneObject>("stage");
  objects.push_back(stage);
  auto control = New<ControlLogicUnitActionConf>();
  auto player = stage->AddComponent<Player>();
  player->calls.clear();
  control->logicUnit = player;
  for (int action : {0, 1, 2, 3, 4}) {
    control->action = ControlLogicUnitActionConf::Action(action);
    actions.Process(lamp, control);
  }
  EXPECT_EQ(player->calls, "run pause stop run stop ");
  EXPECT_TRUE(log.Contains("不支持Goto功能")) << "there is no unit";
  auto line = New<TimeLine>();
  line->GetCore()->fullDuration = 4;
  player->unit = line;
  control->normalizedTime = 0.5f;
  control->time = 3;
  control->action = ControlLogicUnitActionConf::Action::Goto;
  actions.Process(lamp, control);
  EXPECT_EQ(line->at, 2);
  EXPECT_EQ(player->calls, "run pause stop run stop pause ") << "it no longer begins by itself";
  control->useNormalizedTime = false;
  actions.Process(lamp, control);
  EXPECT_EQ(line->at, 3);
  control->action = ControlLogicUnitActionConf::Action(5);
  EXPECT_THROW(actions.Process(lamp, control), rt::NotSupportedException);
}

TEST_F(Reactions, AreStoredWithTheSceneObjectsThatTheyName) {
  namespace Fields = Stowbin::SceneObjectFormatting;
  auto radio = New<RadioTrigger>();
  radio->channel = "door";
  radio->receiverTrans = lamp->GetTransform();
  auto state = New<CheckEntityState>();
  state->targetState = "ab";
  auto emit = New<EmitRadioActionConf>();
  emit->emitTransform = lamp->GetTransform();
  auto unwrap = New<TriggerUnwrapActionConf>();
  unwrap->changeUnwrapState = true;
  Ref<EntityReactionConf> reaction = React(radio, {New<StopDraggingActionConf>(), emit, unwrap});
  reaction->condition = state;

  auto context = New<Fields::SelfSerializeContext>();
  context->BeforeSerialize(*lamp,
                           [&](Fields::SerializeContextBase& to, SWEntity&, Stowbin::SerializerOptions& options) {
                             to.SerializeField(reaction, "reaction", options);
                           });
  const char* bytes =
      "04 04 1E 0D 31 FF FF FF FF "
      // the trigger
      "01 00 00 00 07 05 0C 04 01 01 01 FB FF FF FF 04 00 00 00 64 6F 6F 72 FF FF FF FF 01 00 00 "
      // the condition
      "07 01 0A FD FF FF FF 02 00 00 00 61 62 "
      // the three actions
      "03 00 00 00 0E 00 "
      "03 06 04 04 04 01 0C 01 FF FF FF FF FF FF FF FF 00 00 80 BF 01 00 00 80 3F 00 00 80 3F 00 00 80 3F 00 "
      "14 02 01 04 01 FF FF FF FF";
  EXPECT_EQ(fmt::format("{:02X}", fmt::join(context->GetSerializedData("reaction"), " ")), bytes);

  Ref<EntityReactionConf> copy;
  context->AfterDeserialize(*lamp,
                            [&](Fields::SerializeContextBase& from, SWEntity&, Stowbin::SerializerOptions& options) {
                              from.DeserializeField(copy, "reaction", options);
                            });
  ASSERT_TRUE(copy);
  EXPECT_EQ(rt::Cast<RadioTrigger>(copy->triggers->at(0))->receiverTrans, lamp->GetTransform());
  EXPECT_EQ(rt::Cast<CheckEntityState>(copy->condition)->targetState, "ab");
  EXPECT_EQ(rt::Cast<EmitRadioActionConf>(copy->actions->at(1))->emitTransform, lamp->GetTransform());
  EXPECT_TRUE(rt::Cast<TriggerUnwrapActionConf>(copy->actions->at(2))->changeUnwrapState);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld
