/*
 * Plays layered tracks side by side and moves their volumes so that the chosen one is heard.
 * OnStarted starts the entries silently, and OnFrame steps a shared fade. Play, Pause, Stop and
 * SwitchTrack mostly just set the state, restart the fade clock and note an ending, which
 * RunFadeComplete carries out when the fade is over. SetData has to be called before the first
 * frame, because OnStarted plays what it stored.
 */
#include "engine/core/Describe.h"
#include "services/zqv/aud/internal/master/AudioMonitor.h"
#include "services/zqv/aud/internal/master/EntryList.h"
#include "services/zqv/aud/internal/master/Players.h"

namespace ZQV::Impl::Aud::Master {

using Track = const Aud::Playback&;

// Layered music: all tracks run together, and one is heard. At a switch it rises along the ease while the others fall
// along its mirror image, each from where it is.
class MultiTrackAudio : public rt::Behaviour, public Aud::IAudioMultiTrack {
  RT_OBJECT(MultiTrackAudio)
  enum class PlayState { NotPlaying = 0, Playing = 1, Stopping = 2 };
  // Stopping remains after the pause or stop is done, until Play, UnPause or Restart sets Playing
  // again.
  PlayState playState = PlayState::NotPlaying;

  // Takes the fade options out of the entries' options. A second call throws InvalidOperationException.
  void SetData(rt::Ref<AudioChannel> channel, const Aud::PlayList& list, rt::Ref<Aud::MultiTrackOptions> options) {
    _entries.Set(GetSceneObject(), std::move(channel), list);
    // Fades of the tracks' own would multiply with the volumes set here. Set must run first, as it
    // fills in missing options.
    _entries.ClearFadeOptions();
    if (options) _options = std::move(options);
    _currentTrackIndex = _options->initTrackIndex;
  }

  void SwitchTrack(int32_t trackIndex) override {
    // Before the first frame this only names the track to begin with.
    _currentTrackIndex = trackIndex;
    // The state is kept, so a switch on a paused player raises nothing until it plays again.
    if (HasTracks()) RestartFade(playState);
  }
  void SyncTracks() override {
    const Aud::Playback audible = GetAudibleTrack();
    if (!audible || !audible->IsLoaded()) return;
    SetPositions(audible->GetSource()->GetTime());
    ForEachTrack([](Track track) { track->Play(); });
  }
  bool GetDisposed() const override { return _disposed; }
  void Dispose() override {
    // Set first, so that calls coming back from the tracks find the player disposed and do
    // nothing.
    _disposed = true;
    ForEachTrack([](Track track) { track->Dispose(); });
    _entries.Release();
    rt::Destroy(GetSceneObject());
  }

  float GetVolume() const override {
    const Aud::Playback audible = GetAudibleTrack();
    return audible ? audible->GetVolume() : 0;
  }
  // During a fade it only changes where the fade leads.
  void SetVolume(float value) override {
    // This writes into the options object that was given to SetData, if there was one.
    _options->targetVolume = value;
    if (const Aud::Playback audible = GetAudibleTrack(); audible && !_isFading) audible->SetVolume(value);
  }
  bool GetMute() const override { return !_tracks.empty() && _tracks[0] && _tracks[0]->GetMute(); }
  void SetMute(bool value) override {
    ForEachTrack([&](Track track) { track->SetMute(value); });
  }
  void Play(float delay = 0) override {
    if (!HasTracks() || playState == PlayState::Playing) return;
    ForEachTrack([&](Track track) { track->Play(delay); });
    FadeBackIn();
  }
  void Pause(bool immediate = false) override {
    if (!HasTracks()) return;
    // Set before the state is checked: a pause during the fade-out of a Stop makes that fade end
    // in a pause.
    _fadeComplete = Ending::Pause;
    if (playState != PlayState::Playing) return;
    if (!immediate) return RestartFade(PlayState::Stopping);
    playState = PlayState::Stopping;
    RunFadeComplete();
  }
  void UnPause() override {
    if (!HasTracks() || playState == PlayState::Playing) return;
    ForEachTrack([](Track track) { track->UnPause(); });
    FadeBackIn();
  }
  void Stop(bool force = false, bool invokeCompleteEvent = true) override {
    if (!HasTracks()) return;
    _fadeComplete = Ending::Stop;
    if (!force) return RestartFade(PlayState::Stopping);
    playState = PlayState::Stopping;
    RunFadeComplete();
  }
  void Restart(float delay = 0) override {
    if (!HasTracks()) return;
    _fadeComplete = Ending::None;
    // Tracks that already play start over at their present volumes, without a new fade.
    if (playState == PlayState::Playing) return ForEachTrack([&](Track track) { track->Restart(delay); });
    SetPositions(0);
    Play(delay);
  }

  // These five throw in every state, so code that holds the player by its interface must not call
  // them.
  bool IsLoaded() const override { throw rt::NotImplementedException(); }
  std::exception_ptr GetException() const override { throw rt::NotImplementedException(); }
  bool GetLoop() const override { throw rt::NotImplementedException(); }
  void SetLoop(bool) override { throw rt::NotImplementedException(); }
  bool IsPlaying() const override { throw rt::NotImplementedException(); }

 protected:
  void OnStarted() override {
    if (_disposed) return;
    _entries.Preload();
    // Whoever hears of a track's start may dispose the player.
    for (int32_t i = 0; i < _entries.GetCount() && !_disposed; ++i) _tracks.push_back(_entries.Play(i));
    // If a track's start disposed the player, that track was not in the list yet. Disposing again
    // reaches it.
    if (_disposed) return Dispose();
    ForEachTrack([](Track track) {
      // Silent from the start, the tracks rise only through the fade. Without auto-dispose they
      // outlast their end and can be started again.
      track->SetVolume(0);
      track->SetAutoDispose(false);
    });
    RestartFade(PlayState::Playing);
  }
  void OnFrame() override { StepFade(); }

 private:
  enum class Ending { None, Pause, Stop };
  bool HasTracks() const { return !_disposed && !_tracks.empty(); }
  Aud::Playback GetAudibleTrack() const {
    // The cast turns a negative index into a huge one, so -1 gives no track, just as one past the
    // end does. Then all tracks fall silent.
    return size_t(_currentTrackIndex) < _tracks.size() ? _tracks[_currentTrackIndex] : nullptr;
  }
  void ForEachTrack(auto&& call) const {
    for (Track track : _tracks) {
      if (track) call(track);
    }
  }
  void SetPositions(float time) {
    ForEachTrack([&](Track track) {
      if (auto source = track->GetSource()) source->SetTime(time);
    });
  }
  void RestartFade(PlayState state) {
    playState = state;
    _currentFadeTime = 0;
    _isFading = true;
  }
  void FadeBackIn() {
    RestartFade(PlayState::Playing);
    // Cleared before the step: with a fadeDuration of 0 that step finishes the fade, and an old
    // ending would pause or stop the tracks just started.
    _fadeComplete = Ending::None;
    StepFade();
  }
  void StepFade() {
    if (_disposed || !_isFading) return;
    const Aud::Playback rising = playState == PlayState::Playing ? GetAudibleTrack() : nullptr;
    // The clock stands still while the rising track is in its start delay, or the fade would pass
    // unheard.
    if (!rising || !rising->IsLoaded() || !IsWaiting(*rising->GetSource())) _currentFadeTime += GetFadeStep();
    const float progress = _options->fadeDuration > 0 ? rt::Clamp01(_currentFadeTime / _options->fadeDuration) : 1;
    // With a target of 0.8 and an ease that has reached 0.2, `down` is 0.6. A falling track at 0.8
    // drops to 0.6, but one at 0.3 stays there until `down` is lower. A rising track at 0.5
    // likewise waits until `up` passes it, so nothing jumps back when a fade is interrupted.
    const float up = Aud::EvaluteEase(_options->fadeOption, 0, _options->targetVolume, progress);
    const float down = _options->targetVolume - up;
    ForEachTrack([&](Track track) {
      track->SetVolume(track == rising ? std::max(track->GetVolume(), up) : std::min(track->GetVolume(), down));
    });
    if (progress < 1) return;
    // Cleared before the ending runs, since a listener may start a new fade that must not be
    // cancelled here.
    _isFading = false;
    RunFadeComplete();
  }
  void RunFadeComplete() {
    // Taken out first, so that an ending runs once and a new one set meanwhile is kept.
    const Ending ending = std::exchange(_fadeComplete, Ending::None);
    if (ending == Ending::Pause) ForEachTrack([](Track track) { track->Pause(true); });
    if (ending == Ending::Stop) ForEachTrack([](Track track) { track->Stop(true, true); });
  }

  EntryList _entries;
  std::vector<Aud::Playback> _tracks;  // none where an entry cannot play
  rt::Ref<Aud::MultiTrackOptions> _options = rt::New<Aud::MultiTrackOptions>();
  Ending _fadeComplete = Ending::None;  // what happens to the tracks when the fade is over
  float _currentFadeTime = 0;
  int32_t _currentTrackIndex = 0;
  bool _isFading = false;
  bool _disposed = false;
};
RT_CLASS(MultiTrackAudio, RT_BASES(rt::Behaviour, ZQV::Aud::IAudioMultiTrack));

rt::Ref<Aud::IAudioMultiTrack> MakeMultiTrackAudio(rt::Ref<AudioChannel> channel, const Aud::PlayList& list,
                                                   rt::Ref<Aud::MultiTrackOptions> options) {
  auto player = rt::New<rt::SceneObject>("MultiTrackAudio")->AddComponent<MultiTrackAudio>();
  // The component gets its data right after it is added, ahead of the OnStarted that needs it.
  player->SetData(std::move(channel), list, std::move(options));
  return player;
}

}  // namespace ZQV::Impl::Aud::Master
