#pragma once
#include "world/simworld/automations/EntityActionProcessor.h"

namespace Kestrum::Nimbo::SimWorld::Test {

// An action that only writes itself down, and then does what the test has asked for.
class NoteActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(NoteActionConf)
  std::string note;
};

class NoteActionPU : public EntityActionProcessUnitBase<NoteActionConf> {
 public:
  RT_LOCAL_OBJECT(NoteActionPU, EntityActionProcessUnitBase<NoteActionConf>)
  // Enters itself at the world's processor.
  static rt::Ref<NoteActionPU> Install() {
    auto unit = rt::New<NoteActionPU>();
    EntityActionProcessor::GetInstance()->AddUnit(NoteActionConf::StaticType(), unit);
    return unit;
  }
  void Process(rt::Ref<SWEntity> entity, rt::Ref<NoteActionConf> conf) override {
    notes.push_back(conf->note);
    if (auto act = acts.find(conf->note); act != acts.end()) act->second(entity);
  }

  std::vector<std::string> notes;
  std::map<std::string, std::function<void(const rt::Ref<SWEntity>&)>> acts;
};

// An entity's list of actions, as content text.
std::string Notes(const std::string& field, const std::vector<std::string>& notes, int indent);

}  // namespace Kestrum::Nimbo::SimWorld::Test
