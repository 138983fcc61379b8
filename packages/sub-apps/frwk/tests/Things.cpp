/*
 * Describes the test scenes and the component to the engine's type system, strength as a hidden
 * field.
 */
#include "sub-apps/frwk/tests/Things.h"

#include "engine/core/Describe.h"

namespace frwk_tests {

RT_CLASS(Probe, RT_BASES(Ferrowick::SGComp<std::string>), RT_FIELD(strength).Hidden());
RT_CLASS(Hall, RT_BASES(Ferrowick::SScene));
RT_CLASS(Garden, RT_BASES(Hall));
RT_CLASS(Attic, RT_BASES(Hall));

}  // namespace frwk_tests
