#pragma once
#include "engine/scene/Behaviour.h"

namespace rt {

// A component that hears, while it is enabled, what the mouse and its left button do on a collider of its object. The
// calls come before the components' per-frame calls.
//
// The mouse is over the nearest collider that the topmost camera sees under it. Colliders of the 2D physics count on
// objects that listen, so those of other objects hide nothing; of several at one distance the front one is meant.
class MouseListener : public Behaviour {
  RT_OBJECT(MouseListener)
 protected:
  virtual void OnMouseEnter() {}
  virtual void OnMouseOver() {}
  virtual void OnMouseExit() {}
  virtual void OnMouseDown() {}
  // The object that was pressed hears of each further frame and of the release, wherever the mouse is by then.
  virtual void OnMouseDrag() {}
  virtual void OnMouseUp() {}
  // The button was released over the object that it was pressed on. OnMouseUp follows.
  virtual void OnMouseUpAsButton() {}

  void Enter() override;
  void Leave() override;

 private:
  friend class MouseCalls;
};

}  // namespace rt
