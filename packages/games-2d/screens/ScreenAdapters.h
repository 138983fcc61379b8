#pragma once
#include "engine/scene/Behaviour.h"
#include "services-2d/event-listener/CustomEventListener.h"

// 2D games are made for a screen of 1068 x 600 pixels, with 100 pixels to a unit. These fit them to the real one, and
// again when a folding phone changes its shape.
namespace Kestrum::Modules::ScreenAdapter {

// Fits when it is created and at each "FOLD_SCREEN_CHANGE" on the bus; one that it has missed counts when it is shown.
class BaseScreenAdapter : public rt::Behaviour {
  RT_OBJECT(BaseScreenAdapter)
  // Fits to the size that Info keeps.
  void CheckScreen();

 protected:
  virtual void OnAwake() {}
  // Gets the screen's size in pixels.
  virtual void CheckScale(float width, float height) = 0;
  // Takes the size for all who ask Info, and fits to it.
  virtual void PreCheckScreen(int width, int height);
  // Gets a JSON object with "x" and "y". Anything else stands for the size of the engine's screen.
  virtual void OnFoldScreenChange(const EventListener::CustomEventListener::EventData& dataJson);

  void OnCreated() override;
  void OnEnabled() override;
  void OnDisabled() override;

 private:
  rt::Vector2 _fitted;  // the size of the screen that counts now
};

}  // namespace Kestrum::Modules::ScreenAdapter
