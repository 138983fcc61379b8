#include "engine/audio/DownloadAudioClip.h"

#include "engine/core/Describe.h"

namespace rt {

RT_CLASS(DownloadAudioClip, RT_BASES(DownloadBuffer));

void DownloadAudioClip::Finish() { _sound = DecodeSound(GetBytes(), GetUrl()); }

Ref<AudioClip> DownloadAudioClip::GetClip() {
  if (_clip.IsNull() && _sound.channels > 0) _clip = New<AudioClip>(std::exchange(_sound, {}));
  return _clip;
}

}  // namespace rt
