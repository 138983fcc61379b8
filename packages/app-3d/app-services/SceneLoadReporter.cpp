#include "app-3d/app-services/SceneLoadReporter.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/files/Path.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Time.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Main {

using Phase = ZQV::Scene::MiddlewareProcessPhase;

namespace {

// Game time, so that new numbers can be compared with old ones.
float Now() { return float(rt::Time::GetTime()); }
int32_t ToMilliseconds(float seconds) { return int32_t(seconds * 1000); }

std::string GetSubAppId() {
  using Kestrum::Nimbo::SubAppSys::SubAppSystem;
  return SubAppSystem::IsCurrentValid() ? SubAppSystem::GetCurrentSubApp()->GetAppId() : "NULL";
}
std::string GetSceneId(const std::string& path) { return rt::ToLower(rt::Path::GetFileNameWithoutExtension(path)); }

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
  _additionalInfoGetters[key] = std::move(infoGetter);
}

void SceneLoadReporter::EndStage(const char* key) {
  const float now = Now();
  _data[key] = ToMilliseconds(now - _lastStageTime);
  _lastStageTime = now;
}

void SceneLoadReporter::PrepareUnloadPrevious(const Session&) {
  _sessionStarted = true;
  _startTime = _lastStageTime = Now();
}

void SceneLoadReporter::BeforeUnloadPrevious(const Session&) {
  if (!_sessionStarted) return;
  EndStage("stage0");
  _data["lastSubAppId"] = GetSubAppId();
  _data["lastScene"] = GetSceneId(rt::SceneManager::GetActiveScene()->GetPath());
}

void SceneLoadReporter::AfterUnloadPrevious(const Session&) {
  if (_sessionStarted) EndStage("stage1");
}

void SceneLoadReporter::BeforeLoadTarget(const Session&) {
  if (_sessionStarted) EndStage("stage2");
}

void SceneLoadReporter::AfterLoadTarget(const Session& session) {
  if (!_sessionStarted) return;
  EndStage("stage3");
  _data["curSubAppId"] = GetSubAppId();
  _data["curScene"] = GetSceneId(session->GetTargetScene());
  _data["perf"] = int32_t(ZQV::Sys::GetPerf()->GetOverall());
  _data["lang"] = ZQV::Sys::GetInfo()->GetLanguage();
  _data["region"] = ZQV::Sys::GetInfo()->GetRegion();
  _data["isCross"] = int32_t(_data.at("lastSubAppId") != _data.at("curSubAppId"));
  AskGetters();
}

void SceneLoadReporter::AskGetters() {
  // A getter may set getters.
  const auto getters = _additionalInfoGetters;
  for (const auto& [key, getter] : getters) {
    rt::Guarded([&] {
      if (getter->IsValid())
        _data[key] = getter->Invoke().ToString();  // a value of a game's own type would hold its code
      else
        _data.erase(key);
    });
  }
}

void SceneLoadReporter::Complete(const Session&) {
  if (!std::exchange(_sessionStarted, false)) return;
  EndStage("stage4");
  auto get = [](const char* key) { return _data.at(key).Get<int32_t>(); };
  const int32_t total = ToMilliseconds(Now() - _startTime);
  const int32_t lastTotal = get("stage0") + get("stage1") + get("stage2");
  _data["lastTotal"] = lastTotal;
  _data["total"] = total;
  _data["curTotal"] = total - lastTotal;
  SendReport();
}

void SceneLoadReporter::SendReport() {
  Kestrum::Nimbo::Product::Analytics::GetQastel()->Record("NIMBO_SCENE_LOAD", _data);
}

void SceneLoadReporter::ClearEverything() {
  _additionalInfoGetters.clear();
  _data.clear();
  _sessionStarted = false;
  _startTime = _lastStageTime = Now();
}

static const rt::StateReset reset(&SceneLoadReporter::ClearEverything, rt::Until::ProcessEnds);

}  // namespace App::Main
