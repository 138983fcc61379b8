/*
 * Turns the sub-app's Back and Quit messages into scene switches. OnBack looks at the nearest
 * module to return to and either goes back within the sub-app or hands over to OnQuit. OnQuit
 * reports to the host through OnDozariQuit, or else runs QuitAsync, which leaves by the go-back
 * manager or launches the main sub-app. Neither message is queued: one that arrives during a scene
 * switch is dropped.
 */
#include "app-3d/launch-procedures/BundleCastingHandler.h"

#include "app-3d/app-services/DefaultLoadingAnimation.h"
#include "app-3d/launch-procedures/GoBackManagers.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/Module.h"
#include "engine/core/text/Format.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union-sampler/TimeSampler.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/ProductUtils.h"
#include "foundation/union/natives/GameStatusSender.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/scene/DisposeOnFailure.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/sub-app-system/launching/MessageNames.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Main {

RT_CLASS(BundleCastingHandler, RT_BASES(Kestrum::Nimbo::SubAppSys::ISubAppCastingHandler));

using namespace Kestrum::Nimbo::SubAppSys;
using Kestrum::Zaziv::Core3D::AppCfg3D;
using Kestrum::Zaziv::Natives::GameStatus;
using ZQV::Scene;

namespace {

// Null for data of another kind, which tells the callers to choose an animation themselves.
Scene::Animation GetAnimation(const rt::Box& data) {
  return data.Is<Scene::ISwitchSceneAnimation>() ? data.Get<Scene::Animation>() : nullptr;
}

}  // namespace

void BundleCastingHandler::AddListeners(const rt::Ref<ZQV::Cast::ICaster>& caster) {
  caster->Add(MessageNames::Back, {this, &BundleCastingHandler::OnBack});
  caster->Add(MessageNames::Quit, {this, &BundleCastingHandler::OnQuit});
}

void BundleCastingHandler::OnBack(const rt::Box& data) {
  if (Scene::HasSession()) return ZQV::Log::Info("当前场景跳转未结束,忽略Back请求");
  Scene::Animation animation = GetAnimation(data);
  if (!animation) animation = Scene::GetDefaultSwitchSceneAnimation();
  // Stays empty without a valid current sub-app; a go-back entry that names a sub-app then counts
  // as a different one.
  const std::string currentId = SubAppSystem::IsCurrentValid() ? SubAppSystem::GetCurrentSubApp()->GetAppId() : "";
  if (auto info = Scene::GetGoBackManager()->Peek(Scene::Tag::Module)) {
    const std::string& appId = info->GetAppId();
    const auto tag = rt::EnumName(info->GetTag());
    // Only this kind of entry can turn Back into a quit. With "A" running, an entry of "B" quits,
    // while one of "A" goes on to GoBack below.
    if (rt::Is<ZQV::Impl::Scene::Nimbo::SceneGoBackInfo>(info)) {
      rt::Log(rt::Format("OnBack. appId: {0}, backInfo: {1}, {2}, {3}", currentId, appId, info->GetSceneName(), tag));
      // Passes on the raw data and not the animation chosen above, because a quit must pick one
      // that outlives the sub-app's code.
      if (!appId.empty() && appId != currentId) return OnQuit(data);
    } else {
      rt::Log(rt::Format("OnBack. previous: {0}, {1}, {2}", appId, info->GetSceneName(), tag));
    }
  }
  Scene::GoBack(animation);
}

void BundleCastingHandler::OnQuit(const rt::Box& data) {
  if (Scene::HasSession()) return ZQV::Log::Info("当前场景跳转未结束,忽略Quit请求");
  if (AppCfg3D::IsDozari()) return OnDozariQuit();
  QuitAsync(GetAnimation(data)).Forget();
}

rt::Task<> BundleCastingHandler::QuitAsync(Scene::Animation animation) {
  // The cast fails when another go-back manager is installed; the way out is then a launch of the
  // main sub-app.
  if (auto manager = rt::Cast<AppMainGoBackManager>(Scene::GetGoBackManager())) {
    auto session = manager->SubAppGoBack(ChooseQuitAnimation(animation));
    if (session)
      co_await ZQV::DisposeOnFailure(session, session->Begin());
    else
      rt::Log("OnQuit session is null");
  } else {
    rt::Log("OnQuit: Return to main subapp");
    // Cleared before the launch, so that the old history does not lead back from the main sub-app.
    Scene::GetGoBackManager()->Clear();
    SubAppSystem::Launch(AppCfg3D::Default->GetAppId());
  }
}

// An animation of the sub-app's own goes with its code. Only one of the resident code outlives the switch.
Scene::Animation BundleCastingHandler::ChooseQuitAnimation(const Scene::Animation& wanted) {
  Scene::Animation animation = wanted ? wanted : Scene::GetDefaultSwitchSceneAnimation();
  if (animation) {
    const std::string& assembly = animation->AsObject().GetType().GetModule().GetFullName();
    // The wanted animation is tested, or the scene default if none was wanted. A wanted one that
    // fails the test is not replaced by the scene default but by the loading animation below.
    if (assembly.find("_Daemon") != std::string::npos) return animation;
  }
  // Created at the first need and kept for later quits.
  if (!_defaultLoadingAni) _defaultLoadingAni = rt::New<DefaultLoadingAnimation>();
  return _defaultLoadingAni;
}

void BundleCastingHandler::OnDozariQuit() {
  const bool isExit =
      !Kestrum::Zaziv::ProductUtils::IsScience() && Kestrum::Zaziv::DidavUrezi::GraftType != "GRAFT_VYR";
  // After an exit no second Quit should get through. The pair of object and method must match the
  // one given in AddListeners. When isExit is false the listener stays, so Quit can be sent again.
  if (isExit && SubAppSystem::GetCurrentSubApp())
    SubAppSystem::GetCurrentSubApp()->GetCaster()->Remove(MessageNames::Quit, {this, &BundleCastingHandler::OnQuit});
  auto current = Scene::GetGoBackManager()->GetCurrent();
  const std::string appId = current ? current->GetAppId() : "null";
  rt::Log(rt::Format("OnQuit Dozari: {0}, AppId: {1}", true, appId));
  // Saved before the status goes out, since the host may end the game on receiving it.
  Kestrum::Zaziv::Sampler::TimeSampler::SaveImmediate();
  // On a foreign channel the host is told to exit even if isExit is false; GamePause is left for
  // the other channels.
  const bool exits = isExit || ZQV::Sys::GetInfo()->GetChannelInfo()->IsForeignChannel();
  const GameStatus status = exits ? GameStatus::GameExit : GameStatus::GamePause;
  rt::Log(rt::Format(exits ? "Send GameStatus to app layer: {0}. Execute the process of exiting subapp: {1}"
                           : "Send GameStatus to app layer: {0}. Execute the process of pausing subapp: {1}",
                     rt::EnumName(status), appId));
  Kestrum::Zaziv::Natives::GameStatusSender::SendGameStatus(status);
}

}  // namespace App::Main
