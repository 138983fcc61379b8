#pragma once
#include "engine/graphics/Sprite.h"
#include "engine/scene/Behaviour.h"

namespace Toybox {

// A handful of small pictures that fly up from a place and vanish.
class Burst : public rt::Behaviour {
  RT_OBJECT(Burst)
  rt::Ref<rt::Sprite> picture;
  int count = 7;

  void Play(rt::Vector3 place);

 protected:
  void OnFrame() override;

 private:
  struct Piece {
    rt::Ref<rt::SceneObject> object;
    rt::Vector3 speed;
    float age = 0;
  };
  std::vector<Piece> _pieces;
};

}  // namespace Toybox
