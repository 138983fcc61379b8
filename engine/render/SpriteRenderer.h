#pragma once
#include "engine/graphics/Sprite.h"
#include "engine/render/Renderer.h"

namespace rt {

// Draws a sprite in the object's plane, tinted.
class SpriteRenderer : public Renderer {
  RT_OBJECT(SpriteRenderer)
 public:
  SpriteRenderer();
  Ref<Sprite> sprite;
  Color color = Color::White();

  Bounds GetBounds() const override;
  void CollectDraws(std::vector<RendererDraw>& draws) override;

 private:
  std::shared_ptr<ShaderValues> _values;  // Draws share them, so that they are replaced and never changed.
};

}  // namespace rt
