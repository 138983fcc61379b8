#include "engine/audio/AudioListener.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"

namespace rt {
namespace {

std::vector<AudioListener*> active;
float overallVolume = 1;
const StateReset reset([] { overallVolume = 1; });

}  // namespace

float AudioListener::GetVolume() { return overallVolume; }
void AudioListener::SetVolume(float volume) { overallVolume = Clamp01(volume); }
const std::vector<AudioListener*>& AudioListener::GetActive() { return active; }
void AudioListener::Enter() { active.push_back(this); }
void AudioListener::Leave() { std::erase(active, this); }

RT_CLASS(AudioListener, RT_BASES(Component), RT_METHOD(GetVolume), RT_METHOD(SetVolume));

}  // namespace rt
