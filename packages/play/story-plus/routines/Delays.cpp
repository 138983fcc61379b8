/*
 * Lets an action run later, in three ways: as a task of one of the managers, as a routine on a
 * given component, or as a delayed tween call. The task functions return a handle with which the
 * delay can be paused, stopped or begun anew. The component functions hand their routine to the
 * component, and the tween functions work with a holder that KillTween uses to cancel. The
 * routines themselves are plain: they yield a wait and then call the action.
 */
#include "play/story-plus/routines/Delays.h"

#include "engine/core/Describe.h"
#include "engine/tween/Tweens.h"
#include "play/story/StoryCommon.h"

namespace Kestrum::Nimbo::StoryPlus {

using Later = DeLayWantToExtenSion;

// Each kind of delay has one function for each manager.
#define FOR_MANAGER(Prefix)                                                                                            \
  Later::Task Later::Prefix##InvokeWaitForSeconds(float InvokeTime, Action action) {                                   \
    return CoroutineTask::Prefix##SetCoroutineTask(ResetFun(&DelayToInvokeDo, "DelayToInvokeDo"), InvokeTime, action); \
  }                                                                                                                    \
  Later::Task Later::Prefix##InvokeWaitForRealtimeSeconds(float InvokeTime, Action action) {                           \
    return CoroutineTask::Prefix##SetCoroutineTask(ResetFun(&DelayIgnoreTimeToDo, "DelayIgnoreTimeToDo"), InvokeTime,  \
                                                   action);                                                            \
  }                                                                                                                    \
  Later::Task Later::Prefix##InvokeWaitForEndOfFrame(Action action) {                                                  \
    return CoroutineTask::Prefix##SetCoroutineTask(ResetFun(&DelayEndOfFrame, "DelayEndOfFrame"), action);             \
  }                                                                                                                    \
  Later::Task Later::Prefix##InvokeRepeating(Action action, float Repeattime, bool startWait) {                        \
    return CoroutineTask::Prefix##SetCoroutineTask(ResetFun(&RepeatDelayIe, "RepeatDelayIe"), action, Repeattime,      \
                                                   startWait);                                                         \
  }
// The empty prefix leads to the manager that all loaded scenes share, Single to that of the active
// scene, and DontDestory to the one that survives loads. FOR_MANAGER(Single), for instance, makes
// SingleInvokeRepeating, which calls SingleSetCoroutineTask.
FOR_MANAGER()
FOR_MANAGER(Single)
FOR_MANAGER(DontDestory)
#undef FOR_MANAGER

void Later::DelayToDo(float delayTime, Action action, bool isScaled) {
  (isScaled ? InvokeWaitForSeconds : InvokeWaitForRealtimeSeconds)(delayTime, std::move(action));
}

rt::Routine Later::DelayToInvokeDo(float delaySeconds, Action action) {
  co_yield rt::WaitSeconds(delaySeconds);
  action();
}

rt::Routine Later::DelayIgnoreTimeToDo(float delaySeconds, Action action) {
  // This wait counts real seconds, so a changed time scale does not stretch or shorten it.
  co_yield rt::New<rt::WaitForRealSeconds>(delaySeconds);
  action();
}

rt::Routine Later::DelayEndOfFrame(Action action) {
  co_yield rt::New<rt::WaitForEndOfFrame>();
  action();
}

// Has no end of its own and goes on until its task is stopped or its manager goes. With a time of
// 2 and no wait, the action runs on the first step and then about every 2 seconds; with the wait,
// it first runs after 2 seconds.
rt::Routine Later::RepeatDelayIe(Action ac, float time, bool wait) {
  const auto pause = rt::WaitSeconds(time);
  if (wait) co_yield pause;
  for (;;) {
    // An empty action is skipped here, though the rounds go on.
    if (ac) ac();
    co_yield pause;
  }
}

using OnComponent = ScriptComponentExtension;

rt::Ref<rt::RunningRoutine> OnComponent::InvokeWaitForSeconds(const Component& component, Action action, float time) {
  return Story::StoryCommon::InvokeWaitForSeconds(component, std::move(action), time);
}

rt::Ref<rt::RunningRoutine> OnComponent::InvokeRepeatingWaitForSeconds(const Component& component, Action action,
                                                                       float time, int32_t count) {
  // An empty action starts no routine and gives null, which is why RepeatingActionCoroutine can
  // call its action untested.
  return action ? component->StartRoutine(RepeatingActionCoroutine(action, rt::WaitSeconds(time), count)) : nullptr;
}

void OnComponent::InvokeWaitForEndOfFrame(const Component& component, Action action) {
  InvokeWaitForYieldInstruction(component, std::move(action), rt::New<rt::WaitForEndOfFrame>());
}

void OnComponent::InvokeWaitForFixedUpdate(const Component& component, Action action) {
  InvokeWaitForYieldInstruction(component, std::move(action), rt::New<rt::WaitForPhysicsStep>());
}

void OnComponent::InvokeWaitForYieldInstruction(const Component& component, Action action, rt::Box wait) {
  component->StartRoutine(ActionCoroutine(std::move(action), std::move(wait)));
}

rt::Routine OnComponent::ActionCoroutine(Action action, rt::Box wait) {
  co_yield wait;
  if (action) action();
}

rt::Routine OnComponent::RepeatingActionCoroutine(Action action, rt::Ref<rt::WaitForSeconds> wait, int32_t count) {
  // The comparison yields 1 or 0, so only a positive count goes down. A count of 3 gives three
  // rounds, 0 gives none, and -1 stays as it is and repeats until the routine is stopped.
  for (; count != 0; count -= count > 0) {
    co_yield wait;
    action();
  }
}

MaskTwixtExtension::Holder MaskTwixtExtension::DelayInvoke(float time, rt::Action<> callback) {
  const auto holder = rt::New<DelayInvoketTween>();
  holder->tween = rt::Tweens::DelayedCall(time, std::move(callback));
  return holder;
}

MaskTwixtExtension::Holder MaskTwixtExtension::DelayInvoke(const Holder& delayInvoketTween, float time,
                                                           rt::Action<> callback) {
  // The call is made without a callback because the callback needs a reference to the call itself.
  // That reference is weak, so the tween does not keep itself alive through its own closure.
  const rt::Ref<rt::Tween> call = rt::Tweens::DelayedCall(time, nullptr);
  call->OnComplete([holder = delayInvoketTween, self = rt::WeakRef(call), callback] {
    // The holder learns of this tween only now. Until then it keeps the tween it had before, so
    // killing that one does not stop this call, and the Kill flag has to hold the callback back.
    holder->tween = self.Lock();
    if (!holder->Kill && callback) callback();
  });
  return delayInvoketTween;
}

void MaskTwixtExtension::KillTween(const Holder& delayInvoketTween) {
  if (delayInvoketTween->tween) delayInvoketTween->tween->Kill();
  // The flag reaches calls that the holder does not know yet. DelayInvoke does not clear it, so a
  // later call on the same holder stays silent while it is set.
  delayInvoketTween->Kill = true;
}

RT_CLASS(MaskTwixtExtension::DelayInvoketTween);

}  // namespace Kestrum::Nimbo::StoryPlus
