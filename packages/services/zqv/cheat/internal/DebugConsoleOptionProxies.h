/*
 * Wraps a cheat entry as an object with one method to call or one typed property to read and
 * write. Both proxies share ownership of their entry, so it lives as long as they do.
 */
#pragma once
#include "engine/core/Describe.h"
#include "services/zqv/cheat/Cheat.h"

namespace ZQV::Impl::Cheat {

// What the debug console works on, by description: a button's method and a field's property.
class DebugConsoleOptionMethodProxy : public rt::Object {
  RT_OBJECT(DebugConsoleOptionMethodProxy)
  explicit DebugConsoleOptionMethodProxy(rt::Ref<::ZQV::Cheat::Entry> entry) : _entry(std::move(entry)) {}
  void Invoke() { _entry->Press(); }

 private:
  const rt::Ref<::ZQV::Cheat::Entry> _entry;
};

template <class T>
class DebugConsoleOptionPropertyProxy : public rt::Object {
 public:
  explicit DebugConsoleOptionPropertyProxy(rt::Ref<::ZQV::Cheat::Entry> entry) : _entry(std::move(entry)) {}
  T GetTarget() const { return _entry->Value.GetOr(T()); }
  void SetTarget(T value) {
    // Only a real change reaches the entry: typing 7 twice calls Change once.
    if (_entry->Value != rt::Box(value)) _entry->Change(value);
  }
  RT_TEMPLATE_OBJECT(DebugConsoleOptionPropertyProxy, RT_PROPERTY(Target))

 private:
  const rt::Ref<::ZQV::Cheat::Entry> _entry;
};

}  // namespace ZQV::Impl::Cheat
