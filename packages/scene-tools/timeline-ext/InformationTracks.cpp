#include "scene-tools/timeline-ext/InformationTracks.h"

#define DESCRIBE_TRACK(Name, ...)                                            \
  RT_CLASS(Name##Behaviour, RT_BASES(Self::SnapshotBehaviour), __VA_ARGS__); \
  RT_CLASS(Name##Clip, RT_BASES(Self::SnapshotClip));                        \
  RT_CLASS(Name##Track, RT_BASES(Self::BindingTweenTrack))

namespace Kestrum::Nimbo::Timeline {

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
