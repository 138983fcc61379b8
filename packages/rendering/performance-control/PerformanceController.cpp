#include "rendering/performance-control/PerformanceController.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Number.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/device/Screen.h"
#include "engine/scene/KeepForApp.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/Time.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/dl/DL.h"
#include "services/zqv/sys/Sys.h"

namespace Kestrum::Nimbo::PerformanceControl {

using ::ZQV::Cheat;
using enum ThrottlingStatusType;

namespace {

constexpr const char* kName = "Performance Controller";
constexpr int32_t kLowFps = 21;

struct State {
  rt::Ref<PerformanceController> instance;
  rt::Action<int32_t> onStatus;
  ThrottlingStatusType status = NoWarning;
  bool isSupported = false, isLowFpsWarning = false, isInitialized = false;
  // What Initialize() has changed.
  std::optional<int32_t> qualityLevel, sleepTimeout, downloadBufferSize;
  std::optional<float> requestTimeout;
} state;

void SetupUsualFps(PerformanceController& controller) { controller.SetupFps(30, 30, 30, 6); }

// What a game has asked for ends with it.
const rt::StateReset gameReset([] {
  PerformanceController::Close();
  if (state.instance) SetupUsualFps(*state.instance);
});
const rt::StateReset reset(rt::Until::ProcessEnds, [] { state = {}; });

}  // namespace

bool Helper::IsSupported() {
  const std::string& system = rt::Device::Get().operatingSystem;
  const size_t at = system.find("OS ");
  return at != std::string::npos && rt::TryParse<int32_t>(system.substr(at + 3, 2)) > 10;
}

void Helper::Initialize(rt::Action<int32_t> onStatus) {
  if (!IsSupported()) return rt::LogWarning("The device not supported for Thermal State.");
  if (onStatus) state.onStatus = std::move(onStatus);
}

void Helper::Dispose() { state.onStatus = nullptr; }

void PerformanceController::Initialize() {
  if (state.isInitialized) return rt::LogError("Performance Controller has initialized.");
  const auto object = rt::New<rt::SceneObject>(kName);
  rt::KeepForApp(object);
  const auto controller = object->AddComponent<PerformanceController>();
  rt::Screen& screen = rt::Screen::Get();
  controller->Setup(float(screen.width), float(screen.height));
  if (const auto perf = ::ZQV::Sys::GetPerf(); perf && perf->GetOverall() < ::ZQV::Sys::PerfLevel::Average) {
    state.qualityLevel = std::exchange(rt::Application::Get().qualityLevel, 1);
    state.downloadBufferSize = std::exchange(::ZQV::DL::downloadBufferSize, 8196);
  }
  SetupUsualFps(*controller);
  state.requestTimeout = std::exchange(::ZQV::DL::defaultRequestTimeout, 10);
  state.sleepTimeout = std::exchange(screen.sleepTimeout, rt::Screen::kNeverSleep);
  state.isInitialized = true;
}

void PerformanceController::ClearEverything() {
  if (const auto controller = state.instance) controller->GetSceneObject()->DestroyImmediate();
  if (state.qualityLevel) rt::Application::Get().qualityLevel = *state.qualityLevel;
  if (state.sleepTimeout) rt::Screen::Get().sleepTimeout = *state.sleepTimeout;
  if (state.downloadBufferSize) ::ZQV::DL::downloadBufferSize = *state.downloadBufferSize;
  if (state.requestTimeout) ::ZQV::DL::defaultRequestTimeout = *state.requestTimeout;
  state = {.isSupported = state.isSupported};
}

void PerformanceController::BeforeClear() {
  if (const auto object = rt::SceneObject::Find(kName)) object->DestroyImmediate();
}

rt::Ref<PerformanceController> PerformanceController::GetInstance() { return state.instance; }
void PerformanceController::Open() {
  if (state.instance) state.instance->m_IsSetup = true;
}
void PerformanceController::Close() {
  if (state.instance) state.instance->m_IsSetup = false;
}
bool PerformanceController::IsSupported() { return state.isSupported; }
ThrottlingStatusType PerformanceController::GetThrottlingStatus() { return state.status; }
void PerformanceController::SetThrottlingStatus(ThrottlingStatusType value) { state.status = value; }
bool PerformanceController::IsLowFpsWarning() { return state.isLowFpsWarning; }

void PerformanceController::Setup(float resolutionWidth, float resolutionHeight) {
  if (!state.isSupported) return rt::LogWarning("Performance Controller is Not supported.");
  m_ScreenResolution = {resolutionWidth, resolutionHeight};
}

void PerformanceController::SetupFps(int32_t throttlingFps, int32_t warningFps, int32_t normalFps,
                                     int32_t lowFpsThresholdTime) {
  m_ThrottlingFps = throttlingFps;
  m_WarningFps = warningFps;
  m_Fps = m_NormalFps = normalFps;
  m_RealFps.assign(std::max(lowFpsThresholdTime, 0), 30);
  if (!m_RealFps.empty()) m_RealFps[0] = 0;
  rt::Time::SetTargetFrameRate(normalFps);
}

void PerformanceController::OnStatus(int32_t status) {
  state.status = ThrottlingStatusType(std::clamp(status, 0, 2));
  rt::Log(rt::Format("Performance Controller OnStatus : {0}", state.status));
}

void PerformanceController::ConfigureStatus(ThrottlingStatusType status) {
  m_TargetResolutionScale = status == ThrottlingImminent ? m_WarningScale
                            : status == Throttling       ? m_ThrottlingScale
                                                         : 1;
  const int32_t fps = status == ThrottlingImminent ? m_WarningFps
                      : status == Throttling       ? m_ThrottlingFps
                                                   : std::max(m_Fps, m_NormalFps);
  if (m_Fps != -1 && m_Fps != fps) rt::Time::SetTargetFrameRate(m_Fps = fps);
}

void PerformanceController::OnCreated() {
  if (state.instance) return rt::Destroy(GetSceneObject());
  state.instance = this;
  state.isSupported = Helper::IsSupported();
}

// A second controller, which is about to go, leaves the first one's status and listener alone.
void PerformanceController::OnEnabled() {
  if (state.instance.Get() != this) return;
  state.status = NoWarning;
  if (!state.isSupported) return rt::LogWarning("The device is not supported for Performance Controller");
  try {
    Helper::Initialize({rt::WeakRef(this), &PerformanceController::OnStatus});
    if (Zaziv::DidavUrezi::CheatEnabled) {
      m_CheatGroup = Cheat::GetGroup(kName);
      m_CheatGroup->AddCheats({Cheat::Entry::Button("Throttling", [] { state.status = Throttling; }),
                               Cheat::Entry::Button("Warning", [] { state.status = ThrottlingImminent; }),
                               Cheat::Entry::Button("Normal", [] { state.status = NoWarning; })});
    }
    rt::Log("[3D] Performance Controller Initialized OK.");
  } catch (...) {
    rt::LogError(rt::ToText(std::current_exception()));
  }
}

void PerformanceController::OnDisabled() {
  if (const auto group = std::exchange(m_CheatGroup, nullptr)) Cheat::RemoveGroup(group);
  if (state.instance.Get() == this) Helper::Dispose();
}

void PerformanceController::OnDestroyed() {
  if (state.instance.Get() != this) return;
  state.instance = nullptr;
  if (ScalesResolution()) rt::Screen::Get().SetResolution(int(m_ScreenResolution.x), int(m_ScreenResolution.y));
}

void PerformanceController::OnFrame() {
  if (m_IsSetup) CountFrame();
  ConfigureStatus(!m_IsSetup ? NoWarning : state.isLowFpsWarning ? Throttling : state.status);
  if (ScalesResolution()) MoveResolution();
}

void PerformanceController::CountFrame() {
  if (m_RealFps.empty()) return;
  ++m_RealFps[0];
  m_FpsTimer += rt::Time::GetUnscaledDeltaTime();
  if (m_FpsTimer < 1) return;
  state.isLowFpsWarning = std::ranges::max(m_RealFps) <= kLowFps;
  for (const int32_t frames : m_RealFps) rt::Log(std::to_string(frames));
  std::shift_right(m_RealFps.begin(), m_RealFps.end(), 1);
  m_RealFps[0] = 0;
  m_FpsTimer = 0;
}

bool PerformanceController::ScalesResolution() const {
  return ResolutionEnabled && m_ScreenResolution.x > 0 && !rt::Application::Get().isEditor &&
         Zaziv::Core3D::AppCfg3D::Is3D();
}

void PerformanceController::MoveResolution() {
  const float step = rt::Time::GetUnscaledDeltaTime() / m_ResolutionScaleTime;
  const float scale = std::clamp(m_TargetResolutionScale, m_ResolutionScale - step, m_ResolutionScale + step);
  if (std::exchange(m_ResolutionScale, scale) == scale) return;
  const rt::Vector2 size =
      m_ScreenResolution * (std::floor(scale * m_ResolutionScaleSegments) / m_ResolutionScaleSegments);
  if (size.x >= 1 && size.y >= 1) rt::Screen::Get().SetResolution(int(size.x), int(size.y));
}

RT_CLASS(PerformanceController, RT_BASES(rt::Behaviour), RT_FIELD(m_ThrottlingScale).Hidden().With(rt::Serialized),
         RT_FIELD(m_WarningScale).Hidden().With(rt::Serialized),
         RT_FIELD(m_ResolutionScaleSegments).Hidden().With(rt::Serialized),
         RT_FIELD(m_ResolutionScaleTime).Hidden().With(rt::Serialized));

}  // namespace Kestrum::Nimbo::PerformanceControl
