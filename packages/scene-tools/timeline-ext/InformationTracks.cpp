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

// Whether a clip animates each property. A behaviour describes the flags of its own channels.
struct AnimatedProperties {
  bool _updatePosition = true, _updateRotation = true, _updateScale = true, _updateAnchorPosition = true;
  bool _updateEulerAngle = false, _updateSizeDleta = false;
  bool _updateAnchorMin = false, _updateAnchorMax = false, _updatePivot = false;
};

// A channel (Flag, field, Value, Property) animates a property from a field of the records, blended as a Value.
#define CHANNEL(channel) , CHANNEL_OF channel
#define CHANNEL_OF(Flag, field, Value, Property)                                                          \
  Channel<&Behaviour::_update##Flag, &Behaviour::Information::field, Value##Mixer, &Bound::Get##Property, \
          &Bound::Set##Property>
// Describes a channel's flag.
#define FLAG(channel) , FLAG_OF channel
#define FLAG_OF(Flag, ...) RT_FIELD(_update##Flag)
// Makes NameBehaviour, NameClip and NameTrack for a Kind of presets, with these channels.
#define INFO_TRACK(Name, Kind, Binding, ...)                                                                           \
  class Name##Behaviour : public SnapshotBehaviour<InformationSave::Kind>, public AnimatedProperties {                 \
    RT_OBJECT(Name##Behaviour)                                                                                         \
    using Behaviour = Name##Behaviour;                                                                                 \
    using Bound = Binding;                                                                                             \
    using Mixer = SnapshotMixer<Bound, Behaviour RT_EACH(CHANNEL, __VA_ARGS__)>;                                       \
  };                                                                                                                   \
  RT_CLASS(Name##Behaviour, RT_BASES(Self::SnapshotBehaviour) RT_EACH(FLAG, __VA_ARGS__));                             \
  class Name##Clip : public SnapshotClip<Name##Behaviour> {                                                            \
    RT_OBJECT(Name##Clip)                                                                                              \
  };                                                                                                                   \
  RT_CLASS(Name##Clip, RT_BASES(Self::SnapshotClip));                                                                  \
  class Name##Track                                                                                                    \
      : public BindingTweenTrack<Binding, Name##Behaviour::Mixer, Name##Behaviour, Name##Clip, &Name##Clip::SetInfo> { \
    RT_OBJECT(Name##Track)                                                                                             \
  };                                                                                                                   \
  RT_CLASS(Name##Track, RT_BASES(Self::BindingTweenTrack))

// clang-format off
INFO_TRACK(PositionInfo, Position, rt::Transform,
  (Position, position, Vector3, Position));
INFO_TRACK(LocalPositionInfo, LocalPosition, rt::Transform,
  (Position, localPosition, Vector3, LocalPosition));
INFO_TRACK(ScaleInfo, Scale, rt::Transform,
  (Scale, scale, Vector3, LocalScale));
INFO_TRACK(EulerAnglesInfo, EulerAngles, rt::Transform,
  (Rotation, eulerAngles, Quaternion, Rotation),
  (EulerAngle, eulerAngles, Vector3, EulerAngles));
INFO_TRACK(LocalEulerAnglesInfo, LocalEulerAngles, rt::Transform,
  (Rotation, localEulerAngles, Quaternion, LocalRotation),
  (EulerAngle, localEulerAngles, Vector3, LocalEulerAngles));
INFO_TRACK(LocalPositionEulerAnglesInfo, LocalPositionEulerAngles, rt::Transform,
  (Position, localPosition, Vector3, LocalPosition),
  (Rotation, localEulerAngles, Quaternion, LocalRotation),
  (EulerAngle, localEulerAngles, Vector3, LocalEulerAngles));
INFO_TRACK(TransformInfo, TransformInfo, rt::Transform,
  (Position, position, Vector3, Position),
  (Rotation, eulerAngles, Quaternion, Rotation),
  (EulerAngle, eulerAngles, Vector3, EulerAngles),
  (Scale, localScale, Vector3, LocalScale));
INFO_TRACK(LocalTransformInfo, LocalTransformInfo, rt::Transform,
  (Position, localPosition, Vector3, LocalPosition),
  (Rotation, localEulerAngles, Quaternion, LocalRotation),
  (EulerAngle, localEulerAngles, Vector3, LocalEulerAngles),
  (Scale, localScale, Vector3, LocalScale));
INFO_TRACK(AnchorPositionInfo, AnchoredPosition, rt::RectTransform,
  (AnchorPosition, anchoredPosition, Vector3, AnchoredPosition3D));
INFO_TRACK(RectTransformInfo, RectTransformInfo, rt::RectTransform,
  (AnchorPosition, anchorPosition, Vector3, AnchoredPosition3D),
  (Rotation, eulerAngles, Quaternion, Rotation),
  (EulerAngle, eulerAngles, Vector3, EulerAngles),
  (Scale, localScale, Vector3, LocalScale),
  (SizeDleta, sizeDelta, Vector2, SizeDelta),
  (AnchorMin, anchorMin, Vector2, AnchorMin),
  (AnchorMax, anchorMax, Vector2, AnchorMax),
  (Pivot, pivot, Vector2, Pivot));
// clang-format on

}  // namespace Kestrum::Nimbo::Timeline
