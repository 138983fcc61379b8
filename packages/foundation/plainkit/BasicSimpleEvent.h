#pragma once
#include "foundation/plainkit/ListenerLists.h"

namespace Plainkit {

// What lies under both families of simple events, Plainkit's and Kestrum::Brio's, which differ in the owners
// that they know and in what a trigger inside a trigger does.
//
// A listener may be bound to an owner: it is called only while the owner is valid, and dropped by the first trigger
// that finds the owner destroyed. Changes asked for during a trigger wait for its end, additions before removals.
template <class IDestroyable, class... A>
class BasicSimpleEvent : public rt::Object {
 public:
  using TAct = rt::Action<A...>;
  ~BasicSimpleEvent() override {
    // What dies with a listener may add another.
    while (_lists) std::exchange(_lists, nullptr)->Release();
  }

  // A listener that is added twice is called twice.
  void AddListener(TAct action) { Change({PendingMode::Add, nullptr, Checked(std::move(action))}); }
  void AddListener(rt::Ref<IDestroyable> destoryable, TAct action) {
    if (destoryable.IsNull()) throw rt::ArgumentNullException("destoryable");
    Change({PendingMode::Add, std::move(destoryable), Checked(std::move(action))});
  }
  // Takes away one occurrence among the listeners without owner and one of each owner's.
  void RemoveListener(TAct action) {
    if (action) Change({PendingMode::Remove, nullptr, std::move(action)});
  }
  // Takes away all that is bound to the owner.
  void RemoveListener(rt::Ref<IDestroyable> destroyable) {
    if (!destroyable.IsNull()) Change({PendingMode::Remove, std::move(destroyable), {}});
  }
  // During a trigger this also drops what that trigger has added so far.
  void RemoveAllListeners() {
    if (_lists) _lists->RemoveAll();
  }

 protected:
  // How many triggers of this event are running.
  int GetDepth() const { return _lists ? _lists->GetDepth() : 0; }
  // A listener may drop the last reference to the event: the caller must not use it afterwards.
  void CallListeners(A&... args) {
    if (!_lists) return;
    _lists->CallAll([&](const rt::detail::DelegateBase& listener, bool isLasting) {
      const TAct& action = static_cast<const TAct&>(listener);
      if (isLasting) action.CallKept(args...);
      else action(args...);
    });
  }

 private:
  using Lists = ListenerLists<IDestroyable>;
  static_assert(sizeof(TAct) == sizeof(rt::detail::DelegateBase), "the lists keep no more than the base");
  using PendingMode = typename Lists::PendingMode;

  static TAct Checked(TAct action) {
    if (!action) throw rt::ArgumentNullException("action");
    return action;
  }
  void Change(typename Lists::PendingListener change) {
    if (!_lists) _lists = new Lists;
    _lists->Change(std::move(change));
  }

  Lists* _lists = nullptr;  // made by the first change
};

}  // namespace Plainkit
