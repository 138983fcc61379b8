/*
 * Looks a sprite up by going through the list in order, passing over empty entries, so the first
 * match wins.
 */
#include "engine/graphics/SpriteAtlas.h"

#include "engine/core/Describe.h"

namespace rt {

Ref<Sprite> SpriteAtlas::GetSprite(const std::string& name) const {
  const auto found = std::ranges::find_if(sprites, [&](const auto& each) { return each && each->GetName() == name; });
  return found == sprites.end() ? nullptr : *found;
}

RT_CLASS(SpriteAtlas, RT_BASES(EngineObject), RT_FIELD(sprites), RT_METHOD(GetSprite));

}  // namespace rt
