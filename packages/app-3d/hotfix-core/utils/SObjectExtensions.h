#pragma once
#include "app-3d/hotfix-core/AppCore.h"

namespace Hotfix::Core {

class SObjectExtensions {
 public:
  // An owner for listeners, which leave once the object is destroyed or the game ends.
  static rt::Ref<Kestrum::Brio::IDestroyable> AsDestroyable(const rt::Ref<Ferrowick::ISObject>& object) {
    return AppCore::GetManagedDestroyablePool()->CreateDestoryable(object);
  }
};

}  // namespace Hotfix::Core
