#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/AuthoredEvent.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"
#include "scripting/quilox/lib/instructions/internal/NestingLimit.h"
#include "scripting/quilox/variables/VariableRef.h"

// How a script tells the world outside: by a line in the log, or by an authored event.
namespace Quillfox::Lib {

namespace {

// Carries a line that is logged at the level Exception. It is never thrown.
class DebugInstructionException : public rt::Exception {
 public:
  using Exception::Exception;
  std::string_view GetTypeName() const override { return "DebugInstructionException"; }
};

EvalResult Log(rt::LogType level, std::string_view format, std::span<const rt::Box> arguments) {
  if (level == rt::LogType::Exception)
    rt::LogException(std::make_exception_ptr(DebugInstructionException(rt::Format(format, arguments))));
  else
    rt::LogFormat(level, nullptr, format, arguments);
  return EvalResult::Success;
}

}  // namespace

class IN_DebugLog : public BasicInstruction {
  RT_OBJECT(IN_DebugLog)
  rt::LogType logLevel = rt::LogType::Log;
  rt::Ref<StringRef> strContent;

  EvalResult OnEvaluate(const TimeSession&) override {
    const rt::Box arguments[] = {Fields::TextOf(strContent)};
    return Log(logLevel, "{0}", arguments);
  }
};
RT_CLASS(IN_DebugLog, RT_BASES(BasicInstruction), RT_FIELD(logLevel), RT_FIELD(strContent));

// The format may name {0} to {3}; a missing variable counts as an empty text.
class IN_DebugLogFormat : public BasicInstruction {
  RT_OBJECT(IN_DebugLogFormat)
  rt::LogType logLevel = rt::LogType::Log;
  rt::Ref<StringRef> format, var1, var2, var3, var4;

  EvalResult OnEvaluate(const TimeSession&) override {
    auto optional = [](const rt::Ref<StringRef>& variable) { return variable ? variable->GetValue() : Text(); };
    const rt::Box arguments[] = {var1->GetValue(), optional(var2), optional(var3), optional(var4)};
    return Log(logLevel, Fields::TextOf(format), arguments);
  }
};
RT_CLASS(IN_DebugLogFormat, RT_BASES(BasicInstruction), RT_FIELD(logLevel), RT_FIELD(format), RT_FIELD(var1),
         BY_REFERENCE(var2), BY_REFERENCE(var3), BY_REFERENCE(var4));

class IN_EngineEventBase : public BasicInstruction {
  RT_OBJECT(IN_EngineEventBase)
  virtual void Execute() = 0;
  EvalResult OnEvaluate(const TimeSession&) override {
    Execute();
    return EvalResult::Success;
  }
};
RT_CLASS(IN_EngineEventBase, RT_BASES(BasicInstruction));

class IN_EngineEvent : public IN_EngineEventBase {
  RT_OBJECT(IN_EngineEvent)
  rt::Ref<rt::AuthoredEvent<>> engineEvent = rt::New<rt::AuthoredEvent<>>();

  void Execute() override { engineEvent->Invoke(); }
};
RT_CLASS(IN_EngineEvent, RT_BASES(IN_EngineEventBase), RT_FIELD(engineEvent));

// An event that other events and animations can raise, by calling Trigger. Events that raise each other in a circle
// end in a logged error.
class CustomEngineEvent : public rt::Behaviour {
  RT_OBJECT(CustomEngineEvent)
  rt::Ref<rt::AuthoredEvent<>> customEvent = rt::New<rt::AuthoredEvent<>>();
  void Trigger() {
    static NestingLimit limit(200);  // longer than any row of events that an author makes
    NestingLimit::Level level(limit, "an event triggers itself without end");
    if (customEvent) customEvent->Invoke();
  }
};
RT_CLASS(CustomEngineEvent, RT_BASES(Behaviour), RT_FIELD(customEvent), RT_METHOD(Trigger));

}  // namespace Quillfox::Lib
