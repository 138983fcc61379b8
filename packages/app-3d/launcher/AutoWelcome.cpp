#include "app-3d/launcher/AutoWelcome.h"

#include "app-3d/launcher/StageHandlers.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "services/product/Welcome.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/scene/PlainMiddleware.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Main {

using Kestrum::Nimbo::Product::Welcome;
using Kestrum::Nimbo::SubAppSys::SubAppSystem;

namespace {

using Phase = ZQV::Scene::MiddlewareProcessPhase;

class AutoWelcomeEnterMiddleware : public ZQV::PlainMiddleware<Phase::Complete> {
  RT_LOCAL_OBJECT(AutoWelcomeEnterMiddleware, ZQV::Scene::ISwitchSceneMiddleware)
  void Process(const Session& session) override { AutoWelcome::TryEnter(session->GetTargetScene()); }
};

class AutoWelcomeLeaveMiddleware : public ZQV::PlainMiddleware<Phase::BeforeLoadTarget> {
  RT_LOCAL_OBJECT(AutoWelcomeLeaveMiddleware, ZQV::Scene::ISwitchSceneMiddleware)
  void Process(const Session& session) override { AutoWelcome::TryLeave(session->GetTargetScene()); }
};

class AutoWelcomeStartingStageHandler : public AppStageHandler {
  RT_LOCAL_OBJECT(AutoWelcomeStartingStageHandler, AppStageHandler)
  SubAppStageValue GetStage() const override { return SubAppStageValue::Starting; }
  void Handle(const rt::Ref<SubApp>&) override {
    if (Welcome::SceneEntered && Welcome::IsShown) AutoWelcome::TryLeave();
  }
};

}  // namespace

void AutoWelcome::Install() {
  ZQV::Scene::AddDefaultMiddleware(rt::New<AutoWelcomeEnterMiddleware>());
  ZQV::Scene::AddDefaultMiddleware(rt::New<AutoWelcomeLeaveMiddleware>());
  SubAppSystem::AddGlobalStageHandler(rt::New<AutoWelcomeStartingStageHandler>());
}

void AutoWelcome::Init(const rt::Ref<SubApp>& subApp) {
  _defaultSubAppId = subApp->GetAppId();
  const auto& setting = subApp->GetAppSetting();
  _defaultResKey = setting && !setting->entries.empty() ? setting->entries.front().resKey : "";
  ZQV::Log::Info("[3D] AutoWelcome.Init. appId: " + _defaultSubAppId + ", DefaultResKey: " + _defaultResKey);
}

bool AutoWelcome::CheckDisabled() {
  if (_enterMode != EnterMode::Disabled) return false;
  rt::Log("AutoWelcome.Disabled");
  return true;
}

void AutoWelcome::TryEnter(const std::string& targetScene) {
  rt::Log("AutoWelcome.TryEnter, targetScene: " + targetScene);
  if (targetScene != _defaultResKey || !SubAppSystem::IsCurrentValid()) return;
  if (SubAppSystem::GetCurrentSubApp()->GetAppId() != _defaultSubAppId) return;
  Welcome::EnterScene();
  if (CheckDisabled()) return;
  if (_enterMode == EnterMode::Skip)
    Welcome::Skip();
  else
    Welcome::Enter();
}

void AutoWelcome::TryLeave(const std::string& targetScene) {
  const rt::Ref<SubApp> current = SubAppSystem::GetCurrentSubApp();
  rt::Log(rt::Format("AutoWelcome.TryLeave, targetScene: {0}, CurrentSubApp:{1}", targetScene,
                     current ? current->GetAppId() : ""));
  if (!targetScene.empty()) _leaveResKey = targetScene;
  if (!SubAppSystem::IsCurrentValid()) return;
  if (_leaveResKey == _defaultResKey && current->GetAppId() == _defaultSubAppId) return;
  // The overlay goes first: it counts only as long as the child is there.
  if (!CheckDisabled() && _enterMode == EnterMode::Normal) Welcome::Leave();
  Welcome::LeaveScene();
}

void AutoWelcome::ClearEverything() {
  _enterMode = EnterMode::Normal;
  _defaultResKey = _defaultSubAppId = _leaveResKey = "";
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &AutoWelcome::ClearEverything);

}  // namespace App::Main
