// Defines the references and the constant sources of all kinds and forms.
#include "scripting/quilox/variables/Definitions.h"

namespace Quillfox {

std::string NameOfKindClass(const char* pattern, const char* kind) {
  return "Quillfox::" + fmt::format(fmt::runtime(pattern), kind);
}

#define DEFINE_FORM(Name, T)      \
  QUILLFOX_DEFINE_VARIABLE(T)     \
  template class BasicRefType<T>; \
  QUILLFOX_REGISTER(BasicRefType<T>)
#define DEFINE_SIZED(T) template const rt::Type& SizedVariableReference<T>::StaticType();
#define DEFINE_KIND(Kind, T) QUILLFOX_FORMS(DEFINE_FORM, Kind, T)
#define DEFINE_SIZED_FORMS(Kind, T) \
  DEFINE_SIZED(rt::Ref<List<T>>)    \
  DEFINE_SIZED(rt::Ref<StringKeyMap##Kind>) DEFINE_SIZED(rt::Ref<StringKeyMap##Kind##List>)
QUILLFOX_KINDS(DEFINE_KIND)
QUILLFOX_FACTORY_KINDS(DEFINE_SIZED_FORMS)

}  // namespace Quillfox
