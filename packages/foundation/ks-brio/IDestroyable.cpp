#include "foundation/ks-brio/IDestroyable.h"

#include "engine/core/Describe.h"

namespace Kestrum::Brio {

bool IsValid(const rt::Ref<IDestroyable>& obj) { return !obj.IsNull() && !obj->GetDestroyed(); }

}  // namespace Kestrum::Brio

RT_CLASS(Kestrum::Brio::IDestroyable, RT_BASES(rt::IDisposable));
