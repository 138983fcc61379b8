#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/quests/CentralQuestProcessor.h"
#include "world/simworld/quests/QuestTriggerProcessor.h"
#include "world/simworld/tests/LivingWorld.h"

namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

using EntityReactions::EntityCustomEventTrigger;
using EntityReactions::EntityEventTrigger;
using namespace Quests;

class QuestsTest : public testing::Test, protected LivingWorld {
 protected:
  QuestsTest() {
    templates->AddEntity("cup", "");
    Quillfox::SignalBus::ProbeFast("SimWorld/Quests/#", templates, [this](const Quillfox::SignalTopicInfo& topic) {
      heard.push_back(QuestSignalHelper::GetGraphId(topic) + "/" + QuestSignalHelper::GetQuestId(topic));
    });
    Begin();
  }
  void OnSetup() override {
    SimWorldMan::RegisterProcessor<QuestTriggerProcessor>();
    SimWorldMan::RegisterProcessor<CentralQuestProcessor>();
  }
  ~QuestsTest() override {
    End();
    Quillfox::SignalBus::Purge();
  }

  static rt::Ref<SimpleQuest> Quest(const std::string& id, rt::Ref<IEntityTrigger> trigger) {
    auto quest = rt::New<SimpleQuest>();
    quest->id = id;
    auto conf = rt::New<EntityQuestConf>();
    conf->triggers = {trigger};
    quest->conf = conf;
    return quest;
  }
  static rt::Ref<SimpleQuest> Quest(const std::string& id, const std::string& event) {
    auto trigger = rt::New<EntityEventTrigger>();
    trigger->eventName = event;
    return Quest(id, trigger);
  }
  static rt::Ref<SimpleQuestGraph> Graph(const std::string& id, std::vector<rt::Ref<SimpleQuest>> quests) {
    auto graph = rt::New<SimpleQuestGraph>();
    graph->id = id;
    graph->quests = std::move(quests);
    return graph;
  }
  // Makes one cup do these, one after the other.
  void Emit(const Lines& events) {
    rt::Ref<SWEntity> cup = Spawn("cup");
    for (const std::string& event : events) EntitySignalHelper::Emit(cup, event);
  }

  Lines heard;
};

TEST_F(QuestsTest, AQuestCompletesOnceAndStaysCompletedAfterARestart) {
  auto make = [] { return Graph("garden.1", {Quest("fill", "OnFilled"), Quest("break", "OnBroken")}); };
  QuestMan::LoadGraph(make());
  Emit({"OnFilled", "OnFilled", "onbroken"});
  EXPECT_EQ(heard, Lines{"garden.1/fill"});

  Restart();
  auto graph = make();
  EXPECT_TRUE(QuestMan::CheckComplete("garden.1", "fill"));
  EXPECT_FALSE(QuestMan::CheckComplete("garden.1", "break"));
  QuestMan::LoadGraph(graph);
  EXPECT_EQ(graph->quests[0]->GetStatus(), Status::Ready);
  Emit({"OnFilled", "OnBroken"});
  EXPECT_EQ(heard, (Lines{"garden.1/fill", "garden.1/break"}));

  // What is forgotten starts anew.
  QuestMan::RemoveComplete("garden.1", "fill");
  Emit({"OnFilled"});
  QuestMan::Clear();
  Emit({"OnFilled", "OnBroken"});
  EXPECT_EQ(heard.size(), 5u);
  Restart();
  EXPECT_TRUE(QuestMan::CheckComplete("garden.1", "break"));
}

TEST_F(QuestsTest, CustomEventsAreToldApartByTheirArguments) {
  auto trigger = rt::New<EntityCustomEventTrigger>();
  trigger->eventName = "Sing";
  trigger->argument = "Loud/High";
  QuestMan::LoadGraph(Graph("choir", {Quest("loud", trigger)}));
  rt::Ref<SWEntity> cup = Spawn("cup");
  EntitySignalHelper::EmitCustom(cup->GetInstanceId(), "Sing");
  EntitySignalHelper::EmitCustom(cup->GetInstanceId(), "Sing", "low");
  EXPECT_EQ(heard, Lines());
  EntitySignalHelper::EmitCustom(cup->GetInstanceId(), "Sing", "LOUD/high");
  EXPECT_EQ(heard, Lines{"choir/loud"});
}

// A completed quest may load and unload graphs while the event that completed it is still being told.
TEST_F(QuestsTest, GraphsChangeDuringAnEvent) {
  auto first = Graph("first", {Quest("a", "OnFilled"), Quest("b", "OnFilled")});
  auto next = Graph("next", {Quest("a", "OnFilled")});
  Quillfox::SignalBus::ProbeFast("SimWorld/Quests/Complete/first/a", templates, [&] {
    QuestMan::UnloadGraph(first);
    QuestMan::LoadGraph(next);
  });
  QuestMan::LoadGraph(first);
  Emit({"OnFilled"});
  EXPECT_EQ(heard, Lines{"first/a"});
  Emit({"OnFilled"});
  EXPECT_EQ(heard, (Lines{"first/a", "next/a"}));
}

TEST_F(QuestsTest, TheNextRoomGoesOnWithTheQuestsOfTheLast) {
  std::vector<rt::Ref<rt::SceneObject>> rooms;
  for (int i = 0; i < 3; ++i) {
    rooms.push_back(rt::New<rt::SceneObject>("room"));
    rooms[i]->SetActive(false);
    rooms[i]->AddComponent<SimpleQuestLoader>()->questGraph = Graph("house", {Quest("fill", "OnFilled")});
    rooms[i]->SetActive(true);
    if (i > 0) rooms[i - 1]->DestroyImmediate();
    auto graph = QuestMan::GetGraph("house");
    ASSERT_TRUE(graph);
    EXPECT_EQ(graph, rooms[i]->GetComponent<SimpleQuestLoader>()->questGraph);
    EXPECT_EQ(graph->GetQuests()[0]->GetStatus(), Status::Running);
  }
  rooms[2]->DestroyImmediate();
  EXPECT_FALSE(QuestMan::GetGraph("house"));
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines());
}

TEST_F(QuestsTest, WhatIsRefusedIsLogged) {
  auto graph = Graph("garden", {Quest("fill", "OnFilled"), rt::New<SimpleQuest>()});
  graph->quests[1]->id = "idle";
  QuestMan::LoadGraph(graph);
  QuestMan::LoadGraph(graph);
  QuestMan::LoadGraph(Graph("garden", {}));
  QuestMan::LoadGraph(Graph("", {}));
  QuestMan::UnloadGraph(Graph("garden", {}));
  QuestMan::UnloadGraph("nowhere");
  QuestMan::UnloadGraph(graph);
  QuestMan::TryComplete(graph->quests[0]);
  for (const char* text :
       {"quest: idle 未设置QuestConf配置", "graph: garden 已经加载", "相同id：garden的graph已经被注册了",
        "graph id is null", "graph garden，不在已加载的队列当中",
        "quest: fill的parent graph: garden, 不在当前加载的列表中"})
    EXPECT_TRUE(log.Contains(text)) << text;
  EXPECT_EQ(heard, Lines());
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
