#pragma once
#include <atomic>

namespace ZQV::Defaults {

// An end that several threads may bring about, and that comes once: who claims it first prepares the outcome, then
// publishes it.
class SingleEnd {
 public:
  bool TryClaim() {
    int open = Open;
    return _state.compare_exchange_strong(open, Claimed);
  }
  void Publish() {
    _state = Published;
    _state.notify_all();
  }
  bool IsPublished() const { return _state == Published; }
  // Blocks until the end is published. Whoever failed to claim the end calls this.
  void Await() const {
    while (!IsPublished()) _state.wait(Claimed);
  }

 private:
  enum { Open, Claimed, Published };
  std::atomic<int> _state{Open};
};

}  // namespace ZQV::Defaults
