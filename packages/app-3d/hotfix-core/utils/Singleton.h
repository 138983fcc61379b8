#pragma once
#include <mutex>

#include "engine/core/Object.h"

namespace Hotfix::Core {

// The one object of a class, made when it is first asked for: class Purse : public Singleton<Purse> { RT_OBJECT(Purse)
// }. The game destroys it at its end.
template <class T>
class Singleton : public rt::Object {
 public:
  static rt::Ref<T> GetInstance() {
    std::lock_guard guard(_syslock);
    if (_instance.IsNull()) _instance = rt::New<T>();
    return _instance;
  }
  static void Destroy() {
    std::lock_guard guard(_syslock);
    _instance = nullptr;
  }

 private:
  static inline std::recursive_mutex _syslock;
  static inline rt::Ref<T> _instance;
};

}  // namespace Hotfix::Core
