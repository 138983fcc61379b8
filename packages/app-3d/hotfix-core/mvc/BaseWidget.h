#pragma once
#include "app-3d/hotfix-core/mvc/BaseView.h"
#include "app-3d/hotfix-core/mvc/LazyToken.h"
#include "app-3d/hotfix-core/mvc/WidgetOwner.h"
#include "scene-tools/effects/EffectPlayer.h"

namespace Hotfix::Core {

class ISubDisposable : public rt::Interface {
 public:
  RT_INTERFACE(ISubDisposable)
  virtual void Dispose(bool destroyObject) = 0;
};

// A part of a view that is used again and again. It ends with its object, its owner, or when it is removed.
//
//   auto star = mediator->AddWidget<Star>(FindObject("Stars/1")->GetTransform());
class BaseWidget : public BaseView, public WidgetOwner, public ISubDisposable {
  RT_OBJECT(BaseWidget)
 public:
  // Calls InitFinder and Initialize. Whoever makes a widget by hand calls it once, and keeps the widget.
  void Setup(const rt::Ref<rt::Transform>& onObject, rt::Object* parent = nullptr);

  // The owning mediator or widget.
  rt::Ref<rt::Object> GetParent() const { return _parent.Lock(); }
  bool GetIsDisposed() const { return _isDisposed; }
  // Returns a token that is cancelled when the widget ends.
  rt::CancelToken GetToken();
  // OperationCanceledException once the widget or its object is gone.
  rt::Ref<rt::SceneObject> GetGO();
  // Returns the effect player on the child "EffectPlayer".
  rt::Ref<App::Main::Effects::EffectPlayer> GetEffectPlayer();

  // Removes the widget from the mediator or widget that owns it.
  void RemoveSelf(bool destroyObject = false);
  void Dispose(bool destroyObject) override;

 protected:
  virtual void Initialize() {}
  virtual void OnDispose() {}

 private:
  friend class WidgetOwner;
  void SetParent(rt::Object* parent) { _parent = parent; }
  void DisposeInternal();

  rt::WeakRef<rt::Object> _parent;
  bool _isDisposed = false;
  LazyToken _token;
  rt::Ref<App::Main::Effects::EffectPlayer> _effectPlayer;
};

}  // namespace Hotfix::Core
