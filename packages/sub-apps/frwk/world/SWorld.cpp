/*
 * Moves the game from one scene to the next and keeps the lists of what runs beside it.
 * SwitchScene prepares the sub-scenes and the current scene, disposes them in that order,
 * assembles the target and then calls the listeners; undead scenes stay listed unless they are
 * already destroyed. Initialize has to come first, since SwitchScene merely logs and returns
 * without it. The scene lists have no lock; the mutex covers the listeners alone.
 */
#include "sub-apps/frwk/world/SWorld.h"

#include <mutex>

#include "engine/core/Log.h"
#include "engine/core/TakeOut.h"
#include "engine/core/text/Format.h"
#include "engine/scene/SceneManager.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "sub-apps/frwk/objects/EndEach.h"
#include "sub-apps/frwk/world/FRWKStartup.h"
#include "sub-apps/frwk/world/SSubScene.h"
#include "sub-apps/frwk/world/UndeadScene.h"
#include "sub-apps/script-engine/HotfixDomain.h"

namespace Ferrowick {
namespace {

using Kestrum::Zaziv::DidavUrezi;
using Kestrum::Zaziv::CrashReport::CrashReportHelper;

std::string NameOf(const rt::Ref<SScene>& scene) {
  return scene.IsNull() ? "null" : std::string(scene->GetType().GetName());
}

// Released before listeners are called or destroyed, since either may add or remove a listener and
// would then lock it a second time.
std::mutex listenersLock;
std::vector<rt::Action<>> sceneChangedListeners;

}  // namespace

rt::Ref<SScene> SWorld::_currentScene;
std::vector<rt::Ref<SScene>> SWorld::_subScenes;
std::vector<rt::Ref<SScene>> SWorld::_undeadScenes;

const rt::Ref<FRWKTime>& SWorld::GetRootTime() { return FRWKStartup::GetRootTime(); }

void SWorld::AddOnSceneChanged(rt::Action<> listener) {
  std::lock_guard guard(listenersLock);
  // Empty actions are dropped here because RaiseOnSceneChanged calls its listeners unchecked.
  if (listener) sceneChangedListeners.push_back(std::move(listener));
}

void SWorld::RemoveOnSceneChanged(const rt::Action<>& listener) {
  rt::Action<> removed;  // ends when the lock is free again
  std::lock_guard guard(listenersLock);
  // Searches from the back, so of equal listeners the latest goes: A, B, A becomes A, B.
  auto found = std::find(sceneChangedListeners.rbegin(), sceneChangedListeners.rend(), listener);
  if (found == sceneChangedListeners.rend()) return;
  removed = std::move(*found);
  // A reverse iterator's base lies one past its element. For the last of three, found.base() is
  // index 3 and next(found).base() is index 2, the one to erase.
  sceneChangedListeners.erase(std::next(found).base());
}

void SWorld::RaiseOnSceneChanged() {
  std::unique_lock guard(listenersLock);
  // Works on a copy: a listener added during the round waits for the next switch, and one removed
  // during it is still called.
  std::vector<rt::Action<>> listeners = sceneChangedListeners;
  guard.unlock();
  for (const rt::Action<>& listener : listeners) listener();
}

void SWorld::Initialize() {
  if (std::exchange(_initialized, true)) return;
  // The exchange empties the member before the old references are released, so code that runs on
  // their release sees an empty list.
  std::exchange(_subScenes, {});
  std::exchange(_undeadScenes, {});
  rt::SceneManager::SceneLoaded.Add(&SWorld::OnSceneLoaded);
  rt::SceneManager::ActiveSceneChanged.Add(&SWorld::OnActiveSceneChanged);
  rt::SceneManager::SceneUnloaded.Add(&SWorld::OnSceneUnloaded);
}

// Lets go of the scenes without disposing them; UnloadAllScenes does that. Clearing the flag and
// removing the handlers lets a later Initialize add them again without doubling.
void SWorld::ClearEverything() {
  _initialized = false;
  std::vector<rt::Action<>> listeners;  // end when the lock is free again
  std::unique_lock guard(listenersLock);
  listeners.swap(sceneChangedListeners);
  guard.unlock();
  _currentScene = nullptr;
  std::exchange(_subScenes, {});
  std::exchange(_undeadScenes, {});
  rt::SceneManager::SceneLoaded.Remove(&SWorld::OnSceneLoaded);
  rt::SceneManager::ActiveSceneChanged.Remove(&SWorld::OnActiveSceneChanged);
  rt::SceneManager::SceneUnloaded.Remove(&SWorld::OnSceneUnloaded);
}

void SWorld::OnSceneLoaded(const rt::Ref<rt::Scene>& scene, rt::LoadSceneMode mode) {
  rt::Log(rt::Format("[SWorld] OnSceneLoaded {0} {1}", scene->GetPath(), mode));
}
void SWorld::OnActiveSceneChanged(const rt::Ref<rt::Scene>& from, const rt::Ref<rt::Scene>& to) {
  auto pathOf = [](const rt::Ref<rt::Scene>& scene) { return scene.IsNull() ? std::string() : scene->GetPath(); };
  rt::Log("[SWorld] OnSceneLoaded " + pathOf(from) + " ==> " + pathOf(to));
}
void SWorld::OnSceneUnloaded(const rt::Ref<rt::Scene>& scene) {
  rt::Log("[SWorld] OnSceneUnloaded " + scene->GetPath());
}

void SWorld::PrepareSwitchScene() {
  EndEach(_subScenes, [](SScene& scene) { rt::Guarded([&] { scene.PrepareDispose(); }); });
  // The lambda holds its own reference, so the scene outlasts the call even if _currentScene
  // changes during it.
  if (!_currentScene.IsNull()) rt::Guarded([scene = _currentScene] { scene->PrepareDispose(); });
  DropDeadUndeadScenes();
}

void SWorld::DropDeadUndeadScenes() {
  rt::TakeOut(_undeadScenes, [](auto& scene) { return scene.IsNull() || scene->GetDestroyed(); });
}

void SWorld::SwitchScene(const std::optional<std::string>& appId, const rt::Ref<SScene>& target) {
  std::string app = appId.value_or("null");
  if (!_initialized) return CrashReportHelper::PrintLog("[3D] " + app + " SwitchScene 未初始化");
  // Reports are sent between the phases, so the last one shows how far a switch got.
  auto report = [&](const std::string& step, const std::string& facts = {}) {
    DidavUrezi::SendGameState3D("20.070." + step + " | app=" + app + facts);
  };
  report("0310 SwitchScene.0", " target=" + NameOf(target));
  // The scenes are all prepared before the first is disposed, so while one stops, the others still
  // exist.
  PrepareSwitchScene();
  EndEach(_subScenes, [](SScene& scene) { rt::Guarded([&] { scene.Dispose(); }); });
  std::exchange(_subScenes, {});

  report("0320 SwitchScene.1", " current=" + NameOf(_currentScene));
  if (!_currentScene.IsNull()) rt::Guarded([scene = _currentScene] { scene->Dispose(); });
  _currentScene = nullptr;

  report("0330 SwitchScene.2", " count=" + std::to_string(_undeadScenes.size()));
  DropDeadUndeadScenes();
  report("0340 SwitchScene.3", " target=" + NameOf(target));
  if (!target.IsNull()) {
    report("0350 SwitchScene.3.a", " target=" + NameOf(target));
    // A missing id has become the text "null" in app, so the empty test alone would not catch it.
    // The old scenes have ended by now: if this throws, there is no current scene and the
    // listeners are not called.
    if (app.empty() || !appId)
      throw rt::ArgumentException("[3D] SwitchScene 子包ID不能为空. sceneType: " +
                                  std::string(target->GetType().GetFullName()));
    // Set before the assembly, so GetCurrentScene already returns the target during its Awaken.
    _currentScene = target;
    Assemble(target, app);
    report("0360 SwitchScene.3.b", " target=" + NameOf(target));
  }
  report("0370 SwitchScene.4");
  // Runs without a target too; listeners then find a null current scene.
  RaiseOnSceneChanged();
  report("0380 SwitchScene.OK");
}

void SWorld::Assemble(const rt::Ref<SScene>& scene, const std::string& appId) {
  rt::Guarded([&] { scene->Assemble(appId); });
}

void SWorld::UnloadAllScenes() {
  SwitchScene();
  for (size_t i = _undeadScenes.size(); i-- > 0;) {
    // A disposal may shorten the list, so the index is tested again. If disposing index 2 of three
    // leaves one entry, index 1 is skipped and index 0 follows.
    if (i < _undeadScenes.size()) rt::Guarded([scene = _undeadScenes[i]] { scene->Dispose(); });
  }
  std::exchange(_undeadScenes, {});
}

rt::Ref<SScene> SWorld::AddSubScene(const Domain& domain, const std::string& sceneTypeName) {
  if (domain.IsNull()) throw rt::ArgumentNullException("domain");
  if (sceneTypeName.empty()) throw rt::ArgumentNullException("sceneTypeName");
  const rt::Type* type = domain->GetType(sceneTypeName);
  if (!type) throw rt::NullReferenceException("[SWorld] 找不到名为\"" + sceneTypeName + "\"的类");
  if (domain->GetState() != Kestrum::Nimbo::ScriptEngine::DomainState::Started)
    throw rt::Exception(
        rt::Format("[SWorld] 子包 {0} 域状态异常 {1}，无法启动场景", domain->GetAppId(), domain->GetState()));
  rt::Ref<rt::Object> instance = domain->CreateInstance(*type);
  rt::Ref<SScene> scene = rt::Cast<SScene>(instance);
  if (scene.IsNull()) {
    std::string name(instance.IsNull() ? "" : instance->GetType().GetFullName());
    throw rt::InvalidCastException("[SWorld] 当前添加的场景 " + name + " 并非 SSubScene");
  }
  // Listed before the assembly, so Awaken already finds the scene in GetSubScenes.
  _subScenes.push_back(scene);
  // What it makes while it is set up belongs to it, not to the scene behind.
  SSubScene::__currentScene__ = scene;
  Assemble(scene, domain->GetAppId());
  // Lasting entry into the slot is left to SSubScene::Start, which stores the returned scene.
  SSubScene::__currentScene__ = nullptr;
  return scene;
}

rt::Ref<SScene> SWorld::InitializeUndeadScene(const Domain& domain) {
  if (domain.IsNull()) throw rt::ArgumentNullException("domain");
  rt::Ref<SScene> scene = rt::New<UndeadScene>();
  Assemble(scene, domain->GetAppId());
  // Unlike a sub-scene, an undead scene is listed after its assembly, so its Awaken does not find
  // it in GetUndeadScenes.
  _undeadScenes.push_back(scene);
  return scene;
}

// The scene is taken by value because the disposal may clear the caller's variable: UnloadCurrent
// passes __currentScene__, which SSubScene::Forget sets to null. A scene that is not in the list
// is left alone.
void SWorld::Unload(std::vector<rt::Ref<SScene>>& scenes, rt::Ref<SScene> scene) {
  if (scene.IsNull() || std::find(scenes.begin(), scenes.end(), scene) == scenes.end()) return;
  rt::Guarded([&] { scene->Dispose(); });
  // Searched anew, since the disposal may have changed the list and made the earlier position
  // invalid.
  auto last = std::find(scenes.rbegin(), scenes.rend(), scene);
  if (last != scenes.rend()) scenes.erase(std::next(last).base());
}

void SWorld::UnloadSubScene(const rt::Ref<SScene>& subScene) { Unload(_subScenes, subScene); }
void SWorld::UnloadUndeadScene(const rt::Ref<SScene>& undeadScene) { Unload(_undeadScenes, undeadScene); }

}  // namespace Ferrowick
