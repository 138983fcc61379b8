#pragma once
#include "engine/animation/Animator.h"
#include "engine/core/Event.h"

namespace Kestrum::Modules::AnimationPlayable {
class MainAnimationPlayableController;
}

namespace Kestrum::Modules::Animators {

// Calls a script when a clip of its object's animator passes a certain moment. AnimatorExtension adds one for each, and
// the moment to the clip, which other figures may share.
class AnimationEventListener : public rt::Behaviour {
  RT_OBJECT(AnimationEventListener)
  rt::Action<> Action;
  rt::Action<std::string> StringAction;
  int moment = 0;                      // as the event's `intParameter` has it
  int Times = 0;                       // how many calls are left before the listener goes; below 1 it stays
  std::vector<std::string> ClipNames;  // for scripts alone
  // The clips that moments were added to. When a scene is unloaded, those that no animator has any more lose all
  // their events.
  static std::vector<rt::Ref<rt::AnimationClip>> clips;

  void Once() { Times = 1; }
  // Another registration has come. The count is its own, and the call that is under way takes nothing from it.
  void Renew(int times);
  // All calls were made; the component goes at the end of the frame.
  bool IsOver() const { return _isOver; }
  // These leave out other moments.
  void DoAction(const rt::AnimationEvent& event);
  // The event's text is a JSON object, whose "animationName" has to be one of the animator's clips. All of the text
  // goes to the action.
  void DoStringAction(const rt::AnimationEvent& event);

 protected:
  void OnCreated() override;
  void OnDestroyed() override;

 private:
  template <class Call>
  void Count(Call call);

  rt::Ref<rt::Animator> _animator;
  bool _isRenewed = false, _isOver = false;
};

// What scripts do with animators, beside what these offer themselves.
class AnimatorExtension {
 public:
  using Animator = const rt::Ref<rt::Animator>&;
  using Clip = rt::Ref<rt::AnimationClip>;
  using Listener = rt::Ref<AnimationEventListener>;
  using Controller = rt::Ref<AnimationPlayable::MainAnimationPlayableController>;
  using StringAction = rt::Action<std::string>;

  // Returns the clips that the character's playable controller has loaded; without one, those of the animator's states.
  static std::vector<Clip> GetClips(Animator animator);
  // These return none and log an error when there is no such clip; the second looks among those that play on the layer.
  static Clip GetClip(Animator animator, const std::string& clipName);
  static Clip GetClip(Animator animator, const std::string& clipName, int layerIndex);
  static std::vector<rt::AnimatorClipInfo> GetAnimatorClipInfos(Animator animator, int layerIndex);
  // Returns 0 for an unknown clip.
  static float GetAnimationLenghtByName(Animator animator, const std::string& name);
  static bool IsPlayAnimation(Animator animator, const std::string& name, int layerIndex = 0);

  // These go to a moment of the state, as a share of its length; the end itself is not reached.
  static void GotoAndStop(Animator animator, const std::string& stateName, float progress, int layer = -1);
  static void GotoAndPlay(Animator animator, const std::string& stateName, float progress, int layer = -1,
                          float speed = 1);

  // These call back when the clip passes that second, its start or its end, `times` times; below 1 is without end.
  // Without `overwriteAction` the earlier actions for that moment are called too.
  static Listener AddAnimationEvent(Animator animator, const std::string& clipName, float time, rt::Action<> action,
                                    int times = -1, bool overwriteAction = true);
  static Listener AddAnimationStartEvent(Animator animator, const std::string& clipName, rt::Action<> action,
                                         int times = -1, bool overwriteAction = true) {
    return AddAnimationEvent(animator, clipName, 0.0f, std::move(action), times, overwriteAction);
  }
  static Listener AddAnimationEndEvent(Animator animator, const std::string& clipName, rt::Action<> action,
                                       int times = -1, bool overwriteAction = true) {
    return AddAnimationEvent(animator, clipName, GetAnimationLenghtByName(animator, clipName), std::move(action), times,
                             overwriteAction);
  }
  // The same with a text, for which see AnimationEventListener::DoStringAction.
  static Listener AddAnimationEvent(Animator animator, const std::string& clipName, float time, StringAction action,
                                    const std::string& parameter, int times = -1, bool overwriteAction = true);
  static Listener AddAnimationStartEvent(Animator animator, const std::string& clipName, StringAction action,
                                         const std::string& parameter, int times = -1, bool overwriteAction = true) {
    return AddAnimationEvent(animator, clipName, 0.0f, std::move(action), parameter, times, overwriteAction);
  }
  static Listener AddAnimationEndEvent(Animator animator, const std::string& clipName, StringAction action,
                                       const std::string& parameter, int times = -1, bool overwriteAction = true) {
    return AddAnimationEvent(animator, clipName, GetAnimationLenghtByName(animator, clipName), std::move(action),
                             parameter, times, overwriteAction);
  }
  // Has the clip call a method of that name on the animator's object, unless it does so at that time already.
  static void AddAnimationEvent(Animator animator, const std::string& clipName, const std::string& functionName,
                                float time = 0, const std::string& stringParameter = "");
  static void UnSubscription(const Clip& clip);
  static bool hasEventInClipNameAndTime(const Clip& clip, float time, const std::string& eventName);

  // ---- The playable controller on the animator's object

  static Controller AddAnimationPlayableController(Animator animator);
  static Controller GetAnimationPlayableController(Animator animator);
  static void InitGraph(Animator animator);
  static void GraphPlay(Animator animator);
  static void GraphStop(Animator animator);
};

// Keeps callbacks for the moments of clips, by clip, time and argument.
//
//   AnimEventListener::Get(hero)->AddEvent1("walk", 0.5f, {this, &Feet::OnStep});
class AnimEventListener : public rt::Behaviour {
  RT_OBJECT(AnimEventListener)
  using VoidDelegate = rt::Action<>;
  using ObjectDelegate = rt::Action<rt::Ref<rt::Object>>;

  // The callbacks of one moment. Those with an argument go before those without.
  class AnimEvent : public rt::Object {
    RT_LOCAL_OBJECT(AnimEvent)
    void AddListener(VoidDelegate listener) { m_voidEvent.Add(std::move(listener)); }
    void AddListener(ObjectDelegate listener) { m_objectEvent.Add(std::move(listener)); }
    void RemoveListener(const VoidDelegate& listener) { m_voidEvent.Remove(listener); }
    void RemoveListener(const ObjectDelegate& listener) { m_objectEvent.Remove(listener); }
    void RemoveAllListeners();
    void Invoke();

    rt::Ref<rt::Object> arg0;
    std::string animName, animEventname;

   private:
    rt::Event<> m_voidEvent;
    rt::Event<rt::Ref<rt::Object>> m_objectEvent;
  };

  // Returns the object's listener, which is added where there is none, and none for no object.
  static rt::Ref<AnimEventListener> Get(const rt::Ref<rt::SceneObject>& object);
  // These return false when the animator has no such clip.
  bool AddEvent1(const std::string& clipName, float time, VoidDelegate callback);
  bool AddEvent2(const std::string& clipName, float time, ObjectDelegate callback, rt::Ref<rt::Object> argument);
  void RemoveEvent(const std::string& clipName);
  // Also removes those at times that begin with the same digits: 0.55 with 0.5.
  void RemoveEvent(const std::string& clipName, float time);
  void OnAnimEvent(const rt::AnimationEvent& event);
  void Print() const;

 protected:
  void OnCreated() override { animator = GetComponent<rt::Animator>(); }
  void OnDestroyed() override;

 private:
  template <class Callback>
  bool Add(const std::string& clipName, float time, Callback callback, rt::Ref<rt::Object> argument);
  template <class Condition>
  void RemoveWhere(Condition condition);

  rt::Ref<rt::Animator> animator;
  rt::OrderedMap<std::string, rt::Ref<AnimEvent>> eventsMap;
};

}  // namespace Kestrum::Modules::Animators
