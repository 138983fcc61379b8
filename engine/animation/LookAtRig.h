#pragma once
#include "engine/scene/Transform.h"

namespace rt {

// Turns a figure's body, head and eyes towards a point, on top of its pose. Each bone looks along its forward axis.
struct LookAtRig {
  RT_RECORD(LookAtRig)
  Ref<Transform> body, head;
  std::vector<Ref<Transform>> eyes;

  // Each is a share from 0 to 1. A bone turns by `all` times its own share of what is left to turn. The gaze stays
  // within (1 - clamp) * 180 degrees of the figure's forward axis.
  struct Weights {
    float all = 0, body = 0, head = 1, eyes = 0, clamp = 0.5f;
  } weights;
  Vector3 position;  // in the world

  // What was done to a bone. A copy knows it, too.
  struct Turn {
    RT_RECORD(Turn)
    Ref<Transform> bone;
    Quaternion before, after;
  };

  void Apply(const Transform& figure);
  // Gives the bones back the rotations that they had before Apply, unless somebody has turned them since.
  void Undo();

 private:
  void TurnBone(const Ref<Transform>& bone, float weight, const Quaternion& stance);
  std::vector<Turn> _turns;
};

}  // namespace rt
