#include "engine/ui/RawImage.h"

#include "engine/scene/content/AuthoredProperty.h"

namespace rt {

void RawImage::SetNativeSize() {
  RectTransform* rect = GetRectTransform();
  if (!_texture || !rect) return;
  rect->SetAnchorMax(rect->GetAnchorMin());
  rect->SetSizeDelta(Vector2{float(_texture->GetWidth()), float(_texture->GetHeight())} * _uvRect.Size());
}
void RawImage::Build(UIGeometry& geometry, const Rect& rect, float) {
  AddQuad(geometry.Use(_texture), rect, _uvRect, GetColor().To32());
}

RT_CLASS(RawImage, RT_BASES(Graphic), RT_AUTHORED(texture, Texture), RT_AUTHORED(uvRect, UVRect),
         RT_METHOD(SetNativeSize));

}  // namespace rt
