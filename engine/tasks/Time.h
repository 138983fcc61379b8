#pragma once
#include <cstdint>

namespace rt {

// The clocks of the frame loop, in seconds. All but the real time stand still during a frame. Inside a physics step
// the frame time and the scaled time are those of the step.
class Time {
 public:
  // How long the last frame took: scaled and limited by the longest frame time; as it was.
  static float GetDeltaTime();
  static float GetUnscaledDeltaTime();
  static float GetSmoothDeltaTime();
  // Since the start, or the last Reset().
  static double GetTime();
  static double GetUnscaledTime();
  // Moves on within a frame.
  static double GetRealTime();
  // The real time without what the app has spent in the background, where nothing can be done: whoever waits for an
  // answer counts by it. From any thread.
  static double GetAwakeTime();
  static double GetTimeSinceSceneLoad();
  static int64_t GetFrameCount();

  // 0 stands still, 1 is real speed. Negative ones throw ArgumentOutOfRangeException.
  static float GetTimeScale();
  static void SetTimeScale(float scale);
  static float GetPhysicsStep();
  static void SetPhysicsStep(float seconds);
  // Longer frames count as this long in scaled time, 0.33333334 at first.
  static float GetMaximumDeltaTime();
  static void SetMaximumDeltaTime(float seconds);
  // The loop waits between frames so as not to run faster; 0 or less: as fast as it can.
  static int GetTargetFrameRate();
  static void SetTargetFrameRate(int rate);
  // Every frame then takes exactly 1 / rate, however long it really took, so that films can be recorded; 0: off.
  static int GetCaptureFrameRate();
  static void SetCaptureFrameRate(int rate);

  // The scene package calls it when a scene has been loaded in place of others.
  static void MarkSceneLoaded();

  // From now on the real time stands still and is moved by hand alone; tests use it.
  static void UseManualClock(bool on);
  static void MoveManualClock(double seconds);
  // All clocks and settings as in a fresh process.
  static void Reset();

  // Sums of frame times are compared with this much patience.
  static constexpr double kTolerance = 1e-6;

 private:
  friend class MainLoop;
  static void BeginFrame();
  // Begins the next physics step when it is due, else ends the steps of this frame.
  static bool BeginPhysicsStep();
};

}  // namespace rt
