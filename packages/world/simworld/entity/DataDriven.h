#pragma once
#include "world/simworld/entity/ControllerConf.h"

namespace Kestrum::Nimbo::SimWorld {

// Gives records what they ask for, those below them too: see ControllerConf.h.
class DataDriven {
 public:
  // Passes on what a record throws.
  static void Analyze(const rt::Ref<SWEntity>& entity, const rt::Ref<rt::Object>& obj);
  // Makes the stage module that the record asks for, unless the stage has one of its type.
  static void Analyze(const rt::Ref<SimWorldStage>& stage, const rt::Ref<rt::Object>& obj);

  // Any record, whatever interface its reference has.
  template <class TOwner, class T>
  static void Analyze(const rt::Ref<TOwner>& owner, const rt::Ref<T>& record) {
    Analyze(owner, rt::Ref<rt::Object>(record.GetObject()));
  }
};

}  // namespace Kestrum::Nimbo::SimWorld
