#include "engine/audio/DownloadAudioClip.h"

#include "engine/core/Describe.h"

RT_CLASS(rt::DownloadAudioClip, RT_BASES(rt::DownloadBuffer));

namespace rt {

void DownloadAudioClip::Finish() { _sound = DecodeSound(GetBytes(), GetUrl()); }

Ref<AudioClip> DownloadAudioClip::GetClip() {
  if (_clip.IsNull() && _sound.channels > 0) _clip = New<AudioClip>(std::exchange(_sound, {}));
  return _clip;
}

}  // namespace rt
