/*
 * Answers whether an owner is still usable, with null counting as no, and registers its interface.
 */
#include "foundation/ks-brio/IDestroyable.h"

#include "engine/core/Describe.h"

namespace Kestrum::Brio {

bool IsValid(const rt::Ref<IDestroyable>& obj) { return !obj.IsNull() && !obj->GetDestroyed(); }

RT_CLASS(IDestroyable, RT_BASES(rt::IDisposable));

}  // namespace Kestrum::Brio
