#pragma once
#include <algorithm>
#include <unordered_map>
#include <vector>

#include "engine/core/Delegate.h"
#include "engine/core/Exception.h"
#include "engine/core/TakeOut.h"

namespace Plainkit {

// The listeners of one simple event; BasicSimpleEvent.h tells their rules. The event and its running triggers hold the
// lists together, so a listener may drop the event. They count without atomics, which would cost as much as ten calls.
//
// The lists hold delegates of any one signature. Only the event knows it and makes the calls, so that the rest is
// compiled once for all of them.
template <class IDestroyable>
class ListenerLists {
 public:
  using TAct = rt::detail::DelegateBase;
  enum class PendingMode : uint8_t { Add, Remove };
  struct PendingListener {
    PendingMode pendingMode;
    rt::Ref<IDestroyable> refObj;
    TAct action;
  };

  // Gives up one hold. The event has the first. Running triggers keep the lists without one.
  void Release() {
    if (--_holds > 0) return;
    if (_depth == 0) delete this;
    else _isDisturbed = true;
  }
  int GetDepth() const { return _depth; }

  void Change(PendingListener change) {
    if (_depth > 0) {
      _pendingListeners.push_back(std::move(change));
      _isDisturbed = true;
    } else if (change.pendingMode == PendingMode::Add) {
      SafeAddListener(change.refObj, change.action);
    } else {
      SafeRemoveListener(change.refObj, change.action);
    }
  }
  void RemoveAll() {
    if (_depth > 0)
      _removingAll = _isDisturbed = true;
    else
      Clear();
  }

  // `call` gets a delegate, and whether it is of the usual kind, which holds its target and lies in the platform's code:
  // it never goes silent. The lists stay as they are until the trigger ends.
  template <class F>
  void CallAll(F call) {
    if (_cleared) return;
    Pass pass(*this);
    for (const Listener& listener : _listeners) {
      const bool succeeded = Call(listener, call);
      if (_isDisturbed && (_cleared || (succeeded && _removingAll))) [[unlikely]]
        break;
    }
    for (const OwnerListeners& group : _owners) {
      if (group.IsGone()) {
        _someGone = _isDisturbed = true;
        continue;
      }
      for (const Listener& listener : group.listeners) {
        if (!_cleared) Call(listener, call);
      }
    }
  }

 private:
  struct Listener : TAct {
    bool IsLasting() const { return this->GetKept(); }
  };
  // One that was removed leaves a gap, without owner and listeners, until the next tidying.
  struct OwnerListeners {
    rt::Ref<IDestroyable> owner;
    std::vector<Listener> listeners;
    bool IsGone() const { return !owner.Get() || owner->GetDestroyed(); }
  };
  // One running trigger.
  struct Pass {
    ListenerLists& lists;
    explicit Pass(ListenerLists& of) : lists(of) { ++lists._depth; }
    ~Pass() {
      --lists._depth;
      if (lists._isDisturbed) [[unlikely]]
        lists.EndTrigger();
    }
  };

  // Calls one listener. Returns false when the listener failed.
  template <class F>
  [[gnu::always_inline]] bool Call(const Listener& listener, const F& call) {
    try {
      const bool isLasting = listener.IsLasting();
      if (!isLasting && listener.IsSilent()) [[unlikely]]
        _someGone = _isDisturbed = true;
      call(listener, isLasting);
      return true;
    } catch (...) {
      rt::LogException(std::current_exception());
      return false;
    }
  }

  [[gnu::cold, gnu::noinline]] void EndTrigger() {
    if (_removingAll) {
      // The triggers around this one still walk the lists: they stop, and the last of them empties the lists.
      _removingAll = false;
      _cleared = true;
      std::vector<PendingListener>().swap(_pendingListeners);
    }
    if (_depth > 0) return;
    _isDisturbed = false;
    ++_holds;  // what dies here may drop the event
    if (_cleared) Clear();
    if (_someGone) DropGone();
    if (!_pendingListeners.empty()) ApplyPending();
    Release();
  }

  // Owners that are destroyed, and listeners whose target or code is.
  void DropGone() {
    _someGone = false;
    auto isSilent = [](const TAct& listener) { return listener.IsSilent(); };
    std::erase_if(_listeners, isSilent);
    for (OwnerListeners& group : _owners) std::erase_if(group.listeners, isSilent);
    DropOwners([](const OwnerListeners& group) { return group.listeners.empty() || group.IsGone(); });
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

  void SafeAddListener(const rt::Ref<IDestroyable>& owner, const TAct& action) {
    if (owner.IsNull()) return _listeners.push_back({action});
    const auto [place, isNew] = _places.try_emplace(owner.GetObject(), _owners.size());
    if (isNew) _owners.push_back({owner, {}});
    _owners[place->second].listeners.push_back({action});
  }

  void SafeRemoveListener(const rt::Ref<IDestroyable>& owner, const TAct& action) {
    if (!owner.IsNull()) return RemoveOwner(owner);
    rt::Ref<rt::Object> keptTillTheEnd = action.GetTarget();
    RemoveFirst(_listeners, action);
    bool emptied = false;
    for (OwnerListeners& group : _owners) {
      RemoveFirst(group.listeners, action);
      emptied |= group.listeners.empty();
    }
    if (emptied) DropOwners([](auto& group) { return group.listeners.empty(); });
  }

  void RemoveOwner(const rt::Ref<IDestroyable>& owner) {
    const auto place = _places.find(owner.GetObject());
    if (place == _places.end()) return;
    const OwnerListeners gone = std::exchange(_owners[place->second], {});
    _places.erase(place);
    if (_places.size() < _owners.size() / 2) DropOwners([](auto& group) { return group.owner.IsNull(); });
  }

  static void RemoveFirst(std::vector<Listener>& listeners, const TAct& action) {
    auto found = std::find(listeners.begin(), listeners.end(), action);
    if (found != listeners.end()) listeners.erase(found);
  }

  // What is dropped here dies only after the lists are whole again: its destructors may come back to this event.
  template <class F>
  void DropOwners(F dropped) {
    const std::vector<OwnerListeners> gone = rt::TakeOut(_owners, dropped);
    if (gone.empty()) return;
    for (const OwnerListeners& group : gone) _places.erase(group.owner.GetObject());
    for (size_t i = 0; i < _owners.size(); ++i) _places[_owners[i].owner.GetObject()] = i;
  }
  void Clear() {
    _cleared = false;
    std::vector<Listener> listeners;
    std::vector<OwnerListeners> owners;
    listeners.swap(_listeners);
    owners.swap(_owners);
    _places.clear();
  }

  std::vector<Listener> _listeners;
  std::vector<OwnerListeners> _owners;
  std::unordered_map<const rt::Object*, size_t> _places;  // of the owners in that list
  std::vector<PendingListener> _pendingListeners;
  size_t _holds = 1;
  int _depth = 0;
  bool _removingAll = false;  // asked for during the running trigger
  bool _cleared = false;      // by a trigger that ended inside others
  bool _someGone = false;     // found by the running trigger
  bool _isDisturbed = false;  // the running trigger has more to do than to call: one look for all of the above
};

}  // namespace Plainkit
