#pragma once
#include "engine/scene/Behaviour.h"
#include "foundation/ks-brio/UnsafeGlobalTimer.h"

namespace Kestrum::Brio {

// Drives the global timers, from an object of its own below the GlobalObject.
class UnsafeGlobalTimerScript : public rt::Behaviour {
  RT_OBJECT(UnsafeGlobalTimerScript)
  struct Data {
    rt::Ref<UnsafeGlobalTimer::ID> id;
    bool isInterval;
    float timeout;  // 0: every frame
    rt::Action<> onTimer;
    float timeNow = 0;  // since it last fired
    bool isRemoved = false;
    int64_t addedInFrame = 0;
  };

  // Makes the host, and the GlobalObject above it, where they are missing.
  static rt::Ref<UnsafeGlobalTimerScript> GetInstance();
  // Drops every timer without calling it.
  static void Destroy();

  rt::Ref<UnsafeGlobalTimer::ID> Add(Data data);
  // Without a host there is nothing to remove.
  template <class F>
  static void RemoveWhere(F matches) {
    rt::Ref<UnsafeGlobalTimerScript> instance = _instance.Lock();
    if (!instance) return;
    for (auto& data : instance->_dataList) data->isRemoved = data->isRemoved || matches(*data);
  }

 protected:
  void OnFrame() override;

 private:
  static void Step(Data& data);

  static rt::WeakRef<UnsafeGlobalTimerScript> _instance;
  std::vector<std::unique_ptr<Data>> _dataList;
};

}  // namespace Kestrum::Brio
