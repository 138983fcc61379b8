#include "scene-tools/information-save/Snapshots.h"
#include "scene-tools/timeline-ext/SnapshotTween.h"

// The track that lets a transform hop from one of its Position presets to another, along an arc in the world.
namespace Kestrum::Nimbo::Timeline {

class CurveMoveBehaviour : public SnapshotBehaviour<InformationSave::Position> {
  RT_OBJECT(CurveMoveBehaviour)
  rt::Vector3 GetOrigin() const { return GetStartValue()->position; }
  rt::Vector3 GetTarget() const { return GetEndValue()->position; }
  // Returns the arc's control point.
  rt::Vector3 GetMidPoint() const {
    const rt::Vector3 start = GetOrigin(), end = GetTarget();
    const rt::Vector3 aside = TweenMathProxy::CalcNormalPoint(start, end, _direction);
    return start + (end - start) * 0.5f + aside * Distance(start, end) * _multiplier;
  }

 private:
  rt::Vector3 _direction = rt::Vector3::Up();  // the side to which the arc bulges
  float _multiplier = 0.5f;  // the control point's distance from the straight way, as a share of that way
};
RT_CLASS(CurveMoveBehaviour, RT_BASES(Self::SnapshotBehaviour), RT_FIELD(_direction), RT_FIELD(_multiplier));

class CurveMoveClip : public SnapshotClip<CurveMoveBehaviour> {
  RT_OBJECT(CurveMoveClip)
};
RT_CLASS(CurveMoveClip, RT_BASES(Self::SnapshotClip));

class CurveMoveMixerBehaviour : public TweenMixerBehaviour<rt::Transform, CurveMoveBehaviour> {
  RT_LOCAL_OBJECT(CurveMoveMixerBehaviour, TweenMixerBehaviour)
 protected:
  void SetupFrame() override { _positionMixer.SetupFrame(); }
  void Blend(CurveMoveBehaviour& behaviour, float progress, float inputWeight) override {
    behaviour.InitStartLocation(*Binding);
    _positionMixer.BlendBezier(behaviour.GetOrigin(), behaviour.GetMidPoint(), behaviour.GetTarget(), progress,
                               inputWeight);
  }
  void ApplyFrame() override {
    if (_positionMixer.HasWeight()) Binding->SetPosition(_positionMixer.ApplyFrame(Binding->GetPosition()));
  }

 private:
  Vector3Mixer _positionMixer;
};

class CurveMoveTrack : public BindingTweenTrack<rt::Transform, CurveMoveMixerBehaviour, CurveMoveBehaviour,
                                                CurveMoveClip, &CurveMoveClip::SetInfo> {
  RT_OBJECT(CurveMoveTrack)
};
RT_CLASS(CurveMoveTrack, RT_BASES(Self::BindingTweenTrack));

}  // namespace Kestrum::Nimbo::Timeline
