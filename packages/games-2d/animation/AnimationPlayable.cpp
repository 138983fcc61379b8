#include "games-2d/animation/AnimationPlayable.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "services-2d/assets/AddressablesManager.h"

namespace Kestrum::Modules::AnimationPlayable {

RT_CLASS(PlayAnimationPlayable, RT_BASES(AnimationPreview::ClipSwitcher));
RT_CLASS(AnimationPlayableController, RT_BASES(rt::Behaviour), RT_METHOD(CreatePlayableGraph),
         RT_METHOD(PlayClipAnimation));
// Scripts reach by name what a class has itself, so what it overrides is named again.
RT_CLASS(MainAnimationPlayableController, RT_BASES(AnimationPlayableController), RT_METHOD(Init),
         RT_METHOD(CreatePlayableGraph), RT_METHOD(Play));

using AnimationPreview::AnimationLayer;
using AnimationPreview::AnimationSyncData;
using AnimationPreview::ClipInfo;
using AnimationPreview::ClipSwitcher;

// ---- The playable

void PlayAnimationPlayable::Initialize(SharedNames animKeyDic, const rt::Ref<rt::Playable>& owner, const Graph& graph) {
  _animKeyDic = std::move(animKeyDic);
  SetUp(owner, graph, 1);
  if (!_animKeyDic->empty()) currentClip = GetClip(_animKeyDic->begin()->first);
}

PlayAnimationPlayable::Clip PlayAnimationPlayable::GetClip(const std::string& name) {
  if (GetClipDic().contains(name)) return GetClipDic().at(name);
  if (!_animKeyDic || !_animKeyDic->contains(name)) return nullptr;
  const auto clip = rt::Cast<rt::AnimationClip>(
      Addressable::AddressablesManager::LoadAsset(_animKeyDic->at(name), rt::AnimationClip::StaticType()));
  if (!clip) rt::LogWarning("加载AnimationClip失败, " + name);
  AddClipPlayable(clip, name);
  return clip;
}

void PlayAnimationPlayable::PlayAnimation(const std::string& clipName, float) {
  currentClip = GetClip(clipName);
  Request(GetClipIndexDic().contains(clipName) ? GetClipIndexDic().at(clipName) : -1);
}

using Util = AnimationPlayableUtil;

Util::Player Util::CreatePlayAnimationPlayable(const Graph& graph, SharedNames animKeyDic) {
  const Player player = ClipSwitcher::Create<PlayAnimationPlayable>(graph);
  player->Initialize(std::move(animKeyDic), player->scriptPlayable.Lock(), graph);
  return player;
}

// ---- One animator

void AnimationPlayableController::OnCreated() { anim = GetComponent<rt::Animator>(); }

void AnimationPlayableController::CreatePlayableGraph() {
  RemoveGraph();
  graph = Util::CreateGraph("my_" + GetName());
  playAnimationPlayable = Util::CreatePlayAnimationPlayable(graph, animKeyDic);
  Util::CreatePlayableOutput(graph, playAnimationPlayable, anim);
  Util::PlayGraph(graph);
}

void AnimationPlayableController::RemoveGraph() {
  if (const auto old = std::exchange(graph, nullptr)) old->Destroy();
  playAnimationPlayable = nullptr;
}

void AnimationPlayableController::PlayClipAnimation(const std::string& clipName) {
  if (!playAnimationPlayable) return;
  if (animKeyDic->contains(clipName)) return playAnimationPlayable->PlayAnimation(clipName);
  rt::LogWarning("动画数据找不到:" + clipName, this);
}

rt::Ref<rt::AnimationClip> AnimationPlayableController::getCurrentRunClip() const {
  return playAnimationPlayable ? playAnimationPlayable->getCurrentRunClip() : nullptr;
}

std::vector<rt::Ref<rt::AnimationClip>> AnimationPlayableController::GetanimationClipsArray() const {
  std::vector<rt::Ref<rt::AnimationClip>> clips;
  if (!playAnimationPlayable) return clips;
  for (const auto& [name, clip] : playAnimationPlayable->GetClipDic()) clips.push_back(clip);
  return clips;
}

// ---- The whole character

void MainAnimationPlayableController::Init() {
  InitAnimData();
  InitSubPlayableControllers();
  InitAnimKeyDic();
}

void MainAnimationPlayableController::InitAnimData() {
  if (const auto data = GetComponent<AnimationSyncData>()) animData = data->data;
}

void MainAnimationPlayableController::InitSubPlayableControllers() {
  subPlayableControllers.clear();
  for (const auto& animator : GetComponentsInChildren<rt::Animator>()) {
    const auto& object = animator->GetSceneObject();
    if (object == GetSceneObject() || object->GetName().find("Variant") == std::string::npos) continue;
    const auto controller = object->GetOrAddComponent<AnimationPlayableController>();
    if (std::find(subPlayableControllers.begin(), subPlayableControllers.end(), controller) ==
        subPlayableControllers.end())
      subPlayableControllers.push_back(controller);
  }
}

void MainAnimationPlayableController::InitAnimKeyDic() {
  if (!animData) return;
  ClearAnimKeyDic();
  for (const AnimationLayer& layer : animData->animLayers) {
    // The data may know more variants than the character has.
    const size_t count =
        std::min({layer.animStates.size(), animData->clipStates.size(), subPlayableControllers.size() + 1});
    for (size_t i = 0; i < count; ++i) {
      const auto& clips = animData->clipStates[i].clipInfos;
      const auto index = size_t(layer.animStates[i].curClipStatesIndex);
      if (index >= clips.size()) continue;
      const ClipInfo& clip = clips[index];
      AnimationPlayableController& target = i == 0 ? *this : *subPlayableControllers[i - 1];
      (*target.animKeyDic)[clip.clipName] = clip.clipPath;
      target.animNameDic[layer.layerName] = clip.clipName;
    }
  }
}

void MainAnimationPlayableController::ClearAnimKeyDic() {
  animKeyDic->clear();
  animNameDic.clear();
  for (const auto& controller : subPlayableControllers) {
    controller->animKeyDic->clear();
    controller->animNameDic.clear();
  }
}

void MainAnimationPlayableController::ClearSubPlayableControllers() {
  for (const auto& controller : std::exchange(subPlayableControllers, {})) {
    if (controller) controller->DestroyImmediate();
  }
}

void MainAnimationPlayableController::CreatePlayableGraph() {
  AnimationPlayableController::CreatePlayableGraph();
  for (const auto& controller : std::vector(subPlayableControllers)) {
    if (controller) controller->CreatePlayableGraph();
  }
}

void MainAnimationPlayableController::OnDestroyed() {
  AnimationPlayableController::OnDestroyed();
  ClearSubPlayableControllers();
}

bool MainAnimationPlayableController::Play(const std::string& layerName) {
  const auto clip = GetClipNameByLayerName(layerName);
  if (!clip || clip->empty()) {
    rt::LogWarning("播放动画失败, 找不到动画层:" + layerName, this);
    return false;
  }
  PlayClipAnimation(*clip);
  for (const auto& controller : std::vector(subPlayableControllers)) {
    if (controller && controller->animNameDic.contains(layerName))
      controller->PlayClipAnimation(std::string(controller->animNameDic.at(layerName)));
  }
  return true;
}

std::optional<std::string> MainAnimationPlayableController::GetClipNameByLayerName(const std::string& layerName) const {
  return animNameDic.contains(layerName) ? std::optional(animNameDic.at(layerName)) : std::nullopt;
}

std::optional<std::string> MainAnimationPlayableController::GetLayerNameByClipName(const std::string& clipName) const {
  for (const auto& [layer, clip] : animNameDic) {
    if (clip == clipName) return layer;
  }
  return std::nullopt;
}

std::optional<std::string> MainAnimationPlayableController::GetDefaultAnimationLayerName() const {
  return animNameDic.empty() ? std::nullopt : std::optional(animNameDic.begin()->first);
}

}  // namespace Kestrum::Modules::AnimationPlayable
