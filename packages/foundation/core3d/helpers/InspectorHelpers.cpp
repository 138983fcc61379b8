/*
 * Drives two optional debug tools, each through a DebugTool that is shared by the static methods
 * of one helper class. Only OpenInspector and Start load a module; the other operations do nothing
 * while none is loaded. What was loaded stays until ClearEverything forgets it or the reset at the
 * end unloads it.
 */
#include "foundation/core3d/helpers/InspectorHelpers.h"

#include "engine/core/StateReset.h"
#include "foundation/core3d/CorePrefs.h"
#include "foundation/core3d/helpers/DebugTool.h"

namespace Kestrum::Zaziv::Core3D {

static DebugTool runtimeInspector({.packageId = "com.kestrum.e3d.runtime-inspector",
                                   .moduleName = "Kestrum.E3D.RuntimeInspector",
                                   .entryType = "Kestrum.E3D.RuntimeInspector.InspectorManager",
                                   .start = "RuntimeInspectorUtils Initialize",
                                   .noResource = "Failed to Resources load assembly bytes"});

void RuntimeInspectorHelper::OpenInspector() { runtimeInspector.Start("OpenInspector"); }
void RuntimeInspectorHelper::CloseInspector() { runtimeInspector.Call("CloseInspector"); }
void RuntimeInspectorHelper::DestroyInspector() { runtimeInspector.Call("DestroyInspector"); }
void RuntimeInspectorHelper::ClearEverything() { runtimeInspector.Forget(); }

static constexpr const char* kRemoteInspector = "com.tovu.e3d.remote-inspector";
static DebugTool remoteInspector({.packageId = kRemoteInspector,
                                  .moduleName = "Tovu.E3D.RemoteInspector",
                                  .entryType = "Remote.Inspectors.RemoteInspector",
                                  .noResource = "Can't load assembly bytes from Resources!",
                                  .canBeMissing = true});
// Stays true after Close, Destroy and ClearEverything; only the reset below sets it back.
static bool isStarted = false;

void RemoteInspectorHelper::Start() {
  // DebugTool::Start would pass two arguments, but Open is looked up with none, so loading and
  // calling are separate here.
  remoteInspector.Load();
  Open();
}
void RemoteInspectorHelper::Open() {
  // This tests whether the call came through, not what it returned: an Open that answers false
  // still counts.
  if (remoteInspector.Call("Open")) isStarted = true;
}
void RemoteInspectorHelper::Close() { remoteInspector.Call("Close"); }
void RemoteInspectorHelper::Destroy() { remoteInspector.Call("Destroy"); }
bool RemoteInspectorHelper::IsStarted() { return isStarted; }
// The package id doubles as the preference key, so changing it loses the stored choice.
bool RemoteInspectorHelper::GetAutoEnabled() { return CorePrefs::GetBool(kRemoteInspector, false); }
void RemoteInspectorHelper::SetAutoEnabled(bool value) { CorePrefs::SetBool(kRemoteInspector, value); }
void RemoteInspectorHelper::ClearEverything() {
  // Must come before Forget, because without a module the call finds no method.
  Destroy();
  remoteInspector.Forget();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  runtimeInspector.Unload();
  remoteInspector.Unload();
  isStarted = false;
});

}  // namespace Kestrum::Zaziv::Core3D
