/*
 * Answers which template a type is an instance of, and for which argument, by finding the one line
 * in its description that carries the GenericInstance tag.
 */
#include "scripting/quilox/variables/Generics.h"

namespace Quillfox {

const rt::Tag GenericInstance{"GenericInstance"};

namespace {

constexpr rt::Member kDefinitionLine = rt::Member().With(GenericInstance);

const rt::Member* FindGenericLine(const rt::Type& type) {
  // Looks at own members only, so a class derived from an instance isn't taken for one.
  for (const rt::Member& line : type.GetOwnMembers()) {
    if (line.Find(GenericInstance)) return &line;
  }
  return nullptr;
}

}  // namespace

GenericDefinition::GenericDefinition(const char* name, bool isInterface)
    : rt::Type({.name = name, .members = {&kDefinitionLine, 1}, .isAbstract = true, .isInterface = isInterface}) {}

const rt::Type* GetGenericDefinition(const rt::Type& type) {
  const rt::Member* line = FindGenericLine(type);
  // A definition's own line has the tag but no type, which tells it from an instance and makes it
  // return itself.
  return !line ? nullptr : line->type ? &line->type() : &type;
}

const rt::Type* GetGenericArgument(const rt::Type& type) {
  const rt::Member* line = FindGenericLine(type);
  return line && line->parameters ? &line->parameters[0]() : nullptr;
}

}  // namespace Quillfox
