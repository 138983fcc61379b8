#include "foundation/plainkit/Destroyable.h"

#include "engine/core/Describe.h"

namespace Plainkit {

RT_CLASS(Destroyable, RT_BASES(IDestroyable));
RT_CLASS(SimpleDestroyable, RT_BASES(Destroyable));

}  // namespace Plainkit
