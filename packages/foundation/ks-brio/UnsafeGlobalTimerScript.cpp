#include "foundation/ks-brio/UnsafeGlobalTimerScript.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/TakeOut.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Time.h"
#include "foundation/ks-brio/GlobalObject.h"

namespace Kestrum::Brio {

// Timers that always add another without delay go on in the next frame after so many.
constexpr int kMaxRounds = 16;

rt::WeakRef<UnsafeGlobalTimerScript> UnsafeGlobalTimerScript::_instance;

rt::Ref<UnsafeGlobalTimerScript> UnsafeGlobalTimerScript::GetInstance() {
  if (auto instance = _instance.Lock()) return instance;
  GlobalObject::Initialize();
  auto host = rt::New<rt::SceneObject>("[UnsafeGlobalTimerScript]");
  host->GetTransform()->SetParent(GlobalObject::GetIns()->GetTransform());
  auto instance = host->AddComponent<UnsafeGlobalTimerScript>();
  _instance = instance;
  return instance;
}

void UnsafeGlobalTimerScript::Destroy() {
  if (auto instance = _instance.Lock()) instance->GetSceneObject()->DestroyImmediate();
  _instance = nullptr;
}

rt::Ref<UnsafeGlobalTimer::ID> UnsafeGlobalTimerScript::Add(Data data) {
  data.addedInFrame = rt::Time::GetFrameCount();
  return _dataList.emplace_back(std::make_unique<Data>(std::move(data)))->id;
}

void UnsafeGlobalTimerScript::OnFrame() {
  rt::Ref<UnsafeGlobalTimerScript> self(this);
  rt::TakeOut(_dataList, [](const auto& data) { return data->isRemoved; });
  // Timers that others add have their turn in the next round. One of them may end this very host.
  size_t i = 0;
  for (int round = 0; round < kMaxRounds && i < _dataList.size(); ++round) {
    for (const size_t end = _dataList.size(); i < end && !IsDestroyed(); ++i) Step(*_dataList[i]);
  }
}

void UnsafeGlobalTimerScript::Step(Data& data) {
  if (data.isRemoved) return;
  if (data.timeout > 0) {
    // The time of this frame had passed before it came.
    if (data.addedInFrame == rt::Time::GetFrameCount()) return;
    data.timeNow += rt::Time::GetDeltaTime();
    if (!(data.timeNow > data.timeout)) return;
    data.timeNow = std::fmod(data.timeNow, data.timeout);
  }
  data.onTimer();
  // Not reached by one that failed: it fires again.
  if (!data.isInterval) data.isRemoved = true;
}

}  // namespace Kestrum::Brio

RT_CLASS(Kestrum::Brio::UnsafeGlobalTimerScript, RT_BASES(rt::Behaviour));
