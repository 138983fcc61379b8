#include "world/simworld/quests/QuestSerializer.h"

namespace Kestrum::Nimbo::SimWorld::Quests {

RT_CLASS(QuestGraphData, RT_BASES(ObservableRecord), STOWBIN_RECORD, RT_MARK(Keelmoor::SavableAttribute),
         STOWBIN_FIELD(0, _completedQuests.source).As("_completedQuests"));
RT_CLASS(QuestData, RT_BASES(ObservableRecord, Keelmoor::DefaultImpl::SerializeRoot), STOWBIN_RECORD,
         RT_MARK(Keelmoor::SavableAttribute), RT_MARK(Keelmoor::IsRootObject));
RT_CLASS(IQuestSerializer, RT_BASES(rt::IDisposable));
RT_CLASS(QuestSerializer, RT_BASES(ISimWorldKeelmoor, IQuestSerializer));

rt::Ref<IQuestSerializer> IQuestSerializer::Open(const std::string& id) {
  auto store = rt::New<QuestSerializer>(id);
  try {
    store->Load();
  } catch (...) {
    store->Dispose();
    throw;
  }
  return store;
}

rt::Ref<QuestGraphData::Completed> QuestSerializer::GetCompleted(const std::string& graphId) const {
  rt::Ref<QuestData::GraphMap> graphs = GetData()->GetGraphs();
  rt::Ref<QuestGraphData> graph;
  return graphs && graphs->TryGetValue(graphId, graph) && graph ? graph->GetCompletedQuests() : nullptr;
}

bool QuestSerializer::Check(const std::string& graphId, const std::string& questId) const {
  auto completed = GetCompleted(graphId);
  return completed && completed->ContainsKey(questId);
}

void QuestSerializer::Set(const std::string& graphId, const std::string& questId) {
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

void QuestSerializer::Remove(const std::string& graphId, const std::string& questId) {
  if (auto completed = GetCompleted(graphId)) completed->Remove(questId);
}

void QuestSerializer::Clear(const std::string& graphId) {
  if (auto graphs = GetData()->GetGraphs()) graphs->Remove(graphId);
}

void QuestSerializer::Clear() { GetData()->SetGraphs(rt::New<QuestData::GraphMap::Source>()); }

}  // namespace Kestrum::Nimbo::SimWorld::Quests
