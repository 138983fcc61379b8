/*
 * Measures a scene switch as five stages that lie between the phase callbacks registered by
 * Initialize(). The first callback sets the clock, each later one closes a stage, and the last
 * adds the totals and sends the map. A switch counts only if its first phase was seen, which
 * hasBegun records. The map outlives the switch, so a value that no longer holds has to be
 * overwritten or erased.
 */
#include "app-3d/app-services/SceneLoadReporter.h"

#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/files/Path.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Time.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/scene/Scene.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Main {
namespace {

using Phase = ZQV::Scene::MiddlewareProcessPhase;
using Session = rt::Ref<ZQV::Scene::ISwitchSession>;

rt::OrderedMap<std::string, SceneLoadReporter::InfoGetter> getters;
rt::OrderedMap<std::string, rt::Box> report;
bool hasBegun = false;
float startTime = 0, lastStageTime = 0;  // in game time, so that old and new reports can be compared

// The report goes on: it tells of the way to the next game.
const rt::StateReset gameReset([] {
  // Each getter's key goes with it, or its last value would turn up in the next game's reports.
  for (const auto& [key, getter] : std::exchange(getters, {})) report.erase(key);
});

float Now() { return float(rt::Time::GetTime()); }
int32_t ToMilliseconds(float seconds) { return int32_t(seconds * 1000); }

std::string GetSubAppId() {
  using Kestrum::Nimbo::SubAppSys::SubAppSystem;
  return SubAppSystem::IsCurrentValid() ? SubAppSystem::GetCurrentSubApp()->GetAppId() : "NULL";
}
std::string GetSceneId(const std::string& path) { return rt::ToLower(rt::Path::GetFileNameWithoutExtension(path)); }

void EndStage(const char* key) {
  const float now = Now();
  report[key] = ToMilliseconds(now - lastStageTime);
  lastStageTime = now;
}

// The phases of a switch follow, in their order.

void PrepareUnloadPrevious(const Session&) {
  hasBegun = true;
  startTime = lastStageTime = Now();
}

void BeforeUnloadPrevious(const Session&) {
  if (!hasBegun) return;
  EndStage("stage0");
  // These two are read here, while the scene to be left is still the active one.
  report["lastSubAppId"] = GetSubAppId();
  report["lastScene"] = GetSceneId(rt::SceneManager::GetActiveScene()->GetPath());
}

void AfterUnloadPrevious(const Session&) {
  if (hasBegun) EndStage("stage1");
}

void BeforeLoadTarget(const Session&) {
  if (hasBegun) EndStage("stage2");
}

void AskGetters() {
  for (const auto& [key, getter] : rt::OrderedMap(getters)) {  // they may set others
    // A getter that is no longer valid loses its key, because the map may still hold its value
    // from an earlier switch.
    rt::Guarded([&] {
      if (getter->IsValid())
        report[key] = getter->Invoke().ToString();  // a value of a game's own type would hold its code
      else
        report.erase(key);
    });
  }
}

void AfterLoadTarget(const Session& session) {
  if (!hasBegun) return;
  EndStage("stage3");
  report["curSubAppId"] = GetSubAppId();
  report["curScene"] = GetSceneId(session->GetTargetScene());
  report["perf"] = int32_t(ZQV::Sys::GetPerf()->GetOverall());
  report["lang"] = ZQV::Sys::GetInfo()->GetLanguage();
  report["region"] = ZQV::Sys::GetInfo()->GetRegion();
  // This needs both ids from above: from "a" to "c" it is 1, within "c" it is 0.
  report["isCross"] = int32_t(report.at("lastSubAppId") != report.at("curSubAppId"));
  // Getters come last, so one set for "lang" replaces the value written above.
  AskGetters();
}

void Complete(const Session&) {
  // Clearing the flag here means that one start gives one report.
  if (!std::exchange(hasBegun, false)) return;
  EndStage("stage4");
  auto get = [](const char* key) { return report.at(key).Get<int32_t>(); };
  const int32_t total = ToMilliseconds(Now() - startTime);
  // Stages 0 to 2 count for the old scene, the rest for the new one: with 100, 200 and 50 of a
  // total of 780, lastTotal is 350 and curTotal 430. Each stage is cut to whole milliseconds, so
  // curTotal may be slightly more than stages 3 and 4 together.
  const int32_t lastTotal = get("stage0") + get("stage1") + get("stage2");
  report["lastTotal"] = lastTotal;
  report["total"] = total;
  report["curTotal"] = total - lastTotal;
  SceneLoadReporter::SendReport();
}

}  // namespace

void SceneLoadReporter::Initialize() {
  auto add = [](void (*step)(const Session&), Phase phase) {
    ZQV::Scene::AddDefaultMiddleware(
        rt::New<ZQV::Scene::ActionMiddleware>(ZQV::Scene::ActionMiddleware::Action1(step), phase));
  };
  add(&PrepareUnloadPrevious, Phase::PrepareUnloadPrevious);
  add(&BeforeUnloadPrevious, Phase::BeforeUnloadPrevious);
  add(&AfterUnloadPrevious, Phase::AfterUnloadPrevious);
  add(&BeforeLoadTarget, Phase::BeforeLoadTarget);
  add(&AfterLoadTarget, Phase::AfterLoadTarget);
  add(&Complete, Phase::Complete);
}

void SceneLoadReporter::SetAdditionalInfoGetter(const std::string& key, InfoGetter infoGetter) {
  // A second getter for the same key takes the place of the first.
  getters[key] = std::move(infoGetter);
}

void SceneLoadReporter::SendReport() {
  Kestrum::Nimbo::Product::Analytics::GetQastel()->Record("NIMBO_SCENE_LOAD", report);
}

void SceneLoadReporter::ClearEverything() {
  getters.clear();
  report.clear();
  hasBegun = false;
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &SceneLoadReporter::ClearEverything);

}  // namespace App::Main
