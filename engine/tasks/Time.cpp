#include "engine/tasks/Time.h"

#include <chrono>
#include <mutex>
#include <optional>
#include <thread>

#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"
#include "engine/tasks/FullFrameRate.h"
#include "engine/tasks/PausedClocks.h"

namespace rt {
namespace {

constexpr int kFullFrameRate = 60;

// The main thread writes, and any thread may read.
template <class T>
class Shared {
 public:
  Shared(T value) : _value(value) {}
  Shared(const Shared& other) : _value(T(other)) {}
  Shared& operator=(const Shared& other) {
    _value.store(other, std::memory_order_relaxed);
    return *this;
  }
  operator T() const { return _value.load(std::memory_order_relaxed); }

 private:
  std::atomic<T> _value;
};

struct Clocks {
  Shared<float> deltaTime = 0;
  Shared<float> unscaledDeltaTime = 0;
  Shared<float> smoothDeltaTime = 0;
  Shared<double> time = 0;
  Shared<double> unscaledTime = 0;
  Shared<double> sceneLoadTime = 0;
  Shared<double> physicsTime = 0;
  Shared<int64_t> frameCount = 0;
  Shared<bool> inPhysicsStep = false;

  Shared<float> timeScale = 1;
  Shared<float> physicsStep = 0.02f;
  Shared<float> maximumDeltaTime = 0.33333334f;
  Shared<int> targetFrameRate = 0;
  Shared<int> captureFrameRate = 0;
  Shared<double> frameStart = 0;
};
Clocks clocks;

const std::chrono::steady_clock::time_point processStart = std::chrono::steady_clock::now();
std::atomic<bool> isManual{false};
std::atomic<double> manualTime{0};
int fullRateHolders = 0;

// The time in the background: all of the past, and since when the app is there now.
struct Background {
  double past = 0;
  std::optional<double> since;
};
Background background;
std::mutex backgroundLock;

// The frame rate stays: it is the host's between games, and each start sets it.
const StateReset gameReset([] {
  const Clocks usual;
  clocks.timeScale = usual.timeScale;
  clocks.physicsStep = usual.physicsStep;
  clocks.maximumDeltaTime = usual.maximumDeltaTime;
  clocks.captureFrameRate = usual.captureFrameRate;
});

void RequirePositive(float value, const char* name) {
  if (!(value > 0)) throw ArgumentOutOfRangeException(name);
}

}  // namespace

float Time::GetDeltaTime() { return clocks.inPhysicsStep ? clocks.physicsStep : clocks.deltaTime; }
float Time::GetUnscaledDeltaTime() { return clocks.unscaledDeltaTime; }
float Time::GetSmoothDeltaTime() { return clocks.smoothDeltaTime; }
double Time::GetTime() { return clocks.inPhysicsStep ? clocks.physicsTime : clocks.time; }
double Time::GetUnscaledTime() { return clocks.unscaledTime; }
double Time::GetTimeSinceSceneLoad() { return clocks.time - clocks.sceneLoadTime; }
int64_t Time::GetFrameCount() { return clocks.frameCount; }
double Time::GetRealTime() {
  if (isManual) return manualTime;
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - processStart).count();
}

double Time::GetAwakeTime() {
  std::lock_guard guard(backgroundLock);
  return background.since.value_or(GetRealTime()) - background.past;
}

static constexpr float kLargestTimeScale = 100;
float Time::GetTimeScale() { return clocks.timeScale; }
void Time::SetTimeScale(float scale) {
  // Beyond that a frame would hold more physics steps than it can take.
  if (!(scale >= 0 && scale <= kLargestTimeScale)) throw ArgumentOutOfRangeException("timeScale");
  clocks.timeScale = scale;
}
float Time::GetPhysicsStep() { return clocks.physicsStep; }
void Time::SetPhysicsStep(float seconds) {
  RequirePositive(seconds, "physicsStep");
  clocks.physicsStep = seconds;
}
float Time::GetMaximumDeltaTime() { return clocks.maximumDeltaTime; }
void Time::SetMaximumDeltaTime(float seconds) {
  RequirePositive(seconds, "maximumDeltaTime");
  clocks.maximumDeltaTime = seconds;
}
int Time::GetTargetFrameRate() { return clocks.targetFrameRate; }
void Time::SetTargetFrameRate(int rate) { clocks.targetFrameRate = rate; }
int Time::GetCaptureFrameRate() { return clocks.captureFrameRate; }
void Time::SetCaptureFrameRate(int rate) { clocks.captureFrameRate = rate; }

void detail::SetClocksPaused(bool paused) {
  std::lock_guard guard(backgroundLock);
  if (paused == background.since.has_value()) return;
  const double now = Time::GetRealTime();
  if (paused) {
    background.since = now;
    return;
  }
  const double since = *std::exchange(background.since, std::nullopt);
  background.past += now - since;
  clocks.frameStart = clocks.frameStart + now - std::max<double>(since, clocks.frameStart);
}

FullFrameRate::FullFrameRate() { ++fullRateHolders; }
FullFrameRate::~FullFrameRate() { --fullRateHolders; }

void Time::MarkSceneLoaded() { clocks.sceneLoadTime = clocks.time; }

void Time::UseManualClock(bool on) {
  manualTime = GetRealTime();
  isManual = on;
  clocks.frameStart = GetRealTime();
}
void Time::MoveManualClock(double seconds) { manualTime = manualTime + seconds; }

void Time::Reset() {
  std::lock_guard guard(backgroundLock);
  background = {};
  clocks = {};
  clocks.frameStart = GetRealTime();
}

void Time::BeginFrame() {
  double now = GetRealTime();
  if (int rate = clocks.targetFrameRate; rate > 0 && !isManual) {
    if (fullRateHolders > 0) rate = std::max(rate, kFullFrameRate);
    double early = clocks.frameStart + 1.0 / rate - now;
    if (early > 0) std::this_thread::sleep_for(std::chrono::duration<double>(early));
    now = GetRealTime();
  }
  double passed = now - clocks.frameStart;
  clocks.frameStart = now;
  if (clocks.captureFrameRate > 0) passed = 1.0 / clocks.captureFrameRate;
  double scaled = std::min(passed, static_cast<double>(clocks.maximumDeltaTime)) * clocks.timeScale;
  clocks.unscaledTime = clocks.unscaledTime + passed;
  clocks.unscaledDeltaTime = static_cast<float>(passed);
  clocks.time = clocks.time + scaled;
  clocks.deltaTime = static_cast<float>(scaled);
  clocks.frameCount = clocks.frameCount + 1;
  float weight = clocks.frameCount == 1 ? 1.0f : 0.2f;
  clocks.smoothDeltaTime = clocks.smoothDeltaTime * (1 - weight) + clocks.deltaTime * weight;
}

bool Time::BeginPhysicsStep() {
  double next = clocks.physicsTime + clocks.physicsStep;
  clocks.inPhysicsStep = next <= clocks.time + kTolerance;
  if (clocks.inPhysicsStep) clocks.physicsTime = next;
  return clocks.inPhysicsStep;
}

}  // namespace rt
