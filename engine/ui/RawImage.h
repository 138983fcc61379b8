#pragma once
#include "engine/ui/Graphic.h"

namespace rt {

// Shows a texture of any kind.
class RawImage : public Graphic {
  RT_OBJECT(RawImage)
 public:
  const Ref<Texture>& GetTexture() const { return _texture; }
  void SetTexture(const Ref<Texture>& texture) { Change(_texture, texture); }
  // The part of it that fills the rectangle.
  Rect GetUVRect() const { return _uvRect; }
  void SetUVRect(Rect rect) { Change(_uvRect, rect); }
  void SetNativeSize();

 protected:
  void Build(UIGeometry& geometry, const Rect& rect, float pixelsPerUnit) override;

 private:
  Ref<Texture> _texture;
  Rect _uvRect{0, 0, 1, 1};
};

}  // namespace rt
