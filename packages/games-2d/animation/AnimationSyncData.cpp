#include "games-2d/animation/AnimationSyncData.h"

#include "engine/core/Describe.h"

namespace Kestrum::AnimationPreview {

RT_CLASS(ClipInfo, RT_FIELD(clipName), RT_FIELD(clipGuid), RT_FIELD(clipPath));
RT_CLASS(ClipState, RT_FIELD(clipInfos));
RT_CLASS(AnimationState, RT_FIELD(curClipStatesIndex), RT_FIELD(curClipStatesGuid));
RT_CLASS(AnimationLayer, RT_FIELD(layerName), RT_FIELD(animStates));
RT_CLASS(AnimationSyncDataAsset, RT_BASES(rt::DataAsset), RT_FIELD(animLayers), RT_FIELD(clipStates));
RT_CLASS(AnimationSyncData, RT_BASES(rt::Component), RT_FIELD(data));

}  // namespace Kestrum::AnimationPreview
