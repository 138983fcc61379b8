#include "engine/animation/LookAtRig.h"

#include "engine/scene/content/AuthoredProperty.h"

namespace rt {

RT_CLASS(LookAtRig::Turn, RT_FIELD(bone), RT_FIELD(before), RT_FIELD(after));
RT_CLASS(LookAtRig, RT_FIELD(body), RT_FIELD(head), RT_FIELD(eyes), RT_STORED(turns));

void LookAtRig::Apply(const Transform& figure) {
  if (!(weights.all > 0)) return;
  const Vector3 ahead = figure.GetForward();
  TurnBone(body, weights.body, ahead);
  TurnBone(head, weights.head, ahead);
  for (const Ref<Transform>& eye : eyes) TurnBone(eye, weights.eyes, ahead);
}

void LookAtRig::TurnBone(const Ref<Transform>& bone, float weight, Vector3 ahead) {
  if (!bone || !(weight > 0)) return;
  const Vector3 way = position - bone->GetPosition();
  if (!std::isnormal(way.Magnitude())) return;
  const Quaternion none = Quaternion::Identity();
  Quaternion aside = Quaternion::FromTo(ahead, way);
  const float angle = Angle(none, aside), limit = (1 - Clamp01(weights.clamp)) * 180;
  if (angle > limit) aside = Slerp(none, aside, limit / angle);

  const Quaternion before = bone->GetLocalRotation();
  const Quaternion turn = Quaternion::FromTo(bone->GetForward(), aside * ahead);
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
