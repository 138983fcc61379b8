#include "foundation/ks-brio/UnsafeGlobalTimerScript.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Time.h"
#include "foundation/ks-brio/GlobalObject.h"

namespace Kestrum::Brio {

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
  return _dataList.emplace_back(std::make_unique<Data>(std::move(data)))->id;
}

void UnsafeGlobalTimerScript::OnFrame() {
  Purge();
  rt::Ref<UnsafeGlobalTimerScript> self(this);
  // Timers that are added by others on the way get their turn too. One of them may end this very host.
  for (size_t i = 0; i < _dataList.size() && !IsDestroyed(); ++i) {
    Data& data = *_dataList[i];
    if (data.isRemoved) continue;
    if (data.timeout > 0) {
      data.timeNow += rt::Time::GetDeltaTime();
      if (!(data.timeNow > data.timeout)) continue;
      data.timeNow = std::fmod(data.timeNow, data.timeout);
    }
    data.onTimer();
    // Not reached by one that failed: it fires again.
    if (!data.isInterval) data.isRemoved = true;
  }
}

void UnsafeGlobalTimerScript::Purge() {
  // What dies with a timer may add others, so it dies after the list is whole again.
  std::vector<std::unique_ptr<Data>> gone;
  for (auto& data : _dataList) {
    if (data->isRemoved) gone.push_back(std::move(data));
  }
  if (!gone.empty()) std::erase(_dataList, nullptr);
}

}  // namespace Kestrum::Brio

RT_CLASS(Kestrum::Brio::UnsafeGlobalTimerScript, RT_BASES(rt::Behaviour));
