#pragma once
#include "engine/core/Log.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/AuthoredEvent.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/variables/VariableRef.h"

// How a script tells the world outside: by a line in the log, or by an authored event.
namespace Quillfox::Lib {

// Carries a line that is logged at the level Exception. It is never thrown.
class DebugInstructionException : public rt::Exception {
 public:
  using Exception::Exception;
  std::string_view GetTypeName() const override { return "DebugInstructionException"; }
};

class IN_DebugLog : public BasicInstruction {
  RT_OBJECT(IN_DebugLog)
  rt::LogType logLevel = rt::LogType::Log;
  rt::Ref<StringRef> strContent;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// The format may name {0} to {3}; a missing variable counts as an empty text.
class IN_DebugLogFormat : public BasicInstruction {
  RT_OBJECT(IN_DebugLogFormat)
  rt::LogType logLevel = rt::LogType::Log;
  rt::Ref<StringRef> format, var1, var2, var3, var4;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_EngineEventBase : public BasicInstruction {
  RT_OBJECT(IN_EngineEventBase)
 protected:
  virtual void Execute() = 0;
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_EngineEvent : public IN_EngineEventBase {
  RT_OBJECT(IN_EngineEvent)
  rt::Ref<rt::AuthoredEvent<>> engineEvent = rt::New<rt::AuthoredEvent<>>();

 protected:
  void Execute() override { engineEvent->Invoke(); }
};

// An event that other events and animations can raise, by calling Trigger. Events that raise each other in a circle
// end in a logged error.
class CustomEngineEvent : public rt::Behaviour {
  RT_OBJECT(CustomEngineEvent)
  rt::Ref<rt::AuthoredEvent<>> customEvent = rt::New<rt::AuthoredEvent<>>();
  void Trigger();
};

}  // namespace Quillfox::Lib
