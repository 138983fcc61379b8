#include "engine/core/Describe.h"
#include "engine/scene/Behaviour.h"
#include "services/zqv/aud/internal/master/Players.h"

namespace ZQV::Impl::Aud::Master {
namespace {

constexpr double kLag = 0.06;     // a beat is reported when it has come out of the loudspeaker
constexpr double kLeadIn = 0.01;  // a jump lands this much before its beat

}  // namespace

// Stands for one playback and reports its beats or bars, counted from its position and so without drift. It disposes
// itself in the frame after the playback. Without one, what only a playback can answer throws NullReferenceException.
class TempoAudio : public rt::Behaviour, public Aud::ITempoAudioPlaybackInfo {
  RT_OBJECT(TempoAudio)
  void SetData(rt::Ref<AudioPlaybackInfo> playback, float bpm, float meterType, Aud::TempoType tempoMode) {
    _currentAudio = std::move(playback);
    _meterType = meterType;
    _tempoMode = tempoMode;
    _beatTime = 60.0 / bpm;
  }

  rt::Ref<Aud::TempoEvent> GetOnTempo() const override { return _onTempo; }
  void SyncTempo(float time = -1) override {
    if (!HasSource()) return;
    _position = GetSource()->GetTime();
    _lastNumber = GetNumberAt(time == -1 ? _position : time) - 1;
  }
  void Goto(int32_t number, Aud::TempoType mode) override {
    if (!HasSource()) return;
    const double beats = number * GetBeatsIn(mode);
    _position = float(beats * _beatTime - kLeadIn);
    GetSource()->SetTime(_position);
    _lastNumber = std::floor(beats / GetBeatsIn(_tempoMode)) - 1;
  }

  rt::Ref<Aud::AudioPlaybackCompleteEvent> GetPlaybackComplete() const override {
    return _currentAudio ? _currentAudio->GetPlaybackComplete() : nullptr;
  }
  rt::Ref<Aud::IAudioChannel> GetChannel() const override {
    return _currentAudio ? _currentAudio->GetChannel() : nullptr;
  }
  float GetLength() const override { return _currentAudio->GetLength(); }
  rt::Ref<rt::AudioSource> GetSource() const override { return _currentAudio->GetSource(); }
  int32_t GetPriority() const override { return _currentAudio->GetPriority(); }
  bool GetAutoDispose() const override { return _currentAudio->GetAutoDispose(); }
  void SetAutoDispose(bool value) override { _currentAudio->SetAutoDispose(value); }
  void MarkAsCrossSceneAudio() override { Forward(&AudioPlaybackInfo::MarkAsCrossSceneAudio); }
  // The release policy and the key, which is empty, are the player's own.
  Aud::ReleasePolicy GetReleasePolicy() const override { return _releasePolicy; }
  void SetReleasePolicy(Aud::ReleasePolicy value) override { _releasePolicy = value; }
  const std::string& GetKey() const override { return _key; }

  bool IsLoaded() const override { return _currentAudio->IsLoaded(); }
  std::exception_ptr GetException() const override { return _currentAudio->GetException(); }
  bool GetDisposed() const override { return _disposed; }
  void Dispose() override {
    if (std::exchange(_disposed, true)) return;
    if (auto playback = std::exchange(_currentAudio, nullptr)) playback->Dispose();
    rt::Destroy(GetSceneObject());
  }

  float GetVolume() const override { return _currentAudio ? _currentAudio->GetVolume() : 1; }
  void SetVolume(float value) override { Forward(&AudioPlaybackInfo::SetVolume, value); }
  bool GetMute() const override { return _currentAudio && _currentAudio->GetMute(); }
  void SetMute(bool value) override { Forward(&AudioPlaybackInfo::SetMute, value); }
  bool GetLoop() const override { return _currentAudio && _currentAudio->GetLoop(); }
  void SetLoop(bool value) override { Forward(&AudioPlaybackInfo::SetLoop, value); }
  bool IsPlaying() const override { return _currentAudio && _currentAudio->IsPlaying(); }
  void Play(float delay = 0) override { Forward(&AudioPlaybackInfo::Play, delay); }
  void Pause(bool immediate = false) override { Forward(&AudioPlaybackInfo::Pause, immediate); }
  void UnPause() override { Forward(&AudioPlaybackInfo::UnPause); }
  void Stop(bool force = false, bool invokeCompleteEvent = true) override {
    Forward(&AudioPlaybackInfo::Stop, force, invokeCompleteEvent);
  }
  void Restart(float delay = 0) override { Forward(&AudioPlaybackInfo::Restart, delay); }

 protected:
  void OnFrame() override {
    if (!_currentAudio || _currentAudio->GetDisposed()) return Dispose();
    if (!_currentAudio->IsPlaying()) return;
    const float position = GetSource()->GetTime();
    // A loop or a restart has taken it back, and not just the rounding to samples.
    if (position < std::exchange(_position, position) - kLeadIn) _lastNumber = 0;
    const double number = GetNumberAt(position - kLag);
    if (!(number > _lastNumber)) return;
    _lastNumber = number;
    _onTempo->Invoke(rt::ToInt(number));
  }
  // A listener may hold the player.
  void OnDestroyed() override { _onTempo->RemoveAllListeners(); }

 private:
  template <class... A>
  void Forward(void (AudioPlaybackInfo::*method)(A...), A... arguments) {
    if (_currentAudio) (*_currentAudio.*method)(arguments...);
  }
  bool HasSource() const { return _currentAudio && _currentAudio->IsLoaded(); }
  double GetBeatsIn(Aud::TempoType mode) const { return mode == Aud::TempoType::EveryBar ? _meterType : 1; }
  // The number of the beat or bar that contains a time.
  double GetNumberAt(double time) const { return std::floor(time / (_beatTime * GetBeatsIn(_tempoMode))); }

  rt::Ref<AudioPlaybackInfo> _currentAudio;
  const rt::Ref<Aud::TempoEvent> _onTempo = rt::New<Aud::TempoEvent>();
  const std::string _key;
  Aud::ReleasePolicy _releasePolicy = {};
  Aud::TempoType _tempoMode = {};
  float _meterType = 4;
  double _beatTime = 1;    // seconds
  double _lastNumber = 0;  // of the beat or bar that was reported last
  float _position = 0;     // of the sound, when it was last looked at
  bool _disposed = false;
};
RT_CLASS(TempoAudio, RT_BASES(rt::Behaviour, ZQV::Aud::ITempoAudioPlaybackInfo));

AudioChannel::Tempo MakeTempoAudio(const Aud::Playback& playback, float bpm, float meterType,
                                   Aud::TempoType tempoType) {
  auto player = rt::New<rt::SceneObject>("TempoAudio")->AddComponent<TempoAudio>();
  player->SetData(rt::Cast<AudioPlaybackInfo>(playback), bpm, meterType, tempoType);
  return player;
}

}  // namespace ZQV::Impl::Aud::Master
