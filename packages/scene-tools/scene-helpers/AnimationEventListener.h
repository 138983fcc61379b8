#pragma once
#include "engine/animation/Animator.h"

namespace App::Main {

// Answers the events of the clips that the animator on its object plays. An event calls DoAction with the number that
// AddAction has given, or Play with a text such as "path=effects/dust&node=Foot&pos=small".
class AnimationEventListener : public rt::Behaviour {
  RT_OBJECT(AnimationEventListener)
  static constexpr const char *POS = "pos", *NODE = "node", *AB_PATH = "path";

  // So many actions are left until the component destroys itself; 0 means no end.
  int32_t Times = 0;
  // The clips whose events it removes, also when it is destroyed. While others listen to a clip, only what it has
  // brought itself goes. Its owner fills this in.
  std::vector<std::string> ClipNames;

  int32_t AddAction(const std::string& clipName, rt::Action<> action);
  int32_t AddStringAction(const std::string& clipName, const std::string& stringParameter,
                          rt::Action<const std::string&> stringAction);
  void DoAction(int32_t index);
  void CheckTimes();
  void Once() { Times = 1; }
  void RemoveEvent(std::string clipName);
  void RemoveAllEvent();
  static rt::Ref<rt::AnimationClip> GetClip(const rt::Ref<rt::Animator>& animator, const std::string& clipName);
  // Spawns the effect "path" below this object or its child "node", at the effect's placement "pos".
  void Play(const std::string& args);

 protected:
  void OnCreated() override { _animator = GetComponent<rt::Animator>(); }
  void OnDestroyed() override { RemoveAllEvent(); }

 private:
  struct ActionOptions {
    int32_t Index;
    std::string ClipName;
    std::string StringParameter;
    rt::Action<> Action;
    rt::Action<const std::string&> StringAction;
  };
  int32_t _index = 0;
  rt::Ref<rt::Animator> _animator;
  std::vector<ActionOptions> _actionOptions;
};

}  // namespace App::Main
