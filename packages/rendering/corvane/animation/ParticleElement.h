#pragma once
#include "engine/math/Color.h"
#include "rendering/corvane/math/Frames.h"

namespace Corvane::Particles {

// One particle, in the space of its manager's object.
struct ParticleElement {
  rt::Vector3 position;  // the offset from `center`, before twist and spread
  float speed = 0;
  rt::Quaternion rotation = rt::Quaternion::Identity();
  rt::Vector3 scale{1, 1, 1};
  float life_time = 0;                                          // the seconds that remain
  Math::Coordinates coordinates = Math::Coordinates::identity;  // z is where it travels
  float total_life_time = 0;
  rt::Vector3 center;  // its point on the path
  rt::Color color{1, 1, 1, 1};
  float dynamic_scale = 1;
  float density = 1;     // the spread
  float axis_angle = 0;  // the twist about z, in degrees
  float total_move_distance = 0;
  uint32_t mesh_index = 0, material_index = 0;  // random; the renderer takes them modulo its counts

  static ParticleElement Constructor() { return {}; }
  rt::Vector3 GetPosition() const {
    return center +
           (axis_angle == 0 ? position : rt::Quaternion::AngleAxis(axis_angle, {0, 0, 1}) * position) * density;
  }
  rt::Quaternion GetRotation() const { return rt::Quaternion::LookRotation(coordinates.z, coordinates.y) * rotation; }
  rt::Vector3 GetScale() const { return scale * dynamic_scale; }
};
static_assert(sizeof(ParticleElement) == 140);

}  // namespace Corvane::Particles
