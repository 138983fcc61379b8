#include "engine/tasks/Routine.h"

#include "engine/core/Describe.h"
#include "engine/tasks/ModuleFrames.h"

namespace rt {

const Type& TypeResolver<Routine>::Get() {
  static const Type type([] {
    // In boxes a routine is a reference to its frame.
    auto init = detail::MakeInit<Routine>(Kind::Ref, "Routine");
    init.ops.equals = [](const void* a, const void* b) {
      return *static_cast<const Routine*>(a) == *static_cast<const Routine*>(b);
    };
    init.container.element = &TypeOf<detail::RoutineFrame>;
    init.container.get = [](const void* routine) { return static_cast<const Routine*>(routine)->GetObject(); };
    init.container.set = [](void* routine, Object* object) {
      Ref<detail::RoutineFrame> frame = Cast<detail::RoutineFrame>(object);
      if (object && !frame) return false;
      *static_cast<Routine*>(routine) = Routine(std::move(frame));
      return true;
    };
    return init;
  }());
  return type;
}

namespace detail {

RoutinePromise::RoutinePromise(Object* self)
    : _self(self),
      _moduleFrame(TrackFrame(std::coroutine_handle<RoutinePromise>::from_promise(*this).address(), nullptr)) {}

RoutinePromise::~RoutinePromise() {
  if (_moduleFrame) UntrackFrame(_moduleFrame);
  if (_owner) _owner->_frame = nullptr;
}

Routine RoutinePromise::get_return_object() {
  Ref<RoutineFrame> owner = New<RoutineFrame>();
  owner->_frame = std::coroutine_handle<RoutinePromise>::from_promise(*this);
  _owner = owner.Get();
  if (_moduleFrame) SetSuspended(_moduleFrame, true);
  return Routine(std::move(owner));
}

RoutineFrame::~RoutineFrame() {
  if (_frame) _frame.destroy();
}

bool RoutineFrame::MoveNext() {
  if (!_frame) return false;
  if (_isRunning) throw InvalidOperationException("the routine is running already");
  // The step may drop the last reference from outside.
  Ref<RoutineFrame> self(this);
  ModuleFrame* moduleFrame = _frame.promise()._moduleFrame;
  if (moduleFrame) SetSuspended(moduleFrame, false);
  _current = nullptr;
  _isRunning = true;
  std::exception_ptr error;
  try {
    _frame.resume();
  } catch (...) {
    error = std::current_exception();
  }
  _isRunning = false;
  if (_frame.done())
    _frame.destroy();
  else if (moduleFrame)
    SetSuspended(moduleFrame, true);
  if (error) std::rethrow_exception(error);
  return static_cast<bool>(_frame);
}

}  // namespace detail

RT_CLASS(Enumerator);

}  // namespace rt
