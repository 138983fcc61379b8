#pragma once
#include <memory>
#include <vector>

#include "engine/core/Delegate.h"
#include "engine/core/Exception.h"

namespace rt {

// The engine's own events. A raise calls the listeners that were there when it began, each in a guard of its own;
// adding and removing are allowed at any time. A removed listener whose turn has not come is not called any more.
// Listeners whose target or code is gone leave by themselves.
template <class... A>
class Event {
 public:
  void Add(Action<A...> listener) {
    if (listener) _listeners.push_back({std::move(listener)});
  }
  // Takes away the last equal one.
  void Remove(const Action<A...>& listener) {
    for (size_t i = _listeners.size(); i-- > 0;) {
      Entry& entry = _listeners[i];
      if (entry.isRemoved || !(entry.call == listener)) continue;
      entry.isRemoved = true;
      if (_raising > 0) return;
      // It dies last: what it held may come back to this event.
      Action<A...> removed = std::move(entry.call);
      _listeners.erase(_listeners.begin() + i);
      return;
    }
  }
  void Clear() {
    for (Entry& entry : _listeners) entry.isRemoved = true;
    if (_raising == 0) DropRemoved();
  }
  bool IsEmpty() const {
    return std::all_of(_listeners.begin(), _listeners.end(), [](const Entry& entry) { return entry.IsOver(); });
  }

  void Raise(A... args) {
    ++_raising;
    for (size_t i = 0, count = _listeners.size(); i < count; ++i) {
      if (_listeners[i].isRemoved) continue;
      Guarded(
          [&] {
            // The list lets go of nobody before the raise is over.
            _listeners[i].call.CallKept(args...);
          },
          nullptr);
    }
    if (--_raising == 0) DropRemoved();
  }

 private:
  struct Entry {
    Action<A...> call;
    bool isRemoved = false;
    bool IsOver() const { return isRemoved || call.IsSilent(); }
  };
  void DropRemoved() {
    // They die last, as above. Most raises find none, and must not allocate.
    std::vector<Entry> removed;
    for (Entry& entry : _listeners) {
      if (entry.IsOver()) removed.push_back(std::exchange(entry, {.isRemoved = true}));
    }
    if (!removed.empty()) std::erase_if(_listeners, [](const Entry& entry) { return entry.isRemoved; });
  }

  std::vector<Entry> _listeners;
  int _raising = 0;
};

}  // namespace rt
