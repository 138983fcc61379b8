/*
 * Builds the scene object that feeds engine frames into the root FRWKTime, and tears it down
 * again. Run creates the object, takes the time and the coroutine runner from its component, and
 * initializes SWorld last, when the roots are already in place. ClearEverything empties these
 * statics, then clears the world and what FRWKCleaner covers. A static StateReset hands the same
 * function to the engine.
 */
#include "sub-apps/frwk/world/FRWKStartup.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/KeepForApp.h"
#include "engine/tasks/Time.h"
#include "sub-apps/frwk/data/InjectCache.h"
#include "sub-apps/frwk/time/FRWKCoroutine.h"
#include "sub-apps/frwk/time/FRWKTime.h"
#include "sub-apps/frwk/world/FRWKTunnel.h"
#include "sub-apps/frwk/world/SSubScene.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/frwk/world/SignalMan.h"

namespace Ferrowick {

// Drives a root node with the engine's frames.
class FRWKTimeInstruct : public rt::Behaviour {
  RT_OBJECT(FRWKTimeInstruct)
 public:
  const rt::Ref<FRWKTime>& GetTarget() const { return _time; }

 protected:
  void OnFrame() override { _time->Operate(OperateType::Frame, rt::Time::GetDeltaTime()); }
  void OnPhysicsStep() override {
    // Fixed and late steps reach the tree only when it has them enabled; the plain frame step is
    // passed on unconditionally.
    if (_time->GetFixedUpdateEnabled()) _time->Operate(OperateType::FixedFrame, rt::Time::GetPhysicsStep());
  }
  void OnLateFrame() override {
    if (_time->GetLateUpdateEnabled()) _time->Operate(OperateType::LateFrame, rt::Time::GetDeltaTime());
  }

 private:
  rt::Ref<FRWKTime> _time = rt::New<FRWKTime>(nullptr, OperateMode::Instructed);
};
RT_CLASS(FRWKTimeInstruct, RT_BASES(rt::Behaviour));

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
}

void FRWKStartup::ClearEverything() {
  _startupComplete = false;
  // Each static is emptied before its object is disposed, so code that runs during the disposal
  // already finds no root here.
  if (auto time = std::exchange(_rootTime, nullptr); !time.IsNull()) time->Dispose();
  if (auto coroutine = std::exchange(_rootCoroutine, nullptr); !coroutine.IsNull()) coroutine->Dispose();
  if (auto root = std::exchange(_rootGO, nullptr)) root->DestroyImmediate();
  SWorld::ClearEverything();
  FRWKCleaner::ClearEverything();
}

void FRWKCleaner::ClearEverything() {
  SSubScene::UnloadCurrent();
  InjectCache::Purge();
  // What games may have left here.
  CoroutineResultConverter::ClearEverything();
  SignalMan::Global = nullptr;
}

rt::Ref<SScene> FRWKTunnel::GetCurrentScene() {
  // A sub-scene wins over the world's scene for as long as there is one.
  return SSubScene::GetHasCurrent() ? SSubScene::__currentScene__ : SWorld::GetCurrentScene();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &FRWKStartup::ClearEverything);

}  // namespace Ferrowick
