#include "engine/audio/AudioMixer.h"

#include "engine/core/Describe.h"

namespace rt {

void AudioMixerGroup::SetDecibels(float decibels) {
  _decibels = decibels;
  _gain = decibels > AudioMixer::kSilence ? std::pow(10.0f, decibels / 20) : 0;
}

const std::vector<Ref<AudioMixerGroup>>& AudioMixer::GetGroups() {
  if (!_made.empty()) return _made;
  for (const GroupSettings& settings : groups) {
    auto group = New<AudioMixerGroup>();
    const size_t slash = settings.path.rfind('/');
    group->SetName(settings.path.substr(slash + 1));
    group->_mixer = this;
    group->_path = settings.path;
    group->_parameter = settings.parameter;
    group->SetDecibels(settings.decibels);
    for (const Ref<AudioMixerGroup>& earlier : _made) {
      if (earlier->_path == settings.path.substr(0, slash)) group->_parent = earlier;
    }
    _made.push_back(group);
  }
  return _made;
}

std::vector<Ref<AudioMixerGroup>> AudioMixer::FindMatchingGroups(const std::string& text) {
  std::vector<Ref<AudioMixerGroup>> found = GetGroups();
  std::erase_if(found, [&](const Ref<AudioMixerGroup>& group) { return group->_path.find(text) == text.npos; });
  return found;
}

Ref<AudioMixerGroup> AudioMixer::FindExposed(const std::string& parameter) {
  for (const Ref<AudioMixerGroup>& group : GetGroups()) {
    if (!parameter.empty() && group->_parameter == parameter) return group;
  }
  return nullptr;
}

std::optional<float> AudioMixer::GetFloat(const std::string& parameter) {
  Ref<AudioMixerGroup> group = FindExposed(parameter);
  return group ? std::optional(group->_decibels) : std::nullopt;
}

bool AudioMixer::SetFloat(const std::string& parameter, float decibels) {
  Ref<AudioMixerGroup> group = FindExposed(parameter);
  if (group) group->SetDecibels(decibels);
  return bool(group);
}

RT_CLASS(AudioMixerGroup, RT_BASES(EngineObject), RT_GETTER(AudioMixer).As("audioMixer"));
RT_CLASS(AudioMixer::GroupSettings, RT_FIELD(path), RT_FIELD(parameter), RT_FIELD(decibels));
RT_CLASS(AudioMixer, RT_BASES(EngineObject), RT_FIELD(groups), RT_METHOD(FindMatchingGroups), RT_METHOD(GetFloat),
         RT_METHOD(SetFloat));

}  // namespace rt
