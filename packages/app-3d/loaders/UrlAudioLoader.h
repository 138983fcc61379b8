#pragma once
#include "app-3d/loaders/LoaderBase.h"
#include "services/zqv/aud/Aud.h"

namespace App::Main {

// A loader whose content is a sound with a source of its own.
class AudioLoaderBase : public LoaderBase {
  RT_OBJECT(AudioLoaderBase)
  AudioLoaderBase() { loadType = LoadType::Audio; }

  std::string url;
  rt::Ref<::ZQV::Aud::IAudioChannel> channel;
  // Counts only where there is a channel: code that starts the loader plays the result itself. One that begins by
  // itself plays on the game's channel for sounds.
  bool playAfterLoaded = true;

  const rt::Ref<::ZQV::Aud::IPreloadAudioInfo>& GetResult() const { return _result; }
  // Plays the loaded audio on the channel, or else on the game's for sounds; does nothing before the load is done.
  // Throws the load's error after a failure.
  void PlayAudio();
  std::string ToString() const override { return LoaderBase::ToString() + ", Url: " + url; }

 protected:
  void OnStarted() override;
  // Makes the result and returns the object of its source, which is not placed under the loader.
  rt::Ref<rt::SceneObject> TakeClip(const rt::Ref<rt::AudioClip>& clip);

 private:
  rt::Ref<::ZQV::Aud::IPreloadAudioInfo> _result;
};

enum class AudioType { Unknown, Mpeg, OggVorbis, Wav };
RT_ENUM(AudioType, Unknown, Mpeg, OggVorbis, Wav)

// Loads a sound through the URL cache.
class UrlAudioLoader : public AudioLoaderBase {
  RT_OBJECT(UrlAudioLoader)
  AudioType audioType = AudioType::Unknown;  // only kept: the engine tells the kinds apart by their bytes

 protected:
  rt::Task<rt::Ref<rt::SceneObject>> LoadResource(rt::CancelToken token) override;

 private:
  rt::Task<rt::Ref<rt::AudioClip>> FetchClip(rt::CancelToken token);
};

}  // namespace App::Main
