/*
 * Makes destroyables for owner objects and keeps them so that one Dispose ends them all.
 */
#include "sub-apps/frwk/utility/ManagedDestroyable.h"

#include "engine/core/Describe.h"

namespace Ferrowick {

rt::Ref<Kestrum::Brio::IDestroyable> ManagedDestroyablePool::CreateDestoryable(const rt::Ref<ISObject>& refObj) {
  return _objs.emplace_back(rt::New<ManagedDestroyableObject>(refObj));
}

void ManagedDestroyablePool::Dispose() {
  // The index and the copied reference hold even if a Dispose adds to the list.
  for (size_t i = 0; i < _objs.size(); ++i) rt::Ref(_objs[i])->Dispose();
  _objs.clear();
}

RT_CLASS(ManagedDestroyableObject, RT_BASES(Kestrum::Brio::Destroyable));
RT_CLASS(ManagedDestroyablePool);

}  // namespace Ferrowick
