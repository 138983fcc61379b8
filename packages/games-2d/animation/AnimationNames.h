#pragma once
#include "engine/animation/Animator.h"
#include "engine/animation/SkeletonAnimation.h"
#include "games-2d/animation/AnimationPlayable.h"
#include "games-2d/screens/TopTips.h"

namespace rt {
class Text;
}

// Labels that tell which animation a character plays, for looking at content on the device. They sit on a child of the
// character.
namespace Kestrum::Modules::Animators {

// Names what a skeleton's tracks play, and how often each has run to its end, twice a second in a top tip.
class ShowAnimationInfo : public rt::Behaviour {
  RT_OBJECT(ShowAnimationInfo)
 protected:
  void OnStarted() override;
  void OnFrame() override;
  void OnDestroyed() override;

 private:
  void OnCompleted(const rt::Ref<rt::SkeletonTrackEntry>& entry);
  void Refresh();
  // Keeps the label on the screen.
  void Place();

  rt::Ref<rt::SkeletonAnimation> skeletonAnimation;
  float timer = 0;
  rt::Ref<TopTips::TopTipsNode> m_tipsNode;
  std::unordered_map<std::string, int> m_animationLoopTimeDic;
};

// Names the clip that an animator plays, or its playable controller, in a text. The text is never mirrored.
class ShowAnimationName : public rt::Behaviour {
  RT_OBJECT(ShowAnimationName)
  rt::Ref<rt::Text> textCpmt;
  rt::Ref<rt::Transform> rootParent;  // not used

  void init();

 protected:
  void OnStarted() override { init(); }
  void OnFrame() override;

 private:
  rt::Ref<rt::Animator> animator;
  rt::Ref<rt::Transform> parentTramsform;
  rt::Ref<AnimationPlayable::MainAnimationPlayableController> controller;
};

}  // namespace Kestrum::Modules::Animators
