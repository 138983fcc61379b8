#pragma once
#include <algorithm>
#include <memory>
#include <mutex>
#include <vector>

#include "engine/core/Delegate.h"

namespace Keelmoor {

// The events of save trees. A raise calls those who were subscribed when it began, in their order. Unlike the engine's
// events it has no guard: what a subscriber throws ends the raise and reaches the raiser. Any thread may subscribe.
template <class... A>
class Multicast {
  using Handlers = std::vector<rt::Action<A...>>;

 public:
  void Add(rt::Action<A...> handler) {
    if (!handler) return;
    Edit([&](Handlers& handlers) {
      std::erase_if(handlers, [](const auto& other) { return other.IsSilent(); });
      handlers.push_back(std::move(handler));
    });
  }
  // Takes away the last equal one.
  void Remove(const rt::Action<A...>& handler) {
    Edit([&](Handlers& handlers) {
      auto found = std::find(handlers.rbegin(), handlers.rend(), handler);
      if (found != handlers.rend()) handlers.erase(std::next(found).base());
    });
  }
  void Raise(A... args) const {
    std::unique_lock guard(_lock);
    std::shared_ptr<const Handlers> handlers = _handlers;
    guard.unlock();
    if (!handlers) return;
    for (const auto& handler : *handlers) handler(args...);
  }

 private:
  template <class F>
  void Edit(F edit) {
    // Outlives the lock: what dies with a handler may come back to this event.
    std::shared_ptr<const Handlers> old;
    std::lock_guard guard(_lock);
    auto handlers = _handlers ? std::make_shared<Handlers>(*_handlers) : std::make_shared<Handlers>();
    edit(*handlers);
    old = std::exchange(_handlers, std::move(handlers));
  }

  mutable std::mutex _lock;
  std::shared_ptr<const Handlers> _handlers;
};

}  // namespace Keelmoor
