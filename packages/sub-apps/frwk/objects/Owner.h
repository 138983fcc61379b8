#pragma once
#include "foundation/ks-brio/IDestroyable.h"
#include "sub-apps/frwk/objects/ISObject.h"

namespace Ferrowick {

// Whom a handler, a routine or a listener belongs to: it is dropped once its owner is destroyed. Owners are objects of
// this runtime or Kestrum::Brio's destroyables; everything else, and nothing at all, counts as destroyed.
class Owner {
 public:
  Owner() = default;
  explicit Owner(rt::Ref<rt::Object> object);

  bool IsSupported() const { return _destroyable || _sObject; }
  bool IsDestroyed() const {
    if (_destroyable) return _destroyable->GetDestroyed();
    return !_sObject || _sObject->GetDestroyed();
  }
  const rt::Ref<rt::Object>& GetObject() const { return _object; }

 private:
  rt::Ref<rt::Object> _object;
  // The same object, looked up once: owners are asked in every frame.
  Kestrum::Brio::IDestroyable* _destroyable = nullptr;
  ISObject* _sObject = nullptr;
};

class FRWKUtil {
 public:
  static constexpr const char* Namespace = "Ferrowick";
  static std::string GetClassFullName(const std::string& name) { return std::string(Namespace) + "." + name; }

  // It can own something.
  static bool CheckSObject(const rt::Ref<rt::Object>& o) { return Owner(o).IsSupported(); }
  static bool CheckObjectDestroyed(const rt::Ref<rt::Object>& o) { return Owner(o).IsDestroyed(); }
};

}  // namespace Ferrowick
