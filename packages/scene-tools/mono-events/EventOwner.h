#pragma once
#include "engine/scene/Behaviour.h"
#include "scene-tools/mono-events/MonoEvent.h"

namespace Tovu::E3D::Events {

// The place of a list in its component. It is empty until somebody asks for the list; invoking it does nothing then.
template <class List>
struct EventField {
  List* Get() const { return static_cast<List*>(list.Get()); }
  template <class... A>
  void Invoke(A&&... arguments) const {
    if (List* present = Get()) present->Invoke(std::forward<A>(arguments)...);
  }

  rt::Ref<rt::Object> list;
};

// What relays and gestures share: lists that are made at the first access and end with the component.
class EventLists {
 public:
  // Drops all lists; the next access makes a new one. An invoke that is running goes on to its end.
  virtual void ClearEvents();

 protected:
  ~EventLists() = default;
  // Returns the list. Once the component is destroyed it logs an error that names the event, and returns none.
  template <class List>
  rt::Ref<List> Fetch(EventField<List>& field, std::string_view eventName) {
    if (m_IsDestroyed) return LogRefusal(eventName), nullptr;
    if (field.list.IsNull()) {
      field.list = rt::New<List>();
      _filled.push_back(&field.list);
    }
    return field.Get();
  }
  void EndEvents();
  virtual std::string DescribeRefusal(std::string_view eventName) const;
  virtual const rt::Object& GetOwner() const = 0;

  bool m_IsDestroyed = false;

 private:
  void LogRefusal(std::string_view eventName) const;

  std::vector<rt::Ref<rt::Object>*> _filled;
};

// Gives lists to a component that derives from Base.
template <class Base>
class EventOwner : public Base, public EventLists {
 protected:
  void OnDestroyed() override { EndEvents(); }
  // A component that was never active gets only this call when it is destroyed.
  void Rest(bool forGood) override {
    Base::Rest(forGood);
    if (forGood) EndEvents();
  }
  const rt::Object& GetOwner() const override { return *this; }
};

// Declares a list of an EventOwner: its getter Get<Name>(), and its field m_<Name>. The error after destruction calls
// it by `word`. What follows in the class is public.
#define MONO_EVENT_CALLED(Name, word, ...)               \
 protected:                                              \
  ::Tovu::E3D::Events::EventField<__VA_ARGS__> m_##Name; \
                                                         \
 public:                                                 \
  rt::Ref<__VA_ARGS__> Get##Name() { return this->Fetch(m_##Name, word); }
#define MONO_EVENT(Name, ...) MONO_EVENT_CALLED(Name, #Name, __VA_ARGS__)

// Declares a list together with the engine's call that it relays.
#define MONO_CALL_CALLED(Receiver, Name, word) \
  MONO_EVENT_CALLED(Name, word, MonoEvent0)    \
  void Receiver() override { m_##Name.Invoke(); }
#define MONO_CALL(Receiver, Name) MONO_CALL_CALLED(Receiver, Name, #Name)

// The same for a call with one argument of that class.
#define MONO_RELAY_CALLED(Receiver, Name, word, Data)      \
  MONO_EVENT_CALLED(Name, word, MonoEvent1<rt::Ref<Data>>) \
  void Receiver(const rt::Ref<Data>& data) override { m_##Name.Invoke(data); }
#define MONO_RELAY(Receiver, Name, Data) MONO_RELAY_CALLED(Receiver, Name, #Name, Data)

// Adds the listener to what a getter has returned, unless that is none.
template <class List>
void Listen(const rt::Ref<List>& list, const typename List::Action& action, const rt::CancelToken& token = {}) {
  if (list) list->Add(action, token);
}

// A listener that a caller has passed, with the getter of the list that it is meant for.
template <class Owner, class List>
struct Wish {
  Wish(rt::Ref<List> (Owner::*getter)(), const typename List::Action& listener) : getList(getter), action(listener) {}

  // A missing listener does not even make the list.
  void Grant(Owner& owner, const rt::CancelToken& token) const {
    if (!action.IsNull() && !token.IsCancelled()) Listen((owner.*getList)(), action, token);
  }

  rt::Ref<List> (Owner::*getList)();
  const typename List::Action& action;
};

}  // namespace Tovu::E3D::Events
