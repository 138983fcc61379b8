#include "scene-tools/timeline-ext/CurveMoveTrack.h"

namespace Kestrum::Nimbo::Timeline {

RT_CLASS(CurveMoveBehaviour, RT_BASES(Self::SnapshotBehaviour), RT_FIELD(_direction), RT_FIELD(_multiplier));
RT_CLASS(CurveMoveClip, RT_BASES(Self::SnapshotClip));
RT_CLASS(CurveMoveTrack, RT_BASES(Self::BindingTweenTrack));

void CurveMoveBehaviour::UpdateMidPoint() {
  const rt::Vector3 start = GetOrigin(), end = GetTarget();
  const rt::Vector3 aside = TweenMathProxy::CalcNormalPoint(start, end, _direction);
  _midPoint = start + (end - start) * 0.5f + aside * Distance(start, end) * _multiplier;
}

void CurveMoveMixerBehaviour::Blend(CurveMoveBehaviour& behaviour, float progress, float inputWeight) {
  behaviour.InitStartLocation(*Binding);
  behaviour.UpdateMidPoint();
  _positionMixer.BlendBezier(behaviour.GetOrigin(), behaviour.GetMidPoint(), behaviour.GetTarget(), progress,
                             inputWeight);
}

void CurveMoveMixerBehaviour::ApplyFrame() {
  if (_positionMixer.HasWeight()) Binding->SetPosition(_positionMixer.ApplyFrame(Binding->GetPosition()));
}

}  // namespace Kestrum::Nimbo::Timeline
