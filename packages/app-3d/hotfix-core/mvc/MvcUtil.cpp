#include "app-3d/hotfix-core/mvc/MvcUtil.h"

#include "app-3d/hotfix-core/AppCore.h"

namespace Hotfix::Core {

void MvcUtil::InitViewMediator(const rt::Ref<WindowView>& view, const rt::Ref<ViewMediator>& mediator) {
  view->binder->OnViewDisable.Clear();
  view->binder->OnViewDisable.Add({rt::WeakRef(mediator), &ViewMediator::OnDisable});
  view->binder->OnKeyEventBack = {rt::WeakRef(mediator), &ViewMediator::OnKeyEventBack};
  view->binder->OnViewDestroy.Add([name = mediator->GetName()] {
    if (AppCore::GetFacade()) AppCore::GetFacade()->RemoveMediator(name);
  });
  AppCore::GetFacade()->RegisterSceneMediator(mediator);
}
void MvcUtil::PrepareDestoryViewObject(const rt::Ref<WindowView>& view) {
  rt::Ref<ViewMediator> mediator = view ? view->mediator.Lock() : nullptr;
  if (mediator && AppCore::GetFacade()) AppCore::GetFacade()->OnViewMediatorPrepareDispose(mediator->GetName());
}
void MvcUtil::RemoveViewMediator(const rt::Ref<WindowView>& view) {
  if (!view) return;
  rt::Ref<ViewMediator> mediator = view->mediator.Lock();
  if (mediator && AppCore::GetFacade()) AppCore::GetFacade()->RemoveMediator(mediator->GetName());
  if (view->binder) view->binder->ClearCallbacks();
}

void MvcUtil::InitSceneMediator(const rt::Ref<SceneView>& sceneView, const rt::Ref<SceneMediator>& mediator) {
  RegisterSceneProxy(sceneView, mediator);
  RegisterSceneCommand(sceneView, mediator);
  RegisterSceneMediator(sceneView, mediator);
}
void MvcUtil::RegisterSceneProxy(const rt::Ref<SceneView>&, const rt::Ref<SceneMediator>& mediator) {
  AppCore::GetFacade()->RegisterSceneProxy(mediator->RegisterProxies());
}
void MvcUtil::RegisterSceneCommand(const rt::Ref<SceneView>&, const rt::Ref<SceneMediator>& mediator) {
  AppCore::GetFacade()->RegisterSceneCommand(mediator->RegisterCommandTypes());
}
void MvcUtil::RegisterSceneMediator(const rt::Ref<SceneView>&, const rt::Ref<SceneMediator>& mediator) {
  AppCore::GetFacade()->RegisterSceneMediator(mediator);
}

void MvcUtil::RegisterBlockMediator(const rt::Ref<BlockMediator>& block) {
  AppCore::GetFacade()->RegisterBlockMediator(block);
}
void MvcUtil::RegisterComBlock(const rt::Ref<BlockMediator>& block) { AppCore::GetFacade()->RegisterComBlock(block); }
void MvcUtil::RemoveBlockMediator(const std::string& name) {
  if (AppCore::GetFacade()) AppCore::GetFacade()->RemoveBlockMediator(name);
}

}  // namespace Hotfix::Core
