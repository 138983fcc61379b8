#include "scripting/quilox/lib/instructions/EventInstructions.h"

#include "engine/core/text/Format.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"
#include "scripting/quilox/lib/instructions/internal/NestingLimit.h"

namespace Quillfox::Lib {

RT_CLASS(IN_DebugLog, RT_BASES(BasicInstruction), RT_FIELD(logLevel), RT_FIELD(strContent));
RT_CLASS(IN_DebugLogFormat, RT_BASES(BasicInstruction), RT_FIELD(logLevel), RT_FIELD(format), RT_FIELD(var1),
         BY_REFERENCE(var2), BY_REFERENCE(var3), BY_REFERENCE(var4));
RT_CLASS(IN_EngineEventBase, RT_BASES(BasicInstruction));
RT_CLASS(IN_EngineEvent, RT_BASES(IN_EngineEventBase), RT_FIELD(engineEvent));
RT_CLASS(CustomEngineEvent, RT_BASES(Behaviour), RT_FIELD(customEvent), RT_METHOD(Trigger));

namespace {

EvalResult Log(rt::LogType level, std::string_view format, std::span<const rt::Box> arguments) {
  if (level == rt::LogType::Exception)
    rt::LogException(std::make_exception_ptr(DebugInstructionException(rt::Format(format, arguments))));
  else
    rt::LogFormat(level, nullptr, format, arguments);
  return EvalResult::Success;
}

}  // namespace

EvalResult IN_DebugLog::OnEvaluate(const TimeSession&) {
  const rt::Box arguments[] = {Fields::TextOf(strContent)};
  return Log(logLevel, "{0}", arguments);
}

EvalResult IN_DebugLogFormat::OnEvaluate(const TimeSession&) {
  auto optional = [](const rt::Ref<StringRef>& variable) { return variable ? variable->GetValue() : Text(); };
  const rt::Box arguments[] = {var1->GetValue(), optional(var2), optional(var3), optional(var4)};
  return Log(logLevel, Fields::TextOf(format), arguments);
}

EvalResult IN_EngineEventBase::OnEvaluate(const TimeSession&) {
  Execute();
  return EvalResult::Success;
}

void CustomEngineEvent::Trigger() {
  static NestingLimit limit(200);  // longer than any row of events that an author makes
  NestingLimit::Level level(limit, "an event triggers itself without end");
  if (customEvent) customEvent->Invoke();
}

}  // namespace Quillfox::Lib
