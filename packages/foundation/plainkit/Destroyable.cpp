#include "foundation/plainkit/Destroyable.h"

#include "engine/core/Describe.h"

RT_CLASS(Plainkit::Destroyable, RT_BASES(Plainkit::IDestroyable));
RT_CLASS(Plainkit::SimpleDestroyable, RT_BASES(Plainkit::Destroyable));
