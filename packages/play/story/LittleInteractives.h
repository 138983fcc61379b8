#pragma once
#include <optional>

#include "engine/audio/AudioClip.h"
#include "engine/math/Shapes.h"
#include "engine/render/Camera.h"
#include "engine/scene/Behaviour.h"

// What the child does over an idle film. A spoken tip repeats until it is done.
namespace Kestrum::Nimbo::Story {

class LittleInteractivBase : public rt::Behaviour {
  RT_OBJECT(LittleInteractivBase)
  // Lets the story go on.
  virtual void Complete();
};

// The base of the three kinds below.
class TippedInteractive : public LittleInteractivBase {
  RT_OBJECT(TippedInteractive)
  std::string TipVoiceKey;  // may be empty
  void Complete() override;

 protected:
  void OnEnabled() override;
  // Speaks the tip after 3.5 seconds, and again and again with that many seconds in between.
  void StartTips(float pause);
  virtual void OnTip() {}
  // Ends it at once, and logs what its author forgot: the child could never end it.
  void Refuse(const std::string& missing);

 private:
  rt::Routine RepeatTip(float pause);
  std::optional<float> _pause;  // none before the tips begin, and when all is done
  rt::Ref<rt::RunningRoutine> _tips;
};

// A tap on its object.
class ClickInteractive : public TippedInteractive {
  RT_OBJECT(ClickInteractive)
  rt::Ref<rt::SceneObject> ClickEffect;  // copied onto the object, to draw the eye
  rt::Ref<rt::AudioClip> ClickSound;

 protected:
  void OnStarted() override;

 private:
  void Click();
  rt::Ref<rt::SceneObject> _hint;  // the copy of ClickEffect
};

// The child drags the prop onto the target, which needs a collider. On a canvas it first slides in from the right.
class DragInteractive : public TippedInteractive {
  RT_OBJECT(DragInteractive)
  rt::Ref<rt::Camera> Camera;
  rt::Ref<rt::SceneObject> Prop, Hit;
  rt::Ref<rt::AudioClip> MoveSound, ClickSound;

 protected:
  void OnStarted() override;
  void OnTip() override;
  void OnDestroyed() override;

 private:
  void AllowDrag();
  void Grab();
  void Release();
  void OnReturned();

  rt::Vector3 _origin, _size;  // of the prop, as it was taken
  bool _isHeld = false;
};

// Rubbing. It is done when the finger is lifted after it has gone far enough.
class TouchInteractive : public TippedInteractive {
  RT_OBJECT(TouchInteractive)
  rt::Ref<rt::Transform> FollowEffect;  // particles that follow the finger; may be absent
  rt::Ref<rt::SceneObject> FingerTip;   // a hint while the finger is up; may be absent
  rt::Ref<rt::Camera> Camera;
  float Disctance = 0;  // the pixels that are still to go
  bool IsAreaLimit = false;
  rt::Ref<rt::SceneObject> Area;  // with that limit, only rubbing over its collider counts

 protected:
  void OnStarted() override;
  void OnFrame() override;
  void OnDisabled() override;

 private:
  void Lift();
  void Rub(rt::Vector2 position);
  void SetEffectPlaying(bool playing);

  rt::Plane _plane;
  rt::Vector2 _lastPosition;
  bool _state = false;  // the finger is down
  bool _isComplete = false, _effectPlaying = false;
};

}  // namespace Kestrum::Nimbo::Story
