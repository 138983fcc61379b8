#pragma once
#include <coroutine>

// How suspended code hangs on what it waits for. The links lie in the coroutines' own frames, so waiting allocates
// nothing, and a frame that is destroyed while it waits takes itself out.
namespace rt::detail {

// A place in a ring.
class Link {
 public:
  Link() = default;
  Link(const Link&) = delete;
  ~Link() { Leave(); }

  bool IsAlone() const { return _next == this; }
  Link* GetNext() const { return _next; }
  void Leave() {
    _next->_previous = _previous;
    _previous->_next = _next;
    _next = _previous = this;
  }
  void JoinBefore(Link& place) {
    Leave();
    _next = &place;
    _previous = place._previous;
    _previous->_next = place._previous = this;
  }
  // Takes over everything that hangs on another ring's head.
  void TakeAll(Link& head) {
    if (head.IsAlone()) return;
    JoinBefore(head);
    head.Leave();
  }

 private:
  Link* _next = this;
  Link* _previous = this;
};

// Kept for each coroutine whose code can be unloaded, and for no other.
struct ModuleFrame;
void SetSuspended(ModuleFrame* frame, bool suspended);
void UntrackFrame(ModuleFrame* frame);

// One suspended coroutine.
class Waiter : public Link {
 public:
  template <class P>
  void Suspend(std::coroutine_handle<P> frame) {
    _frame = frame;
    if constexpr (requires { frame.promise().moduleFrame; }) {
      if (ModuleFrame* moduleFrame = frame.promise().moduleFrame) [[unlikely]]
        SetSuspended(_moduleFrame = moduleFrame, true);
    }
  }
  // Takes the coroutine off its ring; the caller resumes it.
  std::coroutine_handle<> Release() {
    Leave();
    if (_moduleFrame) [[unlikely]]
      SetSuspended(_moduleFrame, false);
    return _frame;
  }

 private:
  std::coroutine_handle<> _frame;
  ModuleFrame* _moduleFrame = nullptr;
};

}  // namespace rt::detail
