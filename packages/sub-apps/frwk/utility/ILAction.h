#pragma once
#include "engine/core/Delegate.h"

namespace Ferrowick {

// Callbacks as objects, for places that take objects alone.
template <class... A>
class ILAction : public rt::Object {
 public:
  RT_LOCAL_OBJECT(ILAction)
  rt::Action<A...> target;

  explicit ILAction(rt::Action<A...> target) : target(std::move(target)) {}
  // Calls the callback, if there is one.
  void Invoke(A... args) const {
    if (target) target(std::forward<A>(args)...);
  }
};

// ILFunc<int(std::string)>
template <class Signature>
class ILFunc;
template <class R, class... A>
class ILFunc<R(A...)> : public rt::Object {
 public:
  RT_LOCAL_OBJECT(ILFunc)
  rt::Delegate<R(A...)> target;

  explicit ILFunc(rt::Delegate<R(A...)> target) : target(std::move(target)) {}
  // A NullReferenceException without a callback.
  R Invoke(A... args) const { return target(std::forward<A>(args)...); }
};

}  // namespace Ferrowick
