/*
 * Builds the error records and their text. A record starts from an exception or wraps the record
 * from below, and each level writes its own lines when it is made, so the text outlives the
 * objects it names. Readers walk inwards: the exception comes from the innermost record, and the
 * lines are joined from the inside out. Throwing wraps the finished text and the record in an
 * exception.
 */
#include "scripting/quilox/core/errors/Error.h"

#include <fmt/format.h>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/core/Util.h"

namespace Quillfox {

RT_CLASS(Error);
RT_CLASS(InstructionError, RT_BASES(Error));
RT_CLASS(LogicUnitError, RT_BASES(Error));
RT_CLASS(VarRefError, RT_BASES(Error));
RT_CLASS(ComponentError, RT_BASES(Error));

namespace {

const std::type_info* TypeOfException(const std::exception_ptr& ex) {
  const std::type_info* type = nullptr;
  // The reference is to a polymorphic class, so typeid gives the class that was thrown. What does
  // not derive from std::exception leaves the type null, and HaveSameType then finds no match.
  rt::WithError<std::exception>(ex, [&](const std::exception& e) { type = &typeid(e); });
  return type;
}

bool HaveSameType(const std::exception_ptr& a, const std::exception_ptr& b) {
  const std::type_info *first = TypeOfException(a), *second = TypeOfException(b);
  return first && second && *first == *second;
}

std::string DescribeUnit(const rt::Ref<IBasicLogicUnit>& unit) {
  if (!unit) return "LU: Null\nROOT: Null\n";
  const std::string& name = unit->GetName();
  return fmt::format("LU: {} ({}{}{})\nROOT: {}\n", unit.GetObject()->GetType().GetName(), name,
                     name.empty() ? "" : ",", unit->GetId(), DescribeRoot(unit->GetRootObject()));
}

std::string DescribeVariable(const std::string& name, const rt::Ref<IVariableReference>& varRef) {
  const rt::Type* source = varRef ? varRef->GetSourceType() : nullptr;
  // A source type named BasicIntRefType would be printed as BasicInt.
  return fmt::format("VAR: {}, REF: {}\n", name.empty() ? "NULL" : name,
                     source ? rt::Replace(source->GetName(), "RefType", "") : "NULL");
}

}  // namespace

std::string DescribeRoot(const rt::Ref<rt::EngineObject>& root) {
  if (!root) return "Null";
  rt::Ref<rt::SceneObject> object;
  if (InitializeContext{root}.TryGetSceneObject(object)) return SceneObjectPathExtensions::GetHierarchyPath(object);
  return std::string(root->GetType().GetFullName());
}

Error::Error(Cause cause, rt::Object* errorSource, std::string lines) : _lines(std::move(lines)) {
  if (auto exception = std::get_if<std::exception_ptr>(&cause)) {
    _ex = std::move(*exception);
    _errorSource = errorSource;
  } else {
    // The passed errorSource is ignored here: every wrapping level takes over the source of the
    // innermost record, which IsSimilar compares. The inner record must not be null.
    _innerError = std::get<rt::Ref<Error>>(std::move(cause));
    _errorSource = _innerError->_errorSource;
  }
}

std::exception_ptr Error::GetException() const { return _innerError ? _innerError->GetException() : _ex; }

bool Error::IsSimilar(const rt::Ref<Error>& other) const {
  if (other.Get() == this) return true;
  // Only the depth of nesting has to agree, not the classes of the levels: a record with two
  // levels is never similar to one with a single level.
  if (!other || bool(_innerError) != bool(other->_innerError)) return false;
  if (_innerError) return _innerError->IsSimilar(other->_innerError);
  // A source that is gone matches nothing, so two records without a living source count as
  // different failures.
  return _errorSource.IsAlive() && _errorSource == other->_errorSource && HaveSameType(_ex, other->_ex);
}

void Error::BuildInfo(std::string& text) const {
  if (_innerError) _innerError->BuildInfo(text);
  text += _lines;
}

std::string Error::BuildMessage() const {
  std::exception_ptr ex = GetException();
  // The exception is written once, at the top; BuildInfo then adds only the lines of the levels.
  std::string text = fmt::format("EX: [{}] {}\n", rt::TypeNameOf(ex), rt::MessageOf(ex));
  BuildInfo(text);
  return text;
}

std::string Error::Print() const {
  std::string trace;
  // Only an rt::Exception carries a trace; for others it stays empty.
  rt::WithError<rt::Exception>(GetException(), [&](const rt::Exception& e) { trace = e.GetStackTrace(); });
  return fmt::format("{}\nEX: {}\n{}", ToString(), rt::MessageOf(GetException()), trace);
}

// The exception copies the text now, so instructions added to the record later do not show in its
// message.
ErrorEncounteredException Error::ToException() { return ErrorEncounteredException(this); }

void Error::Throw() { throw ToException(); }

InstructionError::InstructionError(Cause cause, const rt::Ref<Instruction>& instr)
    : Error(std::move(cause), instr.Get()) {
  AddInstruction(instr);
}

void InstructionError::AddInstruction(const rt::Ref<Instruction>& instr) {
  const std::string& name = instr->GetName();
  // Instructions further up join the same record instead of wrapping it. The first line starts
  // with "IN: ", later ones with four spaces, so the names line up.
  _lines += fmt::format("{}{}{}\n", _instrs.empty() ? "IN: " : "    ", instr->GetType().GetName(),
                        name.empty() ? "" : " (" + name + ")");
  _instrs.push_back(instr);
}

LogicUnitError::LogicUnitError(Cause cause, const rt::Ref<IBasicLogicUnit>& unit)
    : Error(std::move(cause), unit.GetObject(), DescribeUnit(unit)), _logicUnit(unit) {}

rt::Ref<IBasicLogicUnit> LogicUnitError::GetLogicUnit() const { return _logicUnit.Lock(); }

VarRefError::VarRefError(Cause cause, std::string name, const rt::Ref<IVariableReference>& varRef)
    : Error(std::move(cause), varRef.GetObject(), DescribeVariable(name, varRef)),
      _name(std::move(name)),
      _varRef(varRef) {}

ComponentError::ComponentError(std::exception_ptr ex, const rt::Ref<rt::Component>& component)
    : Error(std::move(ex), component.Get(), fmt::format("COMP: {}\n", component ? component->GetName() : "NULL")),
      _component(component) {}

rt::Ref<rt::Component> ComponentError::GetComponent() const { return _component.Lock(); }

}  // namespace Quillfox
