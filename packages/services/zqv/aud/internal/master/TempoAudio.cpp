#include "services/zqv/aud/internal/master/TempoAudio.h"

#include "engine/core/Describe.h"

namespace ZQV::Impl::Aud::Master {
namespace {

constexpr double kLag = 0.06;     // a beat is reported when it has come out of the loudspeaker
constexpr double kLeadIn = 0.01;  // a jump lands this much before its beat

}  // namespace

void TempoAudio::SetData(rt::Ref<AudioPlaybackInfo> playback, float bpm, float meterType, Aud::TempoType tempoMode) {
  if (_disposed) return;
  _currentAudio = std::move(playback);
  _meterType = meterType;
  _tempoMode = tempoMode;
  _beatTime = 60.0 / bpm;
}

void TempoAudio::OnFrame() {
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

void TempoAudio::SyncTempo(float time) {
  if (!HasSource()) return;
  _position = GetSource()->GetTime();
  _lastNumber = GetNumberAt(time == -1 ? _position : time) - 1;
}

void TempoAudio::Goto(int32_t number, Aud::TempoType mode) {
  if (!HasSource()) return;
  const double beats = number * GetBeatsIn(mode);
  _position = float(beats * _beatTime - kLeadIn);
  GetSource()->SetTime(_position);
  _lastNumber = std::floor(beats / GetBeatsIn(_tempoMode)) - 1;
}

rt::Ref<Aud::AudioPlaybackCompleteEvent> TempoAudio::GetPlaybackComplete() const {
  return _currentAudio ? _currentAudio->GetPlaybackComplete() : nullptr;
}

void TempoAudio::Dispose() {
  if (std::exchange(_disposed, true)) return;
  if (auto playback = std::exchange(_currentAudio, nullptr)) playback->Dispose();
  rt::Destroy(GetSceneObject());
}

RT_CLASS(TempoAudio, RT_BASES(rt::Behaviour, ZQV::Aud::ITempoAudioPlaybackInfo));

}  // namespace ZQV::Impl::Aud::Master
