#pragma once
#include "engine/core/Delegate.h"

namespace Kestrum::Framework::Base::Singleton {

namespace detail {
// Notes how to release a singleton, for the reset of all static state.
void RememberRelease(rt::Action<> release);
}  // namespace detail

// The base of plain objects of which there is one, made on first use. Main thread only.
//
//   class Loader : public Singleton<Loader> { RT_OBJECT(Loader) void Dispose() override; };
template <class T>
class Singleton : public rt::Object {
 public:
  static rt::Ref<T> GetInstance() {
    if (m_instance) return m_instance;
    rt::Ref<T> instance = m_instance = rt::New<T>();
    detail::RememberRelease(&Release);
    static_cast<Singleton&>(*instance).Init();
    return instance;
  }
  static bool HasInstance() { return bool(m_instance); }
  // Forgets the instance without disposing it.
  static void Release() { m_instance = nullptr; }

  virtual bool Init() { return true; }
  virtual void Dispose() = 0;

 private:
  static inline rt::Ref<T> m_instance;
};

}  // namespace Kestrum::Framework::Base::Singleton
