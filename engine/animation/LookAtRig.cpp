#include "engine/animation/LookAtRig.h"

#include "engine/scene/content/AuthoredProperty.h"

namespace rt {

RT_CLASS(LookAtRig::Turn, RT_FIELD(bone), RT_FIELD(before), RT_FIELD(after));
RT_CLASS(LookAtRig, RT_FIELD(body), RT_FIELD(head), RT_FIELD(eyes), RT_STORED(turns));

void LookAtRig::Apply(const Transform& figure) {
  if (!(weights.all > 0)) return;
  const Quaternion stance = figure.GetRotation();
  TurnBone(body, weights.body, stance);
  TurnBone(head, weights.head, stance);
  for (const Ref<Transform>& eye : eyes) TurnBone(eye, weights.eyes, stance);
}

void LookAtRig::TurnBone(const Ref<Transform>& bone, float weight, const Quaternion& stance) {
  if (!bone || !(weight > 0)) return;
  const Vector3 way = stance.Inverse() * (position - bone->GetPosition());
  if (!std::isnormal(way.Magnitude())) return;
  const float limit = (1 - Clamp01(weights.clamp)) * 180;
  // To the side first: what passes behind is followed over one shoulder and then over the other, not overhead.
  const float side = std::clamp(std::atan2(way.x, way.z) * kRadToDeg, -limit, limit);
  const Vector3 seen = Quaternion::AngleAxis(side, Vector3::Up()) * Vector3{0, way.y, std::hypot(way.x, way.z)};
  const Quaternion none = Quaternion::Identity();
  Quaternion aside = Quaternion::FromTo(Vector3::Forward(), seen);
  const float angle = Angle(none, aside);
  if (angle > limit) aside = Slerp(none, aside, limit / angle);

  const Quaternion before = bone->GetLocalRotation();
  const Quaternion turn = Quaternion::FromTo(bone->GetForward(), stance * (aside * Vector3::Forward()));
  bone->SetRotation(Slerp(none, turn, Clamp01(weights.all) * Clamp01(weight)) * bone->GetRotation());
  _turns.push_back({bone, before, bone->GetLocalRotation()});
}

void LookAtRig::Undo() {
  for (; !_turns.empty(); _turns.pop_back()) {
    const Turn& turn = _turns.back();
    if (turn.bone && turn.bone->GetLocalRotation() == turn.after) turn.bone->SetLocalRotation(turn.before);
  }
}

}  // namespace rt
