/*
 * Describes both probe classes to reflection and marks EarlyProbe with the execution order -100.
 */
#include "engine/scene/tests/Probe.h"

#include "engine/core/Describe.h"

namespace scene_tests {

RT_CLASS(Probe, RT_BASES(rt::Behaviour), RT_FIELD(label), RT_FIELD(failsIn), RT_FIELD(actsIn));
RT_CLASS(EarlyProbe, RT_BASES(Probe), RT_MARK(rt::ExecutionOrder, "-100"));

}  // namespace scene_tests
