/*
 * Keeps the ids of completed quests by graph and saves them through SimWorldKeelmoor. The root
 * record maps a graph id to a record, which maps quest ids to a flag. Both levels are made by the
 * first write that needs them, while reads and removals take a missing level to mean that nothing
 * was completed. Open makes and loads the store in one step.
 */
#include "world/simworld/entity/data/ObservableRecord.h"
#include "world/simworld/quests/IQuestSerializer.h"
#include "world/simworld/serializing/SimWorldKeelmoor.h"

// Which quests are completed, kept from one run of the app to the next in a save of its own.
namespace Kestrum::Nimbo::SimWorld::Quests {

// The completed quests of one graph. Its id is the graph's.
class QuestGraphData : public ObservableRecord {
  RT_OBJECT(QuestGraphData)
  using Completed = Keelmoor::ObservableDictionary<std::string, bool>;
  rt::Ref<Completed> GetCompletedQuests() { return GetCollection(_completedQuests); }
  void SetCompletedQuests(rt::Ref<Completed::Source> quests) { SetCollection(_completedQuests, std::move(quests)); }

 private:
  SavedCollection<Completed> _completedQuests{"CompletedQuests", false};
};
RT_CLASS(QuestGraphData, RT_BASES(ObservableRecord), STOWBIN_RECORD, RT_MARK(Keelmoor::SavableAttribute),
         STOWBIN_FIELD(0, _completedQuests.source).As("_completedQuests"));

class QuestData : public ObservableRecord, public Keelmoor::DefaultImpl::SerializeRoot {
  RT_OBJECT(QuestData)
  using GraphMap = Keelmoor::ObservableDictionarySavable<std::string, rt::Ref<QuestGraphData>>;
  rt::Ref<GraphMap> GetGraphs() { return GetCollection(_graphs); }
  void SetGraphs(rt::Ref<GraphMap::Source> graphs) { SetCollection(_graphs, std::move(graphs)); }

 protected:
  void VisitMembers(Pass& pass) override { pass.Collection(_graphs); }

 private:
  SavedCollection<GraphMap> _graphs{"Graphs", true};
};
RT_CLASS(QuestData, RT_BASES(ObservableRecord, Keelmoor::DefaultImpl::SerializeRoot), STOWBIN_RECORD,
         RT_MARK(Keelmoor::SavableAttribute), RT_MARK(Keelmoor::IsRootObject));

// The constructor loads nothing. Open has to call Load before the other methods, which use
// GetData() without testing it.
class QuestSerializer : public SimWorldKeelmoor<QuestData>, public virtual IQuestSerializer {
  RT_OBJECT(QuestSerializer)
  explicit QuestSerializer(const std::string& id) : SimWorldKeelmoor(id) {}

  // The key alone decides, and its flag is not read. An entry set to false would still count as
  // completed, so Remove erases it.
  bool Check(const std::string& graphId, const std::string& questId) const override {
    auto completed = GetCompleted(graphId);
    return completed && completed->ContainsKey(questId);
  }

  // Both ids are checked first, so a refused call leaves no empty graph behind. In an empty store,
  // graph kitchen with quest first-cup makes the map, the graph's record and its dictionary, then
  // sets first-cup to true. A repeated call only writes true again.
  void Set(const std::string& graphId, const std::string& questId) override {
    if (graphId.empty()) throw rt::ArgumentNullException("graphId");
    if (questId.empty()) throw rt::ArgumentNullException("questId");
    rt::Ref<QuestData> data = GetData();
    if (!data->GetGraphs()) data->SetGraphs(rt::New<QuestData::GraphMap::Source>());
    rt::Ref<QuestGraphData> graph;
    if (!data->GetGraphs()->TryGetValue(graphId, graph)) {
      graph = rt::New<QuestGraphData>();
      data->GetGraphs()->Add(graphId, graph);
    }
    if (!graph->GetCompletedQuests()) graph->SetCompletedQuests(rt::New<QuestGraphData::Completed::Source>());
    graph->GetCompletedQuests()->Set(questId, true);
  }

  // The graph's record stays even when its last quest goes.
  void Remove(const std::string& graphId, const std::string& questId) override {
    if (auto completed = GetCompleted(graphId)) completed->Remove(questId);
  }
  void Clear(const std::string& graphId) override {
    if (auto graphs = GetData()->GetGraphs()) graphs->Remove(graphId);
  }
  void Clear() override { GetData()->SetGraphs(rt::New<QuestData::GraphMap::Source>()); }
  // Overrides the Dispose of both bases at once. The qualified call keeps it from calling itself.
  void Dispose() override { SimWorldKeelmoor::Dispose(); }

 private:
  // Returns none where nothing of that graph was ever completed.
  rt::Ref<QuestGraphData::Completed> GetCompleted(const std::string& graphId) const {
    rt::Ref<QuestData::GraphMap> graphs = GetData()->GetGraphs();
    rt::Ref<QuestGraphData> graph;
    return graphs && graphs->TryGetValue(graphId, graph) && graph ? graph->GetCompletedQuests() : nullptr;
  }
};
RT_CLASS(IQuestSerializer, RT_BASES(rt::IDisposable));
RT_CLASS(QuestSerializer, RT_BASES(ISimWorldKeelmoor, IQuestSerializer));

rt::Ref<IQuestSerializer> IQuestSerializer::Open(const std::string& id) {
  auto store = rt::New<QuestSerializer>(id);
  try {
    store->Load();
  } catch (...) {
    // No caller gets a store that failed to load, so it is disposed here before the same exception
    // goes on.
    store->Dispose();
    throw;
  }
  return store;
}

}  // namespace Kestrum::Nimbo::SimWorld::Quests
