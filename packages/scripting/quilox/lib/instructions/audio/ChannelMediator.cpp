/*
 * Holds one map from authored channel names to the audio service's names, shared by registration,
 * removal and lookup, each of which first refuses an absent name.
 */
#include "scripting/quilox/lib/instructions/audio/ChannelMediator.h"

#include <map>

#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"

namespace Quillfox::Lib::Audio {
namespace {

std::map<std::string, std::string> channelMap;
const rt::StateReset reset([] { channelMap.clear(); });

const std::string& Required(const ChannelMediator::Name& channelName) {
  if (!channelName) throw rt::ArgumentNullException("channelName");
  return *channelName;
}

}  // namespace

const rt::Tag AudioChannelSelectorAttribute{"AudioChannelSelectorAttribute"};
const rt::Tag AudioKeySelectorAttribute{"AudioKeySelectorAttribute"};

void ChannelMediator::RegisterChannel(const Name& channelName, std::string realChannelName) {
  // Registering a name a second time replaces its mapping.
  channelMap[Required(channelName)] = std::move(realChannelName);
}

void ChannelMediator::UnregisterChannel(const Name& channelName) { channelMap.erase(Required(channelName)); }

bool ChannelMediator::TryGetChannel(const Name& channelName, std::string& realChannelName) {
  auto found = channelMap.find(Required(channelName));
  // On a miss the caller's string keeps what it held, so only the returned flag tells whether it
  // is a channel.
  if (found != channelMap.end()) realChannelName = found->second;
  return found != channelMap.end();
}

}  // namespace Quillfox::Lib::Audio
