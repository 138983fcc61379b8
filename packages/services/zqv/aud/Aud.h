#pragma once
#include <vector>

#include "foundation/core3d/SecureAction.h"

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

  // One playing sound.
  class IAudioPlaybackInfo : public rt::Interface {
   public:
    RT_INTERFACE(IAudioPlaybackInfo)
    virtual const std::string& GetKey() const = 0;
    // In seconds.
    virtual float GetLength() const = 0;
  };
  struct GlobalEvents {
    using AudioAction = ::Kestrum::Zaziv::Core3D::SecureAction<rt::Ref<IAudioPlaybackInfo>>;
    // Called whenever a sound starts.
    static inline rt::Ref<AudioAction> OnAudioPlaysAction;
  };

  // None until somebody plays sound.
  static Channels GetChannels();
  static void RemoveChannel(const rt::Ref<IAudioChannel>& channel);

  static void SetInstance(rt::Ref<IAudioChannelManager> manager);
  static void ClearEverything();
};

}  // namespace ZQV
