#pragma once
#include "engine/scene/Behaviour.h"
#include "foundation/ks-brio/SimpleEvent.h"

// Components that hand the engine's calls to an object on to listeners. SceneObjectExtensions adds them where needed.
namespace Ferrowick::MonoEvents {

class SimpleEvent : public Kestrum::Brio::SimpleEvent {
 public:
  RT_LOCAL_OBJECT(SimpleEvent)
};
// Its listeners get the engine's argument boxed.
class SimpleEvent1 : public Kestrum::Brio::SimpleEvent1 {
 public:
  RT_LOCAL_OBJECT(SimpleEvent1)
};

class MonoEventHandler : public rt::Behaviour {
  RT_OBJECT(MonoEventHandler)
 public:
  // Takes all listeners away. The component stays where it is.
  virtual void UnHandleAll();

 protected:
  void OnDestroyed() override { UnHandleAll(); }
  template <class Event>
  rt::Ref<Event> MakeEvent() {
    auto event = rt::New<Event>();
    _clearings.push_back({event, &Event::RemoveAllListeners});
    return event;
  }

 private:
  std::vector<rt::Action<>> _clearings;
};

// An event of a handler, with its getter.
#define FRWK_EVENT(Event, Name)                               \
 public:                                                      \
  const rt::Ref<Event>& Get##Name() const { return _##Name; } \
                                                              \
 private:                                                     \
  const rt::Ref<Event> _##Name = MakeEvent<Event>();

}  // namespace Ferrowick::MonoEvents
