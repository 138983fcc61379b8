/*
 * Manages what a delegate keeps alive and ties it to the module its code comes from. A binding
 * stays inside the delegate unless Assign finds an unloadable module behind it. It then moves into
 * a counted ModuleBinding that all copies share and the module lists. CutOne empties such a
 * binding, which silences all its copies at once.
 */
#include "engine/core/Delegate.h"

namespace rt::detail {

// Bindings into code modules are few and change hands rarely: one lock serves them all.
static std::mutex& ModuleLock() {
  // Never destroyed, so delegates in static objects can still be released while the program exits.
  static std::mutex* lock = new std::mutex;
  return *lock;
}

void DelegateBase::Binding::Hold() {
  if (hold == Kind::None) return;
  if (!counts) counts = object->_counts;
  (hold == Kind::Weak ? counts->weak : counts->strong).fetch_add(1, std::memory_order_relaxed);
}

void DelegateBase::Binding::Release() {
  if (hold == Kind::None) return;
  // Goes through `counts` alone, because a weakly held object may already be destroyed.
  if (hold == Kind::Weak) ReleaseWeak(counts);
  else ReleaseStrong(object);
}

void DelegateBase::Keeper::Keep(const Binding& binding) {
  if (binding.hold == Kind::Weak) {
    _gone = !TryAddStrong(binding.counts);
    if (_gone) return;
  } else {
    binding.counts->strong.fetch_add(1, std::memory_order_relaxed);
  }
  _object = binding.object;
}

void DelegateBase::Assign(const void* code) {
  Module* module = Module::FindUnloadable(reinterpret_cast<const void*>(_own.call));
  if (!module) module = Module::FindUnloadable(code);
  // An object begins with the address of its class's functions. Asking for its type is not allowed while it is made.
  if (!module && _own.object) module = Module::FindUnloadable(*reinterpret_cast<void**>(_own.object));
  if (!module) return;
  _shared = new ModuleBinding{std::exchange(_own, Binding())};
  _shared->module = module;
  std::lock_guard guard(ModuleLock());
  module->_bindings.insert(_shared);
}

void DelegateBase::Hold() {
  if (_shared) _shared->uses.fetch_add(1, std::memory_order_relaxed);
  else _own.Hold();
}

void DelegateBase::Release() {
  if (!_shared) return _own.Release();
  if (_shared->uses.fetch_sub(1, std::memory_order_acq_rel) != 1) return;
  {
    std::lock_guard guard(ModuleLock());
    if (_shared->module) _shared->module->_bindings.erase(_shared);
  }
  // Stays outside the lock: dropping the target can run a destructor that releases other
  // delegates, and these would lock the same non-recursive mutex again.
  _shared->Release();
  delete _shared;
}

bool DelegateBase::CutOne(Module& module, Binding& cut) {
  std::lock_guard guard(ModuleLock());
  if (module._bindings.empty()) return false;
  ModuleBinding* binding = *module._bindings.begin();
  module._bindings.erase(module._bindings.begin());
  binding->module = nullptr;
  // The caller takes over the hold and can drop it after the lock is free. `cut` must come in
  // empty, as its old content is overwritten without a release.
  cut = std::exchange(static_cast<Binding&>(*binding), Binding());
  return true;
}

bool DelegateBase::operator==(const DelegateBase& other) const {
  const Binding& a = GetBinding();
  const Binding& b = other.GetBinding();
  // The hold is left out, so a weak and a strong delegate for the same method and object are
  // equal.
  return a.call == b.call && a.self == b.self && std::memcmp(a.function, b.function, sizeof a.function) == 0;
}

size_t DelegateBase::GetHashCode() const {
  const Binding& binding = GetBinding();
  size_t function;
  // Takes only the first sizeof(size_t) of the 16 bytes; functions that differ further on collide,
  // and == tells them apart.
  std::memcpy(&function, binding.function, sizeof function);
  return (function * 31 + reinterpret_cast<size_t>(binding.self)) * 31 + reinterpret_cast<size_t>(binding.call);
}

Ref<Object> DelegateBase::GetTarget() const {
  const Binding& binding = GetBinding();
  if (binding.hold == Kind::None || binding.hold == Kind::Closure) return {};
  Keeper keeper(binding);
  return keeper.IsGone() ? nullptr : Ref<Object>(binding.object);
}

Module& DelegateBase::GetModule() const {
  return _shared && _shared->module ? *_shared->module : Module::Platform();
}

}  // namespace rt::detail
