/*
 * Draws a small draggable window with memory, frame rate and scene load time, and separately adds
 * rows about the system to the debug console. One scene object carries the component, and the
 * file-wide reference to it also tells whether the window is open. The two scene-switch
 * middlewares write the start and length of a load into that component. OnFrame() turns counted
 * frames into a rate, OnImmediateGui() builds the text, and DrawWindow() paints it.
 */
#include "app-3d/app-services/SystemStat.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/device/Device.h"
#include "engine/device/Screen.h"
#include "engine/scene/KeepForApp.h"
#include "engine/tasks/Time.h"
#include "engine/text/DateTime.h"
#include "engine/ui/Gui.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/back-job-system/BackgroundJobs.h"
#include "foundation/union/DidavUrezi.h"
#include "rendering/performance-control/PerformanceController.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Main {

using ::Kestrum::Nimbo::PerformanceControl::PerformanceController;
using ::Kestrum::Nimbo::SubAppSys::SubAppSystem;
using ::Kestrum::Zaziv::DidavUrezi;
using ::ZQV::Sys;

namespace {

rt::Ref<SystemStat> instance;
// Only lets go of the reference; unlike Close(), it does not destroy the scene object.
const rt::StateReset reset(rt::Until::ProcessEnds, [] { instance = nullptr; });

// A version "1.2.0" with an empty revision reads "1.2.0 (null)". Three dots stand for no valid
// sub-app or no version information.
std::string DescribeSubAppVersion() {
  const auto version = SubAppSystem::IsCurrentValid() ? SubAppSystem::GetCurrentSubApp()->GetVersionInfo() : nullptr;
  if (!version) return "...";
  auto orNull = [](const std::string& text) { return text.empty() ? "null" : text; };
  return orNull(version->GetVersion()) + " (" + orNull(version->GetRevision()) + ")";
}

// The status is an index into the names, so their order has to follow the status values. Anything
// outside 0 to 2, a negative number included, fails the size check and reads as unknown.
std::string DescribeHeat() {
  static constexpr const char* kNames[] = {"正常", "警告", "过热"};
  const auto status = size_t(PerformanceController::GetThrottlingStatus());
  return PerformanceController::IsSupported() && status < std::size(kNames) ? kNames[status] : "未知";
}

}  // namespace

rt::Ref<SystemStat> SystemStat::GetInstance() { return instance ? instance : nullptr; }

void SystemStat::Open() {
  // A second call keeps the window that is there, with its position and last load time.
  if (instance) return;
  const auto object = rt::New<rt::SceneObject>("[SystemStats]");
  rt::KeepForApp(object);
  instance = object->AddComponent<SystemStat>();
}

void SystemStat::Close() {
  // The reference is emptied before the object is destroyed, so whatever runs during the
  // destruction already finds the window closed. A second call does nothing.
  if (const auto last = std::exchange(instance, nullptr)) last->GetSceneObject()->DestroyImmediate();
}

void SystemStat::BeginLoading() { startLoadingTime = rt::Time::GetTime(); }

void SystemStat::EndLoading(const std::string& sceneName) {
  loadTime = float(rt::Time::GetTime() - startLoadingTime);
  rt::Log(rt::Format("[EndLoading] 加载场景{0}耗时{1}s", sceneName, loadTime));
}

void SystemStat::LoadingEnterMiddleware::Process(const Session&) {
  if (instance) instance->BeginLoading();
}

void SystemStat::LoadingLeaveMiddleware::Process(const Session& session) {
  if (instance) instance->EndLoading(session->GetTargetScene());
}

void SystemStat::OnStarted() {
  window = {float(rt::Screen::Get().width / 3), 20, 200, 110};
  // Starting from the present time keeps the first rate from being averaged over the time before
  // the window opened.
  lastInterval = rt::Time::GetRealTime();
}

void SystemStat::OnFrame() {
  ++frameCount;
  const double now = rt::Time::GetRealTime();
  // The rate is renewed only after more than 0.2 s, which keeps the number readable. With 15
  // frames in 0.25 s it becomes 60, and both the counter and the start of the interval begin anew.
  if (now - lastInterval > 0.2) fps = float(std::exchange(frameCount, 0) / (now - std::exchange(lastInterval, now)));
}

void SystemStat::OnImmediateGui() {
  constexpr int64_t kMebibyte = 1'048'576;
  const rt::MemoryUse memory = rt::GetMemoryUse();
  const float busy = ::Kestrum::Zaziv::Core3D::BackgroundJobs::GetAverageFrameTime();
  // The last row shows one average both as a rate and in milliseconds: 0.02 s gives 50.0 (20ms).
  // An average of zero shows a rate of 0 instead of dividing by it.
  content = rt::Format("     开辟内存:  {0}M", memory.reserved / kMebibyte) + "\n" +
            rt::Format("     使用内存:  {0}M", memory.allocated / kMebibyte) + "\n" +
            rt::Format("  Mono内存:  {0}M", memory.heap / kMebibyte) + "\n" +
            rt::Format("             FPS:  {0:F1}", fps) + "\n" +
            rt::Format("   BGJ AVG:  {0:F1} ({1:F0}ms)", busy > 0 ? 1 / busy : 0, busy * 1000);
  // The returned rectangle is kept for the next call; otherwise a dragged window would jump back.
  window = rt::Gui::Window(0, window, {this, &SystemStat::DrawWindow});
}

void SystemStat::DrawWindow(int) {
  rt::GuiStyle style = rt::Gui::GetLabelStyle();
  style.fontSize = 16;
  style.fontStyle = rt::FontStyle::Bold;
  style.alignment = rt::TextAnchor::UpperLeft;
  rt::Gui::Label({0, 0, 200, 110}, content, style);
  // The colour is chosen after the first label is drawn, so it affects only the loading row.
  // Exactly 8 s keeps the normal colour, 12 s is yellow, and 15 s or more is red.
  if (loadTime > 8)
    style.textColor = loadTime >= 15 ? rt::Color{1, 0, 0, 1} : rt::Color{1, 0.92156863f, 0.015686275f, 1};
  rt::Gui::Label({0, 88, 200, 25}, rt::Format("     Loading:  {0:F1}s", loadTime), style);
  rt::Gui::DragWindow();
}

void DebugConsoleSystemInfo::Initialize() {
  if (!DidavUrezi::CheatEnabled) return;
  const auto info = Sys::GetInfo();
  const char* build = DidavUrezi::IsDebugBuild()     ? "Debug"
                      : DidavUrezi::IsReleaseDebug() ? "Release(Debug)"
                                                     : "Release";
  info->AddDebugInfo("Build Type", std::string(build), "System");
  info->AddDebugInfo("BabyID", DidavUrezi::GetBabyID(), "Dozari");
  info->AddDebugInfo("AppId", info->GetBundleId(), "Nimbo Engine");
  // These rows get a function instead of a value, because the sub-app, the language or the time
  // may differ between adding the row and reading it.
  auto add = [&](const char* label, rt::Delegate<std::string()> read) {
    info->AddDebugInfo(label, read, "Nimbo Engine");
  };
  add("Nimbo版本", [] { return std::string("40 (2026-10-09 09:18:53)"); });
  add("子包id", [] {
    return SubAppSystem::IsCurrentValid() ? SubAppSystem::GetCurrentSubApp()->GetAppId() : "当前没有正在运行的子包";
  });
  add("子包版本", &DescribeSubAppVersion);
  add("映射子包id", [] { return ::Kestrum::Zaziv::Core3D::AppCfg3D::MapAppId.value_or(""); });
  add("设备性能", [] { return rt::EnumName(Sys::GetPerf()->GetOverall()); });
  add("当前语言", [] { return Sys::GetInfo()->GetLanguage(); });
  add("调试模式", [] { return rt::Format("{0}", Sys::GetInfo()->IsReleaseDebug()); });
  // The editor gets no such row. Elsewhere its text is empty while no app configuration is set.
  if (!info->IsEditor())
    add("应用层版本", [] { return DidavUrezi::GetAppConfig() ? DidavUrezi::GetAppConfig()->versionName : ""; });
  add("当前时间", [] { return rt::DateTime::Now().ToText("yyyy-MM-dd HH:mm"); });
  add("温度状态", &DescribeHeat);
}

RT_CLASS(SystemStat, RT_BASES(rt::Behaviour));
RT_CLASS(SystemStat::LoadingEnterMiddleware, RT_BASES(ZQV::Scene::ISwitchSceneMiddleware));
RT_CLASS(SystemStat::LoadingLeaveMiddleware, RT_BASES(ZQV::Scene::ISwitchSceneMiddleware));

}  // namespace App::Main
