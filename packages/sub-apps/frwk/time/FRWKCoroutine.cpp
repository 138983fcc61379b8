#include "sub-apps/frwk/time/FRWKCoroutine.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/TakeOut.h"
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
  if (!GetDestroyed()) _appends.push_back({id, std::move(owner), std::move(routine)});
  return id;
}

template <class F>
void FRWKCoroutine::Erase(F matches) {
  for (auto* list : {&_datas, &_appends}) {
    for (RoutineData& data : *list) {
      if (!matches(data)) continue;
      data.IsErased = true;
      _eraseds.push_back(data.ID);
    }
  }
}

void FRWKCoroutine::Remove(const rt::Ref<CoroutineID>& id) {
  if (!id.IsNull()) Erase([&](RoutineData& data) { return data.ID == id; });
}

void FRWKCoroutine::RemoveAll(const rt::Ref<rt::Object>& refObj) {
  if (!refObj.IsNull()) Erase([&](RoutineData& data) { return data.owner.GetObject() == refObj; });
}

bool FRWKCoroutine::CheckNeedsWait(const rt::Ref<IYielder>& yielder, float t) {
  if (yielder.IsNull()) return false;
  yielder->Process(t);
  return yielder->GetKeepWaiting();
}

void FRWKCoroutine::Run(float t) {
  DropErased();
  // The list only grows while it is walked; when the runner is disposed it is empty.
  for (size_t i = 0; i < _datas.size(); ++i) {
    if (_datas[i].IsErased) continue;
    bool goesOn = !_datas[i].owner.IsDestroyed();
    try {
      goesOn = goesOn && Step(i, t);
    } catch (...) {
      // Its next step comes all the same; a routine that failed by itself has none left.
      rt::LogException(std::current_exception());
    }
    if (GetDestroyed()) return;
    if (!goesOn) _eraseds.push_back(_datas[i].ID);
  }
  std::move(_appends.begin(), _appends.end(), std::back_inserter(_datas));
  _appends.clear();
}

bool FRWKCoroutine::Step(size_t index, float t) {
  // What it waits for may be a routine itself, and end this runner.
  if (CheckNeedsWait(rt::Ref(_datas[index].Yielder), t) || GetDestroyed()) return true;
  // Waits that are over are used again by others.
  rt::Ref<rt::Enumerator> routine = _datas[index].Routine;
  _datas[index].Yielder = nullptr;
  if (!routine->MoveNext()) return false;
  if (GetDestroyed()) return true;
  _datas[index].Yielder = CoroutineResultConverter::ConvertResult(routine->GetCurrent());
  return true;
}

void FRWKCoroutine::DropErased() {
  if (_eraseds.empty()) return;
  std::vector<rt::Ref<CoroutineID>> erased;
  erased.swap(_eraseds);
  auto isErased = [&](const RoutineData& data) {
    return std::find(erased.begin(), erased.end(), data.ID) != erased.end();
  };
  // Both lists are whole before any routine ends.
  auto active = rt::TakeOut(_datas, isErased);
  auto pending = rt::TakeOut(_appends, isErased);
}

void FRWKCoroutine::OnDispose() {
  std::vector<RoutineData> datas, appends;
  datas.swap(_datas);
  appends.swap(_appends);
  _eraseds.clear();
  if (auto time = std::exchange(_time, nullptr)) time->RemoveAll(this);
}

}  // namespace Ferrowick

RT_CLASS(Ferrowick::FRWKCoroutine, RT_BASES(Ferrowick::SObjectInternal));
