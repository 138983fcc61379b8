#include "engine/tasks/Routine.h"

#include "engine/core/Describe.h"
#include "engine/tasks/ModuleFrames.h"

namespace rt {

const Type& TypeResolver<Routine>::Get() {
  // In boxes a routine is a reference to its frame.
  static const Type type(detail::MakeHolderInit<Routine, detail::RoutineFrame>(Kind::Ref, "Routine"));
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
