#pragma once
#include "engine/core/Delegate.h"

namespace Kestrum::Brio {

// Timers on the frame loop, in scaled time. Unsafe because none is tied to the life of an object: it runs until it has
// fired, or until somebody removes it. Callers group theirs under a key object and remove them together.
//
//   UnsafeGlobalTimer::AddInterval(this, {this, &Clock::OnSecond}, 1, false);
//   UnsafeGlobalTimer::RemoveAll(this);
class UnsafeGlobalTimer {
 public:
  // One timer.
  class ID : public rt::Object {
    RT_LOCAL_OBJECT(ID)
    explicit ID(rt::Ref<rt::Object> refObj) : RefObj(std::move(refObj)) {}
    const rt::Ref<rt::Object> RefObj;
  };

  // Once, in the first frame that lies more than `timeout` seconds ahead.
  static rt::Ref<ID> AddTimeout(const rt::Ref<rt::Object>& refObj, rt::Action<> action, float timeout);
  // At most once a frame; what goes beyond a whole interval counts towards the next.
  static rt::Ref<ID> AddInterval(const rt::Ref<rt::Object>& refObj, rt::Action<> action, float interval,
                                 bool runAtStart);
  static rt::Ref<ID> AddFrameLoop(const rt::Ref<rt::Object>& refObj, rt::Action<> action);

  // Removed timers do not fire any more, not even later in the same frame.
  static void RemoveAll(const rt::Ref<rt::Object>& refObj);
  static void Remove(const rt::Ref<ID>& id);
  static void Remove(const rt::Action<>& action);
};

}  // namespace Kestrum::Brio
