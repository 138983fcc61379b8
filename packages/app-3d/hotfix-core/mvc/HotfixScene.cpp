#include "app-3d/hotfix-core/mvc/HotfixScene.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "engine/core/Describe.h"
#include "sub-apps/frwk/world/SWorld.h"

namespace Hotfix::Core {

RT_CLASS(HotfixScene, RT_BASES(Ferrowick::SScene));
RT_CLASS(SceneView, RT_BASES(BaseView));

rt::CancelToken HotfixScene::GetToken() {
  return _token.Get(GetDestroyed(), "Mediator已经被销毁，TokenSource为null", true);
}
void HotfixScene::Awaken() {
  // A sub-scene is not on the way back: the tag would go to the scene behind it.
  if (Ferrowick::SWorld::GetCurrentScene() == rt::Ref(this)) ZQV::Scene::TagCurrentScene(GetSceneTag());
  AppCore::GetFacade()->EnterScene(SceneName());
  if (GetUseUIManager()) AppCore::RegisterUIManger(SceneName());
  OnInit();
  OnAwake();
}
void HotfixScene::OnPrepareDispose() { AppCore::BeforeCleanupScene(SceneName()); }
void HotfixScene::AfterOnPrepareDispose() {
  _token.Cancel();
  _token.Dispose();
  SScene::AfterOnPrepareDispose();
}
void HotfixScene::AfterOnDispose() {
  AppCore::CleanupScene(SceneName());
  SScene::AfterOnDispose();
}

}  // namespace Hotfix::Core
