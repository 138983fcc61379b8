#pragma once
#include "engine/scene/content/DataAsset.h"

namespace rt {

// A film as an asset that content can refer to.
class VideoClip : public DataAsset {
  RT_OBJECT(VideoClip)
  // Where the film lies, as MediaPlayer takes it.
  std::string path;
};

}  // namespace rt
