#include "games-2d/animation/AnimationNames.h"

#include "engine/core/Describe.h"
#include "engine/render/Camera.h"
#include "engine/tasks/Time.h"
#include "engine/ui/Text.h"

namespace Kestrum::Modules::Animators {

RT_CLASS(ShowAnimationInfo, RT_BASES(rt::Behaviour));
RT_CLASS(ShowAnimationName, RT_BASES(rt::Behaviour), RT_FIELD(textCpmt), RT_FIELD(rootParent));

static constexpr float kInterval = 0.5f;

// ---- ShowAnimationInfo

void ShowAnimationInfo::OnStarted() {
  const auto& parent = GetTransform()->GetParent();
  if (parent) skeletonAnimation = parent->GetComponent<rt::SkeletonAnimation>();
  if (skeletonAnimation) skeletonAnimation->completed.Add({rt::WeakRef(this), &ShowAnimationInfo::OnCompleted});
  m_tipsNode = GetSceneObject()->GetOrAddComponent<TopTips::TopTipsNode>();
}

void ShowAnimationInfo::OnDestroyed() {
  if (skeletonAnimation) skeletonAnimation->completed.Remove({rt::WeakRef(this), &ShowAnimationInfo::OnCompleted});
}

void ShowAnimationInfo::OnCompleted(const rt::Ref<rt::SkeletonTrackEntry>& entry) {
  if (entry->animation) ++m_animationLoopTimeDic[entry->animation->GetName()];
}

void ShowAnimationInfo::OnFrame() {
  timer += rt::Time::GetDeltaTime();
  if (timer < kInterval) return;
  Refresh();
  timer -= kInterval;
  Place();
}

void ShowAnimationInfo::Refresh() {
  if (!skeletonAnimation || skeletonAnimation->GetTrackCount() == 0 || !m_tipsNode) return;
  std::string text;
  for (int track = 0; track < skeletonAnimation->GetTrackCount(); ++track) {
    const auto entry = skeletonAnimation->GetCurrent(track);
    if (!entry || !entry->animation) continue;
    const std::string& name = entry->animation->GetName();
    text += "Ani: " + name;
    const auto loops = m_animationLoopTimeDic.find(name);
    if (loops != m_animationLoopTimeDic.end()) text += " LoopCount: " + std::to_string(loops->second);
    text += "\n";
  }
  m_tipsNode->SetText(text);
}

void ShowAnimationInfo::Place() {
  const auto camera = rt::Camera::GetMain();
  if (!camera) return;
  const float height = camera->WorldToViewportPoint(GetTransform()->GetPosition()).y;
  if (height <= 0.05f)
    GetTransform()->SetLocalPosition({0, 7, 0});
  else if (height > 0.5f)
    GetTransform()->SetLocalPosition({0, -0.1f, 0});
}

// ---- ShowAnimationName

void ShowAnimationName::init() {
  parentTramsform = GetTransform()->GetParent();
  if (!parentTramsform) return;
  animator = parentTramsform->GetComponent<rt::Animator>();
  controller = parentTramsform->GetComponent<AnimationPlayable::MainAnimationPlayableController>();
  GetTransform()->SetLocalPosition({});
}

void ShowAnimationName::OnFrame() {
  if (!animator) return;
  rt::Ref<rt::AnimationClip> clip;
  if (controller) {
    clip = controller->getCurrentRunClip();
  } else {
    const auto playing = animator->GetCurrentClips();
    if (playing.empty()) return;
    clip = playing.front().clip;
  }
  if (clip && textCpmt) textCpmt->SetText(clip->GetName());
  const rt::Vector3 scale = parentTramsform->GetLossyScale();
  if (scale.x != 0) GetTransform()->SetLocalScale(scale / std::abs(scale.x));
}

}  // namespace Kestrum::Modules::Animators
