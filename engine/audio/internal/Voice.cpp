#include "engine/audio/internal/Voice.h"

#include <AL/al.h>
#include <AL/alext.h>

#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioOutput.h"
#include "engine/math/Vector.h"

namespace rt {
namespace {

constexpr float kSpeakerAngle = 30 * kDegToRad;
constexpr float kSideAngle = 60 * kDegToRad;  // from here on the library plays one channel on one speaker alone
// The library fades a sound that starts in its middle in over one mix: this keeps that to a millisecond.
constexpr int64_t kFirstMix = 48;
constexpr double kLongestDelay = 1e9;  // seconds

// They never end: voices of static objects may come later.
std::vector<Voice*>& playing = *new std::vector<Voice*>;
std::vector<Voice*>& everyVoiceWithSource = *new std::vector<Voice*>;

// Not a number gives `low`.
float Limit(float value, float low, float high) { return value > low ? std::min(value, high) : low; }

int Ask(ALuint source, ALenum what) {
  ALint value = 0;
  alGetSourcei(source, what, &value);
  return value;
}

// One channel is placed between the speakers; of two, the far one moves over to the near one.
void SetPan(ALuint source, float pan) {
  alSource3f(source, AL_POSITION, std::sin(pan * kSideAngle), 0, -std::cos(pan * kSideAngle));
  const float angles[] = {(1 - 2 * std::max(pan, 0.0f)) * kSpeakerAngle,
                          (-1 - 2 * std::min(pan, 0.0f)) * kSpeakerAngle};
  alSourcefv(source, AL_STEREO_ANGLES, angles);
}

}  // namespace

Voice::~Voice() { SetPlaying(false); }

int Voice::GetCount() { return int(playing.size()); }

int64_t Voice::PrepareAll() {
  static std::vector<ALuint> starting;
  starting.clear();
  int64_t nextStart = INT64_MAX;
  // Backwards, as a voice may leave the list.
  for (size_t i = playing.size(); i-- > 0;) {
    Voice& voice = *playing[i];
    if (voice._delay > 0) {
      nextStart = std::min(nextStart, voice._delay);
      continue;
    }
    const bool starts = voice.Prepare();
    if (voice._source) voice.ApplyLevels(starts);
    if (starts) starting.push_back(voice._source);
  }
  if (starting.empty()) return nextStart;
  alSourcePlayv(ALsizei(starting.size()), starting.data());
  return std::min(nextStart, kFirstMix);
}

void Voice::FollowAll(int64_t moments) {
  for (size_t i = playing.size(); i-- > 0;) {
    Voice& voice = *playing[i];
    voice._delay = std::max<int64_t>(voice._delay - moments, 0);
    if (voice._source) voice.Follow();
  }
}

void Voice::LeaveDeviceAll() {
  while (!everyVoiceWithSource.empty()) everyVoiceWithSource.back()->LeaveDevice();
}

void Voice::SetPlaying(bool isPlaying) {
  if (std::exchange(_isPlaying, isPlaying) == isPlaying) return;
  if (isPlaying)
    playing.push_back(this);
  else
    std::erase(playing, this);
}

bool Voice::TakeSource() {
  _source = SoundDevice::TakeSource();
  if (_source) everyVoiceWithSource.push_back(this);
  return _source;
}

void Voice::ReturnSource() {
  if (!_source) return;
  SoundDevice::ReturnSource(std::exchange(_source, 0));
  std::erase(everyVoiceWithSource, this);
}

bool Voice::HasRunOut() const { return Ask(_source, AL_SOURCE_STATE) == AL_STOPPED; }
int64_t Voice::GetOffset() const { return Ask(_source, AL_SAMPLE_OFFSET); }

void Voice::ApplyLevels(bool all) {
  const VoiceLevels asked = _levels();
  const VoiceLevels levels{Limit(asked.gain * AudioListener::GetVolume(), 0, 1e3f), Limit(asked.pitch, 0, 10),
                           Limit(asked.pan, -1, 1)};
  if (all || levels.gain != _applied.gain) alSourcef(_source, AL_GAIN, levels.gain);
  if (all || levels.pitch != _applied.pitch) alSourcef(_source, AL_PITCH, levels.pitch);
  if (all || levels.pan != _applied.pan) SetPan(_source, levels.pan);
  _applied = levels;
}

void ClipVoice::Play(Ref<AudioClip> clip, double delay) {
  if (_source) Stop();
  _clip = std::move(clip);
  _delay = delay > 0 ? std::llround(std::min(delay, kLongestDelay) * AudioOutput::kFrequency) : 0;
  _isPaused = false;
  SetPlaying(true);
}

void ClipVoice::Pause() {
  if (_source) Follow();
  if (!IsPlaying()) return;
  ReturnSource();
  SetPlaying(false);
  _isPaused = true;
}

void ClipVoice::UnPause() {
  if (std::exchange(_isPaused, false)) SetPlaying(true);
}

void ClipVoice::Stop() {
  ReturnSource();
  SetPlaying(false);
  _clip = nullptr;
  _time = 0;
  _isPaused = false;
}

void ClipVoice::SetLoop(bool loop) {
  _loop = loop;
  if (_source) alSourcei(_source, AL_LOOPING, loop);
}

void ClipVoice::SetTime(double seconds) {
  ReturnSource();
  _time = seconds;
}

bool ClipVoice::Prepare() {
  if (!_clip) return Stop(), false;
  if (_source) return false;
  const int64_t moments = std::ssize(_clip->_samples) / _clip->_channels;
  int64_t offset = std::llround(_time * _clip->_frequency);
  if (offset >= moments && _loop) offset = 0;
  if (offset >= moments || !TakeSource()) return Stop(), false;

  std::shared_ptr<ClipBuffer>& buffer = _clip->_buffer;
  if (!buffer || !buffer->IsValid())
    buffer = std::make_shared<ClipBuffer>(_clip->_samples, _clip->_channels, _clip->_frequency);
  alSourcei(_source, AL_BUFFER, ALint(buffer->GetId()));
  alSourcei(_source, AL_LOOPING, _loop);
  alSourcei(_source, AL_SAMPLE_OFFSET, ALint(offset));
  return true;
}

void ClipVoice::Follow() {
  const int64_t offset = GetOffset();
  if (offset == 0 && HasRunOut()) return Stop();
  _time = double(offset) / _clip->_frequency;
}

void StreamVoice::Write(std::span<const float> samples) {
  const std::vector<int16_t> more = ToShort(samples);
  _waiting.insert(_waiting.end(), more.begin(), more.end());
  _written += int64_t(samples.size()) / _channels;
}

void StreamVoice::Pause() {
  SetPlaying(false);
  if (!_isRunning) return;
  alSourcePause(_source);
  Follow();
  _isRunning = false;
}

void StreamVoice::Clear() {
  LeaveDevice();
  _waiting.clear();
  _written = _played = _beforeQueue = 0;
}

bool StreamVoice::Prepare() {
  if (!_waiting.empty() && (_source || TakeSource())) {
    const ALuint id = _queue.emplace_back(_waiting, _channels, _frequency).GetId();
    alSourceQueueBuffers(_source, 1, &id);
    _waiting.clear();
  }
  return !_queue.empty() && !std::exchange(_isRunning, true);
}

void StreamVoice::Follow() {
  for (int done = Ask(_source, AL_BUFFERS_PROCESSED); done > 0; --done) {
    ALuint id;
    alSourceUnqueueBuffers(_source, 1, &id);
    _beforeQueue += _queue.front().GetMoments();
    _queue.pop_front();
  }
  _played = _beforeQueue + GetOffset();
  if (HasRunOut()) LeaveDevice();
}

// What the device had been given counts as played.
void StreamVoice::LeaveDevice() {
  ReturnSource();
  _queue.clear();
  _played = _beforeQueue = _written - int64_t(_waiting.size()) / _channels;
  _isRunning = false;
}

}  // namespace rt
