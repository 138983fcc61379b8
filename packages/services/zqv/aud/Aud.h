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
    virtual const std::string& GetName() const = 0;
    virtual float GetVolume() const = 0;
    virtual void SetVolume(float value) = 0;
    // Forced, sounds end without fading.
    virtual void StopAll(bool force = false, bool invokeCompleteEvent = true) = 0;
  };
  using Channels = std::vector<rt::Ref<IAudioChannel>>;

  class IAudioChannelManager : public rt::Interface {
   public:
    RT_INTERFACE(IAudioChannelManager)
    virtual Aud::Channels GetChannels() const = 0;
    virtual void Remove(const rt::Ref<IAudioChannel>& channel) = 0;
    // Of all channels that play into the mixer's group.
    virtual void SetGroupVolume(const std::string& group, float volume) = 0;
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
  // From 0 to 1, for everything of a kind.
  static void SetBgmVolume(float volume) { SetGroupVolume("bgm", volume); }
  static void SetSoundVolume(float volume) { SetGroupVolume("sound", volume); }
  static void SetVoiceVolume(float volume) { SetGroupVolume("voice", volume); }

  static void SetInstance(rt::Ref<IAudioChannelManager> manager);
  static void ClearEverything();

 private:
  static void SetGroupVolume(const std::string& group, float volume);
};

}  // namespace ZQV
