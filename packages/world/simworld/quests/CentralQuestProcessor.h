#pragma once
#include "engine/scene/Behaviour.h"
#include "foundation/plainkit/Logger.h"
#include "world/simworld/Processors.h"
#include "world/simworld/quests/IQuestSerializer.h"
#include "world/simworld/quests/Quests.h"

namespace Kestrum::Nimbo::SimWorld::Quests {

// Another graph of that id is loaded already.
class DuplicateQuestGraphExceptions : public rt::Exception {
 public:
  explicit DuplicateQuestGraphExceptions(const RecordText& id, std::exception_ptr inner = nullptr)
      : Exception("相同id：" + id.value_or("null") + "的graph已经被注册了", std::move(inner)) {}
  std::string_view GetTypeName() const override { return "DuplicateQuestGraphExceptions"; }
};

// Keeps the loaded graphs, has their quests run, and records and announces what is completed. What it refuses, it logs.
// A game registers it before it uses quests, and calls it through QuestMan.
class CentralQuestProcessor : public SingletonProcessor<CentralQuestProcessor> {
  RT_OBJECT(CentralQuestProcessor)
  // Throws what the store throws if not even a backup of it can be read.
  CentralQuestProcessor();

  bool CheckComplete(const std::string& graphId, const std::string& questId) const;
  // Records and announces it, also when it was completed before.
  void SetComplete(const std::string& graphId, const std::string& questId);
  // These forget what was completed, and start those quests anew whose graphs are loaded.
  void RemoveComplete(const std::string& graphId, const std::string& questId);
  void Clear(const std::string& graphId);
  void Clear();
  // Completes a quest of a loaded graph, once.
  void TryComplete(rt::Ref<IQuest> quest);

  // Returns none for an id that is not loaded.
  rt::Ref<IQuestGraph> GetGraph(const std::string& name) const;
  // InvalidCastException for a graph of another class.
  template <class T>
  rt::Ref<T> GetGraph(const std::string& name) const {
    rt::Ref<IQuestGraph> graph = GetGraph(name);
    rt::Ref<T> typed = rt::Cast<T>(graph);
    if (!graph.IsNull() && typed.IsNull()) throw rt::InvalidCastException();
    return typed;
  }
  void LoadGraph(rt::Ref<IQuestGraph> graph);
  void UnloadGraph(const std::string& id);
  // Unloads exactly this object, not another of its id.
  void UnloadGraph(rt::Ref<IQuestGraph> graph);

 protected:
  void OnDispose() override;

 private:
  // Returns false, and says so in the log, where an id is empty.
  bool CheckIds(const std::string& graphId, const std::string& questId) const;
  rt::Ref<IQuestConfHandler> FindHandler(const rt::Ref<IQuestConf>& conf) const;
  void InitializeGraph(const rt::Ref<IQuestGraph>& graph);
  void InitializeQuest(const rt::Ref<IQuest>& quest);
  void UnloadQuests(const rt::Ref<IQuestGraph>& graph);
  void UnloadGraphInternal(const rt::Ref<IQuestGraph>& graph);

  rt::Ref<Plainkit::Logger> _logger;
  rt::OrderedMap<std::string, rt::Ref<IQuestGraph>> _questGraphs;
  std::unordered_map<const rt::Type*, rt::Ref<IQuestConfHandler>> _confHandlers;
  rt::Ref<IQuestSerializer> _serializer;
};

// The quests, from anywhere: see CentralQuestProcessor. NullReferenceException where the world has none.
//
//   QuestMan::LoadGraph(kitchen);
//   if (QuestMan::CheckComplete("kitchen", "first-cup")) ...
class QuestMan {
 public:
  static bool CheckComplete(const std::string& graphId, const std::string& questId) {
    return GetProcessor()->CheckComplete(graphId, questId);
  }
  static void SetComplete(const std::string& graphId, const std::string& questId) {
    GetProcessor()->SetComplete(graphId, questId);
  }
  static void RemoveComplete(const std::string& graphId, const std::string& questId) {
    GetProcessor()->RemoveComplete(graphId, questId);
  }
  static void Clear(const std::string& graphId) { GetProcessor()->Clear(graphId); }
  static void Clear() { GetProcessor()->Clear(); }
  static void TryComplete(rt::Ref<IQuest> quest) { GetProcessor()->TryComplete(std::move(quest)); }
  static rt::Ref<IQuestGraph> GetGraph(const std::string& name) { return GetProcessor()->GetGraph(name); }
  template <class T>
  static rt::Ref<T> GetGraph(const std::string& name) {
    return GetProcessor()->GetGraph<T>(name);
  }
  static void LoadGraph(rt::Ref<IQuestGraph> graph) { GetProcessor()->LoadGraph(std::move(graph)); }
  static void UnloadGraph(const std::string& id) { GetProcessor()->UnloadGraph(id); }
  static void UnloadGraph(rt::Ref<IQuestGraph> graph) { GetProcessor()->UnloadGraph(std::move(graph)); }

 private:
  static rt::Ref<CentralQuestProcessor> GetProcessor();
};

// Has a graph loaded for as long as its object lives. Where one of that id is loaded already, as by the room before, it
// waits until that one's loader goes.
class SimpleQuestLoader : public rt::Behaviour {
  RT_OBJECT(SimpleQuestLoader)
  rt::Ref<IQuestGraph> questGraph;

 protected:
  void OnCreated() override;
  void OnDestroyed() override;
};

}  // namespace Kestrum::Nimbo::SimWorld::Quests
