#pragma once
#include <atomic>

#include "engine/core/ThreadSafeEvent.h"
#include "services/zqv/IYieldableAndAwaitable.h"

namespace ZQV {

// An operation with the interfaces I that ends once, on whatever thread. Handlers that come later are neither called
// nor kept.
template <class... I>
class Pending : public rt::Object, public I... {
 public:
  void AddComplete(rt::Action<> handler) override {
    if (!_isDone) _complete.Add(std::move(handler));
  }
  void RemoveComplete(const rt::Action<>& handler) override { _complete.Remove(handler); }
  bool IsDone() const override { return _isDone; }
  rt::Object& AsObject() override { return *this; }

 protected:
  // Stores the outcome, then tells those who wait. Only the first call does anything.
  template <class F>
  void End(const F& storeOutcome) {
    if (_isEnding.exchange(true)) return;
    const rt::Ref<rt::Object> self(this);  // a listener may let go of it
    storeOutcome();
    // From here on everybody may read the outcome.
    _isDone = true;
    _complete.Raise();
    _complete.Clear();
  }
  void End() {
    End([] {});
  }

 private:
  std::atomic<bool> _isEnding = false, _isDone = false;
  rt::ThreadSafeEvent<> _complete;
};

}  // namespace ZQV
