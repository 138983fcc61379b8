#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/AuthoredEvent.h"
#include "engine/ui/Text.h"
#include "games-2d/touch/TouchEvent.h"

// Figures on the screen for developers, which a long press shows and hides. These components stand on objects of the 2D
// framework's scenes.
namespace Kestrum::Others {

// Raises an event when its object has been touched for long enough. Letting go earlier does not stop it.
class DILongPress : public rt::Behaviour {
  RT_OBJECT(DILongPress)
  float LongPressDuration = 0.9f;
  rt::Ref<rt::AuthoredEvent<>> onLongPress = rt::New<rt::AuthoredEvent<>>();

 protected:
  void OnCreated() override;
  void OnFrame() override;

 private:
  int OnTouchBegan(rt::Vector2 position, int fingerId);

  rt::Ref<Modules::Touch::TouchEvent> touchEvent;
  bool _pressed = false;
  double _pressedTime = 0;
};

// Lights a graphic up while its object is touched.
class DLFlashGraphic : public rt::Behaviour {
  RT_OBJECT(DLFlashGraphic)
  float DecayTime = 0.15f;
  rt::Color DefaultColor{1, 1, 1, 0};
  rt::Color FlashColor{1, 1, 1, 1};
  rt::Ref<rt::Graphic> Target;

  void Flash();
  // Stays lit until the next touch has ended.
  void FlashAndHoldUntilNextPress();

 protected:
  void OnCreated() override;
  void OnEnabled() override;

 private:
  void Fade(rt::Color color, float duration);
  int OnTouchBegan(rt::Vector2 position, int fingerId);
  int OnTouchEnded(rt::Vector2 position, int fingerId);

  rt::Ref<Modules::Touch::TouchEvent> touchEvent;
  bool _isHoldingUntilNextPress = false;
};

// Writes memory, frame rate and frame time into the text on its object, and logs when and from what the framework was
// built. A DILongPress on the parent or below it switches the text; scripts hear of it by the event "DebugInfo".
class DebugInfo : public rt::Behaviour {
  RT_OBJECT(DebugInfo)
  // Takes {"ShowDebug": true} or false.
  void OnHandleDebugInfo(const std::string& data);
  bool GetIsShown() const { return isShow; }

 protected:
  void OnCreated() override;
  void OnStarted() override;
  void OnFrame() override;

 private:
  void OnHandle();
  std::string HandleInfo();
  static void ReadFrameWorkInfo();

  float m_updateTime = 0.05f;
  double m_lastUpdateShowTime = 0;
  int m_frames = 0;
  float m_frameDeltaTime = 0;
  float m_FPS = 0;
  bool isShow = true;
  rt::Ref<rt::Text> _text;
  int64_t _maxAllocatedMemory = 0, _maxReservedMemory = 0;  // in MB
};

}  // namespace Kestrum::Others
