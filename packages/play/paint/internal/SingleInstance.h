#pragma once
#include "engine/core/Object.h"
#include "engine/core/StateReset.h"

namespace Kestrum::Nimbo::Paint {

// Holds the one manager of a class, from its first use until it is destroyed. Only .cpp files use it: in a game, which
// is unloaded, the reset would leave a dangling pointer.
template <class T>
class SingleInstance {
 public:
  static rt::Ref<T> Get() {
    static const rt::StateReset reset([] { _instance = nullptr; });
    if (!_instance) _instance = rt::New<T>();
    return _instance;
  }
  // A manager that is destroyed a second time leaves its successor alone.
  static void Forget(const rt::Ref<T>& manager) {
    if (_instance == manager) _instance = nullptr;
  }

 private:
  static inline rt::Ref<T> _instance;
};

}  // namespace Kestrum::Nimbo::Paint
