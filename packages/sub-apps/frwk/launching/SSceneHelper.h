#pragma once
#include "services/zqv/scene/Scene.h"
#include "sub-apps/frwk/world/SSubScene.h"

namespace Ferrowick {

// A sub-scene with the engine's scene that was loaded for it.
class EasySubSceneInfo : public rt::Object {
  RT_OBJECT(EasySubSceneInfo)
 public:
  rt::Ref<ZQV::ISceneRes> SceneRes;
  rt::Ref<SScene> CurrentSubScene;

  // Ends both. An InvalidOperationException once another sub-scene runs, or none.
  void Unload();
};

// Loads a scene of the running sub-app beside the present ones and runs a sub-scene class in it:
//
//   auto shop = co_await SSceneHelper::EasyLaunchSubScene<Shop>("scenes/shop");  ...  shop->Unload();
//
// When the class does not start, its error comes here and the loaded scene goes again. While a sub-scene runs, there
// is an InvalidOperationException.
class SSceneHelper {
  using Animation = ZQV::Scene::Animation;

 public:
  static rt::Task<rt::Ref<EasySubSceneInfo>> EasyLaunchSubScene(std::string sceneTypeFullName, std::string sceneResKey,
                                                                Animation animation = nullptr);
  template <class T>
  static rt::Task<rt::Ref<EasySubSceneInfo>> EasyLaunchSubScene(std::string sceneResKey,
                                                                Animation animation = nullptr) {
    return Launch(std::move(sceneResKey), std::move(animation), [] { return rt::Ref<SScene>(SSubScene::Launch<T>()); });
  }

 private:
  static rt::Task<rt::Ref<EasySubSceneInfo>> Launch(std::string sceneResKey, Animation animation,
                                                    rt::Delegate<rt::Ref<SScene>()> launch);
};

}  // namespace Ferrowick
