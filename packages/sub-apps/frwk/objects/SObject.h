#pragma once
#include <functional>

#include "sub-apps/frwk/objects/ISObject.h"

namespace Ferrowick {

// An object that ends in two phases, each once: first its activity stops while everything around it still exists, then
// it is torn down. What the hooks throw is logged.
class SObject : public rt::Object, public virtual ISObject {
  RT_OBJECT(SObject)
 public:
  // Running numbers for all objects of the process.
  const int32_t __instanceId__;

  bool GetDestroyed() const override { return _destroyed; }
  // Prepares first, if that has not happened yet.
  void Dispose() override;
  virtual void PrepareDispose();

 protected:
  SObject();
  virtual void BeforeOnPrepareDispose() {}
  virtual void OnPrepareDispose() {}
  virtual void AfterOnPrepareDispose() {}
  virtual void BeforeOnDispose() {}
  virtual void AfterOnDispose() {}
  virtual void OnDispose() = 0;

  void CallPrepareHooks();
  void CallDisposeHooks();
  // Calls those of one phase. An error ends them.
  using Hooks = std::initializer_list<void (SObject::*)()>;
  virtual void CallHooks(Hooks hooks);

  bool _didPrepareDispose = false;

 private:
  bool _destroyed = false;
};

// Returns what `get` returns for the owner. Returns null without an owner.
template <class T, class Get>
auto FromOwner(const rt::Ref<T>& owner, Get get) {
  return owner.IsNull() ? nullptr : std::invoke(get, *owner);
}

// Asks a constructor not to put the new object into the current scene.
struct Unplaced {};

// The lighter kind, which ends in one phase. Dispose() runs OnDispose each time.
class SObjectInternal : public rt::Object, public virtual ISObject {
  RT_OBJECT(SObjectInternal)
 public:
  bool GetDestroyed() const override { return _destroyed; }
  void Dispose() override;

 protected:
  virtual void OnDispose() {}

 private:
  bool _destroyed = false;
};

}  // namespace Ferrowick
