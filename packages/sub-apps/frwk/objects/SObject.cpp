#include "sub-apps/frwk/objects/SObject.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "sub-apps/frwk/objects/SECSLimiter.h"

namespace Ferrowick {

SObject::SObject() : __instanceId__(SECSLimiter::GetInstanceID()) {}

void SObject::PrepareDispose() {
  if (_didPrepareDispose) return;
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
  _didPrepareDispose = true;
  rt::Guarded([&] {
    BeforeOnPrepareDispose();
    OnPrepareDispose();
    AfterOnPrepareDispose();
  });
}

void SObject::CallDisposeHooks() {
  _destroyed = true;
  rt::Guarded([&] {
    BeforeOnDispose();
    OnDispose();
    AfterOnDispose();
  });
}

void SObjectInternal::Dispose() {
  rt::Ref<SObjectInternal> self(this);
  _destroyed = true;
  rt::Guarded([&] { OnDispose(); });
}

}  // namespace Ferrowick

RT_CLASS(Ferrowick::ISObject, RT_BASES(rt::IDisposable));
RT_CLASS(Ferrowick::SObject, RT_BASES(Ferrowick::ISObject));
RT_CLASS(Ferrowick::SObjectInternal, RT_BASES(Ferrowick::ISObject));
