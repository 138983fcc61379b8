/*
 * Ends a waiter's task once, by completion, failure, timeout or cancellation. Each path uses a Try
 * call on the same task source, so the first outcome stands and later ones change nothing.
 */
#include "foundation/core3d/back-job-system/BackgroundJobWaiter.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"

namespace Kestrum::Zaziv::Core3D {

BackgroundJobWaiter::BackgroundJobWaiter(Options options, rt::CancelToken token)
    : OptionsData(options), _id(std::to_string(_guid++)), _token(std::move(token)) {
  // The task may outlive the waiter. The callback must not hold the token, whose source holds the callback.
  _registration = _token.Register([tcs = _tcs, weak = rt::WeakRef(this)] {
    // The waiter may be gone by now; its task is then cancelled with an empty token.
    const rt::Ref<BackgroundJobWaiter> self = weak.Lock();
    tcs.TrySetCancelled(self ? self->_token : rt::CancelToken());
  });
}

// The timeout counts from construction: 10 seconds at an awake time of 100 expire at 110. Here 0
// expires at the first check, unlike in BackgroundJobs::Wait.
BackgroundJobWaiter::BackgroundJobWaiter(float timeout, int priority, rt::CancelToken token)
    : BackgroundJobWaiter({.expireTime = rt::Time::GetAwakeTime() + timeout, .priority = priority}, std::move(token)) {}

void BackgroundJobWaiter::CheckTimeout() {
  if (rt::Time::GetAwakeTime() < OptionsData.expireTime) return;
  if (OptionsData.throwOnTimeout)
    SetFailed(std::make_exception_ptr(BackgroundJobTimeoutException()));
  else
    SetComplete();
}

void BackgroundJobWaiter::SetFailed(std::exception_ptr ex) {
  if (!ex) throw rt::ArgumentNullException("ex");
  _registration.Unregister();
  _tcs.TrySetError(std::move(ex));
}

void BackgroundJobWaiter::SetComplete() {
  _registration.Unregister();
  _tcs.TrySetResult(true);
}

RT_CLASS(IBackgroundJobWaiter);
RT_CLASS(BackgroundJobWaiter, RT_BASES(IBackgroundJobWaiter));

}  // namespace Kestrum::Zaziv::Core3D
