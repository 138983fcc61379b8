#include "games-2d/framework/Global.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/scene/SceneObject.h"
#include "games-2d/framework/ILuaBehaviour.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::Framework {

RT_CLASS(Luas::ILuaBehaviour);
RT_CLASS(App::Global::AudioSettings, RT_FIELD(bgVolume), RT_FIELD(soundEffectVolume));

}  // namespace Kestrum::Framework

namespace Kestrum::Framework::App {

rt::Ref<::Kestrum::Log::ILog> Global::Log = ::Kestrum::Log::LogManager::GetLogger("Global");
Global::AudioSettings Global::AudioConfig;

static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  Global::PersistentManagers = nullptr;
  Global::ClearEverything();
  Global::Log = ::Kestrum::Log::LogManager::GetLogger("Global");
  Global::ErrorLogger = nullptr;
  Global::AudioConfig = {};
  RunningModule::CurrentModuleKey.clear();
  RunningLua::LuaEnvInstance = nullptr;
  LaunchedGame::titleAudioPath.clear();
  LaunchedGame::hasStart = ShownBanner::hasAd = false;
});

void Global::ClearEverything() {
  LaunchProcedure = nullptr;
  isBundle = isInitialization = IsSpaceManagementEnabled = IsRunSubRecommend = false;
  Log = nullptr;
  rt::Destroy(PersistentManagers);
}

}  // namespace Kestrum::Framework::App
