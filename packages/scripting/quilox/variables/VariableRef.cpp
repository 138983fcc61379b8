// Defines the references and the constant sources of the plain kinds and their forms.
#include "scripting/quilox/variables/VariableDefinition.h"

namespace Quillfox {

std::string NameOfKindClass(const char* pattern, const char* kind) {
  return "Quillfox::" + fmt::format(fmt::runtime(pattern), kind);
}

QUILLFOX_PLAIN_KINDS(DEFINE_KIND)
QUILLFOX_PLAIN_KINDS(DEFINE_SIZED_FORMS)

}  // namespace Quillfox
