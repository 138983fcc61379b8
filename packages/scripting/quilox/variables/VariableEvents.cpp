// Defines the typed change events of all kinds and forms.
#include "scripting/quilox/variables/EventDefinition.h"
#include "scripting/quilox/variables/Map.h"

namespace Quillfox {

#define DEFINE_FORM(Name, T) \
  template rt::Ref<Plainkit::SimpleEventOf<T>> VariableReferenceBaseOf<T>::GetOnValueChanged();
#define DEFINE_KIND(Kind, T) QUILLFOX_FORMS(DEFINE_FORM, Kind, T)
QUILLFOX_KINDS(DEFINE_KIND)

}  // namespace Quillfox
