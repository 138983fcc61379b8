#pragma once
#include <vector>

#include "engine/graphics/Texture.h"
#include "engine/math/Color.h"
#include "engine/math/Shapes.h"

namespace rt {

struct UIVertex {
  Vector3 position;
  Color32 color;
  Vector2 uv;
};

// What an element draws, in its own space: quads of four corners each, one set for each texture.
struct UIGeometry {
  struct Part {
    Ref<Texture> texture;  // none: white
    std::vector<UIVertex> corners;
  };
  std::vector<Part> parts;

  // The set of that texture.
  std::vector<UIVertex>& Use(const Ref<Texture>& texture) {
    for (Part& part : parts) {
      if (part.texture == texture) return part.corners;
    }
    return parts.emplace_back(Part{texture, {}}).corners;
  }
};

inline void AddQuad(std::vector<UIVertex>& corners, const Rect& area, const Rect& uv, Color32 color) {
  Vector2 a = area.Min(), b = area.Max(), s = uv.Min(), t = uv.Max();
  corners.insert(corners.end(), {{{a.x, a.y, 0}, color, {s.x, s.y}},
                                 {{a.x, b.y, 0}, color, {s.x, t.y}},
                                 {{b.x, b.y, 0}, color, {t.x, t.y}},
                                 {{b.x, a.y, 0}, color, {t.x, s.y}}});
}

}  // namespace rt
