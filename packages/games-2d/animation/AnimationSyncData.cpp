#include "games-2d/animation/AnimationSyncData.h"

#include "engine/core/Describe.h"

RT_CLASS(Kestrum::AnimationPreview::ClipInfo, RT_FIELD(clipName), RT_FIELD(clipGuid), RT_FIELD(clipPath));
RT_CLASS(Kestrum::AnimationPreview::ClipState, RT_FIELD(clipInfos));
RT_CLASS(Kestrum::AnimationPreview::AnimationState, RT_FIELD(curClipStatesIndex), RT_FIELD(curClipStatesGuid));
RT_CLASS(Kestrum::AnimationPreview::AnimationLayer, RT_FIELD(layerName), RT_FIELD(animStates));
RT_CLASS(Kestrum::AnimationPreview::AnimationSyncDataAsset, RT_BASES(rt::DataAsset), RT_FIELD(animLayers),
         RT_FIELD(clipStates));
RT_CLASS(Kestrum::AnimationPreview::AnimationSyncData, RT_BASES(rt::Component), RT_FIELD(data));
