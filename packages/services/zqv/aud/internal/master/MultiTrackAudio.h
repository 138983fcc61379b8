#pragma once
#include "engine/scene/Behaviour.h"
#include "services/zqv/aud/internal/master/EntryList.h"

namespace ZQV::Impl::Aud::Master {

// Layered music: all tracks run together, and one is heard. At a switch it rises along the ease while the others fall
// along its mirror image, each from where it is.
class MultiTrackAudio : public rt::Behaviour, public Aud::IAudioMultiTrack {
  RT_OBJECT(MultiTrackAudio)
  enum class PlayState { NotPlaying = 0, Playing = 1, Stopping = 2 };
  PlayState playState = PlayState::NotPlaying;
  bool Initialized = false;  // for the caller's own use

  // Takes the fade options out of the entries' options. A second call throws InvalidOperationException.
  void SetData(rt::Ref<AudioChannel> channel, const Aud::PlayList& list, rt::Ref<Aud::MultiTrackOptions> options = {});

  void SwitchTrack(int32_t trackIndex) override;
  void SyncTracks() override;
  bool GetDisposed() const override { return _disposed; }
  void Dispose() override;

  float GetVolume() const override;
  // During a fade it only changes where the fade leads.
  void SetVolume(float value) override;
  bool GetMute() const override { return !_tracks.empty() && _tracks[0] && _tracks[0]->GetMute(); }
  void SetMute(bool value) override;
  void Play(float delay = 0) override;
  void Pause(bool immediate = false) override;
  void UnPause() override;
  void Stop(bool force = false, bool invokeCompleteEvent = true) override;
  void Restart(float delay = 0) override;

  bool IsLoaded() const override { throw rt::NotImplementedException(); }
  std::exception_ptr GetException() const override { throw rt::NotImplementedException(); }
  bool GetLoop() const override { throw rt::NotImplementedException(); }
  void SetLoop(bool) override { throw rt::NotImplementedException(); }
  bool IsPlaying() const override { throw rt::NotImplementedException(); }

 protected:
  void OnStarted() override;
  void OnFrame() override { StepFade(); }

 private:
  enum class Ending { None, Pause, Stop };
  bool HasTracks() const { return !_disposed && !_tracks.empty(); }
  Aud::Playback GetAudibleTrack() const;
  void ForEachTrack(auto&& call) const;
  void SetPositions(float time);
  void RestartFade(PlayState state);
  void FadeBackIn();
  void StepFade();
  void RunFadeComplete();

  EntryList _entries;
  std::vector<Aud::Playback> _tracks;  // none where an entry cannot play
  rt::Ref<Aud::MultiTrackOptions> _options = rt::New<Aud::MultiTrackOptions>();
  Ending _fadeComplete = Ending::None;  // what happens to the tracks when the fade is over
  float _currentFadeTime = 0;
  int32_t _currentTrackIndex = 0;
  bool _isFading = false;
  bool _disposed = false;
};

}  // namespace ZQV::Impl::Aud::Master
