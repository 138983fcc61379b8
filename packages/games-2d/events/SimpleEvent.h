#pragma once
#include <memory>
#include <vector>

#include "engine/core/Box.h"
#include "engine/core/Delegate.h"
#include "engine/core/Exception.h"

namespace Kestrum::Framework::Events::MonoEvents {

// A plain list of listeners, in the order of their coming. One that is added twice is called twice. What one throws is
// logged. A trigger calls those that were there when it began, whatever they do to the list.
template <class... A>
class SimpleEventOf : public rt::Object {
  RT_LOCAL_OBJECT(SimpleEventOf)
  using Listener = rt::Action<A...>;

  void AddListener(Listener action) { Edit().push_back(std::move(action)); }
  // Takes the first equal one away.
  void RemoveListener(const Listener& action) {
    if (!_listeners || std::ranges::find(*_listeners, action) == _listeners->end()) return;
    List& list = Edit();
    const auto found = std::ranges::find(list, action);
    const Listener removed = std::move(*found);  // dies last: what it held may come back to this event
    list.erase(found);
  }
  void RemoveAllListeners() { std::exchange(_listeners, nullptr); }

  void Trigger(A... data) const {
    const std::shared_ptr<const List> listeners = _listeners;
    if (!listeners) return;
    for (const Listener& listener : *listeners) {
      if (listener) rt::Guarded([&] { listener.CallKept(data...); });
    }
  }

 private:
  using List = std::vector<Listener>;
  // Returns the list, or a copy in its place while a trigger walks it.
  List& Edit() {
    if (!_listeners || _listeners.use_count() > 1)
      _listeners = _listeners ? std::make_shared<List>(*_listeners) : std::make_shared<List>();
    return *_listeners;
  }
  std::shared_ptr<List> _listeners;
};

using SimpleEvent = SimpleEventOf<>;
using SimpleEvent1 = SimpleEventOf<const rt::Box&>;

}  // namespace Kestrum::Framework::Events::MonoEvents
