/*
 * Remembers engine settings at one moment and puts them back later. Remember fills a shared list
 * with restorers, ForgetGame runs the game's resets and then those restorers, and ClearEverything
 * drops the list without restoring before it runs the resets. Remember must come first, as Restore
 * has nothing to do on an empty list.
 */
#include "foundation/union/StartupState.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/device/Input.h"
#include "engine/device/Screen.h"
#include "engine/fonts/TextSettings.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Physics2D.h"
#include "engine/render/SortingLayers.h"
#include "engine/tasks/Time.h"
#include "engine/tween/Tweens.h"

namespace Kestrum::Zaziv {
namespace {

struct Kept {
  const void* key;  // the variable or the setter, or null
  rt::Action<> restore;
};
std::vector<Kept> restores;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { restores.clear(); });

void RunResets() {
  rt::Guarded([] { rt::StateReset::RunAll(rt::Until::GameEnds); });
}

}  // namespace

void StartupState::Add(const void* key, rt::Action<> restore) {
  // A second entry with the same key replaces the first; null keys are not compared, so those
  // entries add up until the list is cleared.
  std::erase_if(restores, [&](const Kept& kept) { return key && kept.key == key; });
  restores.push_back({key, std::move(restore)});
}

void StartupState::Remember() {
  restores.clear();
  Keep(&rt::GetLogHandler, &rt::SetLogHandler);
  for (const rt::LogType type : {rt::LogType::Log, rt::LogType::Warning})
    Keep([type] { return rt::GetStackTraceMode(type); },
         [type](rt::StackTraceMode mode) { rt::SetStackTraceMode(type, mode); });
  Keep(&rt::Time::GetTimeScale, &rt::Time::SetTimeScale);
  Keep(&rt::Time::GetMaximumDeltaTime, &rt::Time::SetMaximumDeltaTime);
  Keep(&rt::Time::GetTargetFrameRate, &rt::Time::SetTargetFrameRate);
  Keep(&rt::Physics::GetGravity, &rt::Physics::SetGravity);
  Keep(&rt::Physics2D::GetGravity, &rt::Physics2D::SetGravity);
  Keep(rt::Physics::GetLayerPairs());
  Keep(rt::Physics2D::GetLayerPairs());
  Keep(&rt::Input::IsMultiTouchEnabled, &rt::Input::SetMultiTouchEnabled);
  Keep(&rt::SortingLayers::GetNames, &rt::SortingLayers::SetNames);
  Keep(rt::Screen::Get().sleepTimeout);
  Keep(rt::Application::Get().qualityLevel);
  Keep(rt::TextSettings::Get());
  Keep(rt::Tweens::GetSettings());
}

void StartupState::Restore() {
  // The list is copied in case a restorer changes it, and it stays filled, so the same values can
  // be put back after each game.
  for (const Kept& kept : std::vector(restores)) rt::Guarded(kept.restore);
}

void StartupState::ForgetGame() {
  // In this order the kept settings win over whatever a reset changes in them.
  RunResets();
  Restore();
}

void StartupState::ClearEverything() {
  restores.clear();
  RunResets();
}

}  // namespace Kestrum::Zaziv
