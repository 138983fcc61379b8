#pragma once
#include <algorithm>

#include "engine/scene/Behaviour.h"
#include "services/zqv/cheat/Cheat.h"

namespace Kestrum::Nimbo::PerformanceControl {

enum class ThrottlingStatusType : int32_t { NoWarning = 0, ThrottlingImminent = 1, Throttling = 2 };
RT_ENUM(ThrottlingStatusType, NoWarning, ThrottlingImminent, Throttling)

// Knows whether the device reports how hot it is, and who wants to hear of it.
class Helper {
 public:
  static bool IsSupported();
  static void Initialize(rt::Action<int32_t> onStatus);
  static void Dispose();
};

// Sets the app's frame rate, keeps the screen awake, and lowers the quality on weak devices. While it is opened, a hot
// device or a row of slow seconds selects a lower frame rate and resolution.
class PerformanceController : public rt::Behaviour {
  RT_OBJECT(PerformanceController)
  static void Initialize();
  // Puts back what Initialize() has changed of quality, screen and downloads.
  static void ClearEverything();
  // Destroys the controller's object at once.
  static void BeforeClear();
  static rt::Ref<PerformanceController> GetInstance();
  // These switch the watch over status and frame rate on and off.
  static void Open();
  static void Close();
  static bool IsSupported();
  static ThrottlingStatusType GetThrottlingStatus();
  static void SetThrottlingStatus(ThrottlingStatusType value);
  static bool IsLowFpsWarning();

  // The screen's resolution follows the status, slowly and in steps. Only in an app of its own, and off unless set.
  bool ResolutionEnabled = false;
  float GetThrottlingScale() const { return m_ThrottlingScale; }
  void SetThrottlingScale(float value) { m_ThrottlingScale = std::max(0.5f, value); }
  float GetWarningScale() const { return m_WarningScale; }
  void SetWarningScale(float value) { m_WarningScale = std::max(0.5f, value); }
  float GetResolutionScaleTime() const { return m_ResolutionScaleTime; }
  void SetResolutionScaleTime(float value) { m_ResolutionScaleTime = std::max(1.0f, value); }
  float GetResolutionScaleSegments() const { return m_ResolutionScaleSegments; }
  void SetResolutionScaleSegments(float value) { m_ResolutionScaleSegments = std::max(1.0f, value); }

  void Setup(float resolutionWidth, float resolutionHeight);
  // The frame rate counts as low when none of the last `lowFpsThresholdTime` seconds had more than 21 frames. With a
  // `throttlingFps` of no more than that, a device that was slow once keeps to it.
  void SetupFps(int32_t throttlingFps, int32_t warningFps, int32_t normalFps, int32_t lowFpsThresholdTime);
  void OnStatus(int32_t status);
  void ConfigureStatus(ThrottlingStatusType status);

 protected:
  void OnCreated() override;
  void OnEnabled() override;
  void OnDisabled() override;
  void OnDestroyed() override;
  void OnFrame() override;

 private:
  void CountFrame();
  bool ScalesResolution() const;
  void MoveResolution();

  float m_ThrottlingScale = 0.5f, m_WarningScale = 0.75f;
  float m_ResolutionScaleSegments = 20;
  float m_ResolutionScaleTime = 60;  // seconds for a change by 1
  rt::Vector2 m_ScreenResolution;
  float m_ResolutionScale = 1, m_TargetResolutionScale = 1;
  bool m_IsSetup = false;
  rt::Ref<::ZQV::Cheat::ICheatGroup> m_CheatGroup;
  int32_t m_ThrottlingFps = -1, m_WarningFps = -1, m_NormalFps = -1;
  int32_t m_Fps = -1;              // the present target; -1 before SetupFps()
  std::vector<int32_t> m_RealFps;  // frames of the running second, then of those before it
  float m_FpsTimer = 0;
};

}  // namespace Kestrum::Nimbo::PerformanceControl
