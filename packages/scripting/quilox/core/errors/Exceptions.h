#pragma once
#include <vector>

#include "engine/core/Exception.h"
#include "scripting/quilox/core/InstructionState.h"

namespace Quillfox {

// An instruction was asked for something that its state does not allow.
class InvalidStateException : public rt::Exception {
 public:
  using States = std::vector<InstructionState>;
  InvalidStateException(InstructionState problemState, States supportedStates, std::string_view message = {},
                        std::exception_ptr inner = nullptr);
  std::string_view GetTypeName() const override { return "InvalidStateException"; }
  InstructionState GetProblemState() const { return _problemState; }
  const States& GetSupportedStates() const { return _supportedStates; }

 private:
  InstructionState _problemState;
  States _supportedStates;
};

class TypeNotMatchException : public rt::Exception {
 public:
  TypeNotMatchException(const rt::Type& expectedType, const rt::Type& actualType, std::string_view message = {});
  std::string_view GetTypeName() const override { return "TypeNotMatchException"; }
  const rt::Type& GetExpectedType() const { return *_expectedType; }
  const rt::Type& GetActualType() const { return *_actualType; }

 private:
  const rt::Type* _expectedType;
  const rt::Type* _actualType;
};

// The problem type does not derive from the target type, as it must.
class WrongInheritanceException : public rt::Exception {
 public:
  WrongInheritanceException(const rt::Type& problemType, const rt::Type& targetType, std::string_view message = {},
                            std::exception_ptr inner = nullptr);
  std::string_view GetTypeName() const override { return "WrongInheritanceException"; }
  const rt::Type& GetProblemType() const { return *_problemType; }
  const rt::Type& GetTargetType() const { return *_targetType; }

 private:
  const rt::Type* _problemType;
  const rt::Type* _targetType;
};

}  // namespace Quillfox
