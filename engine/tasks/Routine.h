#pragma once
#include "engine/core/Box.h"
#include "engine/tasks/Task.h"

namespace rt {

// Something that is done step by step. MoveNext() does one and is false once there is none left; GetCurrent() tells
// what the step gave, for a routine what to wait for before the next one.
class Enumerator : public Interface {
 public:
  RT_INTERFACE(Enumerator)
  virtual bool MoveNext() = 0;
  virtual const Box& GetCurrent() const = 0;
};

namespace detail {

class RoutinePromise;

// A routine's own frame. Everybody who holds it may step it.
class RoutineFrame : public Object, public Enumerator {
  RT_LOCAL_OBJECT(RoutineFrame, Enumerator)
  ~RoutineFrame() override;
  bool MoveNext() override;
  const Box& GetCurrent() const override { return _current; }

 private:
  friend class RoutinePromise;
  std::coroutine_handle<RoutinePromise> _frame;
  bool _isRunning = false;
  Box _current;
};

}  // namespace detail

// Behaviour written step by step. It runs only when it is stepped, as a RoutineRunner does with the frames:
//
//   Routine Blink(int times) { for (int i = 0; i < times; ++i) co_yield WaitSeconds(0.5); }
//
// It yields what to wait for: null for one frame, one of the waits in engine/tasks/Waits.h, an AsyncOperation, another
// routine. Parameters are values, as those of tasks, and the object of a member routine is kept alive.
class Routine {
 public:
  Routine() = default;
  Routine(std::nullptr_t) {}
  explicit Routine(Ref<detail::RoutineFrame> frame) : _frame(std::move(frame)) {}
  operator Ref<Enumerator>() const { return _frame; }
  explicit operator bool() const { return !_frame.IsNull(); }
  bool operator==(const Routine&) const = default;

  bool MoveNext() const { return _frame->MoveNext(); }
  const Box& GetCurrent() const { return _frame->GetCurrent(); }
  // Boxes handle it as a reference.
  Object* GetObject() const { return _frame.GetObject(); }
  bool IsNull() const { return _frame.IsNull(); }

 private:
  Ref<detail::RoutineFrame> _frame;
};

template <>
struct TypeResolver<Routine> {
  static const Type& Get();
};

namespace detail {

class RoutinePromise {
 public:
  RoutinePromise() : RoutinePromise(nullptr) {}
  template <class First, class... Rest>
    requires(!std::is_same_v<First, Object* const>)
  explicit RoutinePromise(First& first, Rest&...) : RoutinePromise(SelfOf(first)) {}
  ~RoutinePromise();

  Routine get_return_object();
  std::suspend_always initial_suspend() noexcept { return {}; }
  std::suspend_always final_suspend() noexcept { return {}; }
  std::suspend_always yield_value(Box value) {
    _owner->_current = std::move(value);
    return {};
  }
  void return_void() {}
  void unhandled_exception() { throw; }
  // What a routine waits for is yielded: it may be stepped by others than the frame loop.
  void await_transform(auto&&) = delete;

 private:
  friend class RoutineFrame;
  explicit RoutinePromise(Object* self);

  RoutineFrame* _owner = nullptr;
  Ref<Object> _self;
  ModuleFrame* _moduleFrame;
};

}  // namespace detail
}  // namespace rt

template <class... A>
struct std::coroutine_traits<rt::Routine, A...> {
  static_assert(rt::detail::areSafeParameters<A...>,
                "a routine outlives its caller's variables: take values instead of references and views, and make "
                "member routines in objects alone");
  using promise_type = typename rt::detail::PromiseFor<rt::detail::RoutinePromise, A...>::type;
};
