/*
 * Shortcuts that qualify a class name with the runtime's namespace and ask a temporary Owner
 * whether an object can own something or is destroyed.
 */
#pragma once
#include "sub-apps/frwk/objects/Owner.h"

namespace Ferrowick {

class FRWKUtil {
 public:
  static constexpr const char* Namespace = "Ferrowick";
  static std::string GetClassFullName(const std::string& name) { return std::string(Namespace) + "." + name; }

  // It can own something.
  static bool CheckSObject(const rt::Ref<rt::Object>& o) { return Owner(o).IsSupported(); }
  static bool CheckObjectDestroyed(const rt::Ref<rt::Object>& o) { return Owner(o).IsDestroyed(); }
};

}  // namespace Ferrowick
