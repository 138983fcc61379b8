#pragma once
#include "engine/core/Delegate.h"

namespace Kestrum::Modules::SubAppSys {

// What this package asks of the 2D games' sounds and languages. Their packages set it when the program starts; until
// then there are no sounds, and the language is that of the running game.
struct AudioNeighbour {
  static AudioNeighbour& Get();

  // Plays the sound of this address once. `onEnd` hears of its end, also when it is stopped. Gives the player, or null
  // when there is no such sound.
  rt::Delegate<rt::Ref<rt::Object>(const std::string& address, rt::Action<> onEnd)> play;
  rt::Action<rt::Ref<rt::Object>> stop;
  // Takes the volumes of effects and of music, and does not tell the host.
  rt::Action<float, float> setVolumes;
  // Takes the volumes that the game has kept, when it is launched.
  rt::Action<> readSettings;
  rt::Delegate<std::string()> getLanguage;
  // Stops all sounds and voices, and with `containMusic` the music too.
  rt::Action<bool> stopAll;
  // Destroys the audio manager when a game ends.
  rt::Action<> clearEverything;
};

}  // namespace Kestrum::Modules::SubAppSys
