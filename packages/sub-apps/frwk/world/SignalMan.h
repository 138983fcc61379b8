#pragma once
#include <memory>
#include <unordered_map>

#include "engine/core/LiveList.h"
#include "sub-apps/frwk/objects/AnyDelegate.h"
#include "sub-apps/frwk/objects/Owner.h"
#include "sub-apps/frwk/objects/SObject.h"

namespace Ferrowick {

class FRWKTime;

// What signals may derive from. Any class or record can be one.
class Signal : public rt::Object {
  RT_OBJECT(Signal)
};

// Tells that something has happened to whoever listens for signals of that very class:
//
//   signals->Detect<DoorOpened>(this, {this, &Hall::OnDoorOpened});     void OnDoorOpened(const Ref<DoorOpened>&)
//   signals->Activate<DoorOpened>(rt::New<DoorOpened>());               or without the argument
class SignalMan : public SObject {
  RT_OBJECT(SignalMan)
  // How a signal is passed: objects by reference, records as they are.
  template <class T>
  using Info = std::conditional_t<std::is_base_of_v<rt::Object, T>, const rt::Ref<T>&, const T&>;

 public:
  struct DelegateWrapper {
    Owner refObj;
    AnyDelegate action;
  };

  // Holds the signals of the whole app, when somebody puts a manager here.
  static rt::Ref<SignalMan> Global;

  // Listeners of destroyed owners are swept out every 5 seconds of the node, by default the current scene's; without a
  // node they stay.
  explicit SignalMan(rt::Ref<FRWKTime> time = nullptr);

  // A callback that is added twice is called twice.
  void Detect(const rt::Type& t, const rt::Ref<rt::Object>& refObj, AnyDelegate action);
  template <class T>
  void Detect(const rt::Ref<rt::Object>& refObj, rt::Action<Info<T>> action) {
    Detect(rt::TypeOf<T>(), refObj, AnyDelegate(std::move(action)));
  }
  template <class T>
  void Detect(const rt::Ref<rt::Object>& refObj, rt::Action<> action) {
    Detect(rt::TypeOf<T>(), refObj, AnyDelegate(std::move(action)));
  }

  // Calls the signal's listeners in the order of their registration, also those that come meanwhile. What a listener
  // throws ends the activation.
  template <class T>
  void Activate(Info<T> info) {
    const auto listeners = Find(rt::TypeOf<T>());
    if (!listeners) return;
    auto call = [&](const DelegateWrapper& each) {
      if (auto* withInfo = each.action.template As<void(Info<T>)>())
        (*withInfo)(info);
      else if (auto* plain = each.action.template As<void()>())
        (*plain)();
      return true;
    };
    listeners->ForEach(call, kMaxRounds);
  }

  template <class T>
  void Remove(const rt::Delegate<bool(const DelegateWrapper&)>& matches) {
    RemoveWhere(rt::TypeOf<T>(), matches);
  }
  template <class T>
  void Remove(const rt::Ref<rt::Object>& refObj) {
    RemoveWhere(rt::TypeOf<T>(), [refObj](const DelegateWrapper& each) { return each.refObj.GetObject() == refObj; });
  }
  template <class T>
  void Remove(const rt::Action<Info<T>>& action) {
    RemoveEqual(rt::TypeOf<T>(), AnyDelegate(action));
  }
  template <class T>
  void Remove(const rt::Action<>& action) {
    RemoveEqual(rt::TypeOf<T>(), AnyDelegate(action));
  }

  // Takes away the listeners whose owners are destroyed.
  void CheckRefObjs();

 protected:
  void OnDispose() override;

 private:
  // A listener that always adds another does not hang the game.
  static constexpr int kMaxRounds = 16;
  using Listeners = rt::LiveList<DelegateWrapper>;
  std::shared_ptr<Listeners> Find(const rt::Type& type) const;
  void RemoveWhere(const rt::Type& type, const rt::Delegate<bool(const DelegateWrapper&)>& matches);
  void RemoveEqual(const rt::Type& type, const AnyDelegate& action);

  // An activation under way keeps its list, whatever happens to the manager.
  std::unordered_map<const rt::Type*, std::shared_ptr<Listeners>> _listeners;
};

}  // namespace Ferrowick
