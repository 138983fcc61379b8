// Defines the references and the constant sources of the kinds that are objects, and of their forms.
#include "scripting/quilox/variables/VariableDefinition.h"

namespace Quillfox {

QUILLFOX_OBJECT_KINDS(DEFINE_KIND)
QUILLFOX_OBJECT_KINDS(DEFINE_SIZED_FORMS)
DEFINE_KIND(Gradient, rt::Ref<rt::Gradient>)

}  // namespace Quillfox
