/*
 * Creates the library's scene object once, keeps it for the app's lifetime and removes it,
 * together with the global timer, on a reset.
 */
#include "foundation/ks-brio/GlobalObject.h"

#include "engine/core/StateReset.h"
#include "engine/scene/KeepForApp.h"
#include "foundation/ks-brio/UnsafeGlobalTimerScript.h"

namespace Kestrum::Brio {

rt::Ref<rt::SceneObject> GlobalObject::_ins;

void GlobalObject::Initialize() {
  if (_ins) return;
  _ins = rt::New<rt::SceneObject>("{Kestrum.Brio}");
  rt::KeepForApp(_ins);
}

void GlobalObject::Destory() {
  // Emptied before the object is destroyed, so GetIns already returns none during the destruction.
  if (auto object = std::exchange(_ins, nullptr)) object->DestroyImmediate();
}

void BRIO::ClearEverything() {
  GlobalObject::Destory();
  UnsafeGlobalTimerScript::Destroy();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &BRIO::ClearEverything);

}  // namespace Kestrum::Brio
