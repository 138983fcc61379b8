#include "engine/animation/AnimatorController.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"

namespace rt {

RT_CLASS(StateMachineBehaviour, RT_MARK(Serializable));
RT_CLASS(AnimatorState, RT_FIELD(path), RT_FIELD(clip), RT_FIELD(speed), RT_FIELD(layer));
RT_CLASS(AnimatorListener, RT_FIELD(path), RT_FIELD(behaviour).With(ByReference), RT_FIELD(layer));
RT_CLASS(AnimatorLayer, RT_FIELD(name), RT_FIELD(weight));
RT_CLASS(AnimatorParameter, RT_FIELD(name), RT_FIELD(sort), RT_FIELD(value));
RT_CLASS(AnimatorCondition, RT_FIELD(parameter), RT_FIELD(mode), RT_FIELD(threshold));
RT_CLASS(AnimatorTransition, RT_FIELD(from), RT_FIELD(to), RT_FIELD(conditions), RT_FIELD(duration), RT_FIELD(exitTime),
         RT_FIELD(layer));
RT_CLASS(AnimatorController, RT_BASES(DataAsset), RT_FIELD(states), RT_FIELD(listeners), RT_FIELD(upperLayers),
         RT_FIELD(parameters), RT_FIELD(transitions));

std::vector<Ref<AnimationClip>> AnimatorController::GetClips() const {
  std::vector<Ref<AnimationClip>> clips;
  for (const AnimatorState& state : states)
    if (state.clip && std::find(clips.begin(), clips.end(), state.clip) == clips.end()) clips.push_back(state.clip);
  return clips;
}

const AnimatorState* AnimatorController::FindState(std::string_view name, int layer) const {
  const AnimatorState* namesake = nullptr;
  for (const AnimatorState& state : states) {
    if (state.layer < 0 || state.layer >= GetLayerCount() || (layer != -1 && state.layer != layer)) continue;
    if (state.path == name || GetFullPath(state.path, state.layer) == name) return &state;
    if (!namesake && state.GetName() == name) namesake = &state;
  }
  return namesake;
}

std::string AnimatorController::GetFullPath(std::string_view path, int layer) const {
  std::string name = layer > 0 && layer < GetLayerCount() ? upperLayers[layer - 1].name : "Base Layer";
  return path.empty() ? name : name + "." + std::string(path);
}

bool AnimatorCondition::IsMetBy(double value) const {
  switch (mode) {
    case Mode::If:
      return value != 0;
    case Mode::IfNot:
      return value == 0;
    case Mode::Greater:
      return value > threshold;
    case Mode::Less:
      return value < threshold;
    case Mode::Equals:
      return value == threshold;
    case Mode::NotEqual:
      return value != threshold;
  }
  return false;
}

int32_t AnimatorController::HashPath(std::string_view fullPath) {
  uint32_t hash = 2166136261u;
  for (unsigned char c : fullPath) hash = (hash ^ c) * 16777619u;
  return int32_t(hash);
}

}  // namespace rt
