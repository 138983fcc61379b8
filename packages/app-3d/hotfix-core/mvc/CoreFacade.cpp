#include "app-3d/hotfix-core/mvc/CoreFacade.h"

#include "app-3d/hotfix-core/mvc/BlockMediator.h"
#include "app-3d/hotfix-core/mvc/SceneMediator.h"
#include "app-3d/hotfix-core/mvc/ViewMediator.h"
#include "engine/core/Describe.h"
#include "engine/core/TakeOut.h"
#include "services/zqv/log/Log.h"

namespace Hotfix::Core {

RT_CLASS(ICoreFacade);
RT_CLASS(CoreFacade, RT_BASES(rt::mvc::Facade));

using rt::Cast;
using rt::Ref;
using rt::mvc::Mediator;
using rt::mvc::Proxy;
using ZQV::Log;

void CoreFacade::InitializeModel() {
  Facade::InitializeModel();
  if (m_Facade) m_Facade->InitRegisterProxy(this);
}
void CoreFacade::InitializeController() {
  Facade::InitializeController();
  if (m_Facade) m_Facade->InitRegisterCommand(this);
}
void CoreFacade::InitializeView() {
  Facade::InitializeView();
  if (m_Facade) m_Facade->InitRegisterMediator(this);
}

void CoreFacade::EnterScene(const std::string& scene) {
  m_Scenes.push_back(scene);
  sceneName = scene;
}

bool CoreFacade::TryRegisterProxy(const Ref<Proxy>& proxy) {
  if (HasProxy(proxy->GetName())) {
    Log::Error("Register proxy repeated: " + proxy->GetName());
    return false;
  }
  Facade::RegisterProxy(proxy);
  return true;
}
void CoreFacade::RegisterSceneProxy(const Ref<Proxy>& proxy) {
  // One that was refused belongs to whoever registered the first of its name.
  if (TryRegisterProxy(proxy)) m_SceneProxyMap[sceneName][proxy->GetName()] = proxy;
}
void CoreFacade::RegisterSceneProxy(const Proxies& proxies) {
  for (const Ref<Proxy>& proxy : proxies) RegisterSceneProxy(proxy);
}
Ref<Proxy> CoreFacade::RemoveProxy(const std::string& name) {
  Ref<Proxy> removed = Facade::RemoveProxy(name);
  if (m_SceneProxyMap.contains(sceneName)) m_SceneProxyMap[sceneName].erase(name);
  return removed;
}

bool CoreFacade::TryRegisterCommand(const std::string& name, const rt::Type& type) {
  if (WarnIfDisposed()) return false;
  if (HasCommand(name)) {
    Log::Error("Register command repeated: " + name);
    return false;
  }
  Facade::RegisterCommand(name, type);
  return true;
}
void CoreFacade::RegisterSceneCommand(const std::string& name, const rt::Type& type) {
  if (TryRegisterCommand(name, type)) m_SceneCmdMap[sceneName][name] = &type;
}
void CoreFacade::RegisterSceneCommand(const CommandTypes& commands) {
  for (const auto& [name, type] : commands) RegisterSceneCommand(name, *type);
}
void CoreFacade::RemoveCommand(const std::string& name) {
  if (WarnIfDisposed()) return;
  Facade::RemoveCommand(name);
  if (m_SceneCmdMap.contains(sceneName)) m_SceneCmdMap[sceneName].erase(name);
}

bool CoreFacade::RegisterMediator(Ref<Mediator> mediator) {
  if (WarnIfDisposed()) return false;
  if (HasMediator(mediator->GetName())) {
    Log::Error("Register mediator repeated: " + mediator->GetName());
    return false;
  }
  return Facade::RegisterMediator(mediator);
}
void CoreFacade::RegisterGlobalMediator(const Ref<Mediator>& mediator) {
  if (RegisterMediator(mediator)) mediator->OnRegister();
}
void CoreFacade::RegisterSceneMediator(const Ref<Mediator>& mediator) {
  if (!RegisterMediator(mediator)) return;
  m_MediatorBundles[sceneName].mediators[mediator->GetName()] = mediator;
  mediator->OnRegister();
  if (auto scene = Cast<SceneMediator>(mediator)) {
    scene->ManualBindUI();
    scene->OnFinalCall();
  }
}
Ref<Mediator> CoreFacade::RemoveMediator(const std::string& name) {
  if (name.empty() || WarnIfDisposed()) return nullptr;
  for (auto& [scene, bundle] : m_MediatorBundles) {
    bundle.mediators.erase(name);
    bundle.blocks.erase(name);
  }
  return Facade::RemoveMediator(name);
}

void CoreFacade::RegisterBlockMediator(const Ref<BlockMediator>& block) {
  if (WarnIfDisposed()) return;
  if (!m_MediatorBundles.contains(sceneName))
    return Log::Error("注册Block失败. sceneName: " + sceneName + " mediatorName: " + block->GetName());
  if (m_MediatorBundles[sceneName].blocks.contains(block->GetName()))
    return Log::Error("重复注册逻辑块Mediator：" + block->GetName());
  BlockParts parts = RegisterParts(*block);
  for (const Ref<Proxy>& proxy : parts.proxies) m_SceneProxyMap[sceneName][proxy->GetName()] = proxy;
  for (const auto& [name, type] : parts.commands) m_SceneCmdMap[sceneName][name] = type;
  if (!RegisterMediator(block)) return;
  m_MediatorBundles[sceneName].blocks[block->GetName()] = block;
  m_BlockParts[block->GetName()] = std::move(parts);
  block->OnRegister();
}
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
  std::erase_if(parts.proxies, [this](const Ref<Proxy>& proxy) { return !TryRegisterProxy(proxy); });
  for (const auto& [name, type] : block.RegisterCommandTypes()) {
    if (TryRegisterCommand(name, *type)) parts.commands[name] = type;
  }
  return parts;
}
void CoreFacade::RemoveBlockMediator(const std::string& name) {
  if (!Cast<BlockMediator>(RemoveMediator(name))) return;
  BlockParts parts = rt::TakeOutKey(m_BlockParts, name);
  for (const Ref<Proxy>& proxy : parts.proxies) RemoveProxy(proxy->GetName());
  for (const auto& [notification, type] : parts.commands) RemoveCommand(notification);
}

void CoreFacade::OnViewMediatorPrepareDispose(const std::string& mediatorName) {
  if (WarnIfDisposed()) return;
  for (auto& [scene, bundle] : m_MediatorBundles) {
    auto found = bundle.mediators.find(mediatorName);
    if (found == bundle.mediators.end()) continue;
    if (auto view = Cast<ViewMediator>(found->second)) view->OnPrepareDispose();
    return;
  }
}
void CoreFacade::BeforeCleanupScene(const std::string& scene) {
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
  for (const auto& [name, type] : rt::TakeOutKey(m_SceneCmdMap, scene)) Facade::RemoveCommand(name);
  for (const auto& [name, mediator] : rt::TakeOutKey(m_MediatorBundles, scene).mediators)
    rt::Guarded([&] { Facade::RemoveMediator(name); });
  for (const auto& [name, proxy] : rt::TakeOutKey(m_SceneProxyMap, scene))
    rt::Guarded([&] { Facade::RemoveProxy(name); });
  std::erase(m_Scenes, scene);
  if (sceneName == scene && !m_Scenes.empty()) sceneName = m_Scenes.back();
}
void CoreFacade::Dispose() {
  if (WarnIfDisposed()) return;
  m_Facade = nullptr;
  m_SceneCmdMap.clear();
  m_SceneProxyMap.clear();
  m_MediatorBundles.clear();
  m_BlockParts.clear();
  Facade::Dispose();
}

}  // namespace Hotfix::Core
