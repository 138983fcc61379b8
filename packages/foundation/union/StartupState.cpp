#include "foundation/union/StartupState.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/device/Screen.h"
#include "engine/fonts/TextSettings.h"
#include "engine/render/SortingLayers.h"
#include "engine/tasks/Time.h"
#include "engine/tween/Tweens.h"

namespace Kestrum::Zaziv {
namespace {

std::vector<rt::Action<>> restores;
const rt::StateReset reset([] { restores.clear(); }, rt::Until::ProcessEnds);

void RunResets() {
  rt::Guarded([] { rt::StateReset::RunAll(rt::Until::GameEnds); });
}

}  // namespace

void StartupState::Add(rt::Action<> restore) { restores.push_back(std::move(restore)); }

void StartupState::Remember() {
  restores.clear();
  Keep(&rt::GetLogHandler, &rt::SetLogHandler);
  for (const rt::LogType type : {rt::LogType::Log, rt::LogType::Warning})
    Keep([type] { return rt::GetStackTraceMode(type); },
         [type](rt::StackTraceMode mode) { rt::SetStackTraceMode(type, mode); });
  Keep(&rt::Time::GetMaximumDeltaTime, &rt::Time::SetMaximumDeltaTime);
  Keep(&rt::Time::GetTargetFrameRate, &rt::Time::SetTargetFrameRate);
  Keep(&rt::SortingLayers::GetNames, &rt::SortingLayers::SetNames);
  Keep(rt::Screen::Get().sleepTimeout);
  Keep(rt::Application::Get().qualityLevel);
  Keep(rt::TextSettings::Get());
  Keep(rt::Tweens::GetSettings());
}

void StartupState::ForgetGame() {
  RunResets();
  for (const rt::Action<>& restore : std::vector(restores)) rt::Guarded(restore);
}

void StartupState::ClearEverything() {
  restores.clear();
  RunResets();
}

}  // namespace Kestrum::Zaziv
