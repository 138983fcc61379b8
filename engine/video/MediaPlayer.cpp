#include "engine/video/MediaPlayer.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"

RT_CLASS(rt::MediaPlayer, RT_BASES(rt::Component), RT_FIELD(videoInterface));

namespace rt {

bool MediaPlayer::OpenMedia(const std::string& path, bool) {
  LogWarning("Cannot open " + path + ": films are not supported", this);
  return false;
}

}  // namespace rt
