/*
 * Queuing a job posts one delayed turn to the main thread, and a turn that leaves work behind
 * schedules the next.
 */
#include "saving/keelmoor/DefaultAsyncIOImpl.h"

#include "engine/tasks/Delay.h"

namespace Keelmoor::DefaultImpl {

void DefaultAsyncIOImpl::AfterQueueJob() {
  if (!_isScheduled.exchange(true)) rt::PostToMainThread([self = rt::Ref(this)] { self->RunJobsThreaded().Forget(); });
}

rt::Task<> DefaultAsyncIOImpl::RunJobsThreaded() {
  co_await rt::Delay(RunInternalInMs / 1000.0, rt::Clock::Unscaled);
  // Is cleared before the turn, so that a job queued during it schedules another.
  _isScheduled = false;
  Step();
  if (!IsIdle()) AfterQueueJob();
}

}  // namespace Keelmoor::DefaultImpl
