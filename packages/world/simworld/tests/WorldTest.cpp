#include "engine/scene/SceneManager.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/time-zone/TimeZoneMan.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using rt::New;
using rt::Ref;

std::vector<std::string> disposed;

class IBell : public virtual IProcessor {
  RT_INTERFACE(IBell)
};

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
class FailingProcessor : public NotingProcessor<FailingProcessor> {
  RT_OBJECT(FailingProcessor)
  FailingProcessor() { throw rt::IOException("no clapper"); }
};
class LastProcessor : public NotingProcessor<LastProcessor> {
  RT_OBJECT(LastProcessor)
};

class SimulatedWorld : public testing::Test {
 protected:
  SimulatedWorld() { disposed.clear(); }
  ~SimulatedWorld() override {
    SimWorldMan::TearDown();
    rt::SceneManager::Reset();
  }
  static std::string StateName() { return rt::EnumName(SimWorldMan::GetState()); }
  static SimWorldMan::SetupCallback Throw(const char* text) {
    return [text](Ref<SetupOptions>) { throw rt::Exception(text); };
  }

  rt::TestLoop loop;
  rt::LogCapture log;
};

TEST_F(SimulatedWorld, GoesThroughItsPhasesInOrder) {
  struct Starter : rt::Object, ISimworldStarter {
    RT_LOCAL_OBJECT(Starter, ISimworldStarter)
    Ref<SetupOptions> GetSetupOptions() const override { return options; }
    void PreSetup(Ref<SetupOptions> given) override { heard += given == options ? "pre " : "?"; }
    void OnSetup(Ref<SetupOptions> given) override {
      heard += given == options && SimWorldMan::GetTimeZones() ? "setup " : "?";
    }
    Ref<SetupOptions> options = New<SetupOptions>();
    std::string heard;
  };
  const auto starter = New<Starter>();
  starter->options->CustomTimeZoneNames = {"Dream", "Game"};
  SimWorldMan::Setup(starter);
  EXPECT_EQ(StateName(), "NotInitialized");
  EXPECT_FALSE(SimWorldMan::PrepareTearDown());
  SimWorldMan::RequestTearDown();
  EXPECT_TRUE(log.Contains("SimWorldMan 尚未初始化"));
  for (int i = 0; i < 2; ++i) SimWorldMan::RunSetupProcedure(starter);
  EXPECT_EQ(starter->heard, "pre setup ");
  EXPECT_EQ(StateName(), "Initialized");
  EXPECT_EQ(SimWorldMan::GetRoot()->GetName(), "SimWorld");
  const auto member = New<TimeZoneMember>();
  TimeZoneMemberExtensions::SwitchTimeZone(member, "Dream");
  member->Dispose();
  EXPECT_THROW(SimWorldMan::PreSetup(nullptr), rt::ArgumentNullException);

  for (int i = 0; i < 2; ++i) SimWorldMan::RequestTearDown();
  EXPECT_EQ(StateName(), "PrepareTearDown");
  loop.Step();
  loop.Step();
  EXPECT_EQ(StateName(), "NotInitialized");
  EXPECT_FALSE(SimWorldMan::GetRoot());
  EXPECT_EQ(TimeZoneNames::GetAvailableNames().size(), 2u);
}

TEST_F(SimulatedWorld, StaysUsableWhenItsStarterFails) {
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
  EXPECT_THROW(SimWorldMan::RegisterProcessor<FailingProcessor>(), rt::IOException);
  EXPECT_FALSE(SimWorldMan::GetProcessor<FailingProcessor>());
  SimWorldMan::RegisterProcessor<LastProcessor>();
  EXPECT_EQ(SimWorldMan::GetProcessor<BellProcessor>(), BellProcessor::GetInstance());
  EXPECT_EQ(SimWorldMan::GetProcessor<IBell>(), BellProcessor::GetInstance());
  EXPECT_THROW(SimWorldMan::GetProcessor(rt::SceneObject::StaticType()), rt::InvalidCastException);
  SimWorldMan::TearDown();
  EXPECT_EQ(disposed, (std::vector<std::string>{"LastProcessor", "BellProcessor"}));
  EXPECT_FALSE(BellProcessor::GetInstanceMaybe());
}

TEST(SimWorldUtilTest, WritesAndReadsIds) {
  const std::pair<uint32_t, const char*> cases[] = {{0, "0"},       {5, "5"},           {255, "ff"},
                                                    {256, "100"},   {0x1A2B, "1a2b"},   {0x10234, "10234"},
                                                    {0xF00, "f00"}, {~0u, "ffffffff"}};
  std::array<char, 10> buffer;
  for (const auto& [id, text] : cases) {
    EXPECT_EQ(SimWorldUtil::InstanceIdToSpan(id), text);
    EXPECT_EQ(SimWorldUtil::InstanceIdToSpan(id, buffer), text);
    EXPECT_EQ(SimWorldUtil::SpanToInstanceId(text), id);
  }
  EXPECT_EQ(SimWorldUtil::SpanToInstanceId(""), 0u);
  EXPECT_EQ(SimWorldUtil::SpanToInstanceId("1A2b"), 0x1A2Bu);
  EXPECT_THROW(SimWorldUtil::InstanceIdToSpan(1, std::span(buffer).first(7)), rt::ArgumentException);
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
    heard.push_back(std::string(E::GetEventTypeSpan(topic)) + " " + std::string(E::GetEventNameSpan(topic)) + " " +
                    std::to_string(E::GetInstanceId(topic)) + " " + std::string(E::GetEventArgumentSpan(topic)));
  });
  EntitySignalHelper::Emit(300, "OnSpawn");
  EntitySignalHelper::EmitWithArg(300, "TimerTriggered", "tide");
  EntitySignalHelper::EmitCustom(300, "Splash");
  EntitySignalHelper::EmitCustom(300, "Splash", "big");
  EXPECT_EQ(heard, (std::vector<std::string>{"Common OnSpawn 300 ", "Common TimerTriggered 300 tide",
                                             "Custom Splash 300 ", "Custom Splash 300 big"}));
  owner->Dispose();
  EXPECT_THROW(EntitySignalHelper::Emit(0, "OnSpawn"), rt::ArgumentNullException);
  EXPECT_THROW(EntitySignalHelper::Emit(1, ""), rt::ArgumentNullException);
  EXPECT_THROW(EntitySignalHelper::EmitWithArg(1, "OnSpawn", ""), rt::ArgumentNullException);
  EXPECT_THROW(EntitySignalHelper::Emit(nullptr, "OnSpawn"), rt::ArgumentNullException);
  EXPECT_THROW(EntitySignalHelper::Emit(1, "On+Spawn"), rt::ArgumentException);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld

#define PROCESSOR(Name, ...)                                                                        \
  RT_CLASS(Kestrum::Nimbo::SimWorld::Name,                                                         \
           RT_BASES(Plainkit::Destroyable, Kestrum::Nimbo::SimWorld::IProcessor __VA_OPT__(, ) __VA_ARGS__))
RT_CLASS(Kestrum::Nimbo::SimWorld::IBell, RT_BASES(Kestrum::Nimbo::SimWorld::IProcessor));
PROCESSOR(BellProcessor, Kestrum::Nimbo::SimWorld::IBell);
PROCESSOR(FailingProcessor);
PROCESSOR(LastProcessor);
