#pragma once
#include <atomic>
#include <cstring>
#include <utility>

#include "engine/core/Module.h"
#include "engine/core/Type.h"

namespace rt {

template <class Signature>
class Delegate;

namespace detail {

struct ModuleBinding;

// What all delegates share. Identity is the function and the address that it is called on.
class DelegateBase {
 public:
  DelegateBase() = default;
  DelegateBase(const DelegateBase& other) : _own(other._own), _shared(other._shared) { Hold(); }
  DelegateBase(DelegateBase&& other) noexcept
      : _own(std::exchange(other._own, Binding())), _shared(std::exchange(other._shared, nullptr)) {}
  ~DelegateBase() { Release(); }
  DelegateBase& operator=(DelegateBase other) noexcept {
    std::swap(_own, other._own);
    std::swap(_shared, other._shared);
    return *this;
  }

  // There is something to call. False again once the code was unloaded; a call then does nothing.
  explicit operator bool() const { return GetBinding().call; }
  // A call would do nothing: the delegate is null, or what it called is gone.
  bool IsSilent() const {
    const Binding& binding = GetBinding();
    return !binding.call || (binding.hold == Kind::Weak && binding.counts->strong.load(std::memory_order_relaxed) == 0);
  }
  // Tells whether the delegate was never set. A delegate whose target is gone is not null.
  bool IsNull() const { return !_shared && !_own.call; }
  bool operator==(const DelegateBase& other) const;
  size_t GetHashCode() const;
  // The object that the function is called on; none for free functions and lambdas, or once it is gone.
  Ref<Object> GetTarget() const;
  // The module that the delegate goes with: that of the code, or of the target's class.
  Module& GetModule() const;

 protected:
  enum class Kind : uint64_t { None, Strong, Weak, Closure };  // as wide as the rest: no unset bytes are copied
  struct Binding {
    void (*call)() = nullptr;
    void* self = nullptr;
    std::byte function[16] = {};
    Object* object = nullptr;
    Counts* counts = nullptr;
    Kind hold = Kind::None;

    void Hold();
    void Release();
  };
  // Keeps the target through a call.
  class Keeper {
   public:
    explicit Keeper(const Binding& binding) {
      if (binding.hold != Kind::None) Keep(binding);
    }
    ~Keeper() {
      if (_object) ReleaseStrong(_object);
    }
    Keeper(const Keeper&) = delete;
    bool IsGone() const { return _gone; }

   private:
    void Keep(const Binding& binding);
    Object* _object = nullptr;
    bool _gone = false;
  };

  template <class F>
  void Bind(F function, void* self, Object* target, Kind hold, void (*call)(), const void* code) {
    static_assert(sizeof function <= sizeof _own.function);
    std::memcpy(_own.function, &function, sizeof function);
    _own.self = self;
    _own.object = target;
    _own.call = call;
    _own.hold = hold;
    _own.Hold();
    Assign(code);
  }
  const Binding& GetBinding() const;
  // What this delegate alone keeps callable; null where it does not, or where a module may be unloaded meanwhile.
  const Binding* GetKept() const { return _own.call && _own.hold != Kind::Weak ? &_own : nullptr; }

 private:
  friend class ::rt::Module;
  friend struct ModuleBinding;
  // Hands the binding to the code module that it refers to, if there is one.
  void Assign(const void* code);
  void Hold();
  void Release();
  // Takes one binding away from a module; false when none is left.
  static bool CutOne(Module& module, Binding& cut);

  Binding _own;
  ModuleBinding* _shared = nullptr;
};

// A binding that refers to a code module. All copies of the delegate share it, and the module knows it: nobody else
// holds an address of the module, which can therefore go at any time.
struct ModuleBinding : DelegateBase::Binding {
  std::atomic<uint32_t> uses{1};
  Module* module = nullptr;
};

inline const DelegateBase::Binding& DelegateBase::GetBinding() const { return _shared ? *_shared : _own; }

// A lambda with captures lives in an object of its own: copies of the delegate share it and stay equal.
class ClosureBase : public Object {
  RT_LOCAL_OBJECT(ClosureBase)
};
template <class F>
class Closure : public ClosureBase {
 public:
  using RtSelf = Closure;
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
  // So that a call may choose between overloads that take callbacks with and without arguments.
  template <class M, class T>
  static constexpr bool Fits = std::is_member_function_pointer_v<M> && std::is_invocable_r_v<R, M, T*, A...>;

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
  template <class T, class C, class F>
    requires Fits<F C::*, T>
  Delegate(T* target, F C::*method) {
    BindMethod<C>(target, method, Kind::Strong);
  }
  template <class T, class C, class F>
    requires Fits<F C::*, T>
  Delegate(const Ref<T>& target, F C::*method) {
    BindMethod<C>(target.Get(), method, Kind::Strong);
  }
  template <class T, class C, class F>
    requires Fits<F C::*, T>
  Delegate(const WeakRef<T>& target, F C::*method) {
    BindMethod<C>(target.Lock().Get(), method, Kind::Weak);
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

  // Once the weakly held target or the code is gone nothing is called, and the result is R's default.
  R operator()(A... args) const {
    const Binding& binding = GetBinding();
    if (!binding.call) [[unlikely]] {
      if (IsNull()) detail::ThrowNullReference();
      return R();
    }
    // The function may drop this very delegate, and its target with it.
    Keeper keeper(binding);
    return keeper.IsGone() ? R() : CallOn(binding, std::forward<A>(args)...);
  }
  // The same, several times faster, for callers who keep this delegate until the call has returned.
  R CallKept(A... args) const {
    const Binding* kept = GetKept();
    return kept ? CallOn(*kept, std::forward<A>(args)...) : (*this)(std::forward<A>(args)...);
  }

 private:
  static R CallOn(const Binding& binding, A... args) {
    return reinterpret_cast<Call>(binding.call)(binding.self, binding.function, std::forward<A>(args)...);
  }
  template <class F>
  static F Read(const std::byte* bytes) {
    F function;
    std::memcpy(&function, bytes, sizeof function);
    return function;
  }
  // Called as the class that declares the method: a base and a derived class then make equal delegates.
  template <class C, class M>
  void BindMethod(C* target, M method, Kind hold) {
    if (!target) detail::ThrowNullReference();
    Call call = [](void* self, const std::byte* bytes, A... args) -> R {
      return (static_cast<C*>(self)->*Read<M>(bytes))(std::forward<A>(args)...);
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
