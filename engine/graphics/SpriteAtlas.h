#pragma once
#include "engine/core/OrderedMap.h"
#include "engine/graphics/Sprite.h"

namespace rt {

// Sprites that belong together and are asked for by name, such as the digits of a counter.
class SpriteAtlas : public EngineObject {
  RT_OBJECT(SpriteAtlas)
  OrderedMap<std::string, Ref<Sprite>> sprites;

  // None for an unknown name.
  Ref<Sprite> GetSprite(const std::string& name) const;
};

}  // namespace rt
