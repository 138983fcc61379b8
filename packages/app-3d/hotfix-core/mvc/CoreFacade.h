#pragma once
#include "app-3d/hotfix-core/mvc/Facade.h"
#include "engine/core/OrderedMap.h"

namespace Hotfix::Core {

class BlockMediator;
class CoreFacade;

using CommandTypes = rt::OrderedMap<std::string, const rt::Type*>;  // by the notification that runs them
using Proxies = std::vector<rt::Ref<rt::mvc::Proxy>>;

// What a game registers at its start, for all of its scenes.
class ICoreFacade : public rt::Interface {
 public:
  RT_INTERFACE(ICoreFacade)
  virtual void InitRegisterProxy(const rt::Ref<CoreFacade>& facade) = 0;
  virtual void InitRegisterCommand(const rt::Ref<CoreFacade>& facade) = 0;
  virtual void InitRegisterMediator(const rt::Ref<CoreFacade>& facade) = 0;
};

// The running game's mediators, proxies and commands. What is registered for a scene goes with it. A name that is taken
// is refused, with an error in the log.
class CoreFacade : public rt::mvc::Facade {
  RT_OBJECT(CoreFacade)
 public:
  static constexpr const char* CORE_KEY = "AppFacade";
  explicit CoreFacade(rt::Ref<ICoreFacade> facade) : Facade(CORE_KEY), m_Facade(std::move(facade)) {}

  // What is registered for a scene belongs to this one.
  std::string sceneName;
  // Makes the scene that one, until it is cleaned up. Then it is the scene before again, if that is still there.
  void EnterScene(const std::string& scene);
  using SceneProxies = rt::OrderedMap<std::string, rt::OrderedMap<std::string, rt::Ref<rt::mvc::Proxy>>>;
  const SceneProxies& GetSceneProxyMap() const { return m_SceneProxyMap; }

  void RegisterProxy(rt::Ref<rt::mvc::Proxy> proxy) override { TryRegisterProxy(proxy); }
  void RegisterGlobalProxy(const rt::Ref<rt::mvc::Proxy>& proxy) { RegisterProxy(proxy); }
  void RegisterSceneProxy(const rt::Ref<rt::mvc::Proxy>& proxy);
  void RegisterSceneProxy(const Proxies& proxies);
  rt::Ref<rt::mvc::Proxy> RemoveProxy(const std::string& name) override;
  template <class M>
  rt::Ref<M> GetProxy(const std::string& name) const {
    return rt::Cast<M>(RetrieveProxy(name));
  }

  void RegisterCommand(const std::string& name, const rt::Type& type) override { TryRegisterCommand(name, type); }
  void RegisterGlobalCommand(const std::string& name, const rt::Type& type) { RegisterCommand(name, type); }
  void RegisterSceneCommand(const std::string& name, const rt::Type& type);
  void RegisterSceneCommand(const CommandTypes& commands);
  void RemoveCommand(const std::string& name) override;

  // Does not call OnRegister; the others do.
  bool RegisterMediator(rt::Ref<rt::mvc::Mediator> mediator) override;
  void RegisterGlobalMediator(const rt::Ref<rt::mvc::Mediator>& mediator);
  void RegisterSceneMediator(const rt::Ref<rt::mvc::Mediator>& mediator);
  rt::Ref<rt::mvc::Mediator> RemoveMediator(const std::string& name) override;
  // A block comes with proxies and commands of its own: for the scene, which has a mediator already, or for all.
  void RegisterBlockMediator(const rt::Ref<BlockMediator>& block);
  void RegisterComBlock(const rt::Ref<BlockMediator>& block);
  void RemoveBlockMediator(const std::string& name);

  void OnViewMediatorPrepareDispose(const std::string& mediatorName);
  // Tells the scene's mediators, those of views first; then removes what was registered for it.
  void BeforeCleanupScene(const std::string& scene);
  void CleanupScene(const std::string& scene);
  void Dispose() override;

 protected:
  void InitializeModel() override;
  void InitializeController() override;
  void InitializeView() override;

 private:
  struct MediatorBundle {
    rt::OrderedMap<std::string, rt::Ref<rt::mvc::Mediator>> mediators;
    rt::OrderedMap<std::string, rt::Ref<BlockMediator>> blocks;
  };
  struct BlockParts {
    Proxies proxies;
    CommandTypes commands;
  };
  BlockParts RegisterParts(BlockMediator& block);
  bool TryRegisterProxy(const rt::Ref<rt::mvc::Proxy>& proxy);
  bool TryRegisterCommand(const std::string& name, const rt::Type& type);

  rt::OrderedMap<std::string, CommandTypes> m_SceneCmdMap;
  SceneProxies m_SceneProxyMap;
  std::vector<std::string> m_Scenes;  // the latest last
  rt::OrderedMap<std::string, MediatorBundle> m_MediatorBundles;
  rt::OrderedMap<std::string, BlockParts> m_BlockParts;  // what was accepted of each
  rt::Ref<ICoreFacade> m_Facade;
};

}  // namespace Hotfix::Core
