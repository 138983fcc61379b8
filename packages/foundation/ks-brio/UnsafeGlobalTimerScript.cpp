#include "foundation/ks-brio/UnsafeGlobalTimerScript.h"

#include <cmath>

#include "engine/core/Describe.h"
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

// Returns false for one that has fired for the last time. One that fails stays: it fires again.
static bool Step(UnsafeGlobalTimerScript::Data& data) {
  if (data.timeout > 0) {
    // The time of this frame had passed before it came.
    if (data.addedInFrame == rt::Time::GetFrameCount()) return true;
    data.timeNow += rt::Time::GetDeltaTime();
    if (!(data.timeNow > data.timeout)) return true;
    data.timeNow = std::fmod(data.timeNow, data.timeout);
  }
  data.onTimer();
  return data.isInterval;
}

void UnsafeGlobalTimerScript::OnFrame() { _dataList.ForEach(&Step, kMaxRounds); }

RT_CLASS(UnsafeGlobalTimerScript, RT_BASES(rt::Behaviour));

}  // namespace Kestrum::Brio
