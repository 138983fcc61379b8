#include "foundation/core3d/back-job-system/BackgroundJobWaiter.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Time.h"

namespace Kestrum::Zaziv::Core3D {

BackgroundJobWaiter::BackgroundJobWaiter(Options options, rt::CancelToken token)
    : OptionsData(options), _id(std::to_string(_guid++)), _token(std::move(token)) {
  _registration = _token.Register({rt::WeakRef(this), &BackgroundJobWaiter::OnCancelled});
}

BackgroundJobWaiter::BackgroundJobWaiter(float timeout, int priority, rt::CancelToken token)
    : BackgroundJobWaiter({.expireTime = rt::Time::GetRealTime() + timeout, .priority = priority}, std::move(token)) {}

void BackgroundJobWaiter::CheckTimeout() {
  if (rt::Time::GetRealTime() < OptionsData.expireTime) return;
  if (OptionsData.throwOnTimeout)
    SetFailed(std::make_exception_ptr(BackgroundJobTimeoutException()));
  else
    SetComplete();
}

void BackgroundJobWaiter::SetFailed(std::exception_ptr ex) {
  if (!ex) throw rt::ArgumentNullException("ex");
  _tcs.TrySetError(std::move(ex));
}

void BackgroundJobWaiter::OnCancelled() { _tcs.TrySetCancelled(_token); }

}  // namespace Kestrum::Zaziv::Core3D

RT_CLASS(Kestrum::Zaziv::Core3D::IBackgroundJobWaiter);
RT_CLASS(Kestrum::Zaziv::Core3D::BackgroundJobWaiter, RT_BASES(Kestrum::Zaziv::Core3D::IBackgroundJobWaiter));
