#pragma once
#include "engine/core/LiveList.h"
#include "engine/tasks/Routine.h"
#include "sub-apps/frwk/objects/Owner.h"
#include "sub-apps/frwk/objects/SObject.h"
#include "sub-apps/frwk/time/Yielder.h"

namespace Ferrowick {

class FRWKTime;

// Steps routines in the time of one node, each until it ends or its owner is destroyed:
//
//   rt::Routine Lamp::Blink() { for (;;) { co_yield Coro::Wait(0.5f); Toggle(); } }
//   runner->Add(lamp, lamp->Blink());
class FRWKCoroutine : public SObjectInternal {
  RT_OBJECT(FRWKCoroutine)
 public:
  // Stands for one routine.
  class CoroutineID : public rt::Object {
    RT_LOCAL_OBJECT(CoroutineID)
   public:
    explicit CoroutineID(const rt::Ref<rt::Object>& owner) : refObj(owner) {}
    const rt::WeakRef<rt::Object> refObj;
  };

  explicit FRWKCoroutine(rt::Ref<FRWKTime> time);

  // Its first step comes in the run after the next one.
  rt::Ref<CoroutineID> Add(const rt::Ref<rt::Object>& refObj, rt::Ref<rt::Enumerator> routine);
  void Remove(const rt::Ref<CoroutineID>& id);
  void RemoveAll(const rt::Ref<rt::Object>& refObj);

  // Lets `t` seconds of a wait pass, and tells whether it goes on. There may be none.
  static bool CheckNeedsWait(const rt::Ref<IYielder>& yielder, float t);

 protected:
  void OnDispose() override;

 private:
  struct RoutineData {
    rt::Ref<CoroutineID> ID;
    Owner owner;
    rt::Ref<rt::Enumerator> Routine;
    bool isNew;  // it lets one run pass
    rt::Ref<IYielder> Yielder = nullptr;
  };
  void Run(float t);
  // Advances the routine, unless it is still waiting. Returns false when it has ended.
  bool Step(RoutineData& data, float t);

  rt::Ref<FRWKTime> _time;
  rt::LiveList<RoutineData> _datas;
};

}  // namespace Ferrowick
