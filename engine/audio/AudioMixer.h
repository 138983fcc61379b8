#pragma once
#include <optional>
#include <vector>

#include "engine/core/EngineObject.h"
#include "engine/core/Type.h"

namespace rt {

class AudioMixer;

// Sources play into a group, a group into the one above it; each has a level.
class AudioMixerGroup : public EngineObject {
  RT_OBJECT(AudioMixerGroup)
  // Returns the mixer that the group belongs to, or none once that mixer is gone.
  Ref<AudioMixer> GetAudioMixer() const { return _mixer.Lock(); }
  // The factor of its own level and of all those above it.
  float GetGain() const { return _parent ? _gain * _parent->GetGain() : _gain; }

 private:
  friend class AudioMixer;
  void SetDecibels(float decibels);

  WeakRef<AudioMixer> _mixer;
  Ref<AudioMixerGroup> _parent;
  std::string _path, _parameter;
  float _decibels = 0, _gain = 1;
};

// A tree of groups, written as an asset. A group stands behind the one that it plays into:
//
//   AudioMixer
//     groups:
//       - {path: "Master" parameter: "MasterVolume"}
//       - {path: "Master/music" parameter: "MusicVolume" decibels: -6}
class AudioMixer : public EngineObject {
  RT_OBJECT(AudioMixer)
  struct GroupSettings {
    RT_RECORD(GroupSettings)
    std::string path;
    std::string parameter;  // the name under which its level is exposed, if it is
    float decibels = 0;
  };
  // At this level and below a group is silent.
  static constexpr float kSilence = -80;

  // Read once, when the mixer is first used.
  std::vector<GroupSettings> groups;

  // The groups whose path contains the text, in the mixer's order.
  std::vector<Ref<AudioMixerGroup>> FindMatchingGroups(const std::string& text);
  // An exposed level in decibels. A parameter that is not exposed gives none and false.
  std::optional<float> GetFloat(const std::string& parameter);
  bool SetFloat(const std::string& parameter, float decibels);

 private:
  const std::vector<Ref<AudioMixerGroup>>& GetGroups();
  Ref<AudioMixerGroup> FindExposed(const std::string& parameter);

  std::vector<Ref<AudioMixerGroup>> _made;
};

}  // namespace rt
