#pragma once
#include <optional>
#include <string>

#include "engine/core/Type.h"

namespace Quillfox::Lib::Audio {

// Translates the channel names in authored scripts into those of the audio service. Letter case counts. A mapping
// outlives scenes and games until it is unregistered. An absent name throws ArgumentNullException.
//
//   ChannelMediator::RegisterChannel("sound", "hall.sound");
class ChannelMediator {
 public:
  using Name = std::optional<std::string>;
  static void RegisterChannel(const Name& channelName, std::string realChannelName);
  static void UnregisterChannel(const Name& channelName);
  static bool TryGetChannel(const Name& channelName, std::string& realChannelName);
};

// Tell authoring tools that a text field holds an authored channel name, or the key of a sound.
extern const rt::Tag AudioChannelSelectorAttribute;
extern const rt::Tag AudioKeySelectorAttribute;

}  // namespace Quillfox::Lib::Audio
