#pragma once
#include "engine/graphics/Sprite.h"

namespace rt {

// Sprites that belong together and are asked for by name, such as the digits of a counter. As an asset:
//
//   SpriteAtlas
//     sprites: [@"digits/0.png" @"digits/1.png"]
class SpriteAtlas : public EngineObject {
  RT_OBJECT(SpriteAtlas)
  std::vector<Ref<Sprite>> sprites;

  // The first sprite of that name, or none.
  Ref<Sprite> GetSprite(const std::string& name) const;
};

}  // namespace rt
