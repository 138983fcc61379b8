#pragma once
#include <vector>

#include "engine/graphics/Texture.h"
#include "engine/math/Color.h"
#include "engine/math/Matrix.h"

namespace rt {

struct UIVertex {
  Vector3 position;
  Color32 color;
  Vector2 uv;
};

inline Rect AreaOf(const std::vector<UIVertex>& corners) {
  Vector2 min = corners[0].position.XY(), max = min;
  for (const UIVertex& corner : corners) {
    min = {std::min(min.x, corner.position.x), std::min(min.y, corner.position.y)};
    max = {std::max(max.x, corner.position.x), std::max(max.y, corner.position.y)};
  }
  return {min.x, min.y, max.x - min.x, max.y - min.y};
}

// What an element draws, in its own space: quads of four corners each, one set for each texture.
struct UIGeometry {
  struct Part {
    Ref<Texture> texture;  // none: white
    std::vector<UIVertex> corners;
    Rect area;  // around them; Finish() sets it
  };
  std::vector<Part> parts;

  // The set of that texture.
  std::vector<UIVertex>& Use(const Ref<Texture>& texture) {
    for (Part& part : parts) {
      if (part.texture == texture) return part.corners;
    }
    return parts.emplace_back(Part{texture, {}, {}}).corners;
  }
  // Once all is there.
  void Finish() {
    std::erase_if(parts, [](const Part& part) { return part.corners.empty(); });
    for (Part& part : parts) part.area = AreaOf(part.corners);
  }
};

inline void AddQuad(std::vector<UIVertex>& corners, const Rect& area, const Rect& uv, Color32 color) {
  Vector2 a = area.Min(), b = area.Max(), s = uv.Min(), t = uv.Max();
  corners.insert(corners.end(), {{{a.x, a.y, 0}, color, {s.x, s.y}},
                                 {{a.x, b.y, 0}, color, {s.x, t.y}},
                                 {{b.x, b.y, 0}, color, {t.x, t.y}},
                                 {{b.x, a.y, 0}, color, {t.x, s.y}}});
}

// The rectangle around a moved one.
inline Rect MoveRect(const Matrix4x4& matrix, const Rect& rect) {
  Bounds moved = TransformBounds(matrix, Bounds::FromMinMax({rect.x, rect.y, 0}, {rect.Max().x, rect.Max().y, 0}));
  return {moved.Min().x, moved.Min().y, moved.GetSize().x, moved.GetSize().y};
}

}  // namespace rt
