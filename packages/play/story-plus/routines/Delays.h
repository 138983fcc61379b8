#pragma once
// Three ways to call something later: as a task, as a routine of a component, and as a tween.
#include "engine/tasks/Waits.h"
#include "engine/tween/Tween.h"
#include "play/story-plus/routines/CoroutineTask.h"

namespace Kestrum::Nimbo::StoryPlus {

// Calls later from a task, which the caller may pause, stop or begin anew. Waits begin in the next frame. The prefixes
// Single and DontDestory choose the manager, as those of CoroutineTask's factories do.
class DeLayWantToExtenSion {
  using Task = rt::Ref<CoroutineTask>;
  using Action = rt::Action<>;

 public:
  static Task InvokeWaitForSeconds(float InvokeTime, Action action);
  static Task SingleInvokeWaitForSeconds(float InvokeTime, Action action);
  static Task DontDestoryInvokeWaitForSeconds(float InvokeTime, Action action);
  static Task InvokeWaitForRealtimeSeconds(float InvokeTime, Action action);
  static Task SingleInvokeWaitForRealtimeSeconds(float InvokeTime, Action action);
  static Task DontDestoryInvokeWaitForRealtimeSeconds(float InvokeTime, Action action);
  static Task InvokeWaitForEndOfFrame(Action action);
  static Task SingleInvokeWaitForEndOfFrame(Action action);
  static Task DontDestoryInvokeWaitForEndOfFrame(Action action);
  static Task InvokeRepeating(Action action, float Repeattime, bool startWait = false);
  static Task SingleInvokeRepeating(Action action, float Repeattime, bool startWait = false);
  static Task DontDestoryInvokeRepeating(Action action, float Repeattime, bool startWait = false);

  static void DelayToDo(float delayTime, Action action, bool isScaled = false);
  static void DelayToDo(const rt::Ref<rt::Behaviour>&, float delayTime, Action action, bool isScaled = false) {
    DelayToDo(delayTime, std::move(action), isScaled);
  }

  static rt::Routine DelayToInvokeDo(float delaySeconds, Action action);
  static rt::Routine DelayIgnoreTimeToDo(float delaySeconds, Action action);
  static rt::Routine DelayEndOfFrame(Action action);
  static rt::Routine RepeatDelayIe(Action ac, float time, bool wait);
};

// Calls later from a routine of a component, and so not after that is destroyed or its object deactivated.
class ScriptComponentExtension {
  using Component = rt::Ref<rt::Behaviour>;
  using Action = rt::Action<>;

 public:
  // These two start nothing and return none when there is no action. A negative count repeats without end.
  static rt::Ref<rt::RunningRoutine> InvokeWaitForSeconds(const Component& component, Action action, float time);
  static rt::Ref<rt::RunningRoutine> InvokeRepeatingWaitForSeconds(const Component& component, Action action,
                                                                   float time, int32_t count = (1 << 28) - 1);
  static void InvokeWaitForEndOfFrame(const Component& component, Action action);
  static void InvokeWaitForFixedUpdate(const Component& component, Action action);
  static void InvokeWaitForYieldInstruction(const Component& component, Action action, rt::Box wait);
  template <class T>
  static void InvokeWaitForYieldInstruction(const Component& component, rt::Action<rt::Ref<T>> action, rt::Box wait) {
    component->StartRoutine(ActionCoroutine<T>(std::move(action), std::move(wait)));
  }

  static rt::Routine ActionCoroutine(Action action, rt::Box wait);
  // Gives the action what it has waited for, or none when that is no T.
  template <class T>
  static rt::Routine ActionCoroutine(rt::Action<rt::Ref<T>> action, rt::Box wait) {
    co_yield wait;
    if (action) action(rt::Cast<T>(wait.GetObject()));
  }
  static rt::Routine RepeatingActionCoroutine(Action action, rt::Ref<rt::WaitForSeconds> wait, int32_t count);
};

// Calls later in unscaled time. Calls that share a holder are cancelled together; each delay counts from now.
//
//   auto chain = MaskTwixtExtension::DelayInvoke(0.25f, first);  MaskTwixtExtension::DelayInvoke(chain, 0.5f, second);
class MaskTwixtExtension {
 public:
  class DelayInvoketTween : public rt::Object {
    RT_OBJECT(DelayInvoketTween)
    rt::Ref<rt::Tween> tween;  // the first call, or the one that came last
    bool Kill = false;
  };
  using Holder = rt::Ref<DelayInvoketTween>;

  static Holder DelayInvoke(float time, rt::Action<> callback);
  static Holder DelayInvoke(const rt::Ref<rt::Tween>&, float time, rt::Action<> callback) {
    return DelayInvoke(time, std::move(callback));
  }
  static Holder DelayInvoke(const Holder& delayInvoketTween, float time, rt::Action<> callback);
  static void KillTween(const Holder& delayInvoketTween);
};

}  // namespace Kestrum::Nimbo::StoryPlus
