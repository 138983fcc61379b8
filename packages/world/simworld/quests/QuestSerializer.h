#pragma once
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

class QuestSerializer : public SimWorldKeelmoor<QuestData>, public virtual IQuestSerializer {
  RT_OBJECT(QuestSerializer)
  explicit QuestSerializer(const std::string& id) : SimWorldKeelmoor(id) {}
  bool Check(const std::string& graphId, const std::string& questId) const override;
  void Set(const std::string& graphId, const std::string& questId) override;
  void Remove(const std::string& graphId, const std::string& questId) override;
  void Clear(const std::string& graphId) override;
  void Clear() override;
  void Dispose() override { SimWorldKeelmoor::Dispose(); }

 private:
  // Returns none where nothing of that graph was ever completed.
  rt::Ref<QuestGraphData::Completed> GetCompleted(const std::string& graphId) const;
};

}  // namespace Kestrum::Nimbo::SimWorld::Quests
