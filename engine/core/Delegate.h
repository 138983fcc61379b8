#pragma once
#include <cstring>

#include "engine/core/Module.h"
#include "engine/core/Type.h"

namespace rt {

template <class Signature>
class Delegate;

namespace detail {

// What all delegates share. Identity is the function and the address that it is called on.
class DelegateBase {
 public:
  DelegateBase() = default;
  DelegateBase(const DelegateBase& other) : DelegateBase(other, Plain()) { Hold(); }
  DelegateBase(DelegateBase&& other) noexcept : DelegateBase(other, Plain()) {
    other._call = nullptr;
    other._hold = Kind::None;
  }
  ~DelegateBase() { Release(); }
  DelegateBase& operator=(DelegateBase other) noexcept;

  explicit operator bool() const { return _call; }
  bool operator==(const DelegateBase& other) const;
  size_t GetHashCode() const;
  // The object that the function is called on; none for free functions and lambdas, or once it is gone.
  Ref<Object> GetTarget() const;
  // The code that the function lies in.
  Module& GetModule() const { return _module ? *_module : Module::Platform(); }

 protected:
  enum class Kind : uint8_t { None, Strong, Weak, Closure };

  template <class F>
  void Bind(F function, void* self, Object* target, Kind hold, void (*call)(), const void* code) {
    static_assert(sizeof function <= sizeof _function);
    std::memcpy(_function, &function, sizeof function);
    _self = self;
    _object = target;
    _call = call;
    _module = &Module::OfCode(code);
    _hold = hold;
    Hold();
  }
  // Keeps the target through a call; false when it is gone.
  bool Keep(Ref<Object>& target) const;

  void (*_call)() = nullptr;
  void* _self = nullptr;
  std::byte _function[16] = {};

 private:
  struct Plain {};
  DelegateBase(const DelegateBase& other, Plain)
      : _call(other._call), _self(other._self), _object(other._object), _counts(other._counts), _module(other._module),
        _hold(other._hold) {
    std::memcpy(_function, other._function, sizeof _function);
  }
  void Hold();
  void Release();

  Object* _object = nullptr;
  Counts* _counts = nullptr;
  Module* _module = nullptr;
  Kind _hold = Kind::None;
};

// A lambda with captures lives in an object of its own: copies of the delegate share it and stay equal.
template <class F>
class Closure : public Object {
  RT_LOCAL_OBJECT(Closure)
  explicit Closure(F f) : function(std::move(f)) {}
  F function;
};

}  // namespace detail

// A function to call later, with identity: two delegates are equal when they call the same function on the same
// object. A null delegate is a value; calling it throws. Calling allocates nothing.
//
//   door->Subscribe({this, &Guard::OnOpen});                 keeps the guard alive
//   door->Subscribe({WeakRef(this), &Guard::OnOpen});        goes silent with its owner
//   door->Unsubscribe({this, &Guard::OnOpen});               an equal new one
//   door->Subscribe([count = 0]() mutable { ++count; });     each evaluation is an identity of its own
template <class R, class... A>
class Delegate<R(A...)> : public detail::DelegateBase {
  using Call = R (*)(void* self, const std::byte* function, A... args);

 public:
  Delegate() = default;
  Delegate(std::nullptr_t) {}
  Delegate(R (*function)(A...)) {
    if (!function) return;
    Call call = [](void*, const std::byte* bytes, A... args) -> R {
      return Read<R (*)(A...)>(bytes)(std::forward<A>(args)...);
    };
    Bind(function, nullptr, nullptr, Kind::None, reinterpret_cast<void (*)()>(call), reinterpret_cast<void*>(function));
  }
  template <class T, class M>
    requires std::is_member_function_pointer_v<M>
  Delegate(T* target, M method) {
    BindMethod(target, method, Kind::Strong);
  }
  template <class T, class M>
    requires std::is_member_function_pointer_v<M>
  Delegate(const Ref<T>& target, M method) {
    BindMethod(target.Get(), method, Kind::Strong);
  }
  template <class T, class M>
    requires std::is_member_function_pointer_v<M>
  Delegate(const WeakRef<T>& target, M method) {
    BindMethod(target.Lock().Get(), method, Kind::Weak);
  }
  // Lambdas, with and without captures.
  template <class F>
    requires(std::is_class_v<F> && !std::derived_from<F, detail::DelegateBase> && std::is_invocable_r_v<R, F&, A...>)
  Delegate(F function) {
    if constexpr (std::is_convertible_v<F, R (*)(A...)>) {
      *this = Delegate(static_cast<R (*)(A...)>(function));
    } else {
      using Closure = detail::Closure<F>;
      Ref<Closure> closure = New<Closure>(std::move(function));
      Call call = [](void* self, const std::byte*, A... args) -> R {
        return static_cast<Closure*>(self)->function(std::forward<A>(args)...);
      };
      auto code = reinterpret_cast<void (*)()>(call);
      Bind(nullptr, closure.Get(), closure.Get(), Kind::Closure, code, reinterpret_cast<void*>(call));
    }
  }

  // Once a weakly held target is gone nothing is called, and the result is R's default.
  R operator()(A... args) const {
    if (!_call) [[unlikely]]
      detail::ThrowNullReference();
    // The call works on copies: the function may drop this very delegate.
    Ref<Object> target;
    if (!Keep(target)) return R();
    std::byte function[sizeof _function];
    std::memcpy(function, _function, sizeof function);
    return reinterpret_cast<Call>(_call)(_self, function, std::forward<A>(args)...);
  }

 private:
  template <class F>
  static F Read(const std::byte* bytes) {
    F function;
    std::memcpy(&function, bytes, sizeof function);
    return function;
  }
  template <class T, class M>
  void BindMethod(T* target, M method, Kind hold) {
    if (!target) detail::ThrowNullReference();
    Call call = [](void* self, const std::byte* bytes, A... args) -> R {
      return (static_cast<T*>(self)->*Read<M>(bytes))(std::forward<A>(args)...);
    };
    Bind(method, target, ObjectOf(target), hold, reinterpret_cast<void (*)()>(call), reinterpret_cast<void*>(call));
  }
};

template <class... A>
using Action = Delegate<void(A...)>;

}  // namespace rt

template <class Signature>
struct std::hash<rt::Delegate<Signature>> {
  size_t operator()(const rt::Delegate<Signature>& delegate) const { return delegate.GetHashCode(); }
};
