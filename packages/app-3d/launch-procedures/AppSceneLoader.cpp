/*
 * Splits entering a scene into two steps. Load waits until the sub-app's "App" resource manager
 * has the scene, then hands back an activator that holds on to it. The scene goes live only when
 * the caller awaits the activator's ActivateAsync.
 */
#include "app-3d/launch-procedures/AppSceneLoader.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/scene/SceneManager.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/res/Res.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Main {

RT_CLASS(AppSceneLoader, RT_BASES(ZQV::Scene::ISceneLoader));

using Kestrum::Nimbo::SubAppSys::SubAppSystem;
using ZQV::Res;

namespace {

class BundleSceneActivator : public rt::Object, public ZQV::Scene::ISceneActivator {
  RT_LOCAL_OBJECT(BundleSceneActivator, ZQV::Scene::ISceneActivator)
  explicit BundleSceneActivator(rt::Ref<ZQV::ISceneRes> sceneRes) : SceneRes(std::move(sceneRes)) {}
  rt::Ref<ZQV::ISceneRes> GetSceneRes() const override { return SceneRes; }
  // Callers have to go by this flag: Activate does nothing, so only ActivateAsync brings the scene
  // up.
  bool IsAsyncOperation() const override { return true; }
  void Activate() override {}
  rt::Task<> ActivateAsync() override {
    auto res = rt::Cast<Res::IRes>(SceneRes);
    // Needed for the log alone; a scene that is no IRes is still activated, with an empty name in
    // the log.
    const std::string name = res ? res->GetAssetName() : "";
    rt::Log("=========== [Bundle] 异步激活场景开始：" + name + " ==============");
    co_await SceneRes->ActivateAsync();
    rt::Log("=========== [Bundle] 异步激活场景结束：" + name + " ==============");
  }

 private:
  const rt::Ref<ZQV::ISceneRes> SceneRes;
};

}  // namespace

// The strings come by value, since the coroutine still needs them after its caller has moved on.
rt::Task<rt::Ref<ZQV::Scene::ISceneActivator>> AppSceneLoader::Load(std::string appId, std::string sceneName,
                                                                    rt::LoadSceneMode loadSceneMode) {
  if (appId.empty() && SubAppSystem::GetCurrentSubApp()) appId = SubAppSystem::GetCurrentSubApp()->GetAppId();
  rt::Ref<Res::IResourceManager> manager = Res::GetOrNewManager("App", appId);
  // A child may leave during the load, and that ends the log service.
  const rt::Ref<ZQV::ILogger> logger = ZQV::Log::GetDefaultLogger();
  rt::Ref<ZQV::ISceneRes> scene =
      co_await manager->LoadSceneAsync(sceneName, false, loadSceneMode == rt::LoadSceneMode::Additive);
  auto res = rt::Cast<Res::IRes>(scene);
  if (res && res->IsLoaded()) co_return rt::New<BundleSceneActivator>(scene);
  // Logged only if the resource carries an exception and a logger was there before the load; the
  // result is null either way.
  if (res && res->GetException() && logger)
    logger->Error(rt::Format("加载失败： {0} ==> {1}", sceneName, rt::ToText(res->GetException())));
  co_return nullptr;
}

}  // namespace App::Main
