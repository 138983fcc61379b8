#pragma once
#include "services/zqv/scene/Scene.h"

namespace App::Main {

// Loads a sub-app's scenes from its bundles, to be activated later.
class AppSceneLoader : public rt::Object, public ZQV::Scene::ISceneLoader {
  RT_OBJECT(AppSceneLoader)
  // Loads a scene of the named sub-app, or of the current one when `appId` is empty, and returns its activator. Returns
  // null and logs an error when there is no such scene.
  rt::Task<rt::Ref<ZQV::Scene::ISceneActivator>> Load(std::string appId, std::string sceneName,
                                                      rt::LoadSceneMode loadSceneMode) override;
};

}  // namespace App::Main
