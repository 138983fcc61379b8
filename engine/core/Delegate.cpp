#include "engine/core/Delegate.h"

namespace rt::detail {

void DelegateBase::Hold() {
  if (_hold == Kind::None) return;
  if (!_counts) _counts = _object->_counts;
  auto& count = _hold == Kind::Weak ? _counts->weak : _counts->strong;
  count.fetch_add(1, std::memory_order_relaxed);
}

void DelegateBase::Release() {
  if (_hold == Kind::None) return;
  if (_hold == Kind::Weak) ReleaseWeak(_counts);
  else ReleaseStrong(_object);
}

DelegateBase& DelegateBase::operator=(DelegateBase other) noexcept {
  char bytes[sizeof *this];
  std::memcpy(bytes, static_cast<void*>(this), sizeof bytes);
  std::memcpy(static_cast<void*>(this), static_cast<void*>(&other), sizeof bytes);
  std::memcpy(static_cast<void*>(&other), bytes, sizeof bytes);
  return *this;
}

bool DelegateBase::operator==(const DelegateBase& other) const {
  return _call == other._call && _self == other._self && std::memcmp(_function, other._function, sizeof _function) == 0;
}

size_t DelegateBase::GetHashCode() const {
  size_t first;
  std::memcpy(&first, _function, sizeof first);
  return (first * 31 + reinterpret_cast<size_t>(_self)) * 31 + reinterpret_cast<size_t>(_call);
}

bool DelegateBase::Keep(Ref<Object>& target) const {
  if (_hold == Kind::None) return true;
  if (_hold == Kind::Weak && !TryAddStrong(_counts)) return false;
  target = _object;
  if (_hold == Kind::Weak) ReleaseStrong(_object);
  return true;
}

Ref<Object> DelegateBase::GetTarget() const {
  Ref<Object> target;
  if (_hold == Kind::Strong || _hold == Kind::Weak) Keep(target);
  return target;
}

}  // namespace rt::detail
