/*
 * Fits the scene service with its default parts when it starts and takes them out when it is
 * cleaned up. Both steps are handed to a static ModuleSteps under the name "Scene". The start step
 * offers a session factory, a go-back manager and a loader through the TrySet calls, and sets an
 * animation where there is none. The clean-up step empties the Scene facade and puts the loading
 * priority back to normal.
 */
#include "engine/core/Describe.h"
#include "engine/scene/SceneManager.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/scene/GoBackManager.h"
#include "services/zqv/scene/SimpleSceneSwitchAnimation.h"
#include "services/zqv/scene/internal/SceneSwitchSession.h"

namespace ZQV::Impl::Scene {

namespace Nimbo {

class SessionFactory : public rt::Object, public ::ZQV::Scene::ISwitchSessionFactory {
  RT_OBJECT(SessionFactory)
  using Session = rt::Ref<::ZQV::Scene::ISwitchSession>;
  Session Create(const std::string& appId, const std::string& sceneName, ::ZQV::Scene::Tag tag) override {
    return rt::New<SceneSwitchSession>(appId, sceneName, tag);
  }
  void Redirect(const std::string& appId, const std::string& sceneName, const Session& session,
                ::ZQV::Scene::Tag tag) override {
    // A session of another class is left as it is: the cast gives null and nothing is redirected.
    if (auto own = rt::Cast<SceneSwitchSessionBase>(session)) own->Redirect(appId, sceneName, tag);
  }
};

// Holds the place of the app's own loader.
class SimpleSceneLoader : public rt::Object, public ::ZQV::Scene::ISceneLoader {
  RT_OBJECT(SimpleSceneLoader)
  rt::Task<rt::Ref<::ZQV::Scene::ISceneActivator>> Load(std::string, std::string sceneName,
                                                        rt::LoadSceneMode) override {
    throw rt::NotSupportedException("不支持加载" + sceneName + "场景");
  }
};

}  // namespace Nimbo

struct Bootstrapper {
  static void Execute() {
    // Asked first because this setter replaces whatever is there.
    if (!::ZQV::Scene::GetDefaultSwitchSceneAnimation())
      ::ZQV::Scene::SetDefaultSwitchSceneAnimation(rt::New<Nimbo::SimpleSceneSwitchAnimation>());
    ::ZQV::Scene::TrySetSwitchSessionFactory(rt::New<Nimbo::SessionFactory>());
    ::ZQV::Scene::TrySetSceneGoBackManager(rt::New<Nimbo::GoBackManager>());
    ::ZQV::Scene::TrySetSceneLoader(rt::New<Nimbo::SimpleSceneLoader>());
  }
};

struct Cleaner {
  static void Execute() {
    // Scene::ClearEverything() leaves the default animation alone, so it is dropped here, and only
    // one of this module's own class is cleared before that.
    if (auto own = rt::Cast<Nimbo::SimpleSceneSwitchAnimation>(::ZQV::Scene::GetDefaultSwitchSceneAnimation()))
      own->ClearEverything();
    ::ZQV::Scene::SetDefaultSwitchSceneAnimation(nullptr);
    ::ZQV::Scene::ClearEverything();
    // A switch that was broken off has left it high.
    rt::SceneManager::SetLoadingPriority(rt::LoadingPriority::Normal);
  }
};

static const ModuleSteps steps("Scene", Bootstrapper::Execute, Cleaner::Execute);

RT_CLASS(Nimbo::SessionFactory, RT_BASES(ZQV::Scene::ISwitchSessionFactory));
RT_CLASS(Nimbo::SimpleSceneLoader, RT_BASES(ZQV::Scene::ISceneLoader));

}  // namespace ZQV::Impl::Scene
