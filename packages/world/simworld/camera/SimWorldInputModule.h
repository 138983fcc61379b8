#pragma once
#include "engine/ui/events/StandaloneInputModule.h"

namespace Kestrum::Nimbo::SimWorld {

// Hears of a pointer that went down where nobody took it: a press, then perhaps a drag, then the release, after which a
// drag ends.
class IFallbackInputHandler : public virtual rt::Interface {
  RT_INTERFACE(IFallbackInputHandler)
  using Data = rt::Ref<rt::PointerEventData>;
  virtual void OnPointerDown(const Data& eventData) = 0;
  virtual void OnPointerUp(const Data& eventData) = 0;
  virtual void BeginDrag(const Data& eventData) = 0;
  virtual void OnDrag(const Data& eventData) = 0;
  virtual void EndDrag(const Data& eventData) = 0;
};

// The world's touches, mouse and navigation keys. It stands beside the event system, and also tells fallback handlers,
// such as the camera's movers, of the presses that no object takes. They follow one pointer at a time. While the app
// lacks the user's attention, nothing is processed.
class SimWorldInputModule : public rt::StandaloneInputModule {
  RT_OBJECT(SimWorldInputModule)
  // ArgumentNullException for none, and an Exception for one that is there already.
  void RegisterFallbackIputHandler(const rt::Ref<IFallbackInputHandler>& handler);
  void RemoveFallbackIputHandler(const rt::Ref<IFallbackInputHandler>& handler);
  // Returns what the mouse pointed at last, or none.
  rt::Ref<rt::SceneObject> GetCurrentFocusedSceneObject() const;

  void UpdateModule() override;
  void DeactivateModule() override;

 protected:
  using Data = rt::Ref<rt::PointerEventData>;
  void ProcessRelease(const Data& data) override;
  void ProcessDrag(const Data& data) override;
  void OnPressUntaken(const Data& data) override;
  void OnReleaseUntaken(const Data& data) override;

 private:
  struct FallbackEventContext {
    int handlingId = -1;  // the pointer that is followed; a negative one is none
    bool dragging = false;
    bool mouseDown = false;
  };
  // An error of a handler is logged, and the others miss that event.
  void InvokeFallbackInputHandler(void (IFallbackInputHandler::*event)(const Data&), const Data& data);
  void EndFallbackDrag(const Data& data);
  bool IsFollowing() const;

  std::vector<rt::Ref<IFallbackInputHandler>> _fallbackInputHandlers;
  FallbackEventContext _fallbackEventContext;
};

}  // namespace Kestrum::Nimbo::SimWorld
