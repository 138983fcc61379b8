/*
 * Runs the two phases in which an SObject ends, and the single one of SObjectInternal. Dispose
 * goes through PrepareDispose, and both pass their hooks to CallHooks, which guards them as a
 * group.
 */
#include "sub-apps/frwk/objects/SObject.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "sub-apps/frwk/objects/Owner.h"
#include "sub-apps/frwk/objects/SECSLimiter.h"

namespace Ferrowick {

Owner::Owner(rt::Ref<rt::Object> object) : _object(std::move(object)) {
  _destroyable = rt::Cast<Kestrum::Brio::IDestroyable>(_object).Get();
  if (!_destroyable) _sObject = rt::Cast<ISObject>(_object).Get();
}

SObject::SObject() : __instanceId__(SECSLimiter::GetInstanceID()) {}

void SObject::PrepareDispose() {
  if (_didPrepareDispose) return;
  // Keeps the object alive should a hook drop the last reference to it.
  rt::Ref<SObject> self(this);
  CallPrepareHooks();
}

void SObject::Dispose() {
  if (_destroyed) return;
  rt::Ref<SObject> self(this);
  rt::Guarded([&] { PrepareDispose(); });
  // A prepare hook may have ended it.
  if (!_destroyed) CallDisposeHooks();
}

void SObject::CallPrepareHooks() {
  // Set before the hooks run, so a hook that calls PrepareDispose or Dispose does not start this
  // phase again.
  _didPrepareDispose = true;
  CallHooks({&SObject::BeforeOnPrepareDispose, &SObject::OnPrepareDispose, &SObject::AfterOnPrepareDispose});
}

void SObject::CallDisposeHooks() {
  _destroyed = true;
  CallHooks({&SObject::BeforeOnDispose, &SObject::OnDispose, &SObject::AfterOnDispose});
}

void SObject::CallHooks(Hooks hooks) {
  rt::Guarded([&] {
    // A throwing hook skips the later ones of its phase, but Dispose still goes on to the next
    // phase.
    for (auto hook : hooks) (this->*hook)();
  });
}

void SObjectInternal::Dispose() {
  rt::Ref<SObjectInternal> self(this);
  _destroyed = true;
  rt::Guarded([&] { OnDispose(); });
}

RT_CLASS(ISObject, RT_BASES(rt::IDisposable));
RT_CLASS(SObject, RT_BASES(ISObject));
RT_CLASS(SObjectInternal, RT_BASES(ISObject));

}  // namespace Ferrowick
