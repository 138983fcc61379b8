#include "foundation/core3d/back-job-system/BackgroundJobs.h"

#include <cmath>

#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"

namespace Kestrum::Zaziv::Core3D {
namespace {

using Waiter = rt::Ref<IBackgroundJobWaiter>;

constexpr float AverageSmoothFactor = 0.2f;
constexpr const char* kBeginCycle = "BeginCycleType";
constexpr const char* kEndCycle = "EndCycleType";
// Jobs that always ask for another turn as soon as they get one go on in the next frame after so many.
constexpr int kMaxPasses = 16;

bool _initialized = false;
float _desireFrameTime = 0;
float _averageFrameTime = 0;
std::optional<double> _beginTime;   // of the frame's cycle, between its first and its last step
std::vector<Waiter> _waiters;       // by priority, then in the order of asking
std::vector<Waiter> _waitersToAdd;  // since the last pass

void BeginCycle() {
  if (_initialized && !_beginTime) _beginTime = rt::Time::GetRealTime();
}

void UpdateAverageFrameTime(float frameTime) {
  if (_averageFrameTime <= 0) {
    _averageFrameTime = frameTime;
    return;
  }
  float a = std::pow(AverageSmoothFactor, frameTime / _desireFrameTime);
  _averageFrameTime = _averageFrameTime * a + (1 - a) * frameTime;
}

void SortIn(Waiter waiter) {
  auto isLower = [](int priority, const Waiter& other) { return other->GetPriority() < priority; };
  _waiters.insert(std::upper_bound(_waiters.begin(), _waiters.end(), waiter->GetPriority(), isLower), waiter);
}

bool HasEnded(const Waiter& waiter) { return waiter->GetTask().IsCompleted(); }

// Lets go on as many as fit into the frame. `lastStamp` is when the previous one had returned.
void RunPass(double& lastStamp) {
  std::erase_if(_waiters, HasEnded);
  for (Waiter& waiter : std::exchange(_waitersToAdd, {})) SortIn(std::move(waiter));

  // A job that goes on may end others, or everything: this walks a copy.
  std::vector<Waiter> waiters = _waiters;
  float usedTime = _averageFrameTime;
  for (const Waiter& waiter : waiters) {
    if (usedTime >= _desireFrameTime || !_initialized) break;
    if (HasEnded(waiter)) continue;
    waiter->SetComplete();
    double now = rt::Time::GetRealTime();
    usedTime += float(now - lastStamp);
    lastStamp = now;
  }
  for (const Waiter& waiter : waiters) {
    if (_initialized && !HasEnded(waiter)) waiter->CheckTimeout();
  }
  std::erase_if(_waiters, HasEnded);
}

void EndCycle() {
  if (!_initialized || !_beginTime) return;
  const double now = rt::Time::GetRealTime();
  float frameTime = float(now - *std::exchange(_beginTime, {}));
  if (rt::Application::Get().isEditor) frameTime = _desireFrameTime - 0.0001f;
  UpdateAverageFrameTime(frameTime);

  double lastStamp = now;
  int passes = 0;
  do RunPass(lastStamp);
  while (!_waitersToAdd.empty() && ++passes < kMaxPasses && lastStamp - now < _desireFrameTime);
}

}  // namespace

void BackgroundJobs::Initialize(float desireFPS) {
  if (std::exchange(_initialized, true)) return;
  UpdateTargetFPS(desireFPS);
  // The steps of an earlier time stay in the loop.
  rt::MainLoop::Remove(rt::MainLoop::kEarlyUpdate, kBeginCycle);
  rt::MainLoop::Remove(rt::MainLoop::kPostLateUpdate, kEndCycle);
  rt::MainLoop::AddFirst(rt::MainLoop::kEarlyUpdate, {kBeginCycle, &BeginCycle});
  rt::MainLoop::AddLast(rt::MainLoop::kPostLateUpdate, {kEndCycle, &EndCycle});
}

void BackgroundJobs::UpdateTargetFPS(float fps) { _desireFrameTime = 1 / fps; }

rt::Ref<IBackgroundJobWaiter> BackgroundJobs::Wait(float timeout, bool throwOnTimeout, rt::CancelToken token,
                                                   int priority) {
  BackgroundJobWaiter::Options options{.priority = priority};
  if (timeout > 0) {
    options.expireTime = rt::Time::GetAwakeTime() + timeout;
    options.throwOnTimeout = throwOnTimeout;
  }
  auto waiter = rt::New<BackgroundJobWaiter>(options, std::move(token));
  if (_initialized) _waitersToAdd.push_back(waiter);
  return waiter;
}

float BackgroundJobs::GetAverageFrameTime() { return _averageFrameTime; }

void BackgroundJobs::ClearEverything() {
  _initialized = false;
  _beginTime.reset();
  _waiters.clear();
  _waitersToAdd.clear();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  BackgroundJobs::ClearEverything();
  _averageFrameTime = 0;
});

}  // namespace Kestrum::Zaziv::Core3D
