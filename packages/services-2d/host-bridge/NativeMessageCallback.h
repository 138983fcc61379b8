#pragma once
#include "foundation/union/CallbackName.h"
#include "foundation/union/NativeMessage.h"
#include "services-2d/base/MonoSingleton.h"

namespace Kestrum::Modules::Native {

// Stands on the bridge object, where the host calls its methods by name, and passes each call on to
// CustomEventListener.
class NativeMessageCallback : public rt::Behaviour {
  RT_OBJECT(NativeMessageCallback)
  // Dispatches a message that no handler of the newer bridge took, as its JSON text: to the group of its type, or to
  // "Local" and "Global" when the host sent only a name.
  static void OnFallback(const Zaziv::NativeMessage& message);

  // Dispatches {"x":1920,"y":1080} for "1920|1080", and for the same JSON of newer hosts.
  void FOLD_SCREEN_CHANGE(const std::string& data);
  void NciCallBack(const std::string& data) {}

 private:
  // The methods that the description lists under the callbacks' names: each is the event of this name.
  template <Zaziv::CallbackName event>
  void WithData(const std::string& data) {
    Dispatch(event.text, data);
  }
  template <Zaziv::CallbackName event>
  void WithoutData() {
    Dispatch(event.text, "");
  }
  static void Dispatch(const char* eventName, const std::string& data);
};

// The older receiver of the host's messages. Its object has the bridge object's name, but lies under "Boot".
class NativePluginEventHandler : public Framework::Base::Singleton::MonoSingleton<NativePluginEventHandler> {
  RT_OBJECT(NativePluginEventHandler)
  // Takes a message as JSON text, and hands it to NativeMessageCallback::OnFallback.
  void E3D_NCI(const std::string& data);

 protected:
  void Init() override;

 private:
  rt::Ref<NativeMessageCallback> m_nativeMessageCallback;
};

}  // namespace Kestrum::Modules::Native
