#include "games/toybox/pictures/Canvas.h"

using rt::Vector2;

Shape Circle(Vector2 middle, float radius) {
  return [=](Vector2 p) { return (p - middle).Magnitude() - radius; };
}
Shape RoundBox(Vector2 middle, Vector2 size, float radius) {
  return [=](Vector2 p) {
    Vector2 out{std::abs(p.x - middle.x) - size.x / 2 + radius, std::abs(p.y - middle.y) - size.y / 2 + radius};
    return Vector2{std::max(out.x, 0.0f), std::max(out.y, 0.0f)}.Magnitude() + std::min(std::max(out.x, out.y), 0.0f) -
           radius;
  };
}
Shape Heart(Vector2 middle, float size) {
  return [=](Vector2 p) {
    float x = std::abs(p.x - middle.x) / size, y = (p.y - middle.y) / size + 0.5f;
    if (x + y > 1) return (Vector2{x - 0.25f, y - 0.75f}.Magnitude() - std::sqrt(2.0f) / 4) * size;
    float side = std::max(x + y, 0.0f) / 2;
    float distance = std::min(Vector2{x, y - 1}.Magnitude(), Vector2{x - side, y - side}.Magnitude());
    return std::copysign(distance, x - y) * size;
  };
}
Shape Star(Vector2 middle, float radius) {
  return [=](Vector2 p) {
    float angle = std::atan2(p.x - middle.x, p.y - middle.y);
    return (p - middle).Magnitude() - radius * (0.74f + 0.26f * std::cos(5 * angle));
  };
}
Shape Both(Shape a, Shape b) {
  return [=](Vector2 p) { return std::max(a(p), b(p)); };
}
Shape Without(Shape a, Shape b) {
  return [=](Vector2 p) { return std::max(a(p), -b(p)); };
}

void Canvas::Fill(const Shape& shape, rt::Color bottom, rt::Color top, float softness) {
  for (int y = 0; y < _image.height; ++y) {
    rt::Color color = rt::Lerp(bottom, top, float(y) / float(_image.height - 1));
    for (int x = 0; x < _image.width; ++x) {
      float cover = color.a * rt::Clamp01(0.5f - shape({float(x) + 0.5f, float(y) + 0.5f}) / softness);
      if (cover <= 0) continue;
      rt::Color32& pixel = _image.pixels[size_t(y) * _image.width + x];
      rt::Color below = rt::Color::From32(pixel);
      float alpha = cover + below.a * (1 - cover), share = cover / alpha;
      pixel = rt::Color{rt::Lerp(below.r, color.r, share), rt::Lerp(below.g, color.g, share),
                        rt::Lerp(below.b, color.b, share), alpha}
                  .To32();
    }
  }
}
