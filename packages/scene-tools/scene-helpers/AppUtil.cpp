#include "scene-tools/scene-helpers/AppUtil.h"

#include "engine/core/StateReset.h"
#include "engine/net/Url.h"
#include "engine/tasks/MainLoop.h"
#include "foundation/core3d/AppCfg3D.h"
#include "services/zqv/res/Res.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Common {

using ::Kestrum::Nimbo::SubAppSys::SubAppSystem;

static std::optional<std::vector<rt::LoopPhase>> _subSystemList;
static const rt::StateReset reset(rt::Until::ProcessEnds, [] { _subSystemList.reset(); });

std::string AppUtil::GetProjectCode() { return ::Kestrum::Zaziv::Core3D::AppCfg3D::Default->appType; }

std::string AppUtil::UrlCombine(const std::string& baseUrl, const std::vector<std::string>& urls) {
  return rt::CombineUrl(baseUrl, urls);
}

void AppUtil::BackupPlayerLoop() { _subSystemList = rt::MainLoop::GetPhases(); }

void AppUtil::ResumePlayerLoop() {
  if (_subSystemList) rt::MainLoop::SetPhases(*_subSystemList);
}

rt::Task<rt::Ref<::ZQV::ISceneRes>> AppUtil::AddSceneAsync(const std::string& sceneName, Scene::Animation animation) {
  return Scene::AddSceneAsync(GetAppId(), sceneName, std::move(animation));
}

std::string AppUtil::GetAppId() {
  return SubAppSystem::IsCurrentValid() ? SubAppSystem::GetCurrentSubApp()->GetAppId() : "";
}

}  // namespace App::Common
