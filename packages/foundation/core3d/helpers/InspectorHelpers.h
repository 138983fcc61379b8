#pragma once

namespace Kestrum::Zaziv::Core3D {

// The window that shows the running app's objects, where a debug build has it.
class RuntimeInspectorHelper {
 public:
  static void OpenInspector();
  static void CloseInspector();
  static void DestroyInspector();
  // The next use loads the tool again.
  static void ClearEverything();
};

// The same from another machine.
class RemoteInspectorHelper {
 public:
  static void Start();
  static void Open();
  static void Close();
  static void Destroy();
  // It was opened once.
  static bool IsStarted();
  // Whether start-up is to start it. Kept in the preferences.
  static bool GetAutoEnabled();
  static void SetAutoEnabled(bool value);
  static void ClearEverything();
};

}  // namespace Kestrum::Zaziv::Core3D
