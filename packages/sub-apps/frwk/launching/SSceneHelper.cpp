/*
 * Loads an engine scene additively and starts a sub-scene class in the course of that load, by a
 * middleware that runs after the target is loaded. The callers differ only in the delegate that
 * makes the sub-scene. Launch gives back both parts in one EasySubSceneInfo, whose Unload takes
 * them down in reverse order.
 */
#include "sub-apps/frwk/launching/SSceneHelper.h"

#include "engine/core/Describe.h"
#include "services/zqv/res/Res.h"
#include "services/zqv/scene/DisposeOnFailure.h"
#include "services/zqv/scene/ISubApps.h"

namespace Ferrowick {

using Scene = ZQV::Scene;
using ZQV::Impl::Scene::ISubApps;

namespace {
void UnloadScene(const rt::Ref<ZQV::ISceneRes>& scene) {
  if (auto loaded = rt::Cast<rt::IDisposable>(scene); !loaded.IsNull()) loaded->Dispose();
}
}  // namespace

void EasySubSceneInfo::Unload() {
  if (CurrentSubScene.IsNull() || !(SSubScene::__currentScene__ == CurrentSubScene))
    throw rt::InvalidOperationException("当前子场景信息已经失效！");
  // The sub-scene ends first, while the objects of its loaded scene still exist.
  SSubScene::UnloadCurrent();
  UnloadScene(SceneRes);
}

rt::Task<rt::Ref<EasySubSceneInfo>> SSceneHelper::EasyLaunchSubScene(std::string sceneTypeFullName,
                                                                     std::string sceneResKey, Animation animation) {
  return Launch(std::move(sceneResKey), std::move(animation),
                [sceneTypeFullName] { return SSubScene::Launch(sceneTypeFullName); });
}

rt::Task<rt::Ref<EasySubSceneInfo>> SSceneHelper::Launch(std::string sceneResKey, Animation animation,
                                                         rt::Delegate<rt::Ref<SScene>()> launch) {
  if (SSubScene::GetHasCurrent()) throw rt::InvalidOperationException("当前SubScene还在运行，无法创建新的SubScene");
  auto subApp = ISubApps::Current.IsNull() ? nullptr : ISubApps::Current->GetCurrentSubApp();
  std::string appId = subApp.IsNull() ? "" : subApp->GetAppId();
  auto info = rt::New<EasySubSceneInfo>();
  auto session = Scene::GetOrCreateSessionToken(appId, sceneResKey, {}, Scene::Tag::Normal, animation);
  // Shared by the coroutine and the callback, which carries an error from one to the other.
  auto error = std::make_shared<std::exception_ptr>();
  // An error of the class is kept and not thrown into the session. The load can thus finish, and
  // its result is at hand to be unloaded before the error goes on to the caller.
  rt::Action<> start = [info, launch, error] {
    try {
      info->CurrentSubScene = launch();
    } catch (...) {
      *error = std::current_exception();
    }
  };
  session->AddMiddleware(rt::New<Scene::ActionMiddleware>(start, Scene::MiddlewareProcessPhase::AfterLoadTarget));
  const auto run = ZQV::DisposeOnFailure(session, session->BeginAdditive());
  co_await run.End();
  // A step after the launch may have broken it off. The scene has gone then.
  if (run.GetError() && !info->CurrentSubScene.IsNull()) SSubScene::UnloadCurrent();
  info->SceneRes = run.GetResult();
  if (*error) {
    // CurrentSubScene is still null when launch() threw, so only the loaded scene has to go.
    UnloadScene(info->SceneRes);
    std::rethrow_exception(*error);
  }
  co_return info;
}

RT_CLASS(EasySubSceneInfo);

}  // namespace Ferrowick
