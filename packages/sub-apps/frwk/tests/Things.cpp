#include "sub-apps/frwk/tests/Things.h"

#include "engine/core/Describe.h"

RT_CLASS(frwk_tests::Probe, RT_BASES(Ferrowick::SGComp<std::string>), RT_FIELD(strength).Hidden());
RT_CLASS(frwk_tests::Hall, RT_BASES(Ferrowick::SScene));
RT_CLASS(frwk_tests::Garden, RT_BASES(frwk_tests::Hall));
RT_CLASS(frwk_tests::Attic, RT_BASES(frwk_tests::Hall));
