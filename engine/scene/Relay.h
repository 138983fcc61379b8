#pragma once
#include "engine/scene/Behaviour.h"

namespace rt {

// The base of components that hand what the engine tells their object on to lists of listeners. Whoever derives from it
// chooses the kind of list, which has Trigger() and RemoveAllListeners():
//
//   class MonoEventUpdate : public rt::Relay {
//     RT_OBJECT(MonoEventUpdate)
//     RT_RELAY(SimpleEvent, UpdateEvent, OnFrame)
//   };
//   mill->GetOrAddComponent<MonoEventUpdate>()->GetUpdateEvent()->AddListener({this, &View::Turn});
template <class Base>
class RelayOf : public Base {
 public:
  // Takes all listeners away. The component stays where it is.
  void UnHandleAll() {
    for (const Action<>& empty : _lists) empty();
  }

 protected:
  void Rest(bool forGood) override {
    Base::Rest(forGood);
    if (forGood) UnHandleAll();
  }
  template <class List>
  Ref<List> MakeList() {
    auto list = New<List>();
    _lists.push_back({list, &List::RemoveAllListeners});
    return list;
  }

 private:
  std::vector<Action<>> _lists;  // how each is emptied
};
using Relay = RelayOf<Behaviour>;

}  // namespace rt

// Declares a list of a relay: its type Name and its getter GetName(). What follows in the class is public.
#define RT_RELAY_LIST(List, Name)                                  \
 private:                                                          \
  const ::rt::Ref<List> _##Name = this->template MakeList<List>(); \
                                                                   \
 public:                                                           \
  using Name = List;                                               \
  const ::rt::Ref<List>& Get##Name() const { return _##Name; }

// The same with the engine's call that triggers it. The type of the call's argument, if it has one, comes last.
#define RT_RELAY(List, Name, Call, ...) \
  RT_RELAY_LIST(List, Name)             \
  void Call(__VA_OPT__(__VA_ARGS__ argument)) override { _##Name->Trigger(__VA_OPT__(argument)); }

// Defines the relay of one kind of contact: its beginning, each step and its end. The last argument is "2D" or nothing.
#define RT_CONTACT_RELAY(Class, Base, List, Receiver, Call, Data, ...)                   \
  class Class : public Base, public Receiver {                                           \
    RT_OBJECT(Class)                                                                     \
    RT_RELAY(List, Call##Enter##__VA_ARGS__##Event, Call##Enter, const ::rt::Ref<Data>&) \
    RT_RELAY(List, Call##Stay##__VA_ARGS__##Event, Call##Stay, const ::rt::Ref<Data>&)   \
    RT_RELAY(List, Call##Exit##__VA_ARGS__##Event, Call##Exit, const ::rt::Ref<Data>&)   \
  };
