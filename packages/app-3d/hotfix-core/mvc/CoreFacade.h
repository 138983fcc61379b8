#pragma once
#include <unordered_map>

#include "app-3d/hotfix-core/mvc/Notifier.h"
#include "engine/core/OrderedMap.h"

namespace Hotfix::Core {

class BlockMediator;

using CommandTypes = rt::OrderedMap<std::string, const rt::Type*>;  // by the notification that runs them
using Proxies = std::vector<rt::Ref<Proxy>>;

// What a game registers at its start, for all of its scenes.
class ICoreFacade : public rt::Interface {
 public:
  RT_INTERFACE(ICoreFacade)
  virtual void InitRegisterProxy(const rt::Ref<CoreFacade>& facade) = 0;
  virtual void InitRegisterCommand(const rt::Ref<CoreFacade>& facade) = 0;
  virtual void InitRegisterMediator(const rt::Ref<CoreFacade>& facade) = 0;
};

// The running game's proxies (the model), commands (the controller) and mediators (the view), and the notifications
// between them. What is registered for a scene goes with it. A name that is taken is refused, with an error in the log.
class CoreFacade : public rt::Object {
  RT_OBJECT(CoreFacade)
 public:
  explicit CoreFacade(rt::Ref<ICoreFacade> facade) : m_Facade(std::move(facade)) {}
  // Has the game register what is there for all scenes.
  void InitializeFacade();

  // What is registered for a scene belongs to this one.
  std::string sceneName;
  // Makes the scene that one, until it is cleaned up. Then it is the scene before again, if that is still there.
  void EnterScene(const std::string& scene);
  using SceneProxies = rt::OrderedMap<std::string, rt::OrderedMap<std::string, rt::Ref<Proxy>>>;
  const SceneProxies& GetSceneProxyMap() const { return m_SceneProxyMap; }

  // These three return whether the name was free.
  bool RegisterProxy(const rt::Ref<Proxy>& proxy);
  // The command's class, made without arguments for each notification.
  bool RegisterCommand(const std::string& notification, const rt::Type& type);
  // The mediator hears notifications from now on. Does not call OnRegister; the others do.
  bool RegisterMediator(const rt::Ref<Mediator>& mediator);

  void RegisterGlobalProxy(const rt::Ref<Proxy>& proxy) { RegisterProxy(proxy); }
  void RegisterSceneProxy(const rt::Ref<Proxy>& proxy);
  void RegisterSceneProxy(const Proxies& proxies);
  void RegisterGlobalCommand(const std::string& name, const rt::Type& type) { RegisterCommand(name, type); }
  void RegisterSceneCommand(const std::string& name, const rt::Type& type);
  void RegisterSceneCommand(const CommandTypes& commands);
  void RegisterGlobalMediator(const rt::Ref<Mediator>& mediator);
  void RegisterSceneMediator(const rt::Ref<Mediator>& mediator);
  // A block comes with proxies and commands of its own: for the scene, which has a mediator already, or for all.
  void RegisterBlockMediator(const rt::Ref<BlockMediator>& block);
  void RegisterComBlock(const rt::Ref<BlockMediator>& block);

  bool HasProxy(const std::string& name) const { return _proxies.contains(name); }
  bool HasCommand(const std::string& notification) const { return _commands.contains(notification); }
  bool HasMediator(const std::string& name) const { return _mediators.contains(name); }
  template <class M>
  rt::Ref<M> GetProxy(const std::string& name) const {
    auto found = _proxies.find(name);
    return found == _proxies.end() ? nullptr : rt::Cast<M>(found->second);
  }

  // These call OnRemove and return what was removed; absent when there was none.
  rt::Ref<Proxy> RemoveProxy(std::string name);
  rt::Ref<Mediator> RemoveMediator(std::string name);
  void RemoveCommand(std::string name);
  void RemoveBlockMediator(std::string name);

  // Runs the command of that name, then tells the mediators in the order of their registration. An error of one is
  // logged and stops none of the others.
  void SendNotification(const std::string& name, rt::Box body = {}, const std::string& type = {});

  void OnViewMediatorPrepareDispose(const std::string& mediatorName);
  // Tells the scene's mediators, those of views first; then removes what was registered for it.
  void BeforeCleanupScene(const std::string& scene);
  void CleanupScene(const std::string& scene);
  // Forgets everything. Nobody's OnRemove is called, and who uses the facade from now on finds a warning in the log.
  void Dispose();

 protected:
  virtual void InitializeModel();
  virtual void InitializeController();
  virtual void InitializeView();

 private:
  struct MediatorBundle {
    rt::OrderedMap<std::string, rt::Ref<Mediator>> mediators;
    rt::OrderedMap<std::string, rt::Ref<BlockMediator>> blocks;
  };
  struct BlockParts {
    Proxies proxies;
    CommandTypes commands;
  };
  BlockParts RegisterParts(BlockMediator& block);
  bool WarnIfDisposed() const;

  std::unordered_map<std::string, rt::Ref<Proxy>> _proxies;
  std::unordered_map<std::string, const rt::Type*> _commands;
  std::unordered_map<std::string, rt::Ref<Mediator>> _mediators;
  std::unordered_map<std::string, std::vector<rt::Ref<Mediator>>> _interested;  // by notification

  std::vector<std::string> m_Scenes;  // the latest last
  SceneProxies m_SceneProxyMap;
  rt::OrderedMap<std::string, CommandTypes> m_SceneCmdMap;
  rt::OrderedMap<std::string, MediatorBundle> m_MediatorBundles;
  rt::OrderedMap<std::string, BlockParts> m_BlockParts;  // what was accepted of each
  rt::Ref<ICoreFacade> m_Facade;
  bool _isDisposed = false;
};

}  // namespace Hotfix::Core
