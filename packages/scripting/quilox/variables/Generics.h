#pragma once
#include "scripting/quilox/variables/ValueKinds.h"

namespace Quillfox {

// Stands for a class template at run time, so that its instances can be asked for their type argument. An instance says
// in its description what it is an instance of:
//
//   const rt::Type& Randomizers() { static const GenericDefinition type("Game::Randomizer"); return type; }
//   RT_TEMPLATE_OBJECT(Randomizer, InstanceOf<T>(&Randomizers), RT_FIELD(min), RT_FIELD(max))
class GenericDefinition : public rt::Type {
 public:
  explicit GenericDefinition(const char* name, bool isInterface = false);
};

extern const rt::Tag GenericInstance;

template <class T>
inline constexpr rt::TypeFn kTypeArgument = &ValueTypeOf<T>;

template <class T>
constexpr rt::Member InstanceOf(rt::TypeFn definition) {
  rt::Member line = rt::Member().With(GenericInstance);
  line.type = definition;
  line.parameters = &kTypeArgument<T>;
  line.parameterCount = 1;
  return line;
}

// Returns the definition of an instance, or the definition itself; null for other types, also for derived ones.
const rt::Type* GetGenericDefinition(const rt::Type& type);
// Returns the type argument of an instance; null for other types.
const rt::Type* GetGenericArgument(const rt::Type& type);

}  // namespace Quillfox
