#pragma once
#include "engine/scene/Behaviour.h"
#include "sub-apps/frwk/time/FRWKTime.h"

namespace Ferrowick {

// Drives a root node with the engine's frames.
class FRWKTimeInstruct : public rt::Behaviour {
  RT_OBJECT(FRWKTimeInstruct)
 public:
  const rt::Ref<FRWKTime>& GetTarget() const { return _time; }

 protected:
  void OnFrame() override;
  void OnPhysicsStep() override;
  void OnLateFrame() override;

 private:
  rt::Ref<FRWKTime> _time = rt::New<FRWKTime>(nullptr, OperateMode::Instructed);
};

}  // namespace Ferrowick
