#pragma once
#include "engine/scene/Component.h"
#include "engine/scene/content/DataAsset.h"

// Which clips the animators of one character play together. Position 0 in the lists stands for the character's own
// animator, position k for its k-th variant.
namespace Kestrum::AnimationPreview {

struct ClipInfo {
  RT_RECORD(ClipInfo)
  std::string clipName, clipGuid;
  std::string clipPath;  // its address
};

// The clips that one animator can play.
struct ClipState {
  RT_RECORD(ClipState)
  std::vector<ClipInfo> clipInfos;
};

struct AnimationState {
  RT_RECORD(AnimationState)
  int curClipStatesIndex = 0;  // in the animator's clipInfos
  std::string curClipStatesGuid;
};

// What plays under one name.
struct AnimationLayer {
  RT_RECORD(AnimationLayer)
  std::string layerName;
  std::vector<AnimationState> animStates;
};

class AnimationSyncDataAsset : public rt::DataAsset {
  RT_OBJECT(AnimationSyncDataAsset)
  std::vector<AnimationLayer> animLayers;
  std::vector<ClipState> clipStates;
};

class AnimationSyncData : public rt::Component {
  RT_OBJECT(AnimationSyncData)
  rt::Ref<AnimationSyncDataAsset> data;
};

}  // namespace Kestrum::AnimationPreview
