#pragma once
#include <memory>
#include <mutex>
#include <vector>

#include "engine/core/Delegate.h"
#include "engine/core/Exception.h"

namespace rt {

// An event whose listeners may come and go on any thread. A raise calls those that were there when it began, each in a
// guard of its own, on the thread that raises.
template <class... A>
class ThreadSafeEvent {
  using List = std::vector<Action<A...>>;

 public:
  void Add(Action<A...> listener) {
    if (!listener) return;
    Edit([&](List& list) {
      std::erase_if(list, [](const Action<A...>& other) { return other.IsSilent(); });
      list.push_back(std::move(listener));
    });
  }
  // Takes away the last equal one.
  void Remove(const Action<A...>& listener) {
    Edit([&](List& list) {
      auto found = std::find(list.rbegin(), list.rend(), listener);
      if (found != list.rend()) list.erase(std::next(found).base());
    });
  }
  void Clear() {
    Edit([](List& list) { list.clear(); });
  }
  bool IsEmpty() const { return GetList()->empty(); }

  void Raise(A... args) const {
    std::shared_ptr<const List> listeners = GetList();
    for (const Action<A...>& listener : *listeners) {
      Guarded([&] { listener(args...); });
    }
  }

 private:
  std::shared_ptr<const List> GetList() const {
    std::lock_guard guard(_lock);
    return _listeners;
  }
  template <class F>
  void Edit(F edit) {
    // Outlives the lock: what dies with a listener may come back to this event.
    std::shared_ptr<const List> old;
    std::lock_guard guard(_lock);
    auto list = std::make_shared<List>(*_listeners);
    edit(*list);
    old = std::exchange(_listeners, std::move(list));
  }

  mutable std::mutex _lock;
  std::shared_ptr<const List> _listeners = std::make_shared<List>();
};

}  // namespace rt
