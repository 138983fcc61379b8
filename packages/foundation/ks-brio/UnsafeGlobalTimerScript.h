#pragma once
#include "engine/core/LiveList.h"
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
    float timeNow;  // since it last fired
    int64_t addedInFrame;
  };

  // Makes the host, and the GlobalObject above it, where they are missing.
  static rt::Ref<UnsafeGlobalTimerScript> GetInstance();
  // Drops every timer without calling it.
  static void Destroy();

  void Add(Data data) { _dataList.Add(std::move(data)); }
  // Without a host there is nothing to remove.
  template <class F>
  static void RemoveWhere(const F& matches) {
    if (rt::Ref<UnsafeGlobalTimerScript> instance = _instance.Lock()) instance->_dataList.Remove(matches);
  }

 protected:
  void OnFrame() override;
  void OnDestroyed() override { _dataList.Clear(); }

 private:
  static rt::WeakRef<UnsafeGlobalTimerScript> _instance;
  rt::LiveList<Data> _dataList;
};

}  // namespace Kestrum::Brio
