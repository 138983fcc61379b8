/*
 * Runs a widget from Setup to its end, which comes from the destruction of its view or from
 * Dispose. Both ways meet in DisposeInternal, which cancels the token, ends the widgets below this
 * one and calls OnDispose.
 */
#include "app-3d/hotfix-core/mvc/BaseWidget.h"

#include "engine/core/Describe.h"

namespace Hotfix::Core {

RT_CLASS(ISubDisposable);
RT_CLASS(BaseWidget, RT_BASES(BaseView, WidgetOwner, ISubDisposable));

using App::Main::Effects::EffectPlayer;

void BaseWidget::Setup(const rt::Ref<rt::Transform>& onObject, rt::Object* parent) {
  SetParent(parent);
  Bind(onObject->GetSceneObject());
  binder->OnViewDestroy.Add({rt::WeakRef(this), &BaseWidget::DisposeInternal});
  InitFinder();
  Initialize();
}

rt::CancelToken BaseWidget::GetToken() { return _token.Get(_isDisposed, "Widget已经被销毁，TokenSource为null"); }
rt::Ref<rt::SceneObject> BaseWidget::GetGO() {
  rt::CancelToken token = GetToken();
  if (token.IsCancelled() || !sceneObject) throw rt::OperationCanceledException(token);
  return sceneObject;
}
rt::Ref<EffectPlayer> BaseWidget::GetEffectPlayer() {
  if (!_effectPlayer) _effectPlayer = FindWidget<EffectPlayer>(transform, "EffectPlayer");
  return _effectPlayer;
}

void BaseWidget::RemoveSelf(bool destroyObject) {
  if (auto owner = rt::Cast<WidgetOwner>(GetParent())) return owner->RemoveWidget(this, destroyObject);
  rt::LogError("Parent is not BaseMediator or BaseWidget");
}
void BaseWidget::Dispose(bool destroyObject) {
  if (_isDisposed) return;
  // Unhooked first, so that destroying the object below does not run DisposeInternal a second
  // time.
  if (binder) binder->OnViewDestroy.Remove({rt::WeakRef(this), &BaseWidget::DisposeInternal});
  DisposeInternal();
  if (destroyObject && binder) rt::Destroy(binder->GetSceneObject());
}
void BaseWidget::DisposeInternal() {
  // Set before anything else is told, so that a Dispose called from a cancel handler or from
  // OnDispose returns at once.
  _isDisposed = true;
  _token.Cancel();
  EndWidgets(false);
  // One that fails keeps neither its owner nor the owner's other widgets from their end.
  rt::Guarded([&] { OnDispose(); });
  _token.Dispose();
}

}  // namespace Hotfix::Core
