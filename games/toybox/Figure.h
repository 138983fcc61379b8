#pragma once
#include "engine/core/Enum.h"
#include "engine/graphics/Mesh.h"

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
  void AfterLoad() override;
};

}  // namespace Toybox
