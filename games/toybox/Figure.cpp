#include "engine/core/Describe.h"
#include "engine/core/Enum.h"
#include "engine/graphics/Mesh.h"
#include "engine/math/Matrix.h"

// What our sample games are made of, compiled into each of them.
namespace Toybox {

enum class Shape {
  Ball,
  Egg,     // with a narrow top
  Cone,    // with a round tip
  Column,  // round, with soft edges
  Brick,
  Dome,  // the upper half of a ball
  Ring,  // lies in the plane of x and y; a part of one smiles
};
RT_ENUM(Shape, Ball, Egg, Cone, Column, Brick, Dome, Ring)

// A soft body of size 1 around the origin, then stretched, turned and put in its place.
struct Part {
  RT_RECORD(Part)
  Shape shape = Shape::Ball;
  rt::Vector3 at, size{1, 1, 1}, turn;
  rt::Color color = rt::Color::White();
  rt::Color top{0, 0, 0, 0};  // the colour runs to this one upwards; none: it stays the same
  float glow = 0;             // how much of the colour needs no light
  // Of a ring: how much of it is there, in degrees around its lowest point, and how thick it is.
  float arc = 360;
  float thickness = 0.1f;
};
RT_CLASS(Part, RT_FIELD(shape), RT_FIELD(at), RT_FIELD(size), RT_FIELD(turn), RT_FIELD(color), RT_FIELD(top),
         RT_FIELD(glow), RT_FIELD(arc), RT_FIELD(thickness));

namespace {

using rt::Vector3;

struct Corner {
  Vector3 position, normal;
};

// Keeps the sign.
float Power(float value, float exponent) { return std::copysign(std::pow(std::abs(value), exponent), value); }

// Collects the parts' corners and triangles.
class Modeller {
 public:
  std::vector<Vector3> positions, normals;
  std::vector<rt::Color32> colors;
  std::vector<int> triangles;

  void Add(const Part& part, bool isMirrored) {
    _part = &part;
    _place = rt::Matrix4x4::TRS(part.at, rt::Quaternion::Euler(part.turn), part.size);
    _turn = rt::Quaternion::Euler(part.turn);
    _isMirrored = isMirrored;
    if (part.shape == Shape::Ring)
      AddRing();
    else
      AddBody();
  }

 private:
  // Rows from the bottom to the top, each once around; `edge` and `side` below 1 make the body more angular.
  void AddBody() {
    constexpr int kAround = 28, kRows = 18;
    float edge = _part->shape == Shape::Column || _part->shape == Shape::Brick ? 0.3f : 1;
    float side = _part->shape == Shape::Brick ? 0.3f : 1;
    float narrowing = _part->shape == Shape::Egg ? 0.25f : _part->shape == Shape::Cone ? 0.85f : 0;
    AddGrid(kAround, kRows, [&](float u, float v) {
      float around = u * 2 * rt::kPi, up = (v - 0.5f) * rt::kPi;
      float c = std::cos(up), s = std::sin(up), x = std::cos(around), z = std::sin(around);
      Vector3 position{Power(c, edge) * Power(x, side), Power(s, edge), Power(c, edge) * Power(z, side)};
      Vector3 normal{Power(c, 2 - edge) * Power(x, 2 - side), Power(s, 2 - edge),
                     Power(c, 2 - edge) * Power(z, 2 - side)};
      if (_part->shape == Shape::Dome && s < 0) {
        position.y *= 0.12f;
        normal.y -= 2;
      }
      float width = 1 - narrowing * (position.y + 1) / 2;
      position.x *= width;
      position.z *= width;
      normal.y += narrowing * c * 0.5f;
      return Corner{position * 0.5f, normal};
    });
  }

  void AddRing() {
    constexpr int kAround = 40, kRows = 10;
    float arc = _part->arc * rt::kDegToRad, radius = _part->thickness / 2;
    // The ends of an open one are round: beyond it the tube closes over a quarter of a circle.
    float end = _part->arc < 360 ? radius / (0.5f - radius) : 0;
    AddGrid(kAround, kRows, [&](float u, float v) {
      float angle = (u - 0.5f) * (arc + 2 * end), beyond = std::max(std::abs(angle) - arc / 2, 0.0f);
      float width = end > 0 ? std::sqrt(std::max(1 - beyond * beyond / (end * end), 0.0f)) : 1;
      float round = -v * 2 * rt::kPi;
      Vector3 out{std::sin(angle), -std::cos(angle), 0}, along{std::cos(angle), std::sin(angle), 0};
      Vector3 normal = (out * std::cos(round) + Vector3{0, 0, std::sin(round)}) * width +
                       along * std::copysign(std::sqrt(1 - width * width), angle);
      return Corner{out * (0.5f - radius) + (out * std::cos(round) + Vector3{0, 0, std::sin(round)}) * (radius * width),
                    normal};
    });
  }

  template <class F>
  void AddGrid(int columns, int rows, const F& surface) {
    int first = int(positions.size());
    for (int row = 0; row <= rows; ++row) {
      for (int column = 0; column <= columns; ++column) AddCorner(surface(float(column) / columns, float(row) / rows));
    }
    for (int row = 0; row < rows; ++row) {
      for (int column = 0; column < columns; ++column) {
        int a = first + row * (columns + 1) + column, b = a + 1, c = a + columns + 1, d = c + 1;
        if (_isMirrored) std::swap(b, c);
        triangles.insert(triangles.end(), {a, c, b, b, c, d});
      }
    }
  }

  void AddCorner(const Corner& corner) {
    const Vector3& size = _part->size;
    Vector3 position = _place.MultiplyPoint3x4(corner.position);
    Vector3 normal = _turn * Vector3{corner.normal.x / size.x, corner.normal.y / size.y, corner.normal.z / size.z};
    if (_isMirrored) {
      position.x = -position.x;
      normal.x = -normal.x;
    }
    rt::Color color = _part->color;
    if (_part->top.a > 0) color = rt::Lerp(color, _part->top, corner.position.y + 0.5f);
    color.a = 1 - _part->glow;  // the shader reads it so
    positions.push_back(position);
    normals.push_back(normal.Normalized());
    colors.push_back(color.To32());
  }

  const Part* _part = nullptr;
  rt::Matrix4x4 _place;
  rt::Quaternion _turn;
  bool _isMirrored = false;
};

}  // namespace

// A mesh that content describes as a heap of coloured parts.
//
//   Toybox.Figure
//     parts:
//       - {shape: Egg size: (1 1.2 1) color: (1 0.8 0.3 1)}
class Figure : public rt::Mesh {
  RT_OBJECT(Figure)
  std::vector<Part> parts;
  int mirrored = 0;  // so many of the last parts are there on the other side too

  void BeforeSave() override {}

  void AfterLoad() override {
    Modeller model;
    for (size_t i = 0; i < parts.size(); ++i) {
      model.Add(parts[i], false);
      if (i + mirrored >= parts.size()) model.Add(parts[i], true);
    }
    SetVertices(model.positions);
    SetNormals(model.normals);
    SetColors(model.colors);
    SetTriangles(model.triangles);
  }
};
RT_CLASS(Figure, RT_BASES(rt::Mesh), RT_FIELD(parts), RT_FIELD(mirrored));

}  // namespace Toybox
