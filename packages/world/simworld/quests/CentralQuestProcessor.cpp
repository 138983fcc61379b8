#include "world/simworld/quests/CentralQuestProcessor.h"

#include "engine/scene/SceneManager.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntitySignals.h"

namespace Kestrum::Nimbo::SimWorld::Quests {

RT_CLASS(CentralQuestProcessor, RT_BASES(IProcessor));
RT_CLASS(SimpleQuestLoader, RT_BASES(rt::Behaviour), RT_FIELD(questGraph).With(rt::ByReference));

CentralQuestProcessor::CentralQuestProcessor()
    : _logger(Plainkit::LoggerMan::GetOrCreateLogger("CentralQuestProcessor")),
      _confHandlers{{&EntityQuestConf::StaticType(), rt::New<AutomationQuestConf>()}},
      _serializer(IQuestSerializer::Open("CentralQuestProcessor")) {}

void CentralQuestProcessor::OnDispose() {
  // A later world, or the same graphs loaded there, must find nothing that still runs.
  for (const auto& [id, graph] : std::exchange(_questGraphs, {})) rt::Guarded([&] { UnloadQuests(graph); });
  _serializer->Dispose();
  SingletonProcessor::OnDispose();
}

bool CentralQuestProcessor::CheckIds(const std::string& graphId, const std::string& questId) const {
  if (graphId.empty())
    _logger->Error("graphId is empty");
  else if (questId.empty())
    _logger->Error("questId is empty");
  return !graphId.empty() && !questId.empty();
}

bool CentralQuestProcessor::CheckComplete(const std::string& graphId, const std::string& questId) const {
  return CheckIds(graphId, questId) && _serializer->Check(graphId, questId);
}

void CentralQuestProcessor::SetComplete(const std::string& graphId, const std::string& questId) {
  if (!CheckIds(graphId, questId)) return;
  _serializer->Set(graphId, questId);
  QuestSignalHelper::Emit(QuestSignalHelper::EVENT_COMPLETE, graphId, questId);
}

void CentralQuestProcessor::RemoveComplete(const std::string& graphId, const std::string& questId) {
  if (!CheckIds(graphId, questId)) return;
  _serializer->Remove(graphId, questId);
  rt::Ref<IQuestGraph> graph = GetGraph(graphId);
  if (!graph) return;
  for (const rt::Ref<IQuest>& quest : graph->GetQuests()) {
    if (!quest || quest->GetId() != questId) continue;
    if (quest->GetStatus() != Status::Running) {
      quest->SetParentGraph(graph);
      InitializeQuest(quest);
    }
    return;
  }
}

void CentralQuestProcessor::Clear(const std::string& graphId) {
  if (graphId.empty()) return _logger->Error("graphId is empty");
  _serializer->Clear(graphId);
  if (rt::Ref<IQuestGraph> graph = GetGraph(graphId)) InitializeGraph(graph);
}

void CentralQuestProcessor::Clear() {
  _serializer->Clear();
  for (const auto& [id, graph] : rt::OrderedMap(_questGraphs)) InitializeGraph(graph);
}

void CentralQuestProcessor::TryComplete(rt::Ref<IQuest> quest) {
  if (!quest) return _logger->Warning("quest is null");
  rt::Ref<IQuestGraph> parent = quest->GetParentGraph();
  if (!parent) return _logger->Warning("quest: {0}'s parent graph is null", quest->GetId());
  for (const auto& [id, graph] : _questGraphs) {
    if (graph != parent) continue;
    if (!CheckComplete(id, quest->GetId())) SetComplete(std::string(id), quest->GetId());
    return;
  }
  _logger->Warning("quest: {0}的parent graph: {1}, 不在当前加载的列表中", quest->GetId(), parent->GetId());
}

rt::Ref<IQuestGraph> CentralQuestProcessor::GetGraph(const std::string& name) const {
  auto found = _questGraphs.find(name);
  return found == _questGraphs.end() ? nullptr : found->second;
}

void CentralQuestProcessor::LoadGraph(rt::Ref<IQuestGraph> graph) {
  if (!graph) return _logger->Error("graph is null");
  const std::string id = graph->GetId();
  if (id.empty()) return _logger->Error("graph id is null");
  if (rt::Ref<IQuestGraph> loaded = GetGraph(id)) {
    if (loaded == graph) return _logger->Warning("graph: {0} 已经加载", id);
    return _logger->Exception(std::make_exception_ptr(DuplicateQuestGraphExceptions(id)));
  }
  try {
    InitializeGraph(graph);
  } catch (...) {
    // Otherwise the quests that have started would go on, and nothing could stop them.
    rt::Guarded([&] { UnloadQuests(graph); });
    throw;
  }
  _questGraphs[id] = graph;
}

void CentralQuestProcessor::InitializeGraph(const rt::Ref<IQuestGraph>& graph) {
  for (const rt::Ref<IQuest>& quest : graph->GetQuests()) {
    if (!quest || quest->GetStatus() == Status::Running) continue;
    quest->SetParentGraph(graph);
    InitializeQuest(quest);
  }
}

void CentralQuestProcessor::InitializeQuest(const rt::Ref<IQuest>& quest) {
  if (quest->GetStatus() == Status::Running || CheckComplete(quest->GetParentGraph()->GetId(), quest->GetId())) return;
  if (quest->GetId().empty()) return _logger->Error("quest id is empty");
  rt::Ref<IQuestConf> conf = quest->GetConf();
  if (!conf) return _logger->Error("quest: {0} 未设置QuestConf配置", quest->GetId());
  rt::Ref<IQuestConfHandler> handler = FindHandler(conf);
  if (!handler) return;
  handler->Handle(conf);
  quest->SetStatus(Status::Running);
}

rt::Ref<IQuestConfHandler> CentralQuestProcessor::FindHandler(const rt::Ref<IQuestConf>& conf) const {
  const rt::Type& type = conf.GetObject()->GetType();
  auto found = _confHandlers.find(&type);
  if (found != _confHandlers.end()) return found->second;
  _logger->Error("无法找到符合类型{0}的QuestConfHandler", std::string(type.GetFullName()));
  return nullptr;
}

void CentralQuestProcessor::UnloadGraph(const std::string& id) {
  if (rt::Ref<IQuestGraph> graph = GetGraph(id)) UnloadGraphInternal(graph);
}

void CentralQuestProcessor::UnloadGraph(rt::Ref<IQuestGraph> graph) {
  if (!graph) return _logger->Error("graph is empty");
  if (GetGraph(graph->GetId()) != graph) return _logger->Error("graph {0}，不在已加载的队列当中", graph->GetId());
  UnloadGraphInternal(graph);
}

void CentralQuestProcessor::UnloadGraphInternal(const rt::Ref<IQuestGraph>& graph) {
  UnloadQuests(graph);
  _questGraphs.erase(graph->GetId());
}

void CentralQuestProcessor::UnloadQuests(const rt::Ref<IQuestGraph>& graph) {
  for (const rt::Ref<IQuest>& quest : graph->GetQuests()) {
    if (!quest || quest->GetStatus() == Status::Ready) continue;
    rt::Ref<IQuestConfHandler> handler = FindHandler(quest->GetConf());
    if (!handler) continue;
    handler->UnHandle(quest->GetConf());
    quest->SetStatus(Status::Ready);
  }
}

rt::Ref<CentralQuestProcessor> QuestMan::GetProcessor() {
  auto processor = SimWorldMan::GetProcessor<CentralQuestProcessor>();
  if (!processor) throw rt::NullReferenceException("Quest processor is null");
  return processor;
}

void SimpleQuestLoader::OnCreated() {
  if (questGraph && !QuestMan::GetGraph(questGraph->GetId())) QuestMan::LoadGraph(questGraph);
}

void SimpleQuestLoader::OnDestroyed() {
  // The end of a world has unloaded its graphs.
  rt::Ref<CentralQuestProcessor> processor = CentralQuestProcessor::GetInstanceMaybe();
  if (!questGraph || !processor || processor->GetGraph(questGraph->GetId()) != questGraph) return;
  processor->UnloadGraph(questGraph);
  for (const auto& other : rt::SceneManager::FindComponents<SimpleQuestLoader>())
    if (!other->IsEnding()) other->OnCreated();
}

}  // namespace Kestrum::Nimbo::SimWorld::Quests
