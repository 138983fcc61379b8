#pragma once
#include <algorithm>
#include <vector>

#include "engine/core/Delegate.h"
#include "engine/core/Exception.h"

namespace Plainkit {

// The listener lists under both families of simple events, Plainkit's and Kestrum::Brio's, which differ in the owners
// that they know and in what a trigger inside a trigger does.
//
// A listener may be bound to an owner: it is called only while the owner is valid, and dropped by the first trigger
// that finds the owner destroyed. Changes asked for during a trigger wait for its end, additions before removals.
template <class IDestroyable, class... A>
class BasicSimpleEvent : public rt::Object {
 public:
  using TAct = rt::Action<A...>;

  // A listener that is added twice is called twice.
  void AddListener(TAct action) { Change({PendingMode::Add, nullptr, Checked(std::move(action))}); }
  void AddListener(rt::Ref<IDestroyable> destoryable, TAct action) {
    if (destoryable.IsNull()) throw rt::ArgumentNullException("destoryable");
    Change({PendingMode::Add, std::move(destoryable), Checked(std::move(action))});
  }
  // Takes away one occurrence among the listeners without owner and one of each owner's.
  void RemoveListener(TAct action) {
    if (action) Change({PendingMode::Remove, nullptr, std::move(action)});
  }
  // Takes away all that is bound to the owner.
  void RemoveListener(rt::Ref<IDestroyable> destroyable) {
    if (!destroyable.IsNull()) Change({PendingMode::Remove, std::move(destroyable), nullptr});
  }
  // During a trigger this also drops what that trigger has added so far.
  void RemoveAllListeners() {
    if (_depth > 0)
      _removingAll = true;
    else
      Clear();
  }

 protected:
  // How many triggers of this event are running.
  int GetDepth() const { return _depth; }

  void CallListeners(A&... args) {
    Pass pass{rt::Ref<BasicSimpleEvent>(this)};
    for (size_t i = 0; i < _listeners.size() && !_cleared; ++i) {
      if (Call(_listeners[i], args...) && _removingAll) break;
    }
    for (size_t i = 0; i < _owners.size(); ++i) {
      if (!IsValid(_owners[i].owner)) {
        _someGone = true;
        continue;
      }
      const std::vector<TAct>& listeners = _owners[i].listeners;
      for (size_t k = 0; k < listeners.size() && !_cleared; ++k) Call(listeners[k], args...);
    }
  }

 private:
  enum class PendingMode : uint8_t { Add, Remove };
  struct PendingListener {
    PendingMode pendingMode;
    rt::Ref<IDestroyable> refObj;
    TAct action;
  };
  struct OwnerListeners {
    rt::Ref<IDestroyable> owner;
    std::vector<TAct> listeners;  // never empty
  };
  // One running trigger. It keeps the event, which a listener may have held the last reference to.
  struct Pass {
    rt::Ref<BasicSimpleEvent> event;
    explicit Pass(rt::Ref<BasicSimpleEvent> of) : event(std::move(of)) { ++event->_depth; }
    ~Pass() { event->EndTrigger(); }
  };

  static TAct Checked(TAct action) {
    if (!action) throw rt::ArgumentNullException("action");
    return action;
  }

  // False when the listener failed.
  bool Call(const TAct& listener, A&... args) {
    _someGone |= listener.IsSilent();
    try {
      // The lists stay as they are until the trigger ends.
      listener.CallKept(args...);
      return true;
    } catch (...) {
      rt::LogException(std::current_exception());
      return false;
    }
  }

  void EndTrigger() {
    --_depth;
    if (_removingAll) {
      // The triggers around this one still walk the lists: they stop, and the last of them empties the lists.
      _removingAll = false;
      _cleared = true;
      std::vector<PendingListener>().swap(_pendingListeners);
    }
    if (_depth > 0) return;
    if (_cleared) Clear();
    if (_someGone) DropGone();
    if (!_pendingListeners.empty()) ApplyPending();
  }

  // Owners that are destroyed, and listeners whose target or code is.
  void DropGone() {
    _someGone = false;
    auto isSilent = [](const TAct& listener) { return listener.IsSilent(); };
    std::erase_if(_listeners, isSilent);
    for (OwnerListeners& group : _owners) std::erase_if(group.listeners, isSilent);
    DropOwners([](const OwnerListeners& group) { return group.listeners.empty() || !IsValid(group.owner); });
  }

  void ApplyPending() {
    std::vector<PendingListener> changes;
    changes.swap(_pendingListeners);
    for (PendingListener& change : changes) {
      if (change.pendingMode == PendingMode::Add) SafeAddListener(change.refObj, change.action);
    }
    for (PendingListener& change : changes) {
      if (change.pendingMode == PendingMode::Remove) SafeRemoveListener(change.refObj, change.action);
    }
    changes.clear();
    // The memory serves the next trigger.
    if (_pendingListeners.empty()) _pendingListeners.swap(changes);
  }

  void Change(PendingListener change) {
    if (_depth > 0)
      _pendingListeners.push_back(std::move(change));
    else if (change.pendingMode == PendingMode::Add)
      SafeAddListener(change.refObj, change.action);
    else
      SafeRemoveListener(change.refObj, change.action);
  }

  void SafeAddListener(const rt::Ref<IDestroyable>& owner, const TAct& action) {
    if (owner.IsNull()) return _listeners.push_back(action);
    auto group = std::find_if(_owners.begin(), _owners.end(), [&](auto& each) { return each.owner == owner; });
    if (group == _owners.end()) group = _owners.insert(group, {owner, {}});
    group->listeners.push_back(action);
  }

  void SafeRemoveListener(const rt::Ref<IDestroyable>& owner, const TAct& action) {
    if (!owner.IsNull()) return DropOwners([&](auto& group) { return group.owner == owner; });
    rt::Ref<rt::Object> keptTillTheEnd = action.GetTarget();
    RemoveFirst(_listeners, action);
    bool emptied = false;
    for (OwnerListeners& group : _owners) {
      RemoveFirst(group.listeners, action);
      emptied |= group.listeners.empty();
    }
    if (emptied) DropOwners([](auto& group) { return group.listeners.empty(); });
  }

  static void RemoveFirst(std::vector<TAct>& listeners, const TAct& action) {
    auto found = std::find(listeners.begin(), listeners.end(), action);
    if (found != listeners.end()) listeners.erase(found);
  }

  // What is dropped here dies only after the lists are whole again: its destructors may come back to this event.
  template <class F>
  void DropOwners(F dropped) {
    auto end = _owners.begin();
    for (OwnerListeners& group : _owners) {
      if (!dropped(group)) std::swap(*end++, group);
    }
    std::vector<OwnerListeners> gone(std::make_move_iterator(end), std::make_move_iterator(_owners.end()));
    _owners.erase(end, _owners.end());
  }
  void Clear() {
    _cleared = false;
    std::vector<TAct> listeners;
    std::vector<OwnerListeners> owners;
    listeners.swap(_listeners);
    owners.swap(_owners);
  }

  std::vector<TAct> _listeners;
  std::vector<OwnerListeners> _owners;
  std::vector<PendingListener> _pendingListeners;
  int _depth = 0;
  bool _removingAll = false;  // asked for during the running trigger
  bool _cleared = false;      // by a trigger that ended inside others
  bool _someGone = false;     // found by the running trigger
};

}  // namespace Plainkit
