#pragma once
#include <tuple>
#include <variant>
#include <vector>

#include "engine/audio/AudioSource.h"
#include "engine/core/Disposable.h"
#include "engine/scene/content/AuthoredEvent.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"
#include "foundation/core3d/SecureAction.h"

namespace ZQV {

// Sound on named channels, for the main thread. A channel's play policy says how a new sound meets what plays there.
// A play that fails throws nothing: it gives a record that holds the reason.
//
//   auto music = Aud::GetChannel("hall.bgm")->Play("sounds/meadow.ogg", true);
//   auto knock = Aud::GetChannel("hall.sound")->Play("sounds/knock.ogg", Aud::PlayPolicy::Multiple);
//   knock->GetPlaybackComplete()->AddListener({this, &Hall::OnKnocked});
//
// Channels whose names end in ".bgm", ".sound" and ".voice" play into the mixer's group of that name.
class Aud {
 public:
  static constexpr const char* kMasterMixer = "master";
  static constexpr const char* kBgmMixer = "bgm";
  static constexpr const char* kSoundMixer = "sound";
  static constexpr const char* kVoiceMixer = "voice";

  enum class PlayPolicy : int32_t {
    Default = 0,  // the channel's
    // These take the place of the channel's current playback, when they are allowed to play.
    IgnoreFromAny = 1,
    IgnoreFromSameKey = 2,
    Interrupt = 3,
    Priority = 4,
    // These play beside whatever else there is.
    Multiple = 5,
    MultipleIgnoreSameKey = 6,
    MultipleInterruptFromSameKey = 7,
  };
  RT_NESTED_ENUM(PlayPolicy, Default, IgnoreFromAny, IgnoreFromSameKey, Interrupt, Priority, Multiple,
                 MultipleIgnoreSameKey, MultipleInterruptFromSameKey)
  enum class MaxNumPlayStrategy : int32_t { StopOldest = 0, PreventNewest = 1 };
  RT_NESTED_ENUM(MaxNumPlayStrategy, StopOldest, PreventNewest)
  enum class ReleasePolicy : int32_t { None = 0, Auto = 1, Smart = 2 };
  RT_NESTED_ENUM(ReleasePolicy, None, Auto, Smart)
  enum class SequenceStopStrategy : int32_t { Normal = 0, StopImmeditate = 1, PlayLastSound = 2 };
  RT_NESTED_ENUM(SequenceStopStrategy, Normal, StopImmeditate, PlayLastSound)
  enum class TempoType : int32_t { EveryBeat = 0, EveryBar = 1 };
  RT_NESTED_ENUM(TempoType, EveryBeat, EveryBar)

  // Times are in seconds, and 0 means no fade. An ease is whatever a registered ease evaluator accepts; none is linear.
  class FadeOptions : public rt::Object {
    RT_OBJECT(FadeOptions)
    FadeOptions() = default;
    explicit FadeOptions(float fadeInTime, float fadeOutTime = 0) : FadeInTime(fadeInTime), FadeOutTime(fadeOutTime) {}
    FadeOptions(float fadeInTime, rt::Box fadeInOption, float fadeInVolume, float fadeOutTime = 0,
                rt::Box fadeOutOption = {});

    float FadeInTime = 0;
    rt::Box FadeInOption;
    float FadeInVolume = 1;  // where the fade leads, as a share of the playback's own volume
    float FadeOutTime = 0;
    rt::Box FadeOutOption;
  };

  struct SpatialSettings {
    RT_RECORD(SpatialSettings)
    rt::Ref<rt::Transform> Target;  // the sound moves with it
    float SpatialBlend = 0;
    float DopplerLevel = 0;
    float Spread = 0;
    rt::AudioRolloffMode RollOffMode = {};
    float MinDistance = 1;
    float MaxDistance = 500;

    // Copies all but the target.
    void ApplyTo(const rt::Ref<rt::AudioSource>& source) const;
  };

  // A play writes the policy that it has used into its options.
  class PlayOptions : public rt::Object {
    RT_OBJECT(PlayOptions)
    bool Loop = false;
    Aud::PlayPolicy PlayPolicy = {};
    SpatialSettings SpacialSettings;
    int32_t Priority = 0;  // under that policy a smaller number replaces a greater one
    float Delay = 0;
    int16_t MaxNumAllowed = 0;  // how many playbacks of one key the policy Multiple allows; 0 is no limit
    Aud::MaxNumPlayStrategy MaxNumPlayStrategy = {};
    rt::Ref<Aud::FadeOptions> FadeOptions;
    bool CrossScene = false;  // the playback and its clip survive scene switches
    Aud::ReleasePolicy ReleasePolicy = {};
  };

  class MultiTrackOptions : public rt::Object {
    RT_OBJECT(MultiTrackOptions)
    float targetVolume = 1;
    int32_t initTrackIndex = 0;
    float fadeDuration = 1;
    rt::Box fadeOption;
  };

  class AudioException : public rt::Exception {
   public:
    using Exception::Exception;
    std::string_view GetTypeName() const override { return "AudioException"; }
  };
  RT_EXCEPTION(AudioNotAbleToPlayException, AudioException);
  class AudioNotFoundException : public AudioException {
   public:
    explicit AudioNotFoundException(const std::string& key) : AudioException("[" + key + "]"), _key(key) {}
    AudioNotFoundException(const std::string& key, const std::string& message)
        : AudioException("[" + key + "] " + message), _key(key) {}
    std::string_view GetTypeName() const override { return "AudioNotFoundException"; }
    const std::string& GetKey() const { return _key; }

   private:
    std::string _key;
  };

  class IAudioChannel;
  class IAudioPlaybackInfo;
  using Playback = rt::Ref<IAudioPlaybackInfo>;
  using AudioPlaybackCompleteEvent = rt::AuthoredEvent<Playback>;
  using TempoEvent = rt::AuthoredEvent<int32_t>;

  class IAudioKey : public rt::Interface {
   public:
    RT_INTERFACE(IAudioKey)
    virtual const std::string& GetKey() const = 0;
  };

  class IAudioLoadInfo : public virtual rt::IDisposable {
   public:
    RT_INTERFACE(IAudioLoadInfo)
    virtual bool IsLoaded() const = 0;
    // Why it failed, if it has.
    virtual std::exception_ptr GetException() const = 0;
    virtual bool GetDisposed() const = 0;
  };

  // A sound's volume and mute are its own: those of its channel, of the host and of a fade come on top.
  class IAudioControl : public rt::Interface {
   public:
    RT_INTERFACE(IAudioControl)
    virtual float GetVolume() const = 0;
    virtual void SetVolume(float value) = 0;
    virtual bool GetMute() const = 0;
    virtual void SetMute(bool value) = 0;
    virtual bool GetLoop() const = 0;
    virtual void SetLoop(bool value) = 0;
    virtual bool IsPlaying() const = 0;
    virtual void Play(float delay = 0) = 0;
    // Pause and Stop fade out first, unless they are immediate or forced.
    virtual void Pause(bool immediate = false) = 0;
    virtual void UnPause() = 0;
    virtual void Stop(bool force = false, bool invokeCompleteEvent = true) = 0;
    virtual void Restart(float delay = 0) = 0;
  };

  // One playing sound. Once it is disposed its controls do nothing.
  class IAudioPlaybackInfo : public virtual IAudioKey, public virtual IAudioLoadInfo, public virtual IAudioControl {
   public:
    RT_INTERFACE(IAudioPlaybackInfo)
    // Raised when it has reached its end or was stopped; not when it is disposed or replaced.
    virtual rt::Ref<AudioPlaybackCompleteEvent> GetPlaybackComplete() const = 0;
    virtual rt::Ref<IAudioChannel> GetChannel() const = 0;
    // Returns the clip's length in seconds.
    virtual float GetLength() const = 0;
    virtual rt::Ref<rt::AudioSource> GetSource() const = 0;
    virtual int32_t GetPriority() const = 0;
    // Whether it is disposed when it completes, as it is at first.
    virtual bool GetAutoDispose() const = 0;
    virtual void SetAutoDispose(bool value) = 0;
    virtual void MarkAsCrossSceneAudio() = 0;
    virtual ReleasePolicy GetReleasePolicy() const = 0;
    virtual void SetReleasePolicy(ReleasePolicy value) = 0;
  };

  // A clip that was loaded ahead of time, perhaps with a source of its own to play on.
  class IPreloadAudioInfo : public virtual IAudioKey, public virtual IAudioLoadInfo {
   public:
    RT_INTERFACE(IPreloadAudioInfo)
    virtual rt::Ref<rt::AudioClip> GetClip() const = 0;
    virtual rt::Ref<rt::AudioSource> GetSource() const = 0;
  };

  // Clips that run in step, of which one is heard. IsPlaying, IsLoaded, GetException, GetLoop and SetLoop throw.
  class IAudioMultiTrack : public virtual IAudioLoadInfo, public virtual IAudioControl {
   public:
    RT_INTERFACE(IAudioMultiTrack)
    virtual void SwitchTrack(int32_t trackIndex) = 0;
    // Puts every track at the position of the one that is heard.
    virtual void SyncTracks() = 0;
  };

  // Clips one after another. SetVolume, SetMute and SetLoop throw, and IsLoaded is never true: the current playback has
  // all that.
  class ISequencePlaybackInfo : public virtual IAudioLoadInfo, public virtual IAudioControl {
   public:
    RT_INTERFACE(ISequencePlaybackInfo)
    virtual Playback GetCurrentPlaybackInfo() const = 0;
    virtual bool GetAutoDispose() const = 0;
    virtual void SetAutoDispose(bool value) = 0;
    virtual void RestartSequence(float delay = 0) = 0;
    virtual void StopSequence(SequenceStopStrategy strategy) = 0;
  };

  // A playback that counts its beats or bars.
  class ITempoAudioPlaybackInfo : public virtual IAudioPlaybackInfo {
   public:
    RT_INTERFACE(ITempoAudioPlaybackInfo)
    // Raised with the number of the beat or bar, from 1 on, and again from 1 when the sound begins anew.
    virtual rt::Ref<TempoEvent> GetOnTempo() const = 0;
    // The beat or bar that contains the time is the next to be reported; -1 stands for the present position.
    virtual void SyncTempo(float time = -1) = 0;
    virtual void Goto(int32_t number, TempoType mode) = 0;
  };

  // Turns keys into clips. It gives none, and logs why, when it cannot.
  class IAudioLoader : public rt::Interface {
   public:
    RT_INTERFACE(IAudioLoader)
    virtual rt::Ref<rt::AudioClip> Load(const std::string& key, const std::string& language, bool crossScene) = 0;
    virtual rt::Task<rt::Ref<rt::AudioClip>> LoadAsync(std::string key, std::string language, bool crossScene,
                                                       rt::CancelToken token) = 0;
    // A playback that was started with that policy has completed.
    virtual void HandleReleasePolicy(const std::string& key, ReleasePolicy releasePolicy) = 0;
  };

  // A loader that can keep a clip through scene switches.
  class IAudioCrossSceneMarker : public rt::Interface {
   public:
    RT_INTERFACE(IAudioCrossSceneMarker)
    virtual void MarkCrossScene(const std::string& key) = 0;
    virtual void UnmarkCrossScene(const std::string& key) = 0;
  };

  class IAudioObjectPool : public rt::Interface {
   public:
    RT_INTERFACE(IAudioObjectPool)
    using ItemFilter = rt::Delegate<bool(const rt::Ref<rt::SceneObject>&)>;
    // An object with an audio source in the active scene; none when that scene takes no objects.
    virtual rt::Ref<rt::SceneObject> Get(const ItemFilter& itemFilter = nullptr) = 0;
    // Hands an object back.
    virtual void Set(const rt::Ref<rt::SceneObject>& object) = 0;
    virtual void Dispose() = 0;
    virtual void DisposeObject(const rt::Ref<rt::SceneObject>& object) = 0;
  };

  // What the multi-track and the sequence player play: keys, preloads or clips, each with its options.
  using KeyList = std::vector<std::pair<std::string, rt::Ref<PlayOptions>>>;
  using PreloadList = std::vector<std::pair<rt::Ref<IPreloadAudioInfo>, rt::Ref<PlayOptions>>>;
  using ClipList = std::vector<std::tuple<std::string, rt::Ref<rt::AudioClip>, rt::Ref<PlayOptions>>>;
  using PlayList = std::variant<KeyList, PreloadList, ClipList>;

  class IAudioChannel : public rt::Interface {
   public:
    RT_INTERFACE(IAudioChannel)
    using Options = rt::Ref<PlayOptions>;
    using Tempo = rt::Ref<ITempoAudioPlaybackInfo>;

    virtual const std::string& GetName() const = 0;
    virtual bool GetMute() const = 0;
    virtual void SetMute(bool value) = 0;
    // From 0 to 1, for the present playbacks and those to come. What the host allows comes on top.
    virtual float GetVolume() const = 0;
    virtual void SetVolume(float value) = 0;
    virtual PlayPolicy GetDefaultPlayPolicy() const = 0;
    virtual void SetDefaultPlayPolicy(PlayPolicy value) = 0;
    virtual bool IsPaused() const = 0;
    virtual bool GetUsePercentVolume() const = 0;
    virtual void SetUsePercentVolume(bool value) = 0;
    // Another factor from 0 to 1, beside the volume.
    virtual float GetPercentVolume() const = 0;
    virtual void SetPercentVolume(float value) = 0;
    virtual rt::Ref<rt::AudioMixerGroup> GetMixerGroup() const = 0;
    virtual rt::Ref<IAudioObjectPool> GetPool() const = 0;
    // The last playback of a policy outside the Multiple family, while it lives.
    virtual Playback GetCurrentAudio() const = 0;
    // The live list, the oldest first: copy it before disposing playbacks in a walk.
    virtual const std::vector<Playback>& GetAudioList() const = 0;
    // Returns the channel's audio loader. Null stands for the default loader.
    virtual rt::Ref<IAudioLoader> GetLoader() const = 0;

    virtual Playback Play(const std::string& key, bool loop = false) = 0;
    virtual Playback Play(const std::string& key, PlayPolicy playPolicy, bool loop = false) = 0;
    virtual Playback Play(const std::string& key, ReleasePolicy releasePolicy, bool loop = false) = 0;
    virtual Playback Play(const std::string& key, const Options& options) = 0;
    // These two give none when there is no clip.
    virtual Playback Play(const std::string& key, const rt::Ref<rt::AudioClip>& clip, const Options& options = {}) = 0;
    virtual Playback Play(const rt::Ref<IPreloadAudioInfo>& preloadInfo, const Options& options = {}) = 0;

    // These two players begin in their first frame.
    virtual rt::Ref<IAudioMultiTrack> PlayMultiTrack(const PlayList& list,
                                                     const rt::Ref<MultiTrackOptions>& options = {}) = 0;
    virtual rt::Ref<ISequencePlaybackInfo> PlaySequence(const PlayList& list) = 0;
    // The meter type is the number of beats in a bar.
    virtual Tempo PlayWithTempo(const std::string& key, const Options& options, float bpm, float meterType = 4,
                                TempoType tempoType = TempoType::EveryBeat) = 0;
    virtual Tempo PlayWithTempo(const rt::Ref<IPreloadAudioInfo>& preloadInfo, const Options& options, float bpm,
                                float meterType = 4, TempoType tempoType = TempoType::EveryBeat) = 0;
    virtual Tempo PlayWithTempo(const std::string& key, const rt::Ref<rt::AudioClip>& clip, const Options& options,
                                float bpm, float meterType = 4, TempoType tempoType = TempoType::EveryBeat) = 0;

    // Pauses the present playbacks; later ones play all the same.
    virtual void Pause(bool immediate = false) = 0;
    virtual void UnPause() = 0;
    virtual void StopAll(bool force = false, bool invokeCompleteEvent = true) = 0;
    // The oldest playback of that key, or none.
    virtual Playback GetInfo(const std::string& key) const = 0;
    // Disposes every playback.
    virtual void Purge() = 0;

    // They fail when the scene is switched during the load, unless the sound is to cross scenes.
    virtual rt::Task<Playback> PlayAsync(std::string key, rt::CancelToken token, bool loop = false) = 0;
    virtual rt::Task<Playback> PlayAsync(std::string key, Options options, rt::CancelToken token) = 0;
    virtual rt::Task<Playback> PlayAsync(std::string key, ReleasePolicy releasePolicy, rt::CancelToken token,
                                         bool loop = false) = 0;
  };
  using Channels = std::vector<rt::Ref<IAudioChannel>>;

  class IAudioChannelManager : public virtual rt::IDisposable {
   public:
    RT_INTERFACE(IAudioChannelManager)
    virtual const Channels& GetChannels() const = 0;
    // All but the name counts only for a channel that is made now. A negative percent volume means none.
    virtual rt::Ref<IAudioChannel> Get(const std::string& channelName, bool createIfNull,
                                       const rt::Ref<IAudioLoader>& loader, PlayPolicy playPolicy,
                                       float percentVolume = -1) = 0;
    virtual bool Has(const std::string& channelName) const = 0;
    virtual rt::Ref<IPreloadAudioInfo> PreloadAudio(const std::string& key, bool requireAudioSource,
                                                    const rt::Ref<IAudioLoader>& loader) = 0;
    // Purges the channel and forgets it.
    virtual void Remove(rt::Ref<IAudioChannel> channel) = 0;
    virtual rt::Ref<rt::AudioMixerGroup> GetMixerGroup(const std::string& channelName) = 0;
  };

  struct GlobalEvents {
    using AudioAction = ::Kestrum::Zaziv::Core3D::SecureAction<Playback>;
    // Called whenever a sound starts.
    static inline rt::Ref<AudioAction> OnAudioPlaysAction;
    static void OnAudioPlays(const Playback& playback);
  };

  // Where the service cannot start, these give none or false and do nothing.
  static rt::Ref<IAudioChannel> GetChannel(const std::string& channelName, bool createIfNull = true,
                                           const rt::Ref<IAudioLoader>& audioLoader = {},
                                           PlayPolicy playPolicy = PlayPolicy::IgnoreFromSameKey);
  static rt::Ref<IAudioChannel> GetChannelV2(const std::string& channelName, bool createIfNull = true,
                                             const rt::Ref<IAudioLoader>& audioLoader = {},
                                             PlayPolicy playPolicy = PlayPolicy::IgnoreFromSameKey) {
    return GetChannel(channelName, createIfNull, audioLoader, playPolicy);
  }
  // The live list: copy it before removing channels in a walk.
  static const Channels& GetChannels();
  static bool HasChannel(const std::string& channelName);
  static void RemoveChannel(const std::string& channelName);
  static void RemoveChannel(const rt::Ref<IAudioChannel>& channel);
  static rt::Ref<IPreloadAudioInfo> PreloadAudio(const std::string& key, bool requireAudioSource = false,
                                                 const rt::Ref<IAudioLoader>& loader = {});

  // Factors for everything of a kind: 1 leaves it as it is. The shipped manager has no group for the master volume.
  static void SetMasterVolume(float volume) { SetAudioMixerVolume(kMasterMixer, "MasterVolume", volume); }
  static void SetBgmVolume(float volume) { SetAudioMixerVolume(kBgmMixer, "BgmVolume", volume); }
  static void SetSoundVolume(float volume) { SetAudioMixerVolume(kSoundMixer, "SoundVolume", volume); }
  static void SetVoiceVolume(float volume) { SetAudioMixerVolume(kVoiceMixer, "VoiceVolume", volume); }
  static void SetAudioMixerVolume(const std::string& mixerName, const std::string& groupName, float volume);
  // Returns how loud the host lets music or all other sounds be.
  static float GetHostVolume(bool isMusic);
  static float EvaluteEase(const rt::Box& ease, float from, float to, float t);

  // These do not start the service.
  static rt::Ref<IAudioChannelManager> GetAudioManager();
  static void SetAudioChannelManager(rt::Ref<IAudioChannelManager> manager);
  static void TrySetAudioChannelManager(rt::Ref<IAudioChannelManager> manager);
  static rt::Ref<IAudioLoader> GetDefaultAudioLoader();
  static void SetDefaultAudioLoader(rt::Ref<IAudioLoader> loader);
  static void SetAudioLoader(rt::Ref<IAudioLoader> loader) { SetDefaultAudioLoader(std::move(loader)); }
  static void TrySetAudioLoader(rt::Ref<IAudioLoader> loader);

  static bool CheckInit();
  static void ClearEverything();
};

}  // namespace ZQV
