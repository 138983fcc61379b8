/*
 * Brings the visual scripting up and down around the app and each game in it. Initialize installs
 * the plug-ins, builds and loads the blackboard domain, and only then subscribes to scene changes
 * and switches to the active scene. An unload clears the domain and the registries but keeps the
 * plug-ins and the started flag, so a restore needs to repeat only the last two steps.
 */
#include "scripting/quilox/logics/QuillfoxStartup.h"

#include "engine/core/Log.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "engine/scene/SceneManager.h"
#include "scripting/quilox/blackboard/BlackboardContainers.h"
#include "scripting/quilox/blackboard/BlackboardMaster.h"
#include "scripting/quilox/blackboard/VariablesConfig.h"
#include "scripting/quilox/conversion/ConversionCenter.h"
#include "scripting/quilox/core/Util.h"
#include "scripting/quilox/logics/LogicUnitMaster.h"
#include "scripting/quilox/signal-system/SignalBus.h"

namespace Quillfox {
namespace {

// Survives an unload and is taken back by Cleanup, which is how a restore tells a game to bring
// back from an app that has ended.
bool isStarted = false;
// The subscription to the change of the active scene, while there is one.
rt::Action<const rt::Ref<rt::Scene>&, const rt::Ref<rt::Scene>&> sceneListener;

void StopFollowingScenes() { rt::SceneManager::ActiveSceneChanged.Remove(std::exchange(sceneListener, nullptr)); }

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  isStarted = false;
  StopFollowingScenes();
});

// A game may put its own plug-ins in place of these.
const rt::ModuleRelease release([](const rt::Module& module) {
  // A loader that comes from the module being released is swapped for a default one, so that none
  // is left whose code is going. Solvers are only removed.
  const auto goes = rt::IsOf(module);
  if (goes(VariablesConfig::GetLongTermBBLoader()))
    VariablesConfig::SetLongTermBBLoader(rt::New<DefaultLongTermBlackboardLoader>());
  if (goes(VariablesConfig::GetSceneBBLoader())) VariablesConfig::SetSceneBBLoader(rt::New<SceneBlackboardLoader>());
  VariablesConfig::RemoveBBRefSolve(goes);
});

}  // namespace

rt::Task<> QuillfoxStartup::Initialize() {
  Bootload();
  isStarted = true;
  co_await DoStartup();
  co_await EndStartup();
}

void QuillfoxStartup::Bootload() {
  VariablesConfig::SetLongTermBBLoader(rt::New<DefaultLongTermBlackboardLoader>());
  VariablesConfig::SetSceneBBLoader(rt::New<SceneBlackboardLoader>());
  VariablesConfig::RegisterBBRefSolver(rt::New<BlackboardGUIRefSolver>());
}

rt::Task<> QuillfoxStartup::DoStartup() {
  auto domain = rt::New<BlackboardDomain>("app");
  BlackboardDomain::SetDomain(domain);
  co_await domain->Initialize();
}

rt::Task<> QuillfoxStartup::EndStartup() {
  // A clean-up may have come while the long-term blackboard was loading.
  rt::Ref<BlackboardDomain> domain = BlackboardDomain::GetCurrent();
  if (!domain) co_return;
  // An unload leaves the subscription in place, so a restore arrives here with one already added.
  // Without this line each game would add another.
  StopFollowingScenes();
  rt::SceneManager::ActiveSceneChanged.Add(sceneListener = &ActiveSceneChanged);
  // The event tells of changes only, so the scene that is active already has to be switched to by
  // hand.
  co_await domain->SwitchSceneBlackboard(rt::SceneManager::GetActiveScene());
}

void QuillfoxStartup::ActiveSceneChanged(const rt::Ref<rt::Scene>&, const rt::Ref<rt::Scene>& newScene) {
  if (auto domain = BlackboardDomain::GetCurrent()) domain->SwitchSceneBlackboard(newScene).Forget();
}

void QuillfoxStartup::CleanupOnDomainUnload() {
  rt::Log("QuillfoxStartup.CleanupOnDomainUnload");
  BlackboardDomain::SetDomain(nullptr);
  BlackboardMaster::Cleanup();
  LogicUnitMaster::Cleanup();
  SignalBus::Purge();
}

rt::Task<> QuillfoxStartup::RestoreAfterDomainUnload() {
  if (!isStarted || BlackboardDomain::GetCurrent()) co_return;
  co_await DoStartup();
  co_await EndStartup();
}

void QuillfoxStartup::Cleanup() {
  rt::Log("QuillfoxStartup.Cleanup");
  isStarted = false;
  StopFollowingScenes();
  CleanupOnDomainUnload();
  VariablesConfig::Cleanup();
  ConversionCenter::Cleanup();
  Util::Cleanup();
}

}  // namespace Quillfox
