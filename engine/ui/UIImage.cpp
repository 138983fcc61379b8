/*
 * Draws a sprite, or a plain rectangle without one, as quads in the element's own space. Build
 * picks one of the ways: a whole quad, nine parts that keep the borders' size, a strip cut from
 * one side, or a fan around the centre. Each way cuts the rectangle and the texture area together.
 * GetUnitsPerPixel gives the scale both for the native size and for the sliced borders.
 */
#include "engine/ui/UIImage.h"

#include "engine/scene/content/AuthoredProperty.h"
#include "engine/ui/Canvas.h"

namespace rt {

void UIImage::SetSprite(const Ref<Sprite>& sprite) {
  if (sprite == _sprite) return;
  Change(_sprite, sprite);
  Layout::MarkForRebuild(*this);
}

// With a reference of 100, a sprite of 50 pixels per unit gives 2 units for each pixel. 100 stands
// in without a canvas, and the result is 1 without a usable sprite.
float UIImage::GetUnitsPerPixel() const {
  Ref<Canvas> canvas = GetCanvas();
  float reference = canvas ? canvas->GetReferencePixelsPerUnit() : 100;
  return _sprite && _sprite->GetPixelsPerUnit() > 0 ? reference / _sprite->GetPixelsPerUnit() : 1;
}
Vector2 UIImage::GetNativeSize() const { return _sprite ? _sprite->GetRect().Size() * GetUnitsPerPixel() : Vector2(); }
void UIImage::SetNativeSize() {
  RectTransform* rect = GetRectTransform();
  if (!_sprite || !rect) return;
  // The size delta adds to the distance between the anchors, so they must meet for it to be the
  // size itself.
  rect->SetAnchorMax(rect->GetAnchorMin());
  rect->SetSizeDelta(GetNativeSize());
}

LayoutSize UIImage::GetLayoutSize(Axis axis) {
  if (!_sprite) return {};
  Vector2 size = GetNativeSize();
  return {0, axis == Axis::Horizontal ? size.x : size.y};
}

void UIImage::Build(UIGeometry& geometry, const Rect& rect, float) {
  std::vector<UIVertex>& corners = geometry.Use(_sprite ? Ref<Texture>(_sprite->GetTexture()) : nullptr);
  Rect uv = _sprite ? _sprite->GetUVRect() : Rect{0, 0, 1, 1};
  // A sprite without borders has nothing to slice and falls through to the single quad.
  if (_imageType == ImageType::Sliced && _sprite && _sprite->GetBorder() != Vector4()) {
    return BuildSliced(corners, rect, uv);
  }
  if (_imageType != ImageType::Filled) return AddQuad(corners, rect, uv, GetColor().To32());
  _fillAmount = Clamp01(_fillAmount);  // content may say anything
  // The part that Use made stays without corners here, and Finish removes it.
  if (_fillAmount <= 0) return;
  if (_fillMethod == FillMethod::Radial) return BuildRadial(corners, rect, uv);

  bool isHorizontal = _fillMethod == FillMethod::Horizontal;
  // Applied to the rectangle and the texture area alike, so the picture is cut off and not
  // squeezed. Reversed at 0.25, a width of 100 from 0 becomes 25 from 75.
  auto part = [&](Rect whole) {
    float Rect::*start = isHorizontal ? &Rect::x : &Rect::y;
    float Rect::*length = isHorizontal ? &Rect::width : &Rect::height;
    if (_fillReversed) whole.*start += whole.*length * (1 - _fillAmount);
    whole.*length *= _fillAmount;
    return whole;
  };
  AddQuad(corners, part(rect), part(uv), GetColor().To32());
}

void UIImage::BuildSliced(std::vector<UIVertex>& corners, const Rect& rect, const Rect& uv) const {
  Vector4 border = _sprite->GetBorder();
  Vector2 pixels = _sprite->GetRect().Size();
  float scale = GetUnitsPerPixel();
  // Where the lines between the nine parts lie. Borders that have no room are made smaller.
  auto cut = [scale](float start, float length, float uvStart, float uvLength, float low, float high, float size) {
    // Borders of 10 and 10 at scale 1 in a length of 10 give a fit of 0.5, so each takes 5 and the
    // middle nothing. The texture cuts stay at the full borders, so the corners shrink whole.
    float fit = std::min(1.0f, low + high > 0 ? length / ((low + high) * scale) : 1.0f) * scale;
    return std::pair(std::array{start, start + low * fit, start + length - high * fit, start + length},
                     std::array{uvStart, uvStart + uvLength * low / size, uvStart + uvLength * (1 - high / size),
                                uvStart + uvLength});
  };
  auto [x, u] = cut(rect.x, rect.width, uv.x, uv.width, border.x, border.z, pixels.x);
  auto [y, v] = cut(rect.y, rect.height, uv.y, uv.height, border.y, border.w, pixels.y);
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      Rect area{x[column], y[row], x[column + 1] - x[column], y[row + 1] - y[row]};
      // Borders of zero or a middle without room leave empty parts.
      if (area.width <= 0 || area.height <= 0) continue;
      AddQuad(corners, area, {u[column], v[row], u[column + 1] - u[column], v[row + 1] - v[row]}, GetColor().To32());
    }
  }
}

void UIImage::BuildRadial(std::vector<UIVertex>& corners, const Rect& rect, const Rect& uv) const {
  // Around the edge from the top, with a stop at each corner; the turn is as if the rectangle were a square.
  std::vector<Vector2> edge;
  auto add = [&](float turn) {
    float angle = (_fillReversed ? -turn : turn) * 2 * kPi;
    Vector2 way{std::sin(angle), std::cos(angle)};
    // Sine for x and cosine for y make turn 0 point up and go clockwise. Dividing by the larger
    // component pushes the point out to the square's edge: an eighth of a turn lands on (1, 1).
    edge.push_back(way * (0.5f / std::max(std::abs(way.x), std::abs(way.y))) + Vector2{0.5f, 0.5f});
  };
  add(0);
  // Corners lie at 0.125, 0.375, 0.625 and 0.875. An amount of 0.5 gives the stops 0, 0.125, 0.375
  // and 0.5.
  for (float turn = 0.125f; turn < _fillAmount; turn += 0.25f) add(turn);
  add(_fillAmount);

  Color32 color = GetColor().To32();
  auto corner = [&](Vector2 share) {
    Vector2 place = rect.Min() + rect.Size() * share;
    corners.push_back({{place.x, place.y, 0}, color, uv.Min() + uv.Size() * share});
  };
  // Each quad is the centre and three stops, so it covers two steps along the edge. When an odd
  // step is left, the last stop is used twice and the quad becomes a triangle.
  for (size_t i = 0; i + 1 < edge.size(); i += 2) {
    corner({0.5f, 0.5f});
    corner(edge[i]);
    corner(edge[i + 1]);
    corner(edge[std::min(i + 2, edge.size() - 1)]);
  }
}

RT_CLASS(UIImage, RT_BASES(Graphic, ILayoutElement), RT_AUTHORED(sprite, Sprite),
         RT_FIELD(_imageType).As("type").Hidden().With(Serialized), RT_AUTHORED(fillAmount, FillAmount),
         RT_STORED(fillMethod), RT_STORED(fillReversed), RT_METHOD(SetNativeSize));

}  // namespace rt
