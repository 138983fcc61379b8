/*
 * Steps routines once a frame in the time of one node. The runner puts its own loop on that node,
 * and each Run walks the list of routines: it drops those whose owner is gone, lets pending waits
 * pass, and moves the others on to their next yield.
 */
#include "sub-apps/frwk/time/FRWKCoroutine.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "sub-apps/frwk/time/FRWKTime.h"
#include "sub-apps/frwk/time/TimeHandlers.h"

namespace Ferrowick {

FRWKCoroutine::FRWKCoroutine(rt::Ref<FRWKTime> time) : _time(std::move(time)) {
  rt::Ref<ITimeHandler> loop = _time->AddFrameLoop(this, {this, &FRWKCoroutine::Run});
  rt::Cast<TimeSystem::FRWKTimeHandlerBase>(loop)->__hidden__ = true;
}

rt::Ref<FRWKCoroutine::CoroutineID> FRWKCoroutine::Add(const rt::Ref<rt::Object>& refObj,
                                                       rt::Ref<rt::Enumerator> routine) {
  if (routine.IsNull()) throw rt::ArgumentNullException("routine");
  Owner owner(refObj);
  if (!owner.IsSupported()) rt::LogError("传入不支持的refObj,当前针对FRWKCoroutine的操作即将被移除释放");
  auto id = rt::New<CoroutineID>(refObj);
  // One added between runs skips the next run; one added during a walk does not. A destroyed
  // runner drops the routine but still returns an id.
  if (!GetDestroyed()) _datas.Add({id, std::move(owner), std::move(routine), !_datas.IsWalked()});
  return id;
}

void FRWKCoroutine::Remove(const rt::Ref<CoroutineID>& id) {
  _datas.Remove([&](const RoutineData& data) { return data.ID == id; });
}

void FRWKCoroutine::RemoveAll(const rt::Ref<rt::Object>& refObj) {
  if (!refObj.IsNull()) _datas.Remove([&](const RoutineData& data) { return data.owner.GetObject() == refObj; });
}

bool FRWKCoroutine::CheckNeedsWait(const rt::Ref<IYielder>& yielder, float t) {
  if (yielder.IsNull()) return false;
  yielder->Process(t);
  return yielder->GetKeepWaiting();
}

void FRWKCoroutine::Run(float t) {
  _datas.ForEach([&](RoutineData& data) {
    if (std::exchange(data.isNew, false)) return true;
    if (data.owner.IsDestroyed()) return false;
    try {
      return Step(data, t);
    } catch (...) {
      // Its next step comes all the same; a routine that failed by itself has none left.
      rt::LogException(std::current_exception());
      return true;
    }
  });
}

bool FRWKCoroutine::Step(RoutineData& data, float t) {
  // What it waits for may be a routine itself, and end this runner.
  if (CheckNeedsWait(data.Yielder, t) || GetDestroyed()) return true;
  // Waits that are over are used again by others.
  data.Yielder = nullptr;
  if (!data.Routine->MoveNext()) return false;
  // A result that cannot be converted throws here. As the Yielder is already empty, the next run
  // steps the routine on without a wait.
  data.Yielder = CoroutineResultConverter::ConvertResult(data.Routine->GetCurrent());
  return true;
}

void FRWKCoroutine::OnDispose() {
  _datas.Clear();
  // Emptying _time first means that a second call finds nothing to do. RemoveAll then takes the
  // runner's own loop off the node.
  if (auto time = std::exchange(_time, nullptr)) time->RemoveAll(this);
}

RT_CLASS(FRWKCoroutine, RT_BASES(SObjectInternal));

}  // namespace Ferrowick
