/*
 * Finds out once which interface tells of an object's end, trying IDestroyable before ISObject.
 */
#include "sub-apps/frwk/objects/Owner.h"

#include "engine/core/Type.h"

namespace Ferrowick {

Owner::Owner(rt::Ref<rt::Object> object) : _object(std::move(object)) {
  _destroyable = rt::Cast<Kestrum::Brio::IDestroyable>(_object).Get();
  if (!_destroyable) _sObject = rt::Cast<ISObject>(_object).Get();
}

}  // namespace Ferrowick
