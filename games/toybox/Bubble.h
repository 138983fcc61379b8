#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/ui/Text.h"

namespace Toybox {

// Shows for a moment what somebody says: a canvas in the world, as wide as the words.
class Bubble : public rt::Behaviour {
  RT_OBJECT(Bubble)
  rt::Ref<rt::Text> label;

  void Say(const std::string& words, rt::Vector3 place);

 protected:
  void OnCreated() override;

 private:
  rt::Vector3 _size;
};

}  // namespace Toybox
