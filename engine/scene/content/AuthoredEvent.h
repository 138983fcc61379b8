#pragma once
#include "engine/core/Box.h"
#include "engine/core/EngineObject.h"
#include "engine/core/Event.h"

namespace rt {

// What an author has put on an event: a method or property of an object or component, by name.
struct AuthoredCall {
  RT_RECORD(AuthoredCall)
  Ref<EngineObject> target;
  std::string method;
  bool passesArgument = false;  // the event's own; else one of the two below
  std::string argument;         // a text, number, or the like
  Ref<EngineObject> object;
};

class AuthoredEventBase : public Object {
  RT_OBJECT(AuthoredEventBase)
  std::vector<AuthoredCall> calls;
  // Removes the listeners that code has added. The authored calls stay.
  virtual void RemoveAllListeners() {}

 protected:
  void MakeCalls(std::span<const Box> arguments);
};

// An event whose listeners come from content as well as from code. As a described field it belongs to its owner, and
// lets go of all listeners when that is destroyed:
//
//   Ref<AuthoredEvent<>> onOpen = New<AuthoredEvent<>>();     onOpen->Invoke();
//
//   onOpen:
//     calls:
//       - {target: &lamp method: SetActive argument: true}
template <class... A>
class AuthoredEvent : public AuthoredEventBase {
  RT_LOCAL_OBJECT(AuthoredEvent, AuthoredEventBase)
  void AddListener(Action<A...> listener) { _listeners.Add(std::move(listener)); }
  void RemoveListener(const Action<A...>& listener) { _listeners.Remove(listener); }
  void RemoveAllListeners() override { _listeners.Clear(); }
  // The authored calls first. An error of one is logged and stops no other.
  void Invoke(A... arguments) {
    Ref<Object> kept = this;
    if (!calls.empty()) {
      const Box boxes[] = {Box(arguments)..., Box()};
      MakeCalls(std::span(boxes, sizeof...(A)));
    }
    _listeners.Raise(arguments...);
  }

 private:
  Event<A...> _listeners;
};

}  // namespace rt
