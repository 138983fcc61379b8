#include "engine/device/Application.h"

#include "engine/core/StateReset.h"
#include "engine/device/Preferences.h"
#include "engine/tasks/Time.h"

namespace rt {
namespace {
struct Life {
  bool paused = false;
  bool focused = true;
  bool quitting = false;
  // The last pause, in real time. Two without a frame between them count as one.
  double pauseBegan = 0, pauseEnded = 0;
  int64_t frameOfEnd = -1;
};
Life life;

void SavePreferences() {
  Guarded([&] { Preferences::Save(); });
}
}  // namespace

Event<bool> Application::onPause;
Event<bool> Application::onFocus;
Event<> Application::onQuit;
Event<> Application::onLowMemory;

Application& Application::Get() {
  static Application application;
  return application;
}

const std::string& Application::GetQualityName() const {
  static const std::string none;
  return qualityLevel >= 0 && size_t(qualityLevel) < qualityNames.size() ? qualityNames[qualityLevel] : none;
}

void Application::SetPaused(bool paused) {
  if (std::exchange(life.paused, paused) == paused) return;
  if (!paused) {
    life.pauseEnded = Time::GetRealTime();
    life.frameOfEnd = Time::GetFrameCount();
  } else if (life.frameOfEnd != Time::GetFrameCount()) {
    life.pauseBegan = Time::GetRealTime();
  }
  onPause.Raise(paused);
  // A phone ends an app in the background without telling it.
  if (paused) SavePreferences();
}

void Application::SetFocused(bool focused) {
  if (std::exchange(life.focused, focused) != focused) onFocus.Raise(focused);
}

bool Application::IsPaused() { return life.paused; }
bool Application::IsFocused() { return life.focused; }
bool Application::IsQuitting() { return life.quitting; }

float Application::GetFrameTime() {
  const float passed = Time::GetUnscaledDeltaTime();
  const double rested = life.pauseEnded - std::max(life.pauseBegan, Time::GetRealTime() - passed);
  return life.paused || rested <= 0 ? passed : float(std::max(passed - rested, 0.0));
}

void Application::Quit() {
  if (std::exchange(life.quitting, true)) return;
  onQuit.Raise();
  SavePreferences();
}

void Application::Reset() {
  life = {};
  Get() = {};
}

BuildConstants& BuildConstants::Get() {
  static BuildConstants constants;
  return constants;
}

static const StateReset reset([] {
  Application::Reset();
  BuildConstants::Get() = {};
});
static const StateReset gameReset([] { Application::Get().qualityLevel = Application().qualityLevel; }, Until::GameEnds);

}  // namespace rt
