#pragma once
#include "rendering/corvane/animation/ParticleManager.h"

namespace Corvane::Particles {

// What all jobs of one step know of their manager.
struct Basic {
  rt::Vector3 position;  // where particles begin, and which way they face
  rt::Quaternion rotation = rt::Quaternion::Identity();
  float minimum_life_time, maximum_lift_time;
  rt::Vector3 minimum_size, maximum_size, minimum_euler_angles, maximum_euler_angles;
  float speed;
  rt::SeededRandom* randoms;  // one for each thread
  rt::Matrix4x4 world_to_local;
  ParticleManager::ALIGNMENTS alignment;
  float axis_angle_speed;
  Math::InterpolatingArray3D track;
  Math::InterpolatingArray angle_evaluator;
  Math::HermiteSingle size, speed_factor, density;  // over a particle's life
  Math::ColorGradient color;

  bool HasTrack() const { return track.GetCount() > 1; }
  float GetAxisAngle(int segment, float time) const {
    float angle, slope;
    angle_evaluator.Evaluate(segment, time, angle, slope);
    return axis_angle_speed * angle;
  }
  // Gives the particle the look that it has at that share of its life.
  void ApplyAge(ParticleElement& particle, float age) const {
    particle.dynamic_scale = GetFactor(size, age);
    particle.color = color.Evaluate(age);
    particle.density = GetFactor(density, age);
  }
  static float GetFactor(const Math::HermiteSingle& curve, float age) {
    return curve.GetCount() > 0 ? curve.Evaluate(age) : 1;
  }
};

// Ages and moves the previous particles. The dead are in the new array too, without life time.
struct RefreshParticlesJob {
  const ParticleElement* previous;
  ParticleElement* elements;
  float deltaTime;
  Basic basic;

  void Execute(int index) const {
    ParticleElement& particle = elements[index];
    particle = previous[index];
    particle.life_time -= deltaTime;
    if (!(particle.life_time > 0)) return;
    const float age = 1 - particle.life_time / particle.total_life_time;
    basic.ApplyAge(particle, age);
    ApplyPosition(particle, previous[index], particle.speed * Basic::GetFactor(basic.speed_factor, age));
  }

 private:
  void ApplyPosition(ParticleElement& particle, const ParticleElement& before, float stepSpeed) const {
    const float way = deltaTime * stepSpeed;
    particle.total_move_distance += way;
    if (basic.HasTrack())
      FollowTrack(particle);
    else
      particle.center = particle.center + particle.coordinates.z * way;

    if (basic.alignment == ParticleManager::ALIGNMENTS::LOCAL) {
      particle.coordinates = Math::Coordinates::identity;
    } else if (const rt::Vector3 step = particle.GetPosition() - before.GetPosition(); step.SqrMagnitude() > 1e-6f) {
      particle.coordinates = Math::Coordinates::Constructor(step.Normalized());
    }
  }

  // Beyond the track's end a particle goes straight on.
  void FollowTrack(ParticleElement& particle) const {
    const float length = basic.track.GetLength(), beyond = particle.total_move_distance - length;
    int segment;
    float time;
    basic.track.CalculateSegmentInterpolation(length > 0 ? rt::Clamp01(particle.total_move_distance / length) : 1,
                                              segment, time);
    rt::Vector3 point, tangent;
    basic.track.Evaluate(segment, time, point, tangent);
    particle.axis_angle = basic.GetAxisAngle(segment, time);
    particle.center = basic.world_to_local.MultiplyPoint3x4(point);
    if (beyond > 0)
      particle.center = particle.center + basic.world_to_local.MultiplyVector(tangent).Normalized() * beyond;
  }
};

// Writes new particles behind the survivors; without an ellipse they come from one point.
struct EmitJob {
  ParticleElement* elements;
  const int* count;
  Basic basic;
  std::optional<Math::Ellipse> ellipse;

  void Execute(int index) const {
    rt::SeededRandom& random = basic.randoms[rt::GetJobThreadIndex()];
    ParticleElement particle;
    const rt::Vector3 angleRange = basic.maximum_euler_angles - basic.minimum_euler_angles;
    particle.rotation = rt::Quaternion::Euler(basic.minimum_euler_angles + angleRange * random.NextVector3());
    particle.mesh_index = random.NextUInt() - 1;
    particle.material_index = random.NextUInt() - 1;
    if (ellipse) {
      const float radius = random.NextFloat(), turn = 2 * rt::kPi * random.NextFloat();
      const rt::Vector2 point = ellipse->GetPoint(rt::Vector2{std::cos(turn), std::sin(turn)} * radius);
      particle.position = {point.x, point.y, 0};
      particle.axis_angle = basic.GetAxisAngle(0, 0);
    }
    particle.center = basic.position;
    if (basic.alignment == ParticleManager::ALIGNMENTS::VELOCITY)
      particle.coordinates = Math::Coordinates::Constructor(basic.rotation * rt::Vector3::Forward());
    particle.speed = basic.speed;
    particle.scale = rt::Lerp(basic.minimum_size, basic.maximum_size, random.NextFloat());
    particle.life_time = particle.total_life_time =
        rt::Lerp(basic.minimum_life_time, basic.maximum_lift_time, random.NextFloat());
    basic.ApplyAge(particle, 0);
    elements[*count + index] = particle;
  }
};

}  // namespace Corvane::Particles
