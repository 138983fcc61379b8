#include "scripting/quilox/core/errors/Exceptions.h"

#include <fmt/format.h>

#include "engine/core/text/Text.h"

namespace Quillfox {
namespace {

std::string NamesOf(const InvalidStateException::States& states) {
  std::vector<std::string> names;
  for (InstructionState state : states) names.push_back(rt::EnumName(state));
  return rt::Join(", ", names);
}

}  // namespace

InvalidStateException::InvalidStateException(InstructionState problemState, States supportedStates,
                                             std::string_view message, std::exception_ptr inner)
    : Exception(fmt::format("{}\nProblemState: {}\nSupportedState(s): {}", message, rt::EnumName(problemState),
                            NamesOf(supportedStates)),
                std::move(inner)),
      _problemState(problemState),
      _supportedStates(std::move(supportedStates)) {}

TypeNotMatchException::TypeNotMatchException(const rt::Type& expectedType, const rt::Type& actualType,
                                             std::string_view message)
    : Exception(fmt::format("Expected Type: {}\nActual Type： {}\n{}", expectedType.GetFullName(),
                            actualType.GetFullName(), message)),
      _expectedType(&expectedType),
      _actualType(&actualType) {}

WrongInheritanceException::WrongInheritanceException(const rt::Type& problemType, const rt::Type& targetType,
                                                     std::string_view message, std::exception_ptr inner)
    : Exception(fmt::format("{}\n{} must inherit/implement Type: {}", message, problemType.GetFullName(),
                            targetType.GetFullName()),
                std::move(inner)),
      _problemType(&problemType),
      _targetType(&targetType) {}

}  // namespace Quillfox
