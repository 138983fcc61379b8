#pragma once
#include <unordered_map>

#include "app-3d/hotfix-core/mvc/Notifier.h"

namespace rt::mvc {

// One app core: its proxies (the model), commands (the controller) and mediators (the view), and the notifications
// between them. A core is known by its key from InitializeFacade to RemoveCore.
//
//   auto core = New<Facade>("Shop");
//   core->InitializeFacade();
//   core->RegisterCommand("Buy", BuyCommand::StaticType());
//   core->SendNotification("Buy", 3);
class Facade : public Object {
  RT_OBJECT(Facade)
  explicit Facade(std::string key) : _key(std::move(key)) {}

  static Ref<Facade> GetCore(const std::string& key);  // absent when there is none
  // Forgets the core with all that is registered in it. Nobody's OnRemove is called.
  static void RemoveCore(const std::string& key);

  const std::string& GetKey() const { return _key; }
  // Enters the core under its key, then prepares model, controller and view. InvalidOperationException for a key in
  // use.
  void InitializeFacade();

  // The command's class, made without arguments. A later registration replaces it.
  virtual void RegisterCommand(const std::string& notification, const Type& command);
  virtual void RemoveCommand(const std::string& notification);
  bool HasCommand(const std::string& notification) const { return _commands.contains(notification); }

  // Calls OnRegister.
  virtual void RegisterProxy(Ref<Proxy> proxy);
  // Calls OnRemove and returns it; absent when there was none.
  virtual Ref<Proxy> RemoveProxy(const std::string& name);
  Ref<Proxy> RetrieveProxy(const std::string& name) const;
  bool HasProxy(const std::string& name) const { return _proxies.contains(name); }

  // Adds the mediator, which hears notifications from now on; the caller has to call OnRegister. Returns false when the
  // mediator's name is taken or the facade is disposed.
  virtual bool RegisterMediator(Ref<Mediator> mediator);
  // Calls OnRemove and returns it; absent when there was none.
  virtual Ref<Mediator> RemoveMediator(const std::string& name);
  Ref<Mediator> RetrieveMediator(const std::string& name) const;
  bool HasMediator(const std::string& name) const { return _mediators.contains(name); }

  // Runs the command of that name, then tells the mediators in the order of their registration. An error of one is
  // logged and stops none of the others.
  void SendNotification(const std::string& name, Box body = {}, const std::string& type = {});

  virtual void Dispose();
  // Tells whether it is disposed, and warns of the use when so.
  bool WarnIfDisposed() const;

 protected:
  virtual void InitializeModel() {}
  virtual void InitializeController() {}
  virtual void InitializeView() {}

 private:
  void ForgetAll();

  std::string _key;
  bool _isDisposed = false;
  std::unordered_map<std::string, const Type*> _commands;
  std::unordered_map<std::string, Ref<Proxy>> _proxies;
  std::unordered_map<std::string, Ref<Mediator>> _mediators;
  std::unordered_map<std::string, std::vector<Ref<Mediator>>> _interested;  // by notification
};

}  // namespace rt::mvc
