#pragma once
#include "engine/audio/AudioClip.h"
#include "engine/net/DownloadHandler.h"

namespace rt {

// Makes an audio clip of the body. What is no sound fails the request with a data-processing error.
class DownloadAudioClip : public DownloadBuffer {
  RT_OBJECT(DownloadAudioClip)
  bool TakesFailures() const override { return false; }
  void Finish() override;

  // On the main thread, the same one each time. None before the request has succeeded.
  Ref<AudioClip> GetClip();

 private:
  PackedSound _sound;
  Ref<AudioClip> _clip;
};

}  // namespace rt
