#pragma once
#include "foundation/core3d/back-job-system/BackgroundJobWaiter.h"

namespace Kestrum::Zaziv::Core3D {

// Puts work off until a frame has time to spare. At the end of each frame it compares how long frames are busy,
// smoothed, with the target, and lets go on as many jobs as fit into the rest, those of a higher priority first.
//
//   co_await BackgroundJobs::Wait(10, token);     after 10 seconds it goes on in any case
//   ShowBanner();
class BackgroundJobs {
 public:
  static void Initialize(float desireFPS);
  static void UpdateTargetFPS(float fps);

  // With a timeout of 0 or less it waits for as long as it takes. When time is up it goes on, or throws a
  // BackgroundJobTimeoutException if asked to. Main thread only.
  static rt::Ref<IBackgroundJobWaiter> Wait(float timeout, bool throwOnTimeout, rt::CancelToken token,
                                            int priority = 0);
  static rt::Ref<IBackgroundJobWaiter> Wait(float timeout, rt::CancelToken token, int priority = 0) {
    return Wait(timeout, false, std::move(token), priority);
  }

  // Seconds that a frame is busy.
  static float GetAverageFrameTime();
  // Who still waits only hears of his token from now on.
  static void ClearEverything();
};

}  // namespace Kestrum::Zaziv::Core3D
