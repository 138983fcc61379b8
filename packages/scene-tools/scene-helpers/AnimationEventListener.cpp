#include "scene-tools/scene-helpers/AnimationEventListener.h"

#include <algorithm>
#include <map>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Transform.h"
#include "scene-tools/effects/EffectManager.h"
#include "services/zqv/log/Log.h"

namespace App::Main {

static std::map<std::string, std::string> ParseArguments(const std::string& text) {
  if (rt::IsBlank(text)) ::ZQV::Log::Warning("参数列表为空");
  std::map<std::string, std::string> entries;
  for (const std::string& piece : rt::Split(text, "&")) {
    const size_t at = piece.find('=');
    if (at == std::string::npos) continue;
    const std::string key = piece.substr(0, at), value = piece.substr(at + 1);
    if (!rt::IsBlank(key) && !rt::IsBlank(value)) entries[key] = value;
  }
  return entries;
}

int32_t AnimationEventListener::AddAction(const std::string& clipName, rt::Action<> action) {
  _actionOptions.push_back({++_index, clipName, "", std::move(action), nullptr});
  return _index;
}

int32_t AnimationEventListener::AddStringAction(const std::string& clipName, const std::string& stringParameter,
                                                rt::Action<const std::string&> stringAction) {
  _actionOptions.push_back({++_index, clipName, stringParameter, nullptr, std::move(stringAction)});
  return _index;
}

void AnimationEventListener::DoAction(int32_t index) {
  const auto found = std::ranges::find(_actionOptions, index, &ActionOptions::Index);
  if (found == _actionOptions.end()) return;
  const rt::Ref self(this);
  const ActionOptions options = *found;
  if (options.StringParameter.empty() && options.Action) options.Action();
  if (!options.StringParameter.empty() && options.StringAction) options.StringAction(options.StringParameter);
  CheckTimes();
}

void AnimationEventListener::CheckTimes() {
  if (Times < 1 || --Times > 0) return;
  // It goes at the end of the frame, and more events may come before that.
  _actionOptions.clear();
  rt::Destroy(rt::Ref(this));
}

void AnimationEventListener::RemoveEvent(std::string clipName) {
  if (std::erase(ClipNames, clipName) == 0) return;
  if (const auto clip = GetClip(_animator, clipName)) {
    // Copies of a figure share their clips.
    const auto listensToo = [&](const rt::Ref<AnimationEventListener>& other) {
      return std::ranges::count(other->ClipNames, clipName) > 0 && GetClip(other->_animator, clipName) == clip;
    };
    std::vector<rt::AnimationEvent>& events = clip->events;
    if (std::ranges::none_of(rt::SceneManager::FindComponents<AnimationEventListener>(true), listensToo))
      events.clear();
    // Each may have brought an equal event, and takes one away.
    for (const ActionOptions& options : _actionOptions) {
      const auto own = std::ranges::find_if(events, [&](const rt::AnimationEvent& event) {
        return options.ClipName == clipName && event.functionName == "DoAction" && event.intParameter == options.Index;
      });
      if (own != events.end() && std::ranges::count(events, *own) > 1) events.erase(own);
    }
  }
  std::erase_if(_actionOptions, [&](const ActionOptions& options) { return options.ClipName == clipName; });
}

void AnimationEventListener::RemoveAllEvent() {
  while (!ClipNames.empty()) RemoveEvent(ClipNames.front());
  _actionOptions.clear();
}

rt::Ref<rt::AnimationClip> AnimationEventListener::GetClip(const rt::Ref<rt::Animator>& animator,
                                                           const std::string& clipName) {
  // An animator that is destroyed with its object still names the clips, which outlive it.
  if (animator.IsNull() || !animator->controller) return nullptr;
  for (const auto& clip : animator->controller->GetClips())
    if (clip->GetName() == clipName) return clip;
  rt::LogError("找不到该动画：" + clipName);
  return nullptr;
}

void AnimationEventListener::Play(const std::string& args) {
  const auto entries = ParseArguments(args);
  if (entries.empty()) return;
  rt::Ref<rt::Transform> parent = GetTransform();
  if (entries.contains(NODE)) {
    const auto& children = parent->GetChildren();
    const auto node = std::ranges::find(children, entries.at(NODE), [](auto& child) { return child->GetName(); });
    if (node != children.end()) parent = *node;
  }
  if (!entries.contains(AB_PATH)) return rt::LogError("无效的Addressable路径");
  const auto effect = EffectManager::DoLoad(entries.at(AB_PATH), parent, false, true);
  const auto identity = effect ? effect->GetComponent<EffectIdentity>() : nullptr;
  if (identity && entries.contains(POS)) identity->UseTransformInfo(entries.at(POS));
}

RT_CLASS(AnimationEventListener, RT_BASES(rt::Behaviour), RT_FIELD(ClipNames), RT_METHOD(DoAction), RT_METHOD(Play));

}  // namespace App::Main
