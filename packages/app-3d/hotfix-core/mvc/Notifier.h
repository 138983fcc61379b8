#pragma once
#include <string>
#include <vector>

#include "engine/core/Box.h"

namespace Hotfix::Core {

class CoreFacade;

// A message by name. `type` tells messages of one name apart where that is wanted.
struct Notification {
  std::string name;
  rt::Box body;
  std::string type;
};

// What proxies, mediators and commands share: they belong to a facade and send through it.
class Notifier : public rt::Object {
  RT_OBJECT(Notifier)

  // Does nothing while it belongs to no facade.
  void SendNotification(const std::string& name, rt::Box body = {}, const std::string& type = {});
  rt::Ref<CoreFacade> GetFacade() const { return _facade.Lock(); }

 private:
  friend class CoreFacade;
  rt::WeakRef<CoreFacade> _facade;
};

// Keeps data for the rest of the app.
class Proxy : public Notifier {
  RT_OBJECT(Proxy)
  explicit Proxy(std::string name = {}, rt::Box data = {}) : _name(std::move(name)), _data(std::move(data)) {}

  const std::string& GetName() const { return _name; }
  const rt::Box& GetData() const { return _data; }
  void SetData(rt::Box data) { _data = std::move(data); }
  bool IsDisposed() const { return _isDisposed; }

  virtual void OnRegister() {}
  virtual void OnRemove() {}

 protected:
  bool _isDisposed = false;

 private:
  std::string _name;
  rt::Box _data;
};

// Speaks for one part of the view, and hears the notifications that it names.
class Mediator : public Notifier {
  RT_OBJECT(Mediator)
  explicit Mediator(std::string name = {}, rt::Ref<rt::Object> viewComponent = {})
      : _name(std::move(name)), _viewComponent(std::move(viewComponent)) {}

  const std::string& GetName() const { return _name; }
  void SetName(std::string name) { _name = std::move(name); }
  const rt::Ref<rt::Object>& GetViewComponent() const { return _viewComponent; }
  void SetViewComponent(rt::Ref<rt::Object> view) { _viewComponent = std::move(view); }
  bool IsDisposed() const { return _isDisposed; }

  // Asked once, at the registration.
  virtual std::vector<std::string> ListNotificationInterests() { return {}; }
  virtual void HandleNotification(const Notification&) {}
  virtual void OnRegister() {}
  virtual void OnRemove() {}

 protected:
  bool _isDisposed = false;

 private:
  std::string _name;
  rt::Ref<rt::Object> _viewComponent;
};

// One step of the app's logic; a new one is made for each notification.
class Command : public Notifier {
  RT_OBJECT(Command)
  virtual void Execute(const Notification& notification) = 0;
};

}  // namespace Hotfix::Core
