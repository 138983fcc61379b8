#include "engine/audio/AudioStream.h"

#include "engine/audio/internal/Voice.h"
#include "engine/core/Exception.h"

namespace rt {

AudioStream::AudioStream(int channels, int frequency)
    : _channels(channels),
      _voice(std::make_unique<StreamVoice>(
          [this] {
            return VoiceLevels{mute ? 0 : volume * (outputGroup ? outputGroup->GetGain() : 1), pitch, 0};
          },
          channels, frequency)) {
  if (channels < 1) throw ArgumentOutOfRangeException("channels");
  if (frequency < 1) throw ArgumentOutOfRangeException("frequency");
}
AudioStream::~AudioStream() = default;

void AudioStream::Write(std::span<const float> samples) {
  if (samples.size() % _channels != 0) throw ArgumentException("A moment has one sample a channel", "samples");
  _voice->Write(samples);
}

double AudioStream::GetQueued() const { return _voice->GetQueued(); }
double AudioStream::GetTime() const { return _startTime + _voice->GetPlayed(); }

void AudioStream::Clear(double time) {
  _voice->Clear();
  _startTime = time;
}

void AudioStream::Play() { _voice->Play(); }
void AudioStream::Pause() { _voice->Pause(); }
bool AudioStream::IsPlaying() const { return _voice->IsPlaying(); }

}  // namespace rt
