/*
 * Describes a rectangle of a texture and derives its world bounds, texture coordinates and quad
 * from it. The constructor and AfterLoad put the values through the same check, which also fills
 * in an empty rectangle. The quad is made on first request and then kept.
 */
#include "engine/graphics/Sprite.h"

#include "engine/core/Exception.h"
#include "engine/scene/content/AuthoredProperty.h"

namespace rt {

namespace {

// An empty rectangle becomes that of the texture.
void Check(const Ref<Texture2D>& texture, Rect& rect, float pixelsPerUnit) {
  if (!texture) throw ArgumentNullException("texture");
  const Vector2 size(static_cast<float>(texture->GetWidth()), static_cast<float>(texture->GetHeight()));
  // Must come before the test below, which refuses a width or height of 0.
  if (rect == Rect()) rect = {0, 0, size.x, size.y};
  bool inside = rect.x >= 0 && rect.y >= 0 && rect.width > 0 && rect.height > 0 && rect.Max().x <= size.x &&
                rect.Max().y <= size.y;
  if (!inside) throw ArgumentOutOfRangeException("rect", "The rectangle lies outside the texture");
  // Written as a negation so that NaN is refused too.
  if (!(pixelsPerUnit > 0)) throw ArgumentOutOfRangeException("pixelsPerUnit");
}

}  // namespace

Sprite::Sprite(Ref<Texture2D> texture, Rect rect, Vector2 pivot, float pixelsPerUnit, Vector4 border)
    : _texture(std::move(texture)), _rect(rect), _pivot(pivot), _pixelsPerUnit(pixelsPerUnit), _border(border) {
  Check(_texture, _rect, _pixelsPerUnit);
}

void Sprite::AfterLoad() {
  // The check throws for a missing texture, so the next call has one to work on.
  Check(_texture, _rect, _pixelsPerUnit);
  // A texture that repeats shows a line of its lower edge above the upper one when it is stretched.
  _texture->SetWrapMode(WrapMode::Clamp);
}

Bounds Sprite::GetBounds() const {
  // A rectangle of 200 by 100 pixels with a middle pivot and 100 pixels per unit reaches from (-1,
  // -0.5) to (1, 0.5).
  Vector2 low = -GetPivot() / _pixelsPerUnit, high = (_rect.Size() - GetPivot()) / _pixelsPerUnit;
  return Bounds::FromMinMax({low.x, low.y, 0}, {high.x, high.y, 0});
}

Rect Sprite::GetUVRect() const {
  if (_texture.IsNull()) return {0, 0, 1, 1};  // damaged content, which was reported
  float width = static_cast<float>(_texture->GetWidth()), height = static_cast<float>(_texture->GetHeight());
  // In a texture of 64 by 64, the rectangle {32, 0, 32, 16} becomes {0.5, 0, 0.5, 0.25}.
  return {_rect.x / width, _rect.y / height, _rect.width / width, _rect.height / height};
}

const Ref<Mesh>& Sprite::GetMesh() {
  if (_mesh) return _mesh;
  _mesh = New<Mesh>();
  Vector3 low = GetBounds().Min(), high = GetBounds().Max();
  Vector2 from = GetUVRect().Min(), to = GetUVRect().Max();
  // Lower left, upper left, upper right, lower right. The texture coordinates follow the same
  // order, and both triangles share the diagonal from 0 to 2.
  const Vector3 corners[] = {low, {low.x, high.y, 0}, high, {high.x, low.y, 0}};
  const Vector2 uvs[] = {from, {from.x, to.y}, to, {to.x, from.y}};
  const int triangles[] = {0, 1, 2, 0, 2, 3};
  _mesh->SetVertices(corners);
  _mesh->SetUVs(0, uvs);
  _mesh->SetTriangles(triangles);
  return _mesh;
}

RT_CLASS(Sprite, RT_BASES(EngineObject, ISaveCallbacks), RT_STORED(texture), RT_STORED(rect), RT_STORED(pivot),
         RT_STORED(pixelsPerUnit), RT_STORED(border), RT_FIELD(meshType), RT_FIELD(extrusion));

}  // namespace rt
