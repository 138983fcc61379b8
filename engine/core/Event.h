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
    if (listener) _listeners.push_back(std::move(listener));
  }
  // Takes away the last equal one.
  void Remove(const Action<A...>& listener) {
    for (size_t i = _listeners.size(); i-- > 0;) {
      if (!(_listeners[i] == listener)) continue;
      if (_raising == 0) _listeners.erase(_listeners.begin() + i);
      else _listeners[i] = nullptr;
      return;
    }
  }
  void Clear() {
    if (_raising == 0) return _listeners.clear();
    for (auto& listener : _listeners) listener = nullptr;
  }
  bool IsEmpty() const {
    return std::all_of(_listeners.begin(), _listeners.end(), [](auto& listener) { return listener.IsSilent(); });
  }

  void Raise(A... args) {
    ++_raising;
    for (size_t i = 0, count = _listeners.size(); i < count; ++i) {
      if (!_listeners[i]) continue;
      try {
        _listeners[i](args...);
      } catch (...) {
        LogException(std::current_exception(), nullptr);
      }
    }
    if (--_raising == 0) std::erase_if(_listeners, [](auto& listener) { return listener.IsSilent(); });
  }

 private:
  std::vector<Action<A...>> _listeners;
  int _raising = 0;
};

}  // namespace rt
