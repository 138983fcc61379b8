#pragma once
#include "engine/scene/Component.h"

namespace rt {

// The ears: sounds in space are heard from the oldest active listener, or from the world's origin when there is none.
class AudioListener : public Component {
  RT_OBJECT(AudioListener)
  // Scales everything that is heard, with or without a listener. From 0 to 1.
  static float GetVolume();
  static void SetVolume(float volume);
  // The enabled listeners on active objects, the oldest first.
  static const std::vector<AudioListener*>& GetActive();

 protected:
  void Enter() override;
  void Leave() override;
};

}  // namespace rt
