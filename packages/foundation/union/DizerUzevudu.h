#pragma once
#include "engine/scene/SceneObject.h"
#include "foundation/union/MessengerHub.h"
#include "foundation/union/NativeMessageReceiver.h"
#include "foundation/union/launcher/FrameLauncher.h"

namespace Kestrum::Zaziv {

// The first code of the system that runs: builds the object that the host app addresses and starts the frame launcher.
class DizerUzevudu {
 public:
  static constexpr const char* OBJECT_NAME = "NativePluginEventHandler";
  static constexpr const char* BACKEND_NAME = "Native";

  static inline rt::Ref<Launcher::FrameLauncher> FrameLauncher;
  // The bridge object with its two components; it survives scene loads.
  static inline rt::Ref<rt::SceneObject> ObjectHandler;
  static inline rt::Ref<Zaziv::MessengerHub> MessengerHub;
  static inline rt::Ref<NativeMessageReceiver> MessageReceiver;

  // The host has the engine call it once the first scene has loaded. Further calls are logged, no more.
  static void InitDizerUzevudu();
  static rt::Task<> StartAsync();
  static void InitNativeHandler();
  static void InitObjectHandler();

  // The bridge object's component of that class, added when it has none, or always afresh.
  template <class T>
  static rt::Ref<T> TryAddNativeHandler(bool removeIfExist = false) {
    return rt::Cast<T>(TryAddNativeHandler(T::StaticType(), removeIfExist));
  }
  template <class T>
  static void TryRemoveNativeHandler() {
    if (!ObjectHandler) return;
    if (rt::Ref<T> handler = ObjectHandler->GetComponent<T>()) handler->DestroyImmediate();
  }

  static void GotoEmptyScene();
  // The code labels the log lines. The game may answer the end of its scene with another one.
  static rt::Task<> GotoEmptySceneAsync(int code);

  // As in a fresh process. Tests start over with it.
  static void ClearEverything();

 private:
  static rt::Ref<rt::Component> TryAddNativeHandler(const rt::Type& type, bool removeIfExist);
  static rt::Task<> InitAsync();
  static inline int m_InitCount = 0;
};

}  // namespace Kestrum::Zaziv
