#pragma once
#include "engine/graphics/Mesh.h"
#include "engine/graphics/Texture2D.h"
#include "engine/scene/content/Authored.h"

namespace rt {

// Whether a sprite's mesh may leave out what is transparent. The picture is the same, and ours are always rectangles.
enum class SpriteMeshType { FullRect, Tight };
RT_ENUM(SpriteMeshType, FullRect, Tight)

// A part of a texture with a middle and a size in the world.
class Sprite : public EngineObject, public ISaveCallbacks {
  RT_OBJECT(Sprite)
  Sprite() = default;  // for content
  // The rectangle is in pixels from the lower left corner, an empty one stands for the whole texture; the pivot is a
  // share of it, (0.5, 0.5) its middle. Borders (left, bottom, right, top, in pixels) keep their size when the sprite
  // is stretched.
  Sprite(Ref<Texture2D> texture, Rect rect, Vector2 pivot, float pixelsPerUnit = 100, Vector4 border = {});

  SpriteMeshType meshType = SpriteMeshType::Tight;
  int extrusion = 0;  // the pixels that a tight mesh keeps around what is not transparent

  const Ref<Texture2D>& GetTexture() const { return _texture; }
  const Rect& GetRect() const { return _rect; }
  // In pixels from the rectangle's corner.
  Vector2 GetPivot() const { return _pivot * _rect.Size(); }
  float GetPixelsPerUnit() const { return _pixelsPerUnit; }
  Vector4 GetBorder() const { return _border; }
  // In units, around the pivot.
  Bounds GetBounds() const;
  // The rectangle in texture coordinates.
  Rect GetUVRect() const;
  // What a renderer draws: a quad at the size of the bounds.
  const Ref<Mesh>& GetMesh();

  void BeforeSave() override {}
  void AfterLoad() override;

 private:
  Ref<Texture2D> _texture;
  Rect _rect;
  Vector2 _pivot{0.5f, 0.5f};
  float _pixelsPerUnit = 100;
  Vector4 _border;
  Ref<Mesh> _mesh;
};

}  // namespace rt
