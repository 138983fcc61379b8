#pragma once
#include "app-3d/hotfix-core/mvc/BaseView.h"
#include "app-3d/hotfix-core/mvc/LazyToken.h"
#include "services/zqv/scene/Scene.h"
#include "sub-apps/frwk/world/SScene.h"

namespace Hotfix::Core {

// The base of a game's scene classes. What is registered while it is set up is removed with it, as are its windows.
class HotfixScene : public Ferrowick::SScene {
  RT_OBJECT(HotfixScene)
 public:
  virtual ZQV::Scene::Tag GetSceneTag() const = 0;
  virtual bool GetUseUIManager() const { return true; }
  // Returns the name of the engine's scene, by which its windows are found.
  virtual std::string SceneName() const = 0;
  // Returns a token that is cancelled when the scene ends.
  rt::CancelToken GetToken();

 protected:
  void Awaken() override;
  virtual void OnInit() = 0;
  virtual void OnAwake() = 0;
  void OnPrepareDispose() override;
  void AfterOnPrepareDispose() override;
  void AfterOnDispose() override;

 private:
  LazyToken _token;
};

// Finds what the scene's mediator needs, and makes it: MvcUtil::InitSceneMediator(this, rt::New<HallMediator>(...)).
class SceneView : public BaseView {
  RT_OBJECT(SceneView)
 public:
  virtual void InitMediator(const rt::Ref<HotfixScene>& scene) {}
};

}  // namespace Hotfix::Core
