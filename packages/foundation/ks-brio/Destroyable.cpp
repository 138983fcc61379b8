/*
 * Registers both owner types, each with its base, for lookup at run time.
 */
#include "foundation/ks-brio/Destroyable.h"

#include "engine/core/Describe.h"

namespace Kestrum::Brio {

RT_CLASS(Destroyable, RT_BASES(IDestroyable));
RT_CLASS(SimpleDestroyable, RT_BASES(Destroyable));

}  // namespace Kestrum::Brio
