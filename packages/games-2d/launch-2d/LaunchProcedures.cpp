/*
 * Connects each launch procedure with the objects that serve it. BuildStartup reaches the Build of
 * the concrete class, which gives SubAppSystem a callback, and that callback fills the shell with
 * a new loader, preloader and manager. The default lists are merged with what a game's own options
 * ask for.
 */
#include "games-2d/launch-2d/LaunchProcedures.h"

#include "engine/core/Describe.h"
#include "games-2d/launch-2d/PreloadingResLoaders.h"
#include "games-2d/launch-2d/SubAppLoaders.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"
#include "services-2d/sub-app-store/BundleSubAppManager.h"

namespace Kestrum::Framework::Launcher {

RT_CLASS(BasicLaunchProcedure);
RT_CLASS(BundleLaunchProcedure, RT_BASES(BasicLaunchProcedure));
RT_CLASS(DevModeLaunchProcedure, RT_BASES(BasicLaunchProcedure));

using SubAppSys::SubAppSystem;

const SpecialProjectCodes::Texts SpecialProjectCodes::DefaultModules = {FrameworkCode};
const SpecialProjectCodes::Texts SpecialProjectCodes::DefaultAssetsMaps = {"Assets/MainGame/AssetsMap.bytes"};
const SpecialProjectCodes::Texts SpecialProjectCodes::DefaultDirtyAssetsMaps = {};

template <class Loader, class Preloader>
static void Install() {
  // The order is loader, preloader, manager. Both procedures use the same type of manager.
  SubAppSystem::Configure([](SubAppSystem::IOCShell& shell) {
    shell = {rt::New<Loader>(), rt::New<Preloader>(), rt::New<::Kestrum::App::BundleSubAppManager>()};
  });
}

void BundleLaunchProcedure::Build() { Install<BundleSubAppLoader, BundlePreloadingResLoader>(); }
void DevModeLaunchProcedure::Build() { Install<DevModeSubAppLoader, DevModePreloadingResLoader>(); }

}  // namespace Kestrum::Framework::Launcher
