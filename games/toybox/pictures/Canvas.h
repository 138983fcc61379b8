#pragma once
#include <functional>

#include "engine/graphics/Image.h"
#include "engine/math/Vector.h"

// Draws with soft-edged shapes. A shape tells how far a point lies outside of it, in pixels, and less than 0 inside.
using Shape = std::function<float(rt::Vector2)>;
Shape Circle(rt::Vector2 middle, float radius);
Shape RoundBox(rt::Vector2 middle, rt::Vector2 size, float radius);
Shape Heart(rt::Vector2 middle, float size);
Shape Star(rt::Vector2 middle, float radius);  // with five round points
Shape Both(Shape a, Shape b);
Shape Without(Shape a, Shape b);

class Canvas {
 public:
  Canvas(int width, int height) : _image{width, height, std::vector<rt::Color32>(size_t(width) * height)} {}
  // From the colour at the bottom of the canvas to that at its top; `softness` pixels wide at the edge.
  void Fill(const Shape& shape, rt::Color bottom, rt::Color top, float softness = 1.2f);
  void Fill(const Shape& shape, rt::Color color, float softness = 1.2f) { Fill(shape, color, color, softness); }
  const rt::Image& GetImage() const { return _image; }

 private:
  rt::Image _image;
};
