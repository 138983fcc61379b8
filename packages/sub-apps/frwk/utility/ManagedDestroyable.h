#pragma once
#include "foundation/ks-brio/Destroyable.h"
#include "sub-apps/frwk/objects/ISObject.h"

namespace Ferrowick {

// Lets an object of this runtime own listeners of Kestrum::Brio's events: it counts as destroyed once that object is,
// or when it has ended itself.
class ManagedDestroyableObject : public Kestrum::Brio::Destroyable {
  RT_OBJECT(ManagedDestroyableObject)
 public:
  explicit ManagedDestroyableObject(rt::Ref<ISObject> refObj) : _refObj(std::move(refObj)) {}
  bool GetDestroyed() const override { return _refObj.IsNull() || _refObj->GetDestroyed(); }

 protected:
  void OnDispose() override { _refObj = nullptr; }

 private:
  rt::Ref<ISObject> _refObj;
};

// Ends together what it has made.
class ManagedDestroyablePool : public rt::Object {
  RT_OBJECT(ManagedDestroyablePool)
 public:
  rt::Ref<Kestrum::Brio::IDestroyable> CreateDestoryable(const rt::Ref<ISObject>& refObj);
  void Dispose();

 private:
  std::vector<rt::Ref<ManagedDestroyableObject>> _objs;
};

}  // namespace Ferrowick
