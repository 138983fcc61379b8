#pragma once
#include <vector>

#include "engine/core/Object.h"

namespace ZQV {

// Sound on named channels.
class Aud {
 public:
  class IAudioChannel : public rt::Interface {
   public:
    RT_INTERFACE(IAudioChannel)
    // Forced, sounds end without fading.
    virtual void StopAll(bool force = false, bool invokeCompleteEvent = true) = 0;
  };
  using Channels = std::vector<rt::Ref<IAudioChannel>>;

  class IAudioChannelManager : public rt::Interface {
   public:
    RT_INTERFACE(IAudioChannelManager)
    virtual Aud::Channels GetChannels() const = 0;
    virtual void Remove(const rt::Ref<IAudioChannel>& channel) = 0;
  };

  // None until somebody plays sound.
  static Channels GetChannels();
  static void RemoveChannel(const rt::Ref<IAudioChannel>& channel);

  static void SetInstance(rt::Ref<IAudioChannelManager> manager);
  static void ClearEverything();
};

}  // namespace ZQV
