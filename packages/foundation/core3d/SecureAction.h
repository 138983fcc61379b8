#pragma once
#include "engine/core/Log.h"
#include "engine/tasks/Threads.h"
#include "foundation/core3d/SecureActionUtils.h"

namespace Kestrum::Zaziv::Core3D {

// A callback that a game hands to a service which outlives it. It goes silent, for good, when the game's module is
// marked dead, its token is cancelled or its reference object is gone.
//
//   _onStep = SecureAction<int>::Create({this, &Hall::OnStep}, token);
//   _onStep->Invoke(5);                                                   does nothing once it is no longer valid
//   auto ask = SecureFunc<bool(std::string)>::Create(&IsKnown);           then gives the result's default
template <class Signature>
class SecureDelegate;

template <class... A>
using SecureAction = SecureDelegate<void(A...)>;
template <class Signature>
using SecureFunc = SecureDelegate<Signature>;

template <class R, class... A>
class SecureDelegate<R(A...)> : public rt::Object, public ISecureAction {
  using Callback = rt::Delegate<R(A...)>;
  static constexpr bool isFunction = !std::is_void_v<R>;
  // Actions with one argument are compared by identity, as any other object is.
  static constexpr bool hasOwnEquality = isFunction || sizeof...(A) != 1;

 public:
  RT_LOCAL_OBJECT(SecureDelegate, ISecureAction)

  static rt::Ref<SecureDelegate> Create(Callback callback, rt::CancelToken token = {}) {
    return Register(rt::New<SecureDelegate>(std::move(callback), std::move(token), nullptr));
  }
  // The reference object is not kept alive.
  static rt::Ref<SecureDelegate> Create(Callback callback, const rt::Ref<rt::Object>& reference)
    requires hasOwnEquality
  {
    return Register(rt::New<SecureDelegate>(std::move(callback), rt::CancelToken(), reference));
  }
  static rt::Ref<SecureDelegate> CreateWithRef(Callback callback, const rt::Ref<rt::Object>& reference)
    requires(!hasOwnEquality)
  {
    return Register(rt::New<SecureDelegate>(std::move(callback), rt::CancelToken(), reference));
  }
  ~SecureDelegate() override { m_Registration.Unregister(); }

  int32_t GetAssemblyHash() const override { return m_AssemblyHash; }
  // Actions are not asked whether their module is alive: one made after it was marked dead works until it is disposed.
  bool IsValid() const {
    if (!HasCallback() || (!m_TargetRef.IsNull() && !m_TargetRef.Lock())) return false;
    return !isFunction || SecureActionUtils::IsAlive(m_AssemblyHash);
  }

  R Invoke(A... args) {
    if (IsValid()) return m_Callback(std::forward<A>(args)...);
    Dispose();
    return R();
  }
  // What the callback throws is logged and goes no further.
  R SafeInvoke(A... args) {
    try {
      return Invoke(std::forward<A>(args)...);
    } catch (...) {
      rt::LogException(std::current_exception());
      return R();
    }
  }
  void Dispose() override { m_Callback = nullptr; }

  // Equal when both have the same callback and the same living reference object. Those made without one equal nothing,
  // not even themselves.
  bool operator==(const SecureDelegate& other) const {
    if constexpr (!hasOwnEquality) return this == &other;
    rt::Ref<rt::Object> reference = m_TargetRef.Lock();
    return HasCallback() && reference && other.HasCallback() && m_Callback == other.m_Callback &&
           reference == other.m_TargetRef.Lock();
  }
  bool Equals(const rt::Ref<rt::Object>& other) const {
    auto same = rt::Cast<SecureDelegate>(other);
    return same && *this == *same;
  }
  size_t GetHashCode() const {
    if constexpr (!hasOwnEquality) return std::hash<const void*>()(this);
    size_t hash = HasCallback() ? m_Callback.GetHashCode() : 0;
    rt::Ref<rt::Object> reference = m_TargetRef.Lock();
    return reference ? hash ^ std::hash<rt::Ref<rt::Object>>()(reference) : hash;
  }

 private:
  template <class T, class... B>
  friend rt::Ref<T> rt::New(B&&...);
  SecureDelegate(Callback callback, rt::CancelToken token, const rt::Ref<rt::Object>& reference)
      : m_AssemblyHash(callback.GetModule().GetHash()),
        m_Callback(std::move(callback)),
        m_Token(std::move(token)),
        m_TargetRef(reference) {
    if (m_Callback.IsNull()) throw rt::ArgumentNullException(isFunction ? "func" : "action");
    if (m_Token.CanBeCancelled()) m_Registration = m_Token.Register({rt::WeakRef(this), &SecureDelegate::OnCancelled});
  }
  static rt::Ref<SecureDelegate> Register(rt::Ref<SecureDelegate> created) {
    SecureActionUtils::Add(created->m_AssemblyHash, created);
    return created;
  }

  bool HasCallback() const { return m_Callback && !m_Token.IsCancelled(); }
  // Any thread may cancel, but what the callback holds is of the main thread.
  void OnCancelled() {
    if (rt::IsMainThread())
      Dispose();
    else
      rt::PostToMainThread({rt::WeakRef(this), &SecureDelegate::Dispose});
  }

  const int32_t m_AssemblyHash;
  Callback m_Callback;
  const rt::CancelToken m_Token;
  const rt::WeakRef<rt::Object> m_TargetRef;
  rt::CancelRegistration m_Registration;
};

}  // namespace Kestrum::Zaziv::Core3D
