#include "engine/scene/tests/Probe.h"

#include "engine/core/Describe.h"

RT_CLASS(scene_tests::Probe, RT_BASES(rt::Behaviour), RT_FIELD(label), RT_FIELD(failsIn), RT_FIELD(actsIn));
RT_CLASS(scene_tests::EarlyProbe, RT_BASES(scene_tests::Probe), RT_MARK(rt::ExecutionOrder, "-100"));
