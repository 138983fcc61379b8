#pragma once
#include "engine/core/Event.h"
#include "engine/scene/Behaviour.h"
#include "engine/ui/events/Handlers.h"

namespace Toybox {

// Somebody who breathes, blinks, and hops when touched.
class Friend : public rt::Behaviour, public rt::IPointerClickHandler {
  RT_OBJECT(Friend)
 public:
  rt::Ref<rt::Transform> body;    // what is squeezed and stretched
  rt::Ref<rt::Transform> eyes;    // what is closed
  rt::Ref<rt::Transform> shadow;  // what stays on the ground
  float hopHeight = 0.9f;
  float rhythm = 1;  // everybody breathes at a different pace

  std::string greeting;  // the key of what it says, in the game's table of texts

  rt::Event<const rt::Ref<Friend>&> onTouched;
  // How high above its place it is now.
  float GetHeight() const;
  // A hop of its own, to somewhere else.
  void HopTo(rt::Vector3 place);
  bool IsHopping() const { return _hop < 1; }

  void OnPointerClick(const rt::Ref<rt::PointerEventData>&) override;

 protected:
  void OnCreated() override;
  void OnFrame() override;

 private:
  rt::Vector3 _from, _to;
  float _hop = 1;    // how far the present one is
  float _blink = 0;  // seconds until the next one
  float _time = 0;
  rt::Vector3 _shadowSize;
};

}  // namespace Toybox
