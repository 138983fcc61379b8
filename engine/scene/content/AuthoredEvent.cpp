/*
 * Carries out the calls that content has put on an event, in their order. Each finds its method by
 * name on the target, and a name that is not there is logged before the next call is made.
 */
#include "engine/scene/content/AuthoredEvent.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/LogSubject.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/internal/CallByName.h"

namespace rt {

RT_CLASS(AuthoredCall, RT_FIELD(target), RT_FIELD(method), RT_FIELD(passesArgument), RT_FIELD(argument),
         RT_FIELD(object));
RT_CLASS(AuthoredEventBase, RT_MARK(Serializable), RT_FIELD(calls));

void AuthoredEventBase::MakeCalls(std::span<const Box> arguments) {
  // Walks a copy, because a called method may change the list.
  for (const AuthoredCall& call : std::vector(calls)) {
    if (!call.target) continue;
    // The text counts only where no object was set.
    const Box own = call.object.IsNull() ? Box(call.argument) : Box(call.object);
    LogSubject subject(call.target.Get());
    Guarded(
        [&] {
          if (!CallByName(*call.target, call.method, call.passesArgument ? arguments : std::span(&own, 1))) {
            LogError("There is no " + call.method + " on " + call.target->ToString(), call.target.Get());
          }
        },
        call.target.Get());
  }
}

}  // namespace rt
