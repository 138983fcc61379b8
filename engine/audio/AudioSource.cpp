#include "engine/audio/AudioSource.h"

#include "engine/audio/AudioListener.h"
#include "engine/audio/internal/Voice.h"
#include "engine/core/DescribeCalls.h"
#include "engine/core/Log.h"
#include "engine/scene/content/AuthoredProperty.h"
#include "engine/tasks/Time.h"

namespace rt {
namespace {

constexpr float kSpeedOfSound = 343;
constexpr float kFastest = 100;  // Whoever comes or goes faster has jumped, as at a camera cut.

// The place as the listener sees it: x to its right.
Vector3 FromListener(Vector3 place) {
  if (AudioListener::GetActive().empty()) return place;
  const Ref<Transform>& ears = AudioListener::GetActive().front()->GetTransform();
  return ears->InverseTransformDirection(place - ears->GetPosition());
}

}  // namespace

AudioSource::AudioSource() : _voice(MakeVoice(1)) {}
AudioSource::~AudioSource() = default;

std::unique_ptr<ClipVoice> AudioSource::MakeVoice(float volumeScale) const {
  return std::make_unique<ClipVoice>(
      [this, volumeScale, approach = Approach()]() mutable { return GetLevels(volumeScale, approach); });
}

float AudioSource::GetRolloff(float distance) const {
  if (distance <= minDistance) return 1;
  if (rolloffMode == AudioRolloffMode::Linear)
    return distance < maxDistance ? (maxDistance - distance) / (maxDistance - minDistance) : 0;
  return maxDistance > minDistance ? minDistance / std::min(distance, maxDistance) : 1;
}

VoiceLevels AudioSource::GetLevels(float volumeScale, Approach& approach) const {
  VoiceLevels levels{mute ? 0 : volume * volumeScale, pitch, panStereo};
  if (outputGroup) levels.gain *= outputGroup->GetGain();
  if (!(spatialBlend > 0)) return levels;

  const Vector3 place = FromListener(GetTransform()->GetPosition());
  const float distance = place.Magnitude();
  if (const double now = Time::GetUnscaledTime(); now != approach.time) {
    // After a rest the last distance says nothing.
    const float passed = float(now - approach.time);
    const bool follows = approach.time >= 0 && passed > 0 && passed < Time::GetUnscaledDeltaTime() * 1.5f;
    const float speed = follows ? (approach.distance - distance) / passed : 0;
    approach = {now, distance, std::abs(speed) <= kFastest ? speed : 0};
  }
  const float speed = std::clamp(approach.speed * dopplerLevel, -kSpeedOfSound, kSpeedOfSound / 2);
  levels.gain *= Lerp(1, GetRolloff(distance), spatialBlend);
  levels.pitch *= Lerp(1, kSpeedOfSound / (kSpeedOfSound - speed), spatialBlend);
  levels.pan = Lerp(panStereo, place.Normalized().x * std::cos(spread / 2 * kDegToRad), spatialBlend);
  return levels;
}

void AudioSource::SetClip(Ref<AudioClip> clip) {
  if (clip != _clip) _voice->Stop();
  _clip = std::move(clip);
}

void AudioSource::SetLoop(bool loop) { _voice->SetLoop(_loop = loop); }
float AudioSource::GetTime() const { return float(_voice->GetTime()); }
void AudioSource::SetTime(float seconds) {
  if (_clip) _voice->SetTime(seconds > 0 ? std::min(seconds, _clip->GetLength()) : 0);
}
bool AudioSource::IsPlaying() const { return _voice->IsPlaying(); }

bool AudioSource::CanPlay(const Ref<AudioClip>& clip) {
  if (!clip) return false;
  if (!IsDestroyed() && IsActiveAndEnabled()) return true;
  LogWarning("A disabled audio source cannot play " + clip->GetName(), this);
  return false;
}

void AudioSource::PlayDelayed(float seconds) {
  if (!CanPlay(_clip)) return;
  _voice->Play(_clip, seconds);
  _voice->SetLoop(_loop);
}

void AudioSource::PlayOneShot(const Ref<AudioClip>& clip, float volumeScale) {
  if (!CanPlay(clip)) return;
  std::erase_if(_oneShots, [](const auto& shot) { return shot->IsOver(); });
  _oneShots.emplace_back(MakeVoice(volumeScale))->Play(clip, 0);
}

void AudioSource::Pause() {
  _voice->Pause();
  for (const auto& shot : _oneShots) shot->Pause();
}

void AudioSource::UnPause() {
  _voice->UnPause();
  for (const auto& shot : _oneShots) shot->UnPause();
}

void AudioSource::Stop() {
  _voice->Stop();
  _oneShots.clear();
}

void AudioSource::OnEnabled() {
  if (playOnStart) Play();
}

RT_CLASS(AudioSource, RT_BASES(Component), RT_AUTHORED(clip, Clip), RT_AUTHORED(loop, Loop), RT_FIELD(playOnStart),
         RT_FIELD(volume), RT_FIELD(mute), RT_FIELD(pitch), RT_FIELD(panStereo), RT_FIELD(outputGroup),
         RT_FIELD(spatialBlend), RT_FIELD(dopplerLevel), RT_FIELD(spread), RT_FIELD(rolloffMode), RT_FIELD(minDistance),
         RT_FIELD(maxDistance), RT_PROPERTY(Time).As("time"), RT_METHOD(IsPlaying), RT_METHOD(Play),
         RT_METHOD(PlayDelayed), RT_CALL(PlayOneShot, Ref<AudioClip>), RT_METHOD(PlayOneShot), RT_METHOD(Pause),
         RT_METHOD(UnPause), RT_METHOD(Stop));

}  // namespace rt
