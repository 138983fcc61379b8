/*
 * Holds app cores in one map by key and, within each core, its commands, proxies and mediators by
 * name. InitializeFacade enters a core and runs the three Initialize hooks. A notification then
 * goes to the command of its name and after that to the mediators that listed it. RemoveCore and
 * Dispose both empty a core through ForgetAll, but only RemoveCore takes it out of the map, and
 * only Dispose sets the flag that WarnIfDisposed reads.
 */
#include "app-3d/hotfix-core/mvc/Facade.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"

namespace rt::mvc {

RT_CLASS(Notifier);
RT_CLASS(Proxy, RT_BASES(Notifier));
RT_CLASS(Mediator, RT_BASES(Notifier));
RT_CLASS(Command, RT_BASES(Notifier));
RT_CLASS(Facade);

namespace {

// The map is built at the first call, so static initializers elsewhere can use it whatever their
// order.
std::unordered_map<std::string, Ref<Facade>>& Cores() {
  static std::unordered_map<std::string, Ref<Facade>> cores;
  return cores;
}

template <class T>
Ref<T> Find(const std::unordered_map<std::string, Ref<T>>& map, const std::string& name) {
  auto found = map.find(name);
  return found == map.end() ? Ref<T>() : found->second;
}

}  // namespace

void Notifier::SendNotification(const std::string& name, Box body, const std::string& type) {
  // Without a facade the notification is dropped silently.
  if (auto facade = GetFacade()) facade->SendNotification(name, std::move(body), type);
}

Ref<Facade> Facade::GetCore(const std::string& key) { return Find(Cores(), key); }

void Facade::RemoveCore(const std::string& key) {
  // The local reference keeps the core alive between the erasing of its entry and the end of
  // ForgetAll.
  if (Ref<Facade> core = GetCore(key)) {
    Cores().erase(key);
    core->ForgetAll();
  }
}

void Facade::InitializeFacade() {
  // Entered before the hooks run, so they can already find the core through GetCore.
  if (!Cores().try_emplace(_key, this).second)
    throw InvalidOperationException("There is a core with the key " + _key + " already");
  InitializeModel();
  InitializeController();
  InitializeView();
}

void Facade::RegisterCommand(const std::string& notification, const Type& command) {
  if (WarnIfDisposed()) return;
  if (!command.IsSubclassOf(Command::StaticType()))
    throw ArgumentException(std::string(command.GetFullName()) + " is no command", "command");
  _commands[notification] = &command;
}

void Facade::RemoveCommand(const std::string& notification) {
  if (!WarnIfDisposed()) _commands.erase(notification);
}

void Facade::RegisterProxy(Ref<Proxy> proxy) {
  if (!proxy) throw ArgumentNullException("proxy");
  proxy->_facade = this;
  // Replaces a proxy of the same name, whose OnRemove is not called.
  _proxies[proxy->GetName()] = proxy;
  proxy->OnRegister();
}

Ref<Proxy> Facade::RemoveProxy(const std::string& name) {
  Ref<Proxy> proxy = RetrieveProxy(name);
  if (proxy.IsNull()) return proxy;
  _proxies.erase(name);
  proxy->OnRemove();
  return proxy;
}

Ref<Proxy> Facade::RetrieveProxy(const std::string& name) const { return Find(_proxies, name); }

bool Facade::RegisterMediator(Ref<Mediator> mediator) {
  if (!mediator) throw ArgumentNullException("mediator");
  // The order matters: a disposed facade warns and adds nothing to the map.
  if (WarnIfDisposed() || !_mediators.try_emplace(mediator->GetName(), mediator).second) return false;
  mediator->_facade = this;
  for (const std::string& name : mediator->ListNotificationInterests()) {
    auto& listeners = _interested[name];
    if (std::find(listeners.begin(), listeners.end(), mediator) == listeners.end()) listeners.push_back(mediator);
  }
  return true;
}

Ref<Mediator> Facade::RemoveMediator(const std::string& name) {
  Ref<Mediator> mediator = WarnIfDisposed() ? nullptr : RetrieveMediator(name);
  if (mediator.IsNull()) return mediator;
  // The mediator leaves the map and the listeners before OnRemove, so a notification sent from
  // there does not come back to it.
  _mediators.erase(name);
  for (auto& [notification, listeners] : _interested) std::erase(listeners, mediator);
  mediator->OnRemove();
  return mediator;
}

Ref<Mediator> Facade::RetrieveMediator(const std::string& name) const { return Find(_mediators, name); }

void Facade::SendNotification(const std::string& name, Box body, const std::string& type) {
  if (WarnIfDisposed()) return;
  Ref<Facade> kept = this;  // a listener may end the core
  Notification notification{name, std::move(body), type};
  if (auto found = _commands.find(name); found != _commands.end()) {
    Guarded([&] {
      Ref<Command> command = Cast<Command>(found->second->Make());
      command->_facade = this;
      command->Execute(notification);
    });
  }
  auto found = _interested.find(notification.name);
  if (found == _interested.end()) return;
  // Walks a copy, because a handler may register or remove mediators and so change the list.
  for (const Ref<Mediator>& mediator : std::vector(found->second)) {
    // One that was removed meanwhile hears nothing more.
    if (RetrieveMediator(mediator->GetName()) == mediator) Guarded([&] { mediator->HandleNotification(notification); });
  }
}

void Facade::Dispose() {
  _isDisposed = true;
  ForgetAll();
}

bool Facade::WarnIfDisposed() const {
  if (_isDisposed) LogWarning(std::string(GetType().GetName()) + " is already disposed");
  return _isDisposed;
}

// Each exchange leaves the member empty before the old content dies at the end of its statement,
// so a destructor that calls back does not meet a map half destroyed.
void Facade::ForgetAll() {
  _commands.clear();
  // They die when the lists are whole again: proxies and mediators may use the core to the last.
  std::exchange(_proxies, {});
  std::exchange(_interested, {});
  std::exchange(_mediators, {});
}

// The key is copied, since RemoveCore erases the entry that holds it. Starting again from begin
// each time also allows for destructors that remove other cores.
static const StateReset reset([] {
  while (!Cores().empty()) Facade::RemoveCore(std::string(Cores().begin()->first));
});

}  // namespace rt::mvc
