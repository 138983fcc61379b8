#include "engine/device/Application.h"

#include "engine/core/StateReset.h"
#include "engine/device/Preferences.h"
#include "engine/tasks/PausedClocks.h"

namespace rt {
namespace {
struct Life {
  bool paused = false;
  bool focused = true;
  bool quitting = false;
};
Life life;

void SaveAll() {
  Application::onSave.Raise();
  Guarded([&] { Preferences::Save(); });
}
}  // namespace

Event<bool> Application::onPause;
Event<bool> Application::onFocus;
Event<> Application::onQuit;
Event<> Application::onLowMemory;
Event<> Application::onSave;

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
  detail::SetClocksPaused(paused);
  onPause.Raise(paused);
  if (paused) SaveAll();
}

void Application::SetFocused(bool focused) {
  if (std::exchange(life.focused, focused) != focused) onFocus.Raise(focused);
}

bool Application::IsPaused() { return life.paused; }
bool Application::IsFocused() { return life.focused; }
bool Application::IsQuitting() { return life.quitting; }

void Application::Quit() {
  if (std::exchange(life.quitting, true)) return;
  onQuit.Raise();
  SaveAll();
}

void Application::Reset() {
  detail::SetClocksPaused(false);
  life = {};
  Get() = {};
}

BuildConstants& BuildConstants::Get() {
  static BuildConstants constants;
  return constants;
}

static const StateReset reset(Until::ProcessEnds, [] {
  Application::Reset();
  BuildConstants::Get() = {};
});
static const StateReset gameReset([] { Application::Get().qualityLevel = Application().qualityLevel; });

}  // namespace rt
