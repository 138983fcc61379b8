/*
 * Turns the public calls into entries for the script, which holds the list and fires them frame by
 * frame. One-shot timers, intervals and frame loops take the same path and differ only in the
 * repeat flag, the timeout and the time already counted. Adding creates the script where it is
 * missing; removing does not.
 */
#include "foundation/ks-brio/UnsafeGlobalTimer.h"

#include "engine/core/ModuleRelease.h"
#include "engine/tasks/Time.h"
#include "foundation/ks-brio/UnsafeGlobalTimerScript.h"

namespace Kestrum::Brio {
namespace {

using Script = UnsafeGlobalTimerScript;

rt::Ref<UnsafeGlobalTimer::ID> Add(const rt::Ref<rt::Object>& refObj, rt::Action<> action, bool isInterval,
                                   float timeout, const char* timeoutName, float timeNow) {
  if (!action) throw rt::ArgumentNullException("action");
  // Put this way round to refuse NaN as well, for which every such comparison is false.
  if (!(timeout >= 0)) throw rt::ArgumentOutOfRangeException(timeoutName);
  auto id = rt::New<UnsafeGlobalTimer::ID>(refObj);
  // The frame count lets the script leave out the time of the frame in which a timer with a delay
  // was added.
  Script::GetInstance()->Add({id, isInterval, timeout, std::move(action), timeNow, rt::Time::GetFrameCount()});
  return id;
}

const rt::ModuleRelease release([](const rt::Module& module) {
  Script::RemoveWhere([&](auto& data) { return rt::IsOf(module)(data.id->RefObj); });
});

}  // namespace

rt::Ref<UnsafeGlobalTimer::ID> UnsafeGlobalTimer::AddTimeout(const rt::Ref<rt::Object>& refObj, rt::Action<> action,
                                                             float timeout) {
  return Add(refObj, std::move(action), false, timeout, "timeout", 0);
}
rt::Ref<UnsafeGlobalTimer::ID> UnsafeGlobalTimer::AddInterval(const rt::Ref<rt::Object>& refObj, rt::Action<> action,
                                                              float interval, bool runAtStart) {
  // Starting with a whole interval counted, the first time that passes goes beyond it: 1 + 0.25 >
  // 1 fires and leaves 0.25.
  return Add(refObj, std::move(action), true, interval, "interval", runAtStart ? interval : 0);
}
rt::Ref<UnsafeGlobalTimer::ID> UnsafeGlobalTimer::AddFrameLoop(const rt::Ref<rt::Object>& refObj, rt::Action<> action) {
  // A timeout of 0 bypasses the clock, so this runs even while time stands still.
  return Add(refObj, std::move(action), true, 0, "", 0);
}

void UnsafeGlobalTimer::RemoveAll(const rt::Ref<rt::Object>& refObj) {
  // Null would match every timer that was added without a key, so it removes nothing; those go by
  // their ID or action.
  if (!refObj.IsNull()) Script::RemoveWhere([&](auto& data) { return data.id->RefObj == refObj; });
}
void UnsafeGlobalTimer::Remove(const rt::Ref<ID>& id) {
  if (!id.IsNull()) Script::RemoveWhere([&](auto& data) { return data.id == id; });
}
void UnsafeGlobalTimer::Remove(const rt::Action<>& action) {
  Script::RemoveWhere([&](auto& data) { return data.onTimer == action; });
}

}  // namespace Kestrum::Brio
