#include "engine/graphics/Sprite.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace rt {

Sprite::Sprite(Ref<Texture2D> texture, Rect rect, Vector2 pivot, float pixelsPerUnit, Vector4 border)
    : _texture(std::move(texture)), _rect(rect), _pivot(pivot), _pixelsPerUnit(pixelsPerUnit), _border(border) {
  AfterLoad();
}

void Sprite::AfterLoad() {
  if (!_texture) throw ArgumentNullException("texture");
  if (_rect == Rect()) _rect = {0, 0, static_cast<float>(_texture->GetWidth()), static_cast<float>(_texture->GetHeight())};
  bool inside = _rect.x >= 0 && _rect.y >= 0 && _rect.width > 0 && _rect.height > 0 &&
                _rect.Max().x <= static_cast<float>(_texture->GetWidth()) && _rect.Max().y <= static_cast<float>(_texture->GetHeight());
  if (!inside) throw ArgumentOutOfRangeException("rect", "The rectangle lies outside the texture");
  if (!(_pixelsPerUnit > 0)) throw ArgumentOutOfRangeException("pixelsPerUnit");
}

Bounds Sprite::GetBounds() const {
  Vector2 low = -GetPivot() / _pixelsPerUnit, high = (_rect.Size() - GetPivot()) / _pixelsPerUnit;
  return Bounds::FromMinMax({low.x, low.y, 0}, {high.x, high.y, 0});
}

Rect Sprite::GetUVRect() const {
  if (_texture.IsNull()) return {0, 0, 1, 1};  // damaged content, which was reported
  float width = static_cast<float>(_texture->GetWidth()), height = static_cast<float>(_texture->GetHeight());
  return {_rect.x / width, _rect.y / height, _rect.width / width, _rect.height / height};
}

const Ref<Mesh>& Sprite::GetMesh() {
  if (_mesh) return _mesh;
  _mesh = New<Mesh>();
  Vector3 low = GetBounds().Min(), high = GetBounds().Max();
  Vector2 from = GetUVRect().Min(), to = GetUVRect().Max();
  const Vector3 corners[] = {low, {low.x, high.y, 0}, high, {high.x, low.y, 0}};
  const Vector2 uvs[] = {from, {from.x, to.y}, to, {to.x, from.y}};
  const int triangles[] = {0, 1, 2, 0, 2, 3};
  _mesh->SetVertices(corners);
  _mesh->SetUVs(0, uvs);
  _mesh->SetTriangles(triangles);
  return _mesh;
}

}  // namespace rt

RT_CLASS(rt::Sprite, RT_BASES(rt::EngineObject, rt::ISaveCallbacks), RT_FIELD(_texture).As("texture").Hidden().With(Serialized),
         RT_FIELD(_rect).As("rect").Hidden().With(Serialized), RT_FIELD(_pivot).As("pivot").Hidden().With(Serialized),
         RT_FIELD(_pixelsPerUnit).As("pixelsPerUnit").Hidden().With(Serialized),
         RT_FIELD(_border).As("border").Hidden().With(Serialized), RT_FIELD(meshType), RT_FIELD(extrusion));
