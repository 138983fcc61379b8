#pragma once
#include <span>

#include "engine/core/Event.h"

namespace rt {

// Where all sound goes. Unless the host opens the machine's sound device, it is mixed into memory: at the start of each
// frame, as much as the frame before has taken in unscaled time. Sound then follows the loop's clock to the sample,
// also one that a test moves. While the app is paused all is silent and keeps its position.
//
// Whatever is started or changed in one frame is heard together, from the start of the next. All of the audio package
// is for the main thread.
class AudioOutput {
 public:
  // Sound that is mixed into memory has this sample rate, and two channels.
  static constexpr int kFrequency = 48000;

  // Plays on the machine's sound device from now on. False when there is none; mixing then goes on in memory.
  static bool OpenDevice();
  // Mixes into memory from now on.
  static void CloseDevice();
  // Opens the same kind of output anew. What plays goes on.
  static void Reset();
  // How many clips and streams are playing or wait for their start.
  static int GetVoiceCount();

  // Hears what was mixed into memory, left and right in turn, silence included.
  static Event<std::span<const float>> Mixed;
  // The output was opened anew, or the device was unplugged. The argument tells whether it is another device now.
  static Event<bool> ConfigurationChanged;
};

}  // namespace rt
