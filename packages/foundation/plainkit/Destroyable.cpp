/*
 * Registers the destroyable types with their bases and defines the validity test, which treats
 * null like a destroyed owner.
 */
#include "foundation/plainkit/Destroyable.h"

#include "engine/core/Describe.h"

namespace Plainkit {

bool IsValid(const rt::Ref<IDestroyable>& obj) { return !obj.IsNull() && !obj->GetDestroyed(); }

RT_CLASS(IDestroyable, RT_BASES(rt::IDisposable));
RT_CLASS(Destroyable, RT_BASES(IDestroyable));
RT_CLASS(SimpleDestroyable, RT_BASES(Destroyable));

}  // namespace Plainkit
