/*
 * Carries a 2D game from one module to the next in two halves: Leave releases and unloads the old
 * module, Enter launches the new one and enters its scene. SubAppTransition starts the chain with
 * OnPreprocess when its scene starts, and each Leave calls OnPostprocess itself once the old
 * module is gone. The halves share the Current, Next and EntryScene values of SubAppInfo, so the
 * order in which these are read and overwritten matters. The exit token is checked after waits, so
 * that a game that has ended launches nothing more.
 */
#include "games-2d/sub-app-layer/SubAppTransition.h"

#include "engine/core/Describe.h"
#include "engine/scene/KeepForApp.h"
#include "engine/ui/Graphic.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/StartupState.h"
#include "games-2d/lua/LuaManager.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "games-2d/sub-app-layer/SubAppSysUtility.h"
#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/assets/AddressablesManager.h"
#include "services-2d/assets/async-loader/AysncLoaderManger.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"

namespace Kestrum::Modules::SubAppSys {

RT_CLASS(ModuleTransition, RT_BASES(rt::IDisposable));
RT_CLASS(CaptureTransition, RT_BASES(ModuleTransition));
RT_CLASS(WorldTransition, RT_BASES(CaptureTransition));
RT_CLASS(SingleTransition, RT_BASES(CaptureTransition));
RT_CLASS(ScienceTransition, RT_BASES(ModuleTransition));
RT_CLASS(SubAppTransition, RT_BASES(rt::Behaviour));

using Addressable::AddressablesManager;
using App::CacheModulesCtrl;
using System = ::Kestrum::SubAppSys::SubAppSystem;
using ::Kestrum::SubAppSys::SubAppLaunchMode;

static rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<ModuleTransition>(); }

ModuleTransition::ModuleTransition(rt::Ref<rt::Transform> target)
    : targetTransform(std::move(target)), _gameExit(Zaziv::DidavUrezi::GetGameExitToken()) {}

void ModuleTransition::Run(rt::Task<> steps) { SubAppInfo::RunSwitch(std::move(steps)).Forget(); }

void ModuleTransition::ReleaseAssets() {
  Addressable::AysncLoaderManger::GetInstance()->ReleaseLuas();
  AddressablesManager::UnloadAllAsset();
}

rt::Task<> ModuleTransition::Launch(std::string key, std::string path) {
  _gameExit.ThrowIfCancelled();
  // An empty path stands for a launch by id alone; any other path launches the module from that
  // folder.
  const auto subApp = path.empty() ? co_await System::LaunchAsync(key, SubAppLaunchMode::Single)
                                   : co_await System::LaunchAsyncByPath(key, path, SubAppLaunchMode::Single);
  if (!subApp) throw rt::InvalidOperationException("there is no module " + key);
  _gameExit.ThrowIfCancelled();
  // A scene that was chosen beforehand wins. The module's own entry scene is looked up for an
  // empty one.
  if (SubAppInfo::EntryScene.empty()) SubAppInfo::EntryScene = SubAppInfo::GetEntryScene(key);
}

// ---- The capture

void CaptureTransition::ShowCapture() {
  if (!SubAppInfo::ScreenTexture2D) return;
  const auto child = targetTransform->Find("Image");
  const auto image = child ? child->GetComponent<rt::Graphic>() : nullptr;
  if (!image) return;
  // The exchange takes the texture over from SubAppInfo, so that nothing there still refers to it
  // once Dispose has destroyed it.
  _captureTexture = std::exchange(SubAppInfo::ScreenTexture2D, nullptr);
  // Works on a clone, since setting the texture on the drawn material itself could change other
  // graphics that share it.
  _captureMaterial = image->GetDrawnMaterial()->Clone();
  _captureMaterial->SetMainTexture(_captureTexture);
  image->SetMaterial(_captureMaterial);
}

void CaptureTransition::Dispose() {
  rt::Destroy(_captureMaterial);
  rt::Destroy(_captureTexture);
  _captureMaterial = nullptr;
  _captureTexture = nullptr;
  ModuleTransition::Dispose();
}

// ---- With a new Lua environment

rt::Task<> WorldTransition::Leave() {
  ShowCapture();
  using Framework::Luas::LuaManager;
  // The Lua environment ends before the assets are released and the module is closed, so its
  // scripts do not run on without them.
  if (LuaManager::HasInstance()) co_await LuaManager::GetInstance()->DisposeAsync();
  _gameExit.ThrowIfCancelled();
  ReleaseAssets();
  // A copy, taken before the close, so that the exit is noted for the module that was left
  // whatever closing does to the current key.
  const std::string old = SubAppInfo::CurrentModuleKey;
  co_await SubAppInfo::CloseModuleAsync(false);
  SubAppSysUtility::ModuleExit(old);
  // What the old scripts have left in the engine. What the child has chosen in this game stays.
  rt::DestroyKeptObjects();
  Zaziv::StartupState::Restore();
  OnPostprocess();
}

rt::Task<> WorldTransition::Enter() {
  co_await CacheModulesCtrl::CheckCopyFromCacheAssetsAsync();
  _gameExit.ThrowIfCancelled();
  // In Path mode the folder is passed on to Launch. In other modes Launch gets an empty path and
  // goes by the id.
  const bool hasFolder = SubAppInfo::SubAppLoadMode == SubAppLoadMode::Path;
  if (hasFolder) SubAppInfo::CurrentModulePath = SubAppInfo::NextModulePath;
  SubAppInfo::CurrentModuleKey = SubAppInfo::NextModuleKey;
  co_await Launch(SubAppInfo::NextModuleKey, hasFolder ? SubAppInfo::NextModulePath : "");
  Logger()->Debug("OnPostprocess: CurrentModuleKey: " + SubAppInfo::CurrentModuleKey +
                  " EntryScene: " + SubAppInfo::EntryScene);
  SubAppSysUtility::ModuleEnter();
  const bool hasEntered = co_await SubAppInfo::EnterModuleScene();
  _gameExit.ThrowIfCancelled();
  if (!hasEntered) throw rt::InvalidOperationException("cannot enter the scene " + SubAppInfo::EntryScene);
  SubAppInfo::FinishSwitch();
}

// ---- By ids alone

rt::Task<> SingleTransition::Leave() {
  ShowCapture();
  ReleaseAssets();
  // Before the first module there is no current key, and so nothing to unload.
  if (const std::string old = SubAppInfo::CurrentModuleKey; !old.empty()) co_await System::UnloadAsync(old);
  // The current key still names the old module here. Enter replaces it.
  SubAppSysUtility::ModuleExit();
  OnPostprocess();
}

rt::Task<> SingleTransition::Enter() {
  SubAppInfo::CurrentModuleKey = SubAppInfo::NextModuleKey;
  SubAppInfo::CurrentModulePath = "";
  co_await CacheModulesCtrl::CheckCopyFromCacheAssetsAsync();
  co_await Launch(SubAppInfo::NextModuleKey);
  SubAppSysUtility::ModuleEnter();
  const bool hasEntered = co_await SubAppInfo::LoadScene(SubAppInfo::EntryScene);
  _gameExit.ThrowIfCancelled();
  if (!hasEntered) throw rt::InvalidOperationException("cannot enter the scene " + SubAppInfo::EntryScene);
  SubAppInfo::FinishSwitch();
}

// ---- With an introduction

rt::Task<> ScienceTransition::Leave() {
  ReleaseAssets();
  if (const std::string old = SubAppInfo::CurrentModuleKey; !old.empty()) co_await System::UnloadAsync(old);
  if (const std::string old = SubAppInfo::CurrentModulePath; !old.empty()) co_await System::UnloadAsyncByPath(old);
  const bool hasFolder = SubAppInfo::SubAppLoadMode == SubAppLoadMode::Path;
  // Either the key or the path is set, never both. After a launch from a folder the key is empty,
  // so the next Leave unloads by path alone; after a launch by id the path is empty, and Launch
  // below goes by the id too.
  SubAppInfo::CurrentModuleKey = hasFolder ? "" : SubAppInfo::NextModuleKey;
  SubAppInfo::CurrentModulePath = hasFolder ? SubAppInfo::NextModulePath : "";
  co_await Launch(SubAppInfo::NextModuleKey, SubAppInfo::CurrentModulePath);
  Logger()->Debug("OnPreprocess: " + SubAppInfo::NextModuleKey + " EntryScene: " + SubAppInfo::EntryScene);

  using Game = Framework::App::LaunchedGame;
  Game::hasStart = SubAppInfo::IsFileValid(Game::titleAudioPath);
  // Without a valid title sound there is no introduction, and the module's scene is loaded at
  // once.
  if (!Game::hasStart) co_return OnPostprocess();
  co_await SubAppInfo::EnterIntroduction();
}

void ScienceTransition::OnPostprocess() {
  Logger()->Debug("=== PlayComplete");
  SubAppInfo::LoadScene(SubAppInfo::EntryScene).Forget();
}

// ---- The component

void SubAppTransition::OnStarted() {
  _subAppTransition = rt::New<WorldTransition>(GetTransform());
  // This one call is enough: Leave goes on to Enter by itself.
  _subAppTransition->OnPreprocess();
}

void SubAppTransition::OnDestroyed() {
  if (const auto transition = std::exchange(_subAppTransition, nullptr)) return transition->Dispose();
  // Its scene has ended before it could start.
  SubAppInfo::LeaveTransition();
}

}  // namespace Kestrum::Modules::SubAppSys
