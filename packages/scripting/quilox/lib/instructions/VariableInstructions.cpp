/*
 * Carries out the scripted steps that write a variable, share one between blackboards, compare or
 * draw values, and copy from maps. In the blackboard instructions OnBegin throws when an input is
 * missing or blank, while a variable name that turns out to be unknown during OnEvaluate is logged
 * and ends as Failed. Each pair of blackboard instructions differs in how the target is found, so
 * SetVariable and SendVariable hold the common work and FindBlackboard serves the forms that start
 * from a scene object. OnEvaluate reads its references afresh and counts on OnBegin having run
 * first.
 */
#include "engine/core/text/Text.h"
#include "scripting/quilox/blackboard/BlackboardReferencing.h"
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"
#include "scripting/quilox/lib/randomizers/IValueRandomizer.h"

// Moving values between variables, blackboards and maps. Nothing is converted on the way. The "IfAny" forms take the
// first living blackboard on a scene object.
namespace Quillfox::Lib {

namespace {

using Fields::TextOf;
using Variable = rt::Ref<VariableReferenceBase>;

// The complaint stands in the message too, since that is what an error record shows.
void CheckGiven(bool isThere, const char* complaint) {
  if (!isThere) throw rt::ArgumentNullException(complaint, fmt::format("Value cannot be null: {}", complaint));
}

EvalResult LogFailure(const std::string& text) {
  DLog::LogError(text);
  return EvalResult::Failed;
}

// Passes over containers that have no blackboard or a destroyed one, so a dead first container
// does not hide a living second one. Null means that none was left; the callers log that, since
// their messages differ.
rt::Ref<Blackboard> FindBlackboard(const rt::SceneObject& object) {
  for (const rt::Ref<IBlackboardContainer>& container : object.GetComponents<IBlackboardContainer>()) {
    rt::Ref<Blackboard> board = container->GetBlackboard();
    if (board && !board->GetDestroyed()) return board;
  }
  return nullptr;
}

// The name is checked before the source is read, so an unknown or read-only variable is reported
// even when the source has no value to give. Nothing is written on either failure.
EvalResult SetVariable(Blackboard& board, const std::string& name, const Variable& source) {
  if (!board.Has(name)) return LogFailure(fmt::format("无法在目标黑板{}中找到名为\"{}\"的变量", board.GetId(), name));
  if (board.GetIsReadOnly(name))
    return LogFailure(fmt::format("目标黑板{}中名为\"{}\"的变量不可写", board.GetId(), name));
  board.Set(name, Require(source, "source"));
  return EvalResult::Success;
}

// `findTarget` is asked once the variable is known to exist, and has logged why when it gives no blackboard.
template <class Sender, class FindTarget>
EvalResult SendVariable(const Sender& sender, FindTarget findTarget) {
  rt::Ref<Blackboard> from = sender.source->GetValue();
  std::string name = TextOf(sender.variableName);
  Variable variable = from->GetVariable(name);
  if (!variable) return LogFailure(fmt::format("无法从源黑板（id：{}）中获取到名为\"{}\"的变量", from->GetId(), name));
  // The target is looked up this late so that a missing source variable is the only error logged
  // when both are missing.
  rt::Ref<Blackboard> to = findTarget();
  if (!to) return EvalResult::Failed;
  // `overwrite` is read only when the target already has the name. A refusal counts as a failure
  // of the instruction, though it is logged as a plain message and not as an error.
  if (to->GetVariable(name) && !sender.overwrite->GetValue()) {
    DLog::Log(fmt::format("源黑板（id：{}）已存在名为\"{}\"的变量，但不覆盖", from->GetId(), name));
    return EvalResult::Failed;
  }
  // The reference itself is handed over, not its present value.
  to->Share(name, variable);
  return EvalResult::Success;
}

// A variable without a map and a missing variable are both reported under the field name "map", so
// the callers can use the answer without a check of their own.
rt::Ref<IMap> MapIn(const Variable& variable) {
  return Fields::Given(Require(variable, "map").Get<rt::Ref<IMap>>(), "map");
}

// Keeps order and duplicates. The count is asked again on each turn, so `items` must not be a view
// of `list` itself: it would grow with every addition and the loop would not end.
void Append(UntypedList& list, const ItemsView& items) {
  for (int i = 0; i < items.GetCount(); ++i) list.AddRaw(items[i]);
}

}  // namespace

// Logs an error and fails when the blackboard itself has no writable variable of that name; scopes do not count.
class IN_BlackboardSetVariable : public BasicInstruction {
  RT_OBJECT(IN_BlackboardSetVariable)
  rt::Ref<VariableReferenceBase> source;
  rt::Ref<BlackboardRef> target;
  rt::Ref<StringRef> variableName;

  // Throws here stop the run before anything is written. The name must hold more than blanks, as a
  // blank one could only lead to a failed lookup later.
  void OnBegin() override {
    CheckGiven(bool(target->GetValue()), "无法获取目标黑板");
    if (rt::IsBlank(TextOf(variableName))) throw rt::ArgumentException("目标变量名为null");
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    return SetVariable(*target->GetValue(), TextOf(variableName), source);
  }
};
RT_CLASS(IN_BlackboardSetVariable, RT_BASES(BasicInstruction), BY_REFERENCE(source), RT_FIELD(target),
         RT_FIELD(variableName));

class IN_BlackboardSetVariableIfAny : public BasicInstruction {
  RT_OBJECT(IN_BlackboardSetVariableIfAny)
  rt::Ref<VariableReferenceBase> source;
  rt::Ref<SceneObjectRef> target;
  rt::Ref<StringRef> variableName;

  void OnBegin() override {
    CheckGiven(bool(target->GetValue()), "无法获取到目标对象");
    if (rt::IsBlank(TextOf(variableName))) throw rt::ArgumentException("目标变量名为null");
  }
  // The blackboard is searched for on every evaluation and not kept from OnBegin, so one that was
  // added or destroyed in between is taken into account.
  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<rt::SceneObject> object = target->GetValue();
    rt::Ref<Blackboard> board = FindBlackboard(*object);
    if (!board) return LogFailure(fmt::format("无法在目标对象{}中找到名有效的黑板容器", object->GetName()));
    return SetVariable(*board, TextOf(variableName), source);
  }
};
RT_CLASS(IN_BlackboardSetVariableIfAny, RT_BASES(BasicInstruction), BY_REFERENCE(source), RT_FIELD(target),
         RT_FIELD(variableName));

// Enters a variable of one blackboard into another under the same name. From then on the two share it.
class IN_SendVariable : public BasicInstruction {
  RT_OBJECT(IN_SendVariable)
  rt::Ref<BlackboardRef> source;
  rt::Ref<StringRef> variableName;
  rt::Ref<BlackboardRef> target;
  rt::Ref<BoolRef> overwrite;

  // Only the two blackboards and the name are checked here. Whether the variable exists is left to
  // SendVariable, which logs it.
  void OnBegin() override {
    CheckGiven(bool(source->GetValue()), "无法找到源黑板");
    if (rt::IsBlank(TextOf(variableName))) throw rt::ArgumentException("变量名为空");
    CheckGiven(bool(target->GetValue()), "无法找到目标黑板");
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    return SendVariable(*this, [&] { return target->GetValue(); });
  }
};
RT_CLASS(IN_SendVariable, RT_BASES(BasicInstruction), RT_FIELD(source), RT_FIELD(variableName), RT_FIELD(target),
         RT_FIELD(overwrite));

class IN_SendVariableIfAny : public BasicInstruction {
  RT_OBJECT(IN_SendVariableIfAny)
  rt::Ref<BlackboardRef> source;
  rt::Ref<StringRef> variableName;
  rt::Ref<SceneObjectRef> target;
  rt::Ref<BoolRef> overwrite;

  void OnBegin() override {
    CheckGiven(bool(source->GetValue()), "无法获取源黑板");
    CheckGiven(!rt::IsBlank(TextOf(variableName)), "变量名为空");
    CheckGiven(bool(target->GetValue()), "无法获取目标对象");
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    // The lambda logs before it returns null, because SendVariable ends as Failed on a null target
    // without a word of its own.
    return SendVariable(*this, [&] {
      rt::Ref<rt::SceneObject> object = target->GetValue();
      rt::Ref<Blackboard> board = FindBlackboard(*object);
      if (!board) DLog::LogError(fmt::format("目标对象{}无法找到任何有效的黑板容器", object->GetName()));
      return board;
    });
  }
};
RT_CLASS(IN_SendVariableIfAny, RT_BASES(BasicInstruction), RT_FIELD(source), RT_FIELD(variableName), RT_FIELD(target),
         RT_FIELD(overwrite));

class IN_SetVariableValue : public BasicInstruction {
  RT_OBJECT(IN_SetVariableValue)
  rt::Ref<VariableReferenceBase> from, to;
  rt::Ref<BoolRef> allowExplicitConversion;  // Makes no difference: a value of another type is an error.

  // The check for writability is made once for a pair of references and skipped while both stay
  // the same. The pair is remembered only after the check has passed, so a target that was refused
  // is checked again on the next run.
  void OnBegin() override {
    if (from == _lastFrom && to == _lastTo) return;
    VariableReferenceExtensions::CheckWritable(to);
    _lastFrom = from;
    _lastTo = to;
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    to->SetRawValue(Require(from, "from"));
    return EvalResult::Success;
  }

 private:
  // Compared by reference, not by value: new contents in the same variables do not bring the check
  // back.
  rt::Ref<VariableReferenceBase> _lastFrom, _lastTo;
};
RT_CLASS(IN_SetVariableValue, RT_BASES(BasicInstruction), BY_REFERENCE(from), OUTPUT_BY_REFERENCE(to),
         RT_FIELD(allowExplicitConversion));

// Values of different types are never equal, not even 1 and 1.0. Objects and lists are equal when they are the same.
class IN_VariableEquals : public ConditionBehavior {
  RT_OBJECT(IN_VariableEquals)
  rt::Ref<VariableReferenceBase> a, b;
  rt::Ref<BoolRef> result;

  EvalResult OnEvaluate(const TimeSession&) override {
    return Fields::Answer(result, SameValue(Require(a, "a"), Require(b, "b")));
  }
};
RT_CLASS(IN_VariableEquals, RT_BASES(ConditionBehavior), BY_REFERENCE(a), BY_REFERENCE(b), OUTPUT(result));

// The exact opposite of IN_VariableEquals, so two values of different types count as unequal: 1
// against 1.0 answers true.
class IN_VariableNotEquals : public ConditionBehavior {
  RT_OBJECT(IN_VariableNotEquals)
  rt::Ref<VariableReferenceBase> a, b;
  rt::Ref<BoolRef> result;

  EvalResult OnEvaluate(const TimeSession&) override {
    return Fields::Answer(result, !SameValue(Require(a, "a"), Require(b, "b")));
  }
};
RT_CLASS(IN_VariableNotEquals, RT_BASES(ConditionBehavior), BY_REFERENCE(a), BY_REFERENCE(b), OUTPUT(result));

class IN_RandomValue : public BasicInstruction {
  RT_OBJECT(IN_RandomValue)
  rt::Ref<VariableReferenceBase> result;
  rt::Ref<IValueRandomizer> randomizer;

  EvalResult OnEvaluate(const TimeSession&) override {
    // A missing field is a quiet failure here, without a log entry, and nothing is drawn.
    if (!result || !randomizer) return EvalResult::Failed;
    result->SetRawValue(Fields::Draw(randomizer));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_RandomValue, RT_BASES(BasicInstruction), OUTPUT_BY_REFERENCE(result), BY_REFERENCE(randomizer));

// Refills the list in `result`, or gives it one.
class IN_GetMapKeys : public BasicInstruction {
  RT_OBJECT(IN_GetMapKeys)
  rt::Ref<VariableReferenceBase> map;
  rt::Ref<StringListRef> result;

  EvalResult OnEvaluate(const TimeSession&) override {
    ItemsView keys = MapIn(map)->GetKeys();
    // This has to come before GetValue below, since `result` may hold no list until ClearList has
    // given it one. The map is looked up earlier still, so an exception there leaves the old list
    // as it was.
    Fields::ClearList(result);
    Append(*result->GetValue(), keys);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_GetMapKeys, RT_BASES(BasicInstruction), BY_REFERENCE(map), OUTPUT(result));

class IN_GetMapSize : public BasicInstruction {
  RT_OBJECT(IN_GetMapSize)
  rt::Ref<VariableReferenceBase> map;
  rt::Ref<IntRef> result;

  // Takes the count from the map itself, without building a view of its keys or values.
  EvalResult OnEvaluate(const TimeSession&) override {
    result->SetValue(MapIn(map)->GetCount());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_GetMapSize, RT_BASES(BasicInstruction), BY_REFERENCE(map), OUTPUT(result));

// Refills the list that `result` must hold with the map's values.
class IN_MapToList : public BasicInstruction {
  RT_OBJECT(IN_MapToList)
  rt::Ref<VariableReferenceBase> map, result;

  EvalResult OnEvaluate(const TimeSession&) override {
    ItemsView values = MapIn(map)->GetValues();
    rt::Ref<UntypedList> list = Fields::Given(Fields::ListIn(result, "result"), "result");
    // The list is emptied in place and not replaced, so whoever else holds the same list sees the
    // new values too. Both lookups are done by now, and an exception in either leaves the old
    // contents.
    list->Clear();
    Append(*list, values);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_MapToList, RT_BASES(BasicInstruction), BY_REFERENCE(map), OUTPUT_BY_REFERENCE(result));

}  // namespace Quillfox::Lib
