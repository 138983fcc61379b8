#pragma once
#include "engine/core/LiveList.h"
#include "engine/scene/Behaviour.h"
#include "engine/tasks/CancelToken.h"

namespace Kestrum::Zaziv::Core3D {

// Calls back after a time, again and again, or every frame, for services that live as long as the app. Times are
// seconds of scaled time. An owner only serves to remove all that is its own; it is not kept alive.
//
//   uint32_t id = CoreTimer::AddInterval(this, {this, &Poller::Ask}, 3, true);
//   CoreTimer::Remove(id);   CoreTimer::RemoveAll(this);
class CoreTimer : public rt::Behaviour {
  RT_OBJECT(CoreTimer)
  using Owner = rt::Ref<rt::Object>;

  // These give the entry's id, or 0 when the token is already cancelled. Without a core object they throw.
  static uint32_t AddTimeout(rt::Action<> action, float timeout, rt::CancelToken token = {});
  static uint32_t AddTimeout(const Owner& refObj, rt::Action<> action, float timeout, rt::CancelToken token = {});
  // Run at start, it fires in the next frame for the first time.
  static uint32_t AddInterval(rt::Action<> action, float interval, bool runAtStart = false, rt::CancelToken token = {});
  static uint32_t AddInterval(const Owner& refObj, rt::Action<> action, float interval, bool runAtStart = false,
                              rt::CancelToken token = {});
  static uint32_t AddFrameLoop(rt::Action<> action, rt::CancelToken token = {});
  static uint32_t AddFrameLoop(const Owner& refObj, rt::Action<> action, rt::CancelToken token = {});

  static void Remove(uint32_t id);
  // The first that calls this.
  static void Remove(const rt::Action<>& action);
  static void RemoveAll(const Owner& refObj);

  // The one on the core object, added when there is none.
  static rt::Ref<CoreTimer> GetInstance();
  // The next use adds another one to the core object.
  static void ClearEverything() { m_Instance = nullptr; }

 protected:
  void OnFrame() override;
  void OnDestroyed() override;

 private:
  struct Timer {
    uint32_t id;
    float time;
    float interval;
    bool onlyOnce;
    rt::Action<> action;
    rt::WeakRef<rt::Object> target;
    rt::CancelToken token;
    int64_t addedInFrame;
    bool isLeaving = false;  // in the next frame

    bool IsDue();
    bool Step();  // false: it is over
  };
  static uint32_t Add(const Owner* refObj, Timer timer);
  // The first that matches. Returns false when none does.
  template <class F>
  static bool LetLeave(const F& matches);

  static inline rt::Ref<CoreTimer> m_Instance;
  static inline uint32_t s_ID = 0;
  rt::LiveList<Timer> m_Timers;
};

}  // namespace Kestrum::Zaziv::Core3D
