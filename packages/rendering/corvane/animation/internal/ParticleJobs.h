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
  float GetAxisAngle(int segment, float time) const;
  // Gives the particle the look that it has at that share of its life.
  void ApplyAge(ParticleElement& particle, float age) const;
};

// Ages and moves the previous particles. The dead are in the new array too, without life time.
struct RefreshParticlesJob {
  const ParticleElement* previous;
  ParticleElement* elements;
  float deltaTime;
  Basic basic;

  void Execute(int index) const;

 private:
  void ApplyPosition(ParticleElement& particle, const ParticleElement& before, float stepSpeed) const;
  void FollowTrack(ParticleElement& particle) const;
};

// Writes new particles behind the survivors; without an ellipse they come from one point.
struct EmitJob {
  ParticleElement* elements;
  const int* count;
  Basic basic;
  std::optional<Math::Ellipse> ellipse;

  void Execute(int index) const;
};

}  // namespace Corvane::Particles
