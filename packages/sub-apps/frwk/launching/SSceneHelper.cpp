#include "sub-apps/frwk/launching/SSceneHelper.h"

#include "engine/core/Describe.h"
#include "services/zqv/res/Res.h"
#include "services/zqv/scene/DisposeOnFailure.h"
#include "services/zqv/scene/ISubApps.h"

namespace Ferrowick {

using Scene = ZQV::Scene;
using ZQV::Impl::Scene::ISubApps;

void EasySubSceneInfo::Unload() {
  if (CurrentSubScene.IsNull() || !(SSubScene::__currentScene__ == CurrentSubScene))
    throw rt::InvalidOperationException("当前子场景信息已经失效！");
  SSubScene::UnloadCurrent();
  if (auto loaded = rt::Cast<rt::IDisposable>(SceneRes); !loaded.IsNull()) loaded->Dispose();
}

rt::Task<rt::Ref<EasySubSceneInfo>> SSceneHelper::EasyLaunchSubScene(std::string sceneTypeFullName,
                                                                     std::string sceneResKey, Animation animation) {
  return Launch(std::move(sceneResKey), std::move(animation),
                [sceneTypeFullName] { return SSubScene::Launch(sceneTypeFullName); });
}

rt::Task<rt::Ref<EasySubSceneInfo>> SSceneHelper::Launch(std::string sceneResKey, Animation animation,
                                                         rt::Delegate<rt::Ref<SScene>()> launch) {
  auto subApp = ISubApps::Current.IsNull() ? nullptr : ISubApps::Current->GetCurrentSubApp();
  std::string appId = subApp.IsNull() ? "" : subApp->GetAppId();
  auto info = rt::New<EasySubSceneInfo>();
  auto session = Scene::GetOrCreateSessionToken(appId, sceneResKey, {}, Scene::Tag::Normal, animation);
  rt::Action<> start = [info, launch] { info->CurrentSubScene = launch(); };
  session->AddMiddleware(rt::New<Scene::ActionMiddleware>(start, Scene::MiddlewareProcessPhase::AfterLoadTarget));
  info->SceneRes = co_await ZQV::DisposeOnFailure(session, session->BeginAdditive());
  co_return info;
}

}  // namespace Ferrowick

RT_CLASS(Ferrowick::EasySubSceneInfo);
