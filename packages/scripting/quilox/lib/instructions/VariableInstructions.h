#pragma once
#include "scripting/quilox/blackboard/BlackboardReferencing.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/randomizers/IValueRandomizer.h"

// Moving values between variables, blackboards and maps. Nothing is converted on the way. The "IfAny" forms take the
// first living blackboard on a scene object.
namespace Quillfox::Lib {

// Logs an error and fails when the blackboard itself has no writable variable of that name; scopes do not count.
class IN_BlackboardSetVariable : public BasicInstruction {
  RT_OBJECT(IN_BlackboardSetVariable)
  rt::Ref<VariableReferenceBase> source;
  rt::Ref<BlackboardRef> target;
  rt::Ref<StringRef> variableName;

 protected:
  void OnBegin() override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_BlackboardSetVariableIfAny : public BasicInstruction {
  RT_OBJECT(IN_BlackboardSetVariableIfAny)
  rt::Ref<VariableReferenceBase> source;
  rt::Ref<SceneObjectRef> target;
  rt::Ref<StringRef> variableName;

 protected:
  void OnBegin() override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Enters a variable of one blackboard into another under the same name. From then on the two share it.
class IN_SendVariable : public BasicInstruction {
  RT_OBJECT(IN_SendVariable)
  rt::Ref<BlackboardRef> source;
  rt::Ref<StringRef> variableName;
  rt::Ref<BlackboardRef> target;
  rt::Ref<BoolRef> overwrite;

 protected:
  void OnBegin() override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_SendVariableIfAny : public BasicInstruction {
  RT_OBJECT(IN_SendVariableIfAny)
  rt::Ref<BlackboardRef> source;
  rt::Ref<StringRef> variableName;
  rt::Ref<SceneObjectRef> target;
  rt::Ref<BoolRef> overwrite;

 protected:
  void OnBegin() override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_SetVariableValue : public BasicInstruction {
  RT_OBJECT(IN_SetVariableValue)
  rt::Ref<VariableReferenceBase> from, to;
  rt::Ref<BoolRef> allowExplicitConversion;  // Makes no difference: a value of another type is an error.

 protected:
  void OnBegin() override;
  EvalResult OnEvaluate(const TimeSession&) override;

 private:
  rt::Ref<VariableReferenceBase> _lastFrom, _lastTo;
};

// Values of different types are never equal, not even 1 and 1.0. Objects and lists are equal when they are the same.
class IN_VariableEquals : public ConditionBehavior {
  RT_OBJECT(IN_VariableEquals)
  rt::Ref<VariableReferenceBase> a, b;
  rt::Ref<BoolRef> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_VariableNotEquals : public ConditionBehavior {
  RT_OBJECT(IN_VariableNotEquals)
  rt::Ref<VariableReferenceBase> a, b;
  rt::Ref<BoolRef> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_RandomValue : public BasicInstruction {
  RT_OBJECT(IN_RandomValue)
  rt::Ref<VariableReferenceBase> result;
  rt::Ref<IValueRandomizer> randomizer;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Refills the list in `result`, or gives it one.
class IN_GetMapKeys : public BasicInstruction {
  RT_OBJECT(IN_GetMapKeys)
  rt::Ref<VariableReferenceBase> map;
  rt::Ref<StringListRef> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_GetMapSize : public BasicInstruction {
  RT_OBJECT(IN_GetMapSize)
  rt::Ref<VariableReferenceBase> map;
  rt::Ref<IntRef> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Refills the list that `result` must hold with the map's values.
class IN_MapToList : public BasicInstruction {
  RT_OBJECT(IN_MapToList)
  rt::Ref<VariableReferenceBase> map, result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

}  // namespace Quillfox::Lib
