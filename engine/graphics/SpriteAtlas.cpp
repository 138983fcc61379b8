#include "engine/graphics/SpriteAtlas.h"

#include "engine/core/Describe.h"

namespace rt {

Ref<Sprite> SpriteAtlas::GetSprite(const std::string& name) const {
  const auto found = sprites.find(name);
  return found == sprites.end() ? nullptr : found->second;
}

}  // namespace rt

RT_CLASS(rt::SpriteAtlas, RT_BASES(rt::EngineObject), RT_FIELD(sprites), RT_METHOD(GetSprite));
