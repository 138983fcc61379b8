#pragma once
#include "engine/core/Event.h"
#include "engine/scene/Behaviour.h"
#include "engine/tween/Tween.h"

namespace Toybox {

// Somebody who breathes, blinks, and hops when touched.
class Friend : public rt::Behaviour {
  RT_OBJECT(Friend)
 public:
  rt::Ref<rt::Transform> body;    // what is squeezed and stretched
  rt::Ref<rt::Transform> eyes;    // what is closed
  rt::Ref<rt::Transform> shadow;  // what stays on the ground
  float hopHeight = 0.9f;
  float rhythm = 1;  // everybody breathes at a different pace

  std::string greeting;  // the key of what it says, in the game's table of texts

  rt::Event<const rt::Ref<Friend>&> onTouched;
  // Returns the hop, which completes with the landing.
  rt::Ref<rt::Tween> HopTo(rt::Vector3 place);
  bool IsHopping() const { return _hop && _hop->IsActive(); }

 protected:
  void OnCreated() override;
  void OnLateFrame() override;

 private:
  void OnTouch();

  rt::Ref<rt::Tween> _hop;
  float _blink = 0;  // seconds until the next one
  float _time = 0;
  rt::Vector3 _shadowSize;
};

}  // namespace Toybox
