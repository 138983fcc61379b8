#pragma once
#include <variant>

#include "engine/core/Exception.h"
#include "scripting/quilox/core/Fwd.h"

namespace rt {
class Component;
}

namespace Quillfox {

class ErrorEncounteredException;

// One level of a failure in an authored script. Records wrap each other on the way up, and their text names the levels
// from the inside out:
//
//   EX: [NullReferenceException] no door
//   VAR: target, REF: BasicInt
//   IN: IN_OpenDoor (open it)
//   LU: SimpleLogicUnit (Hall,1a2b3c4d)
//   ROOT: World/Hall
//
// A record is kept by what it names, so it keeps none of these: it notes their names when it is made.
class Error : public rt::Object {
  RT_OBJECT(Error)
  // What a record is made of: the exception, where it arises, and on each further level the record from below.
  using Cause = std::variant<std::exception_ptr, rt::Ref<Error>>;

  const rt::Ref<Error>& GetInnerError() const { return _innerError; }
  const rt::WeakRef<rt::Object>& GetErrorSource() const { return _errorSource; }
  // Returns the exception of the innermost record.
  std::exception_ptr GetException() const;

  // Records are similar when they are nested alike and come from one living source with the same type of exception.
  virtual bool IsSimilar(const rt::Ref<Error>& other) const;

  std::string ToString() const override { return BuildMessage(); }
  // Returns the text, followed by the exception's message and trace.
  std::string Print() const;
  ErrorEncounteredException ToException();
  [[noreturn]] void Throw();

 protected:
  Error(Cause cause, rt::Object* errorSource, std::string lines = {});
  std::string BuildMessage() const;

  std::string _lines;  // of this level, each with its line break

 private:
  // Appends the lines of all levels.
  void BuildInfo(std::string& text) const;

  rt::Ref<Error> _innerError;
  rt::WeakRef<rt::Object> _errorSource;
  std::exception_ptr _ex;
};

// A record as an exception: its message is the record's text, its inner error the record's exception.
class ErrorEncounteredException : public rt::Exception {
 public:
  explicit ErrorEncounteredException(rt::Ref<Error> error)
      : Exception(error->ToString(), error->GetException()), _error(std::move(error)) {}
  std::string_view GetTypeName() const override { return "ErrorEncounteredException"; }
  const rt::Ref<Error>& GetError() const { return _error; }

 private:
  rt::Ref<Error> _error;
};

class InstructionError : public Error {
  RT_OBJECT(InstructionError)
  InstructionError(Cause cause, const rt::Ref<Instruction>& instr);
  void AddInstruction(const rt::Ref<Instruction>& instr);
  // Returns the instructions that the error has passed, beginning where it arose.
  const std::vector<rt::WeakRef<Instruction>>& GetInstructions() const { return _instrs; }

 private:
  std::vector<rt::WeakRef<Instruction>> _instrs;
};

class LogicUnitError : public Error {
  RT_OBJECT(LogicUnitError)
  LogicUnitError(Cause cause, const rt::Ref<IBasicLogicUnit>& unit);
  rt::Ref<IBasicLogicUnit> GetLogicUnit() const;

 private:
  rt::WeakRef<IBasicLogicUnit> _logicUnit;
};

class VarRefError : public Error {
  RT_OBJECT(VarRefError)
  VarRefError(Cause cause, std::string name, const rt::Ref<IVariableReference>& varRef);
  // Returns the name of the field that holds the variable.
  const std::string& GetName() const { return _name; }
  rt::Ref<IVariableReference> GetVarRef() const { return _varRef.Lock(); }

 private:
  std::string _name;
  rt::WeakRef<IVariableReference> _varRef;
};

class ComponentError : public Error {
  RT_OBJECT(ComponentError)
  ComponentError(std::exception_ptr ex, const rt::Ref<rt::Component>& component);
  rt::Ref<rt::Component> GetComponent() const;

 private:
  rt::WeakRef<rt::Component> _component;
};

// Returns what stands behind "ROOT: " in a record: the hierarchy path of a scene object or component, the full class
// name of another engine object, and "Null" for what is not alive.
std::string DescribeRoot(const rt::Ref<rt::EngineObject>& root);

}  // namespace Quillfox
