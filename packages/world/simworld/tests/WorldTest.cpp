/*
 * Runs whole worlds inside a test loop, from setup through frames to teardown, and checks what
 * entities, timers, tasks and processors do on the way. The fixture's Begin sets up a world and
 * installs a life-cycle object, through which entities register when they wake and by which the
 * tests hear of their end. Time passes when a test steps the loop or updates a timer itself. The
 * world is reached statically, so the fixture's destructor ends it before it resets the scene. The
 * last tests need no world and check ids and topics by themselves.
 */
#include "engine/scene/SceneManager.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/EntityTimers.h"
#include "world/simworld/entity/IEntityLifeCycleMan.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/running-tasks/RunningTaskMan.h"
#include "world/simworld/time-zone/TimeZoneMan.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using rt::New;
using rt::Ref;

// Names of the processors in the order they were disposed. It outlives each test, so the fixture
// empties it before the next one.
std::vector<std::string> disposed;

class IBell : public virtual IProcessor {
  RT_INTERFACE(IBell)
};

// Notes the runtime type's name and then hands on to the base, whose own disposal must still run.
template <class Self>
class NotingProcessor : public SingletonProcessor<Self> {
 protected:
  void OnDispose() override {
    disposed.push_back(std::string(this->GetType().GetName()));
    SingletonProcessor<Self>::OnDispose();
  }
};
class BellProcessor : public NotingProcessor<BellProcessor>, public virtual IBell {
  RT_OBJECT(BellProcessor)
};
// Throws while it is being built, so a registration that fails can be checked for leaving nothing
// behind.
class FailingProcessor : public NotingProcessor<FailingProcessor> {
  RT_OBJECT(FailingProcessor)
  FailingProcessor() { throw rt::IOException("no clapper"); }
};
class LastProcessor : public NotingProcessor<LastProcessor> {
  RT_OBJECT(LastProcessor)
};

// Entities register themselves and say farewell. Each can be made to do something then.
class PlainLife : public rt::Object, public IEntityLifeCycleMan {
  RT_LOCAL_OBJECT(PlainLife)
  void Assemble(Ref<SWEntity> entity) override {
    SimWorldMan::GetEntityRegistry()->RegisterEntity(entity);
    // The timer named ebb is made with enableOnStart off, so this is what starts it. Entities
    // without such a timer pass through unchanged.
    if (const auto ebb = entity->timers->GetTimer("ebb")) ebb->SetEnabled(true);
  }
  void Initialize(Ref<SWEntity>, EntitySpawnOptions) override {}
  void Destroy(Ref<SWEntity> entity, bool alsoWipeData) override {
    heard += alsoWipeData ? "wiped " : "kept ";
    // The callback is taken out before it is called. It therefore runs for the first entity
    // destroyed and not for later ones, and a farewell that destroys entities again does not call
    // itself without end.
    if (const auto farewell = std::exchange(onDestroy, nullptr)) farewell(entity);
  }
  rt::Action<Ref<SWEntity>> onDestroy;
  std::string heard;
};

class SimulatedWorld : public testing::Test {
 protected:
  SimulatedWorld() { disposed.clear(); }
  ~SimulatedWorld() override {
    // The body of the destructor runs before the members go, so the loop and the life-cycle object
    // are still there while the world ends.
    SimWorldMan::TearDown();
    rt::SceneManager::Reset();
  }
  static std::string StateName() { return rt::EnumName(SimWorldMan::GetState()); }
  static SimWorldMan::SetupCallback Throw(const char* text) {
    return [text](Ref<SetupOptions>) { throw rt::Exception(text); };
  }

  void Begin(const Ref<SetupOptions>& options = nullptr) {
    // The life-cycle object is installed in the setup callback, before a test makes its first
    // entity, because entities call it as they wake.
    SimWorldMan::RunSetupProcedure(options, nullptr, [this](Ref<SetupOptions>) { SimWorldMan::SetInstance(life); });
  }
  // Runs frames until the world that was asked to end has ended.
  bool WaitForEnd() {
    return loop.RunUntil([] { return SimWorldMan::GetState() == LifeCycleState::NotInitialized; }, 5);
  }
  // It wakes in the next frame.
  static Ref<SWEntity> Make() { return New<rt::SceneObject>("fish")->AddComponent<SWEntity>(); }

  test::TempAppFolders app;
  rt::TestLoop loop;
  rt::LogCapture log;
  // Kept by the fixture, so one object can serve several worlds in a row. What it heard must be
  // emptied between them.
  const Ref<PlainLife> life = New<PlainLife>();
};

// Four worlds live one after another, and the counts of live objects, scene roots and bus nodes
// must not grow. The first round is left out of the comparison, since it may create things that
// last.
TEST_F(SimulatedWorld, LivesAndLeavesNothingBehind) {
  std::vector<std::tuple<int64_t, size_t, size_t>> left;
  for (int world = 0; world < 4; ++world) {
    Begin();
    const auto owner = New<Plainkit::SimpleDestroyable>();
    std::vector<std::string> heard;
    // The wildcards stand for the event type, the entity's id and the timer's name, so timers of
    // whatever entity are heard.
    Quillfox::SignalBus::Probe("SimWorld/EntityEvent/+/TimerTriggered/+/+", owner,
                               [&](const Quillfox::SignalTopicInfo& topic) { heard.push_back(topic.ToString()); });
    auto fish = Make();
    // The timers are put in place before the first step, because the entity is assembled when it
    // wakes there.
    fish->timers = New<EntityTimers>();
    auto tide = New<EntityTimer>();
    tide->name = "tide";
    fish->timers->Add(tide);
    auto ebb = New<EntityTimer>();  // started as its entity is assembled
    ebb->name = "ebb";
    ebb->enableOnStart = false;
    fish->timers->Add(ebb);
    loop.Step();
    EXPECT_EQ(SimWorldMan::GetEntityRegistry()->GetEntity(fish->GetInstanceId()), fish);
    loop.Pass(1.5);
    const std::string topic = "SimWorld/EntityEvent/Common/TimerTriggered/" + fish->GetInstanceIdAsString();
    // Each timer goes off once within the 1.5 seconds, in the order they were added.
    EXPECT_EQ(heard, (std::vector{topic + "/tide", topic + "/ebb"}));
    SimWorldMan::RequestTearDown();
    // A request does not destroy on the spot: the entity is still alive here and is gone after the
    // frames that follow.
    EXPECT_TRUE(fish);
    EXPECT_TRUE(WaitForEnd());
    EXPECT_FALSE(fish);
    EXPECT_EQ(std::exchange(life->heard, ""), "kept ");
    // The listener, the references and the captured log are let go before counting, or the test's
    // own leftovers would be counted as the world's.
    owner->Dispose();
    fish = nullptr;
    tide = ebb = nullptr;
    loop.Step();
    log.Clear();
    left.push_back(
        {rt::Object::GetLiveCount(), rt::SceneManager::GetAllRoots().size(), Quillfox::SignalBus::CountNodes()});
  }
  EXPECT_EQ(left[1], left[2]);
  EXPECT_EQ(left[2], left[3]);
}

TEST_F(SimulatedWorld, EndsWhateverHappensMeanwhile) {
  struct Case {
    const char* name;
    void (*happen)(Ref<SWEntity>);
  };
  // Each of these happens inside the farewell of an entity, in the middle of the teardown. They
  // are plain function pointers, so the lambdas cannot capture anything.
  const Case cases[] = {
      {"destroyed once more", [](Ref<SWEntity> entity) { entity->Destroy(true); }},
      {"fails", [](Ref<SWEntity>) { throw rt::Exception("no farewell"); }},
      {"another comes", [](Ref<SWEntity>) { Make()->TryInitialize({}); }},
      {"ends on the spot", [](Ref<SWEntity> entity) { entity->GetSceneObject()->DestroyImmediate(); }},
      {"the world ends at once", [](Ref<SWEntity>) { SimWorldMan::TearDown(); }},
      {"asked for again", [](Ref<SWEntity>) { SimWorldMan::RequestTearDown(); }},
      {"a new one begins", [](Ref<SWEntity>) {
         // Ends the world from within its own teardown, sets up another and asks that one to end
         // as well, so the waiting below must see the second world out too.
         SimWorldMan::TearDown();
         SimWorldMan::RunSetupProcedure(nullptr, nullptr, nullptr);
         SimWorldMan::RequestTearDown();
       }}};
  for (const bool isAtOnce : {false, true}) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.name);
      Begin();
      // With two entities, one is still to be destroyed when the farewell of the other disturbs
      // the teardown.
      Make();
      Make();
      loop.Step();
      EXPECT_EQ(SimWorldMan::GetEntityRegistry()->GetEntities()->size(), 2u);
      life->onDestroy = c.happen;
      if (isAtOnce)
        SimWorldMan::TearDown();
      else
        SimWorldMan::RequestTearDown();
      EXPECT_TRUE(WaitForEnd());
      loop.Step();
      EXPECT_TRUE(rt::SceneManager::FindComponents<SWEntity>(true).empty());
      EXPECT_FALSE(rt::SceneObject::Find("SimWorld"));
    }
  }
}

TEST_F(SimulatedWorld, KeepsItsTablesUnlessToldOtherwise) {
  const auto options = New<SetupOptions>();
  Begin(options);
  const auto tables = SimWorldMan::GetInMemoryDB();
  SimWorldMan::TearDown();
  // Set after the first teardown, so it takes effect at the second. The second world still finds
  // the old tables, and the third gets new ones.
  options->PurgeInMemoryDatabaseOnTearDown = true;
  Begin(options);
  EXPECT_EQ(SimWorldMan::GetInMemoryDB(), tables);
  SimWorldMan::TearDown();
  Begin();
  EXPECT_FALSE(SimWorldMan::GetInMemoryDB() == tables);
}

TEST_F(SimulatedWorld, EntitiesTimersCountTheirLoops) {
  struct Case {
    float timeout;
    int loopTimes;
    std::vector<float> steps;
    std::string triggered;  // a letter for each step
  };
  // The timeout must be exceeded, not just reached: with timeout 1, steps of 0.5 give 0.5, 1.0 and
  // 1.5, and the third triggers. Loops come on top of the first run, so 2 loops make three
  // triggers, and -1 has no end. Time left over is carried on, with one trigger for an update: 3.5
  // triggers and leaves 2.5, then two updates of 0 trigger and leave 1.5 and 0.5, and the last
  // does nothing.
  const Case cases[] = {{1, 0, {0.5, 0.5, 0.5, 2, 2}, "--x--"},
                        {1, 2, {1.5, 1, 1, 1, 1}, "xxx--"},
                        {1, -1, {3.5, 0, 0, 0}, "xxx-"},
                        {0.5, 0, {0.5, 0.1f}, "-x"}};
  Begin();
  const auto fish = Make();
  loop.Step();
  int count = 0;
  // A timer without a name signals under __no_name__, so one probe hears all the unnamed timers
  // below.
  Quillfox::SignalBus::Probe("SimWorld/EntityEvent/Common/TimerTriggered/+/__no_name__", fish,
                             [&](const Quillfox::SignalTopicInfo&) { ++count; });
  for (const Case& c : cases) {
    const auto timer = New<EntityTimer>();
    timer->timeout = c.timeout;
    timer->loopTimes = c.loopTimes;
    timer->SetEntity(fish);
    std::string triggered;
    for (float step : c.steps) {
      const int before = count;
      timer->Update(step);
      triggered += count > before ? 'x' : '-';
    }
    EXPECT_EQ(triggered, c.triggered) << c.timeout << " " << c.loopTimes;
  }
  const auto late = New<EntityTimer>();
  late->loopTimes = -1;
  late->enableOnStart = false;
  late->SetEntity(fish);
  count = 0;
  // Four updates give three triggers. The first finds the timer not yet enabled; enabling it again
  // later does not hold it back.
  for (int i = 0; i < 4; ++i) late->Update(2), late->SetEnabled(true);
  EXPECT_EQ(count, 3) << "it is started after the first update";
  const auto over = New<EntityTimer>();
  over->SetEntity(fish);
  // A timer that was stopped by hand must not be started again by its first update.
  over->SetEnabled(false);
  over->Update(2);
  EXPECT_EQ(count, 3) << "it is stopped before the first update";
  const auto timers = New<EntityTimers>();
  const auto asleep = New<EntityTimer>();
  asleep->name = "Tide";
  asleep->enableOnStart = false;
  // An empty entry must not upset the initializing or updating of the others.
  timers->Add(nullptr);
  timers->Add(asleep);
  timers->Initialize(fish);
  timers->Update(5);
  EXPECT_FALSE(asleep->GetEnabled());
  // Names are matched without regard to case, and an unknown name gives an empty reference.
  EXPECT_EQ(timers->GetTimer("tIDE"), asleep);
  EXPECT_FALSE(timers->GetTimer("ebb"));
}

TEST_F(SimulatedWorld, TasksOfAnEntityGoByItsClock) {
  Begin();
  const auto fish = Make();
  loop.Step();
  // At half speed a task of 1 second needs 2 seconds of the loop. After 1.9 it has counted 0.95
  // and still runs; after 2.1 it has counted 1.05 and is finished.
  SimWorldMan::GetTimeZones()->GetTimeZone(TimeZoneNames::Game)->SetTimeScale(0.5);
  const auto task = New<RunningTaskCodeTimer>("rest", fish, 1.0f),
             cancelled = New<RunningTaskCodeTimer>("x", fish, 1.0f);
  RunningTaskExtensions::AddRunningTask(fish, task);
  EXPECT_EQ(RunningTaskExtensions::GetRunningTask(fish, "rest"), task);
  // Cancelled without ever having been added to the entity.
  cancelled->Cancel();
  loop.Pass(1.9);
  EXPECT_FALSE(task->GetIsFinished());
  loop.Pass(0.2);
  EXPECT_TRUE(task->GetIsFinished());
  EXPECT_FALSE(RunningTaskExtensions::GetRunningTask(fish, "rest"));
  const auto last = New<RunningTaskCodeTimer>("last", fish, 1.0f);
  RunningTaskExtensions::AddRunningTask(fish, last);
  // The end of the entity finishes its tasks early: one frame passes here, not the second the task
  // asks for. A destroyed entity then counts as null for new tasks.
  fish->Destroy(false);
  loop.Step();
  EXPECT_TRUE(last->GetIsFinished());
  EXPECT_THROW(New<RunningTaskCodeTimer>("late", fish, 1.0f), rt::ArgumentNullException);
}

TEST_F(SimulatedWorld, GoesThroughItsPhasesInOrder) {
  struct Starter : rt::Object, ISimworldStarter {
    RT_LOCAL_OBJECT(Starter, ISimworldStarter)
    Ref<SetupOptions> GetSetupOptions() const override { return options; }
    // A question mark in the record means that a phase was given the wrong options or, in OnSetup,
    // came before the time zones existed.
    void PreSetup(Ref<SetupOptions> given) override { heard += given == options ? "pre " : "?"; }
    void OnSetup(Ref<SetupOptions> given) override {
      heard += given == options && SimWorldMan::GetTimeZones() ? "setup " : "?";
    }
    Ref<SetupOptions> options = New<SetupOptions>();
    std::string heard;
  };
  const auto starter = New<Starter>();
  // Game is a built-in zone as well, so a name given twice must do no harm.
  starter->options->CustomTimeZoneNames = {"Dream", "Game"};
  // Handing over a starter runs no phase yet; the state stays as it was until the procedure is
  // run.
  SimWorldMan::Setup(starter);
  EXPECT_EQ(StateName(), "NotInitialized");
  EXPECT_FALSE(SimWorldMan::PrepareTearDown());
  SimWorldMan::RequestTearDown();
  EXPECT_TRUE(log.Contains("SimWorldMan 尚未初始化"));
  // The second run finds the world set up and calls neither phase again.
  for (int i = 0; i < 2; ++i) SimWorldMan::RunSetupProcedure(starter);
  EXPECT_EQ(starter->heard, "pre setup ");
  EXPECT_EQ(StateName(), "Initialized");
  EXPECT_EQ(SimWorldMan::GetRoot()->GetName(), "SimWorld");
  const auto member = New<TimeZoneMember>();
  TimeZoneMemberExtensions::SwitchTimeZone(member, "Dream");
  member->Dispose();
  EXPECT_THROW(SimWorldMan::PreSetup(nullptr), rt::ArgumentNullException);

  // A second request while the first is pending changes nothing. The world stays in
  // PrepareTearDown until frames have passed.
  for (int i = 0; i < 2; ++i) SimWorldMan::RequestTearDown();
  EXPECT_EQ(StateName(), "PrepareTearDown");
  loop.Step();
  loop.Step();
  EXPECT_EQ(StateName(), "NotInitialized");
  EXPECT_FALSE(SimWorldMan::GetRoot());
  EXPECT_EQ(TimeZoneNames::GetAvailableNames().size(), 2u);
}

TEST_F(SimulatedWorld, StaysUsableWhenItsStarterFails) {
  // A failure leaves the state at the phase that was reached, so the next run goes on from there.
  // When the setup callback throws, the state is already Initialized and the world can be torn
  // down as usual.
  EXPECT_THROW(SimWorldMan::RunSetupProcedure(nullptr, Throw("first"), nullptr), rt::Exception);
  EXPECT_EQ(StateName(), "PreInitialized");
  EXPECT_THROW(SimWorldMan::RunSetupProcedure(nullptr, nullptr, Throw("second")), rt::Exception);
  EXPECT_EQ(StateName(), "Initialized");
  SimWorldMan::TearDown();
  EXPECT_EQ(StateName(), "NotInitialized");
}

TEST_F(SimulatedWorld, FindsProcessorsByTypeAndEndsThemBackwards) {
  SimWorldMan::RunSetupProcedure(nullptr, nullptr, nullptr);
  EXPECT_FALSE(BellProcessor::GetInstanceMaybe());
  EXPECT_THROW(BellProcessor::GetInstance(), rt::NullReferenceException);
  SimWorldMan::RegisterProcessor<BellProcessor>();
  EXPECT_THROW(SimWorldMan::RegisterProcessor<BellProcessor>(), rt::InvalidOperationException);
  // The constructor's own exception comes through unchanged, and no processor is kept under that
  // type.
  EXPECT_THROW(SimWorldMan::RegisterProcessor<FailingProcessor>(), rt::IOException);
  EXPECT_FALSE(SimWorldMan::GetProcessor<FailingProcessor>());
  SimWorldMan::RegisterProcessor<LastProcessor>();
  EXPECT_EQ(SimWorldMan::GetProcessor<BellProcessor>(), BellProcessor::GetInstance());
  // A processor is found by an interface it implements as well as by its class. A type that is no
  // processor is refused instead of giving an empty result.
  EXPECT_EQ(SimWorldMan::GetProcessor<IBell>(), BellProcessor::GetInstance());
  EXPECT_THROW(SimWorldMan::GetProcessor(rt::SceneObject::StaticType()), rt::InvalidCastException);
  SimWorldMan::TearDown();
  // The last one registered ends first. The one that failed does not appear, as it was never
  // registered.
  EXPECT_EQ(disposed, (std::vector<std::string>{"LastProcessor", "BellProcessor"}));
  EXPECT_FALSE(BellProcessor::GetInstanceMaybe());
}

struct SortingUnit : rt::Object {
  RT_LOCAL_OBJECT(SortingUnit)
};
// Installs a unit for one class as it is built, and opens FindUnit to the test.
class SortingProcessor : public BaseCentralProcessorModdable<SortingProcessor, SortingUnit> {
  RT_LOCAL_OBJECT(SortingProcessor)
  SortingProcessor() { InstallUnit<EntityTimers>(New<SortingUnit>()); }
  using BaseCentralProcessor::FindUnit;
};

TEST_F(SimulatedWorld, UnitsServeJustTheirClass) {
  const auto sorter = New<SortingProcessor>();
  const Ref<ICentralProcessorModdable<SortingUnit>> units = sorter;
  const auto unit = New<SortingUnit>();
  EXPECT_TRUE(sorter->FindUnit(EntityTimers::StaticType()));
  // A class has room for one unit, including one installed by the constructor.
  EXPECT_THROW(units->AddUnit(EntityTimers::StaticType(), unit), rt::InvalidOperationException);
  units->AddUnit(rt::Component::StaticType(), unit);
  EXPECT_EQ(sorter->FindUnit(rt::Component::StaticType()), unit);
  // Units are found by the exact type, so the one for Component does not serve Behaviour.
  EXPECT_FALSE(sorter->FindUnit(rt::Behaviour::StaticType()));
  // Removing a unit that is already gone is allowed.
  for (int i = 0; i < 2; ++i) units->RemoveUnit(rt::Component::StaticType());
  EXPECT_FALSE(sorter->FindUnit(rt::Component::StaticType()));
  sorter->Dispose();
}

TEST(SimWorldUtilTest, WritesAndReadsIds) {
  // Ids are written in lower-case hexadecimal without leading zeros: 0x1A2B gives 1a2b. Reading
  // takes capitals too.
  const std::pair<uint32_t, const char*> cases[] = {{0, "0"},       {5, "5"},         {255, "ff"},
                                                    {256, "100"},   {0x1A2B, "1a2b"}, {0x10234, "10234"},
                                                    {0xF00, "f00"}, {~0u, "ffffffff"}};
  std::array<char, 10> buffer;
  for (const auto& [id, text] : cases) {
    EXPECT_EQ(SimWorldUtil::InstanceIdToSpan(id), text);
    EXPECT_EQ(SimWorldUtil::InstanceIdToSpan(id, buffer), text);
    EXPECT_EQ(SimWorldUtil::SpanToInstanceId(text), id);
  }
  EXPECT_EQ(SimWorldUtil::SpanToInstanceId(""), 0u);
  EXPECT_EQ(SimWorldUtil::SpanToInstanceId("1A2b"), 0x1A2Bu);
  // Seven characters are refused although the id 1 needs just one, as the longest id has eight.
  EXPECT_THROW(SimWorldUtil::InstanceIdToSpan(1, std::span(buffer).first(7)), rt::ArgumentException);
  // The message names the whole character, even one that takes several bytes in UTF-8.
  for (const auto& [text, message] : {std::pair("1g", "Invalid character in instance ID span: g at index 1."),
                                      {"12鱼", "Invalid character in instance ID span: 鱼 at index 2."}}) {
    try {
      SimWorldUtil::SpanToInstanceId(text);
      FAIL();
    } catch (const rt::ArgumentException& error) {
      EXPECT_EQ(error.GetMessage(), message);
    }
  }
}

TEST(EntitySignalTopics, HaveWildcardsForMissingParts) {
  using E = EntitySignalHelper;
  using Q = QuestSignalHelper;
  // A plus sign stands for one missing level, and a hash at the end for all that may follow. Ids
  // appear in hexadecimal, so 256 becomes 100. A quest topic given both further parts gets no
  // wildcard; it stops before the first one missing, so a quest without its group is dropped.
  const std::pair<std::string, const char*> cases[] = {
      {E::BuildTopic(0x1A2B, "OnSpawn").ToString(), "SimWorld/EntityEvent/Common/OnSpawn/1a2b"},
      {E::BuildTopic("", "OnAttach").ToString(), "SimWorld/EntityEvent/Common/OnAttach/#"},
      {E::BuildTopicWithArg(5, "", "").ToString(), "SimWorld/EntityEvent/Common/+/5/+"},
      {E::BuildTopicWithArg("", "A", "b").ToString(), "SimWorld/EntityEvent/Common/A/+/b"},
      {E::BuildCustomTopic("", "").ToString(), "SimWorld/EntityEvent/Custom/+/#"},
      {E::BuildCustomTopicWithArg(256, "A", "b").ToString(), "SimWorld/EntityEvent/Custom/A/100/b"},
      {E::BuildTopicComplex("", "", "").ToString(), "SimWorld/EntityEvent/+/+/+"},
      {E::BuildTopicComplexWithArg(1, "T", "A", "").ToString(), "SimWorld/EntityEvent/T/A/1/+"},
      {Q::BuildTopic("Complete").ToString(), "SimWorld/Quests/Complete/#"},
      {Q::BuildTopic("Complete", "", "q").ToString(), "SimWorld/Quests/Complete"},
      {Q::BuildTopic("Complete", "g", "").ToString(), "SimWorld/Quests/Complete/g"},
      {Q::BuildTopic("Complete", "g", "q").ToString(), "SimWorld/Quests/Complete/g/q"}};
  for (const auto& [topic, expected] : cases) EXPECT_EQ(topic, expected);
}

TEST(EntitySignalTopics, AreReadByTheirListeners) {
  const auto owner = New<Plainkit::SimpleDestroyable>();
  std::vector<std::string> heard;
  Quillfox::SignalBus::Probe("SimWorld/#", owner, [&](const Quillfox::SignalTopicInfo& topic) {
    using E = EntitySignalHelper;
    heard.push_back(E::GetEventType(topic) + " " + E::GetEventName(topic) + " " +
                    std::to_string(E::GetInstanceId(topic)) + " " + E::GetEventArgument(topic));
  });
  // The id travels as 12c in the topic and is read back as 300. Without an argument the text ends
  // in a space.
  EntitySignalHelper::Emit(300, "OnSpawn");
  EntitySignalHelper::EmitWithArg(300, "TimerTriggered", "tide");
  EntitySignalHelper::EmitCustom(300, "Splash");
  EntitySignalHelper::EmitCustom(300, "Splash", "big");
  EXPECT_EQ(heard, (std::vector<std::string>{"Common OnSpawn 300 ", "Common TimerTriggered 300 tide",
                                             "Custom Splash 300 ", "Custom Splash 300 big"}));
  owner->Dispose();
  // Building a topic allows missing parts, but emitting does not: a signal needs a real id and
  // name, and a wildcard character within a name is refused.
  EXPECT_THROW(EntitySignalHelper::Emit(0, "OnSpawn"), rt::ArgumentNullException);
  EXPECT_THROW(EntitySignalHelper::Emit(1, ""), rt::ArgumentNullException);
  EXPECT_THROW(EntitySignalHelper::EmitWithArg(1, "OnSpawn", ""), rt::ArgumentNullException);
  EXPECT_THROW(EntitySignalHelper::Emit(nullptr, "OnSpawn"), rt::ArgumentNullException);
  EXPECT_THROW(EntitySignalHelper::Emit(1, "On+Spawn"), rt::ArgumentException);
}

}  // namespace
// The extra bases are optional, and the comma before them appears just when there are some. IBell
// must be listed for BellProcessor, so that its type information agrees with the C++ bases.
#define PROCESSOR(Name, ...) RT_CLASS(Name, RT_BASES(Plainkit::Destroyable, IProcessor __VA_OPT__(, ) __VA_ARGS__))
RT_CLASS(IBell, RT_BASES(IProcessor));
PROCESSOR(BellProcessor, IBell);
PROCESSOR(FailingProcessor);
PROCESSOR(LastProcessor);

}  // namespace Kestrum::Nimbo::SimWorld
