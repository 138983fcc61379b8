#include "engine/animation/Animator.h"
#include "engine/animation/SkeletonAnimation.h"
#include "engine/core/Describe.h"
#include "engine/render/Camera.h"
#include "engine/tasks/Time.h"
#include "engine/ui/Text.h"
#include "games-2d/animation/AnimationPlayable.h"
#include "games-2d/screens/TopTips.h"

// Labels that tell which animation a character plays, for looking at content on the device. They sit on a child of the
// character.
namespace Kestrum::Modules::Animators {

// Names what a skeleton's tracks play, and how often each has run to its end, twice a second in a top tip.
class ShowAnimationInfo : public rt::Behaviour {
  RT_OBJECT(ShowAnimationInfo)

 private:
  void OnStarted() override {
    const auto& parent = GetTransform()->GetParent();
    if (parent) skeletonAnimation = parent->GetComponent<rt::SkeletonAnimation>();
    if (skeletonAnimation) skeletonAnimation->completed.Add({rt::WeakRef(this), &ShowAnimationInfo::OnCompleted});
    m_tipsNode = GetSceneObject()->GetOrAddComponent<TopTips::TopTipsNode>();
  }

  void OnFrame() override {
    timer += rt::Time::GetDeltaTime();
    if (timer < 0.5f) return;
    Refresh();
    timer -= 0.5f;
    Place();
  }

  void OnDestroyed() override {
    if (skeletonAnimation) skeletonAnimation->completed.Remove({rt::WeakRef(this), &ShowAnimationInfo::OnCompleted});
  }

  void OnCompleted(const rt::Ref<rt::SkeletonTrackEntry>& entry) {
    if (entry->animation) ++m_animationLoopTimeDic[entry->animation->GetName()];
  }

  void Refresh() {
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

  // Keeps the label on the screen.
  void Place() {
    const auto camera = rt::Camera::GetMain();
    if (!camera) return;
    const float height = camera->WorldToViewportPoint(GetTransform()->GetPosition()).y;
    if (height <= 0.05f)
      GetTransform()->SetLocalPosition({0, 7, 0});
    else if (height > 0.5f)
      GetTransform()->SetLocalPosition({0, -0.1f, 0});
  }

  rt::Ref<rt::SkeletonAnimation> skeletonAnimation;
  float timer = 0;
  rt::Ref<TopTips::TopTipsNode> m_tipsNode;
  std::unordered_map<std::string, int> m_animationLoopTimeDic;
};
RT_CLASS(ShowAnimationInfo, RT_BASES(rt::Behaviour));

// Names the clip that an animator plays, or its playable controller, in a text. The text is never mirrored.
class ShowAnimationName : public rt::Behaviour {
  RT_OBJECT(ShowAnimationName)
  rt::Ref<rt::Text> textCpmt;
  rt::Ref<rt::Transform> rootParent;  // not used

  void init() {
    parentTramsform = GetTransform()->GetParent();
    if (!parentTramsform) return;
    animator = parentTramsform->GetComponent<rt::Animator>();
    controller = parentTramsform->GetComponent<AnimationPlayable::MainAnimationPlayableController>();
    GetTransform()->SetLocalPosition({});
  }

 private:
  void OnStarted() override { init(); }

  void OnFrame() override {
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

  rt::Ref<rt::Animator> animator;
  rt::Ref<rt::Transform> parentTramsform;
  rt::Ref<AnimationPlayable::MainAnimationPlayableController> controller;
};
RT_CLASS(ShowAnimationName, RT_BASES(rt::Behaviour), RT_FIELD(textCpmt), RT_FIELD(rootParent));

}  // namespace Kestrum::Modules::Animators
