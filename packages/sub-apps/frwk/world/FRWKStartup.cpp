#include "sub-apps/frwk/world/FRWKStartup.h"

#include "engine/core/StateReset.h"
#include "engine/scene/KeepForApp.h"
#include "sub-apps/frwk/data/InjectCache.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/time/FRWKCoroutine.h"
#include "sub-apps/frwk/time/FRWKTimeInstruct.h"
#include "sub-apps/frwk/world/FRWKTunnel.h"
#include "sub-apps/frwk/world/SEntity.h"
#include "sub-apps/frwk/world/SSubScene.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/frwk/world/SignalMan.h"

namespace Ferrowick {

rt::Ref<rt::SceneObject> FRWKStartup::_rootGO;
rt::Ref<FRWKTime> FRWKStartup::_rootTime;
rt::Ref<FRWKCoroutine> FRWKStartup::_rootCoroutine;

void FRWKStartup::Run() {
  if (std::exchange(_startupComplete, true)) return;
  _rootGO = rt::New<rt::SceneObject>("{FRWK Root}");
  rt::KeepForApp(_rootGO);
  _rootTime = _rootGO->AddComponent<FRWKTimeInstruct>()->GetTarget();
  _rootCoroutine = _rootTime->GetCoroutineManager();
  SWorld::Initialize();
  FRWKSceneLauncher::Install();
}

void FRWKStartup::ClearEverything() {
  _startupComplete = false;
  if (auto time = std::exchange(_rootTime, nullptr); !time.IsNull()) time->Dispose();
  if (auto coroutine = std::exchange(_rootCoroutine, nullptr); !coroutine.IsNull()) coroutine->Dispose();
  if (auto root = std::exchange(_rootGO, nullptr)) root->DestroyImmediate();
  SWorld::ClearEverything();
  FRWKSceneLauncher::Uninstall();
  FRWKCleaner::ClearEverything();
}

void FRWKCleaner::ClearEverything() {
  SSubScene::UnloadCurrent();
  InjectCache::Purge();
  SEntity::ClearEverything();
  // What games may have left here.
  CoroutineResultConverter::ClearEverything();
  SignalMan::Global = nullptr;
}

rt::Ref<SScene> FRWKTunnel::GetCurrentScene() {
  return SSubScene::GetHasCurrent() ? SSubScene::__currentScene__ : SWorld::GetCurrentScene();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &FRWKStartup::ClearEverything);

}  // namespace Ferrowick
