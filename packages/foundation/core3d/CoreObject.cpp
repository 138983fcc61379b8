/*
 * Creates one lasting scene object and relays the application's focus, pause and quit to
 * subscribers, logging each first. Ins guards against a second object and is the way in for other
 * code.
 */
#include "foundation/core3d/CoreObject.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/scene/KeepForApp.h"
#include "foundation/core3d/Core3DUtils.h"

namespace Kestrum::Zaziv::Core3D {

void CoreObject::Initialize() {
  if (Ins) return;
  // Runs first, so the folder paths are known before the component exists.
  Core3DUtils::Initialize();
  auto object = rt::New<rt::SceneObject>("__Core3D__");
  rt::KeepForApp(object);
  Ins = object->AddComponent<CoreObject>();
}

void CoreObject::ClearEverything() {
  // GetGO reads Ins, so the object must be destroyed before Ins is emptied.
  if (Ins) GetGO()->DestroyImmediate();
  Ins = nullptr;
}

void CoreObject::OnFocused(bool focused) {
  rt::Log(rt::Format("OnApplicationFocus: {0}", focused));
  OnAppFocus.Raise(focused);
}
void CoreObject::OnPaused(bool paused) {
  rt::Log(rt::Format("OnApplicationPause: {0}", paused));
  OnAppPause.Raise(paused);
}
void CoreObject::OnQuitting() {
  rt::Log("OnApplicationQuit");
  OnAppQuit.Raise(true);
}

void CoreObject::OnDestroyed() {
  // Drops the subscribers along with the component.
  OnAppPause.Clear();
  OnAppFocus.Clear();
  OnAppQuit.Clear();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &CoreObject::ClearEverything);

RT_CLASS(CoreObject, RT_BASES(rt::Behaviour));

}  // namespace Kestrum::Zaziv::Core3D
