#include "engine/animation/AnimatorController.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"

RT_CLASS(rt::StateMachineBehaviour, RT_MARK(rt::Serializable));
RT_CLASS(rt::AnimatorState, RT_FIELD(path), RT_FIELD(clip), RT_FIELD(speed));
RT_CLASS(rt::AnimatorListener, RT_FIELD(path), RT_FIELD(behaviour).With(rt::ByReference));
RT_CLASS(rt::AnimatorController, RT_BASES(rt::DataAsset), RT_FIELD(states), RT_FIELD(listeners));

namespace rt {

std::vector<Ref<AnimationClip>> AnimatorController::GetClips() const {
  std::vector<Ref<AnimationClip>> clips;
  for (const AnimatorState& state : states)
    if (state.clip && std::find(clips.begin(), clips.end(), state.clip) == clips.end()) clips.push_back(state.clip);
  return clips;
}

const AnimatorState* AnimatorController::FindState(std::string_view name) const {
  for (const AnimatorState& state : states)
    if (state.path == name || GetFullPath(state.path) == name) return &state;
  for (const AnimatorState& state : states)
    if (state.GetName() == name) return &state;
  return nullptr;
}

std::string AnimatorController::GetFullPath(std::string_view path) {
  return path.empty() ? "Base Layer" : "Base Layer." + std::string(path);
}

int32_t AnimatorController::HashPath(std::string_view fullPath) {
  uint32_t hash = 2166136261u;
  for (unsigned char c : fullPath) hash = (hash ^ c) * 16777619u;
  return int32_t(hash);
}

}  // namespace rt
