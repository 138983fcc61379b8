#include "engine/ui/RectTransform.h"
#include "scene-tools/information-save/Snapshots.h"
#include "scene-tools/timeline-ext/SnapshotTween.h"

// The tracks that tween a transform between two of its presets. Each is bound to the transform itself.
//
//   - !Kestrum.Nimbo.Timeline.TransformInfoTrack
//     name: Box
//     clips:
//       - duration: 2
//         asset: !Kestrum.Nimbo.Timeline.TransformInfoClip {StartKey: home EndKey: away}
//
// "Rotation" turns the shortest way; "EulerAngle" blends the three numbers, and wins where both are on.
namespace Kestrum::Nimbo::Timeline {

// A member of a behaviour that says whether its clip animates a property.
#define FLAG(Name, initial) bool _update##Name = initial;
// The property that a flag animates from a field of the records, blended as a Value.
#define CHANNEL(Flag, field, Value, Property)                                                             \
  Channel<&Behaviour::_update##Flag, &Behaviour::Information::field, Value##Mixer, &Bound::Get##Property, \
          &Bound::Set##Property>
// Declares NameBehaviour, NameClip, NameMixerBehaviour and NameTrack for a Kind of presets.
#define INFO_TRACK(Name, Kind, Binding, flags, ...)                                                                  \
  class Name##Behaviour : public SnapshotBehaviour<InformationSave::Kind> {                                          \
    RT_OBJECT(Name##Behaviour)                                                                                       \
    using Behaviour = Name##Behaviour;                                                                               \
    using Bound = Binding;                                                                                           \
    flags using Mixer = SnapshotMixer<Bound, Behaviour, __VA_ARGS__>;                                                \
  };                                                                                                                 \
  using Name##MixerBehaviour = Name##Behaviour::Mixer;                                                               \
  class Name##Clip : public SnapshotClip<Name##Behaviour> {                                                          \
    RT_OBJECT(Name##Clip)                                                                                            \
  };                                                                                                                 \
  class Name##Track                                                                                                  \
      : public BindingTweenTrack<Binding, Name##MixerBehaviour, Name##Behaviour, Name##Clip, &Name##Clip::SetInfo> { \
    RT_OBJECT(Name##Track)                                                                                           \
  }

// clang-format off
INFO_TRACK(PositionInfo, Position, rt::Transform,
  FLAG(Position, true),
  CHANNEL(Position, position, Vector3, Position));
INFO_TRACK(LocalPositionInfo, LocalPosition, rt::Transform,
  FLAG(Position, true),
  CHANNEL(Position, localPosition, Vector3, LocalPosition));
INFO_TRACK(ScaleInfo, Scale, rt::Transform,
  FLAG(Scale, true),
  CHANNEL(Scale, scale, Vector3, LocalScale));
INFO_TRACK(EulerAnglesInfo, EulerAngles, rt::Transform,
  FLAG(Rotation, true) FLAG(EulerAngle, false),
  CHANNEL(Rotation, eulerAngles, Quaternion, Rotation),
  CHANNEL(EulerAngle, eulerAngles, Vector3, EulerAngles));
INFO_TRACK(LocalEulerAnglesInfo, LocalEulerAngles, rt::Transform,
  FLAG(Rotation, true) FLAG(EulerAngle, false),
  CHANNEL(Rotation, localEulerAngles, Quaternion, LocalRotation),
  CHANNEL(EulerAngle, localEulerAngles, Vector3, LocalEulerAngles));
INFO_TRACK(LocalPositionEulerAnglesInfo, LocalPositionEulerAngles, rt::Transform,
  FLAG(Position, true) FLAG(Rotation, true) FLAG(EulerAngle, false),
  CHANNEL(Position, localPosition, Vector3, LocalPosition),
  CHANNEL(Rotation, localEulerAngles, Quaternion, LocalRotation),
  CHANNEL(EulerAngle, localEulerAngles, Vector3, LocalEulerAngles));
INFO_TRACK(TransformInfo, TransformInfo, rt::Transform,
  FLAG(Position, true) FLAG(Rotation, true) FLAG(EulerAngle, false) FLAG(Scale, true),
  CHANNEL(Position, position, Vector3, Position),
  CHANNEL(Rotation, eulerAngles, Quaternion, Rotation),
  CHANNEL(EulerAngle, eulerAngles, Vector3, EulerAngles),
  CHANNEL(Scale, localScale, Vector3, LocalScale));
INFO_TRACK(LocalTransformInfo, LocalTransformInfo, rt::Transform,
  FLAG(Position, true) FLAG(Rotation, true) FLAG(EulerAngle, false) FLAG(Scale, true),
  CHANNEL(Position, localPosition, Vector3, LocalPosition),
  CHANNEL(Rotation, localEulerAngles, Quaternion, LocalRotation),
  CHANNEL(EulerAngle, localEulerAngles, Vector3, LocalEulerAngles),
  CHANNEL(Scale, localScale, Vector3, LocalScale));
INFO_TRACK(AnchorPositionInfo, AnchoredPosition, rt::RectTransform,
  FLAG(AnchorPosition, true),
  CHANNEL(AnchorPosition, anchoredPosition, Vector3, AnchoredPosition3D));
INFO_TRACK(RectTransformInfo, RectTransformInfo, rt::RectTransform,
  FLAG(AnchorPosition, true) FLAG(Rotation, true) FLAG(EulerAngle, false) FLAG(Scale, true)
  FLAG(SizeDleta, false) FLAG(AnchorMin, false) FLAG(AnchorMax, false) FLAG(Pivot, false),
  CHANNEL(AnchorPosition, anchorPosition, Vector3, AnchoredPosition3D),
  CHANNEL(Rotation, eulerAngles, Quaternion, Rotation),
  CHANNEL(EulerAngle, eulerAngles, Vector3, EulerAngles),
  CHANNEL(Scale, localScale, Vector3, LocalScale),
  CHANNEL(SizeDleta, sizeDelta, Vector2, SizeDelta),
  CHANNEL(AnchorMin, anchorMin, Vector2, AnchorMin),
  CHANNEL(AnchorMax, anchorMax, Vector2, AnchorMax),
  CHANNEL(Pivot, pivot, Vector2, Pivot));
// clang-format on

#define DESCRIBE_TRACK(Name, ...)                                            \
  RT_CLASS(Name##Behaviour, RT_BASES(Self::SnapshotBehaviour), __VA_ARGS__); \
  RT_CLASS(Name##Clip, RT_BASES(Self::SnapshotClip));                        \
  RT_CLASS(Name##Track, RT_BASES(Self::BindingTweenTrack))
DESCRIBE_TRACK(PositionInfo, RT_FIELD(_updatePosition));
DESCRIBE_TRACK(LocalPositionInfo, RT_FIELD(_updatePosition));
DESCRIBE_TRACK(ScaleInfo, RT_FIELD(_updateScale));
DESCRIBE_TRACK(EulerAnglesInfo, RT_FIELD(_updateRotation), RT_FIELD(_updateEulerAngle));
DESCRIBE_TRACK(LocalEulerAnglesInfo, RT_FIELD(_updateRotation), RT_FIELD(_updateEulerAngle));
DESCRIBE_TRACK(LocalPositionEulerAnglesInfo, RT_FIELD(_updatePosition), RT_FIELD(_updateRotation),
               RT_FIELD(_updateEulerAngle));
DESCRIBE_TRACK(TransformInfo, RT_FIELD(_updatePosition), RT_FIELD(_updateRotation), RT_FIELD(_updateEulerAngle),
               RT_FIELD(_updateScale));
DESCRIBE_TRACK(LocalTransformInfo, RT_FIELD(_updatePosition), RT_FIELD(_updateRotation), RT_FIELD(_updateEulerAngle),
               RT_FIELD(_updateScale));
DESCRIBE_TRACK(AnchorPositionInfo, RT_FIELD(_updateAnchorPosition));
DESCRIBE_TRACK(RectTransformInfo, RT_FIELD(_updateAnchorPosition), RT_FIELD(_updateRotation),
               RT_FIELD(_updateEulerAngle), RT_FIELD(_updateScale), RT_FIELD(_updateSizeDleta),
               RT_FIELD(_updateAnchorMin), RT_FIELD(_updateAnchorMax), RT_FIELD(_updatePivot));

}  // namespace Kestrum::Nimbo::Timeline
