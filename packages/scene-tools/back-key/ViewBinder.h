#pragma once
#include "engine/core/Event.h"
#include "engine/scene/Component.h"

namespace App::Main {

// Tells a view, which is no component itself, what happens to its object, and asks it about the back key.
class ViewBinder : public rt::Component {
  RT_OBJECT(ViewBinder)
 public:
  rt::Event<> OnViewDisable;
  rt::Event<> OnViewDestroy;
  rt::Delegate<bool()> OnKeyEventBack;

  // Whether the view took the key. For EscapeHandler::RegisterHandler.
  bool OnKeyboardBack() { return OnKeyEventBack && OnKeyEventBack(); }
  void ClearCallbacks() {
    OnViewDisable.Clear();
    OnViewDestroy.Clear();
    OnKeyEventBack = nullptr;
  }

 protected:
  void OnDisabled() override { OnViewDisable.Raise(); }
  void OnDestroyed() override { OnViewDestroy.Raise(); }
};

}  // namespace App::Main
