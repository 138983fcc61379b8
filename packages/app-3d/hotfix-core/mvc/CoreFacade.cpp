/*
 * Keeps a game's proxies, commands and mediators by name and passes notifications to them. Beside
 * the main maps, scene maps record what was registered under the current sceneName, so that
 * CleanupScene can take it back through the Remove methods. InitializeFacade has the game register
 * its global part; EnterScene chooses the scene for what follows. BeforeCleanupScene has to run
 * before CleanupScene, which takes away the bundle it reads. Once disposed, the facade answers
 * notifications and the registering of commands or mediators with a warning only.
 */
#include "app-3d/hotfix-core/mvc/CoreFacade.h"

#include "app-3d/hotfix-core/mvc/BlockMediator.h"
#include "app-3d/hotfix-core/mvc/SceneMediator.h"
#include "app-3d/hotfix-core/mvc/ViewMediator.h"
#include "engine/core/Describe.h"
#include "engine/core/TakeOut.h"
#include "services/zqv/log/Log.h"

namespace Hotfix::Core {

RT_CLASS(ICoreFacade);
RT_CLASS(CoreFacade);

using rt::Cast;
using rt::Ref;
using ZQV::Log;

void CoreFacade::InitializeFacade() {
  InitializeModel();
  InitializeController();
  InitializeView();
}
void CoreFacade::InitializeModel() {
  if (m_Facade) m_Facade->InitRegisterProxy(this);
}
void CoreFacade::InitializeController() {
  if (m_Facade) m_Facade->InitRegisterCommand(this);
}
void CoreFacade::InitializeView() {
  if (m_Facade) m_Facade->InitRegisterMediator(this);
}

void CoreFacade::EnterScene(const std::string& scene) {
  m_Scenes.push_back(scene);
  sceneName = scene;
}

bool CoreFacade::RegisterProxy(const Ref<Proxy>& proxy) {
  // The first proxy of a name stays; a second one is refused and gets no OnRegister.
  if (!_proxies.try_emplace(proxy->GetName(), proxy).second) {
    Log::Error("Register proxy repeated: " + proxy->GetName());
    return false;
  }
  // The proxy is in the map and knows its facade before OnRegister, so it can look itself up and
  // send notifications from there.
  proxy->_facade = this;
  proxy->OnRegister();
  return true;
}
void CoreFacade::RegisterSceneProxy(const Ref<Proxy>& proxy) {
  // One that is refused belongs to whoever registered the first of its name; one that fails goes with the scene too.
  if (!HasProxy(proxy->GetName())) m_SceneProxyMap[sceneName][proxy->GetName()] = proxy;
  RegisterProxy(proxy);
}
void CoreFacade::RegisterSceneProxy(const Proxies& proxies) {
  for (const Ref<Proxy>& proxy : proxies) RegisterSceneProxy(proxy);
}
// Takes the name as a copy, since the caller's string may live in an entry or a proxy that is let
// go here.
Ref<Proxy> CoreFacade::RemoveProxy(std::string name) {
  for (auto& [scene, proxies] : m_SceneProxyMap) proxies.erase(name);
  // Out of the maps before OnRemove, which therefore finds the name free again.
  Ref<Proxy> removed = rt::TakeOutKey(_proxies, name);
  if (!removed.IsNull()) removed->OnRemove();
  return removed;
}

bool CoreFacade::RegisterCommand(const std::string& notification, const rt::Type& type) {
  if (WarnIfDisposed()) return false;
  // Checked here, so that SendNotification can make the type later and use it as a command.
  if (!type.IsSubclassOf(Command::StaticType()))
    throw rt::ArgumentException(std::string(type.GetFullName()) + " is no command", "type");
  // Keeps the first command of a notification, whereas Facade::RegisterCommand replaces it.
  if (_commands.try_emplace(notification, &type).second) return true;
  Log::Error("Register command repeated: " + notification);
  return false;
}
void CoreFacade::RegisterSceneCommand(const std::string& name, const rt::Type& type) {
  // Only an accepted command is noted for the scene. Noting a refused one would make CleanupScene
  // remove the command that was there first.
  if (RegisterCommand(name, type)) m_SceneCmdMap[sceneName][name] = &type;
}
void CoreFacade::RegisterSceneCommand(const CommandTypes& commands) {
  for (const auto& [name, type] : commands) RegisterSceneCommand(name, *type);
}
void CoreFacade::RemoveCommand(std::string name) {
  if (WarnIfDisposed()) return;
  for (auto& [scene, commands] : m_SceneCmdMap) commands.erase(name);
  _commands.erase(name);
}

bool CoreFacade::RegisterMediator(const Ref<Mediator>& mediator) {
  if (WarnIfDisposed()) return false;
  if (!_mediators.try_emplace(mediator->GetName(), mediator).second) {
    Log::Error("Register mediator repeated: " + mediator->GetName());
    return false;
  }
  mediator->_facade = this;
  for (const std::string& notification : mediator->ListNotificationInterests()) {
    auto& listeners = _interested[notification];
    // A mediator that lists a notification twice is still told only once.
    if (std::ranges::find(listeners, mediator) == listeners.end()) listeners.push_back(mediator);
  }
  return true;
}
void CoreFacade::RegisterGlobalMediator(const Ref<Mediator>& mediator) {
  if (RegisterMediator(mediator)) mediator->OnRegister();
}
void CoreFacade::RegisterSceneMediator(const Ref<Mediator>& mediator) {
  if (!RegisterMediator(mediator)) return;
  // This creates the scene's bundle, without which RegisterBlockMediator refuses a block. It comes
  // before OnRegister, so the mediator can register blocks from there.
  m_MediatorBundles[sceneName].mediators[mediator->GetName()] = mediator;
  mediator->OnRegister();
  if (auto scene = Cast<SceneMediator>(mediator)) {
    scene->ManualBindUI();
    scene->OnFinalCall();
  }
}
Ref<Mediator> CoreFacade::RemoveMediator(std::string name) {
  if (name.empty() || WarnIfDisposed()) return nullptr;
  Ref<Mediator> removed = rt::TakeOutKey(_mediators, name);
  if (removed.IsNull()) return removed;
  // The caller gives no scene, so the name is erased from the bundles of all scenes, whether it is
  // a mediator or a block there.
  for (auto& [scene, bundle] : m_MediatorBundles) {
    bundle.mediators.erase(name);
    bundle.blocks.erase(name);
  }
  for (auto& [notification, listeners] : _interested) std::erase(listeners, removed);
  // By now no list holds the mediator, so it hears no notification sent from its own OnRemove. The
  // local reference keeps it alive until the caller has it.
  removed->OnRemove();
  return removed;
}

void CoreFacade::RegisterBlockMediator(const Ref<BlockMediator>& block) {
  if (WarnIfDisposed()) return;
  if (!m_MediatorBundles.contains(sceneName))
    return Log::Error("注册Block失败. sceneName: " + sceneName + " mediatorName: " + block->GetName());
  if (m_MediatorBundles[sceneName].blocks.contains(block->GetName()))
    return Log::Error("重复注册逻辑块Mediator：" + block->GetName());
  // Proxies and commands come before the mediator, so that the block's OnRegister can already use
  // them.
  BlockParts parts = RegisterParts(*block);
  // Noted for the scene as well as in m_BlockParts, so they go with the scene even if the block is
  // not removed by itself.
  for (const Ref<Proxy>& proxy : parts.proxies) m_SceneProxyMap[sceneName][proxy->GetName()] = proxy;
  for (const auto& [name, type] : parts.commands) m_SceneCmdMap[sceneName][name] = type;
  if (!RegisterMediator(block)) return;
  m_MediatorBundles[sceneName].blocks[block->GetName()] = block;
  m_BlockParts[block->GetName()] = std::move(parts);
  block->OnRegister();
}
// Leaves the scene maps alone, so the block's parts outlast a change of scene, until
// RemoveBlockMediator or Dispose.
void CoreFacade::RegisterComBlock(const Ref<BlockMediator>& block) {
  if (WarnIfDisposed()) return;
  BlockParts parts = RegisterParts(*block);
  if (!RegisterMediator(block)) return;
  m_BlockParts[block->GetName()] = std::move(parts);
  block->OnRegister();
}
// What another block or scene has registered already stays theirs.
CoreFacade::BlockParts CoreFacade::RegisterParts(BlockMediator& block) {
  BlockParts parts{block.RegisterProxies(), {}};
  // The filter itself registers each proxy and drops the refused ones. If a block brings A and B
  // and A is taken, parts keeps B only, and the block's removal leaves the other A in place.
  std::erase_if(parts.proxies, [this](const Ref<Proxy>& proxy) { return !RegisterProxy(proxy); });
  for (const auto& [name, type] : block.RegisterCommandTypes()) {
    if (RegisterCommand(name, *type)) parts.commands[name] = type;
  }
  return parts;
}
void CoreFacade::RemoveBlockMediator(std::string name) {
  // What fails at its end keeps neither the rest of the block nor its owner from theirs.
  rt::Guarded([&] { RemoveMediator(name); });
  BlockParts parts = rt::TakeOutKey(m_BlockParts, name);
  // The block's mediator is gone by now; its OnRemove could still use these proxies and commands.
  for (const Ref<Proxy>& proxy : parts.proxies) rt::Guarded([&] { RemoveProxy(proxy->GetName()); });
  for (const auto& [notification, type] : parts.commands) RemoveCommand(notification);
}

void CoreFacade::SendNotification(const std::string& name, rt::Box body, const std::string& type) {
  if (WarnIfDisposed()) return;
  const Ref<CoreFacade> self(this);  // a listener may end the game
  const Notification notification{name, std::move(body), type};
  if (auto found = _commands.find(name); found != _commands.end()) {
    rt::Guarded([&] {
      Ref<Command> command = Cast<Command>(found->second->Make());
      command->_facade = this;
      command->Execute(notification);
    });
  }
  auto found = _interested.find(notification.name);
  if (found == _interested.end()) return;
  // Walks a copy, because a listener may add or remove mediators and so change the list. One added
  // meanwhile does not hear this notification.
  for (const Ref<Mediator>& mediator : std::vector(found->second)) {
    // One that was removed meanwhile hears nothing more.
    auto present = _mediators.find(mediator->GetName());
    // The reference is compared too: a new mediator may have taken the name of the one in the
    // copy.
    if (present != _mediators.end() && present->second == mediator)
      rt::Guarded([&] { mediator->HandleNotification(notification); });
  }
}

void CoreFacade::OnViewMediatorPrepareDispose(const std::string& mediatorName) {
  if (WarnIfDisposed()) return;
  for (auto& [scene, bundle] : m_MediatorBundles) {
    auto found = bundle.mediators.find(mediatorName);
    if (found == bundle.mediators.end()) continue;
    if (auto view = Cast<ViewMediator>(found->second)) view->OnPrepareDispose();
    // A name is registered once in the whole facade, so no other scene needs a look.
    return;
  }
}
void CoreFacade::BeforeCleanupScene(const std::string& scene) {
  // Asking contains first keeps the lookup below from creating an empty bundle for an unknown
  // scene.
  if (WarnIfDisposed() || !m_MediatorBundles.contains(scene)) return;
  auto mediators = m_MediatorBundles[scene].mediators;  // they may remove each other
  for (auto& [name, mediator] : mediators) {
    if (auto view = Cast<ViewMediator>(mediator)) rt::Guarded([&] { view->OnPrepareDispose(); });
  }
  for (auto& [name, mediator] : mediators) {
    if (auto own = Cast<SceneMediator>(mediator)) rt::Guarded([&] { own->OnPrepareDispose(); });
  }
}
void CoreFacade::CleanupScene(const std::string& scene) {
  if (WarnIfDisposed()) return;
  // Each list is taken out of its map before the walk, since the Remove methods erase from the
  // lists still in there. Proxies go last, so that a mediator's OnRemove can still reach those of
  // its scene.
  for (const auto& [name, type] : rt::TakeOutKey(m_SceneCmdMap, scene)) RemoveCommand(name);
  for (const auto& [name, mediator] : rt::TakeOutKey(m_MediatorBundles, scene).mediators)
    rt::Guarded([&] { RemoveMediator(name); });
  for (const auto& [name, proxy] : rt::TakeOutKey(m_SceneProxyMap, scene)) rt::Guarded([&] { RemoveProxy(name); });
  std::erase(m_Scenes, scene);
  // With Hall and then Shop entered, cleaning up Shop makes Hall current again, while cleaning up
  // Hall leaves Shop current. When no scene is left, the old name stays.
  if (sceneName == scene && !m_Scenes.empty()) sceneName = m_Scenes.back();
}

void CoreFacade::Dispose() {
  if (WarnIfDisposed()) return;
  // Set first, so that a destructor below that sends a notification gets the warning and reaches
  // nobody.
  _isDisposed = true;
  m_Facade = nullptr;
  _commands.clear();
  m_SceneCmdMap.clear();
  // They die when the lists are whole again: proxies and mediators may use the facade to the last.
  std::exchange(m_MediatorBundles, {});
  std::exchange(m_BlockParts, {});
  std::exchange(m_SceneProxyMap, {});
  std::exchange(_interested, {});
  std::exchange(_proxies, {});
  std::exchange(_mediators, {});
}
bool CoreFacade::WarnIfDisposed() const {
  if (_isDisposed) rt::LogWarning("CoreFacade is already disposed");
  return _isDisposed;
}

}  // namespace Hotfix::Core
