#pragma once
#include "engine/core/ThreadSafeEvent.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Zaziv::Core3D {

// The scene object "__Core3D__", which survives scene loads and carries what lives as long as a 3D app runs. Passes the
// app's focus, pause and quit on.
//
//   CoreObject::Ins->OnAppPause.Add({rt::WeakRef(this), &Story::OnPause});
class CoreObject : public rt::Behaviour {
  RT_OBJECT(CoreObject)

  static inline rt::Ref<CoreObject> Ins;  // none before Initialize
  static const rt::Ref<rt::SceneObject>& GetGO() { return Ins->GetSceneObject(); }
  template <class T>
  static rt::Ref<T> TryGetComponent() {
    return Ins ? Ins->GetComponent<T>() : nullptr;
  }

  rt::ThreadSafeEvent<bool> OnAppPause;
  rt::ThreadSafeEvent<bool> OnAppFocus;
  rt::ThreadSafeEvent<bool> OnAppQuit;

  static void Initialize();
  static void ClearEverything();

 protected:
  void OnFocused(bool focused) override;
  void OnPaused(bool paused) override;
  void OnQuitting() override;
  void OnDestroyed() override;
};

}  // namespace Kestrum::Zaziv::Core3D
