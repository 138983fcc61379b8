/*
 * Builds the crash reporter's tags and user id from the active scene and from whether a sub-app is
 * just starting. Two stage handlers fill and empty _saChangeInfo around a start, and
 * OnSceneChanged() reads it whenever the active scene changes. That method also moves the
 * remembered scene ids on, sends the tags and starts a timer, which later replaces the arrival id
 * with the settled one.
 */
#include "app-3d/app-services/SceneTagManager.h"

#include "app-3d/app-services/internal/StageAction.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/scene/SceneManager.h"
#include "foundation/core3d/CoreTimer.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "services/zqv/scene/Scene.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Main {

using namespace Kestrum::Nimbo::SubAppSys;
using Kestrum::Zaziv::Core3D::CoreTimer;
using Kestrum::Zaziv::CrashReport::CrashReportHelper;

namespace {

constexpr float kSettleTime = 3;

}  // namespace

void SceneTagManager::Initialize() {
  // A repeated call would otherwise add the stage handlers a second time.
  if (std::exchange(_initialized, true)) return;
  SubAppSystem::AddGlobalStageHandler(rt::New<StageAction>(
      SubAppStageValue::BeforeStart, [](const rt::Ref<SubApp>& subApp) { SetSubAppChangeMode(subApp->GetAppId()); }));
  SubAppSystem::AddGlobalStageHandler(
      rt::New<StageAction>(SubAppStageValue::Started, [](const rt::Ref<SubApp>&) { CleanSubAppChangeMode(); }));
  rt::SceneManager::ActiveSceneChanged.Add(&OnSceneChanged);
}

void SceneTagManager::SetSubAppChangeMode(const std::string& appId) {
  rt::Log("[3D] SceneTagManager starting: " + appId);
  // The id of the sub-app being left is noted now, since GetSubAppId() will answer with the new
  // one after the start.
  _saChangeInfo = SubAppChangeInfo{GetSubAppId(), SimplyId(appId)};
}

void SceneTagManager::CleanSubAppChangeMode() {
  rt::Log("[3D] SceneTagManager cleaned: " + (_saChangeInfo ? _saChangeInfo->tarId : ""));
  _saChangeInfo.reset();
}

void SceneTagManager::OnSceneChanged(const rt::Ref<rt::Scene>& /*previous*/, const rt::Ref<rt::Scene>& current) {
  // This comes first, so that a pending timer can't report the child as settled in a scene just
  // left.
  CancelFinalize();
  const bool isLoading = rt::EqualsIgnoringCase(current->GetName(), "__Loading__");
  const std::string subApp = _saChangeInfo ? _saChangeInfo->curId + ">" + _saChangeInfo->tarId : GetSubAppId();
  // GetSecondPart() also changes the remembered ids, so it is called once for each scene change
  // and its text is used twice.
  const std::string scene = GetSecondPart(isLoading, current);
  CrashReportHelper::SetCrashTag("SubApp", subApp);
  // The first digit is 0 during a sub-app start and 1 otherwise, the second 0 on the loading scene
  // and 1 elsewhere. Loading "play" on the way from "a" to "c" gives "0", "0:", "a>c", ":" and
  // "home>LD>play".
  Tell(scene, std::string(_saChangeInfo ? "0" : "1") + (isLoading ? "0:" : "1:") + subApp + ":" + scene);
  if (!isLoading) MarkFinalize();
}

void SceneTagManager::Tell(const std::string& sceneTag, const std::string& userId) {
  CrashReportHelper::SetCrashTag("Scene", sceneTag);
  CrashReportHelper::SetUserId(userId);
  rt::Log("[3D] SceneTagManager scene changed: " + userId);
}

std::string SceneTagManager::GetSecondPart(bool isLoading, const rt::Ref<rt::Scene>& scene) {
  if (!isLoading) {
    _curSceneId = rt::ToLower(scene->GetName());
    return _lastSceneId + ">" + _curSceneId;
  }
  // Only a loading scene moves the current id to the last one. From "home" through loading to
  // "play", the texts are "home>LD>play" and then "home>play".
  _lastSceneId = _curSceneId;
  auto session = ZQV::Scene::GetCurrentSession();
  // An ended session may still be there, but its target says nothing about this loading scene.
  const bool isSwitching = session && session->GetState() != ZQV::Scene::SwitchSessionState::Ended;
  const std::string target = isSwitching ? GetSceneNameFromPath(session->GetTargetScene()) : "";
  return _lastSceneId + ">LD" + (rt::IsBlank(target) ? "" : ">" + target);
}

void SceneTagManager::MarkFinalize() { _finalizerTimeout = CoreTimer::AddTimeout(&Finalizes, kSettleTime); }

void SceneTagManager::CancelFinalize() { CoreTimer::Remove(std::exchange(_finalizerTimeout, 0)); }

// The sub-app is asked for anew, as its start may have finished during the wait.
void SceneTagManager::Finalizes() { Tell(_curSceneId, "20:" + GetSubAppId() + ":" + _curSceneId); }

std::string SceneTagManager::GetSubAppId() {
  return SubAppSystem::IsCurrentValid() ? SimplyId(SubAppSystem::GetCurrentSubApp()->GetAppId()) : "NONE";
}

// An id without a dot comes back whole, because substr() takes npos as "to the end".
std::string SceneTagManager::SimplyId(const std::string& id) { return id.substr(0, id.find('.')); }

std::string SceneTagManager::GetSceneNameFromPath(const std::string& tarScene) {
  static constexpr std::string_view kEnding = ".scene";
  // "Scenes/Play.scene" becomes "Play.scene" here and "Play" below. Without a slash, npos + 1
  // wraps to 0 and the whole text is kept.
  std::string name = tarScene.substr(tarScene.rfind('/') + 1);
  if (name.ends_with(kEnding)) name.resize(name.size() - kEnding.size());
  return name;
}

void SceneTagManager::ClearEverything() {
  _initialized = false;
  _saChangeInfo.reset();
  _lastSceneId = _curSceneId = EMPTY;
  CancelFinalize();
  rt::SceneManager::ActiveSceneChanged.Remove(&OnSceneChanged);
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &SceneTagManager::ClearEverything);

}  // namespace App::Main
