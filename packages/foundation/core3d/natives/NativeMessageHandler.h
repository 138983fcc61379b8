#pragma once
#include <optional>

#include "engine/core/Delegate.h"
#include "engine/core/OrderedMap.h"
#include "engine/scene/Component.h"
#include "foundation/union/CallbackName.h"

namespace Kestrum::Zaziv::Core3D {

// The part of the bridge object that the host app calls by the names of its callbacks. Most of them go on as host
// messages to NativeCallbackInterface, some to the one handler that is registered under the name.
class NativeMessageHandler : public rt::Component {
  RT_OBJECT(NativeMessageHandler)
  using Handler = rt::Action<const std::string&>;

  // In place of an earlier one.
  void RegistMessageHandler(const std::string& methodName, Handler handler);
  void InvokeCommonCallback(const std::string& key, const std::string& data);
  void InvokeNativeHandler(const std::string& methodName, const std::string& data);

 private:
  // The methods that the description lists under the callbacks' names. Some callbacks have no data.
  template <CallbackName name>
  void Common(std::optional<std::string> data) {
    InvokeCommonCallback(name.text, data.value_or(""));
  }
  template <CallbackName name>
  void CommonWithoutData() {
    InvokeCommonCallback(name.text, "");
  }
  template <CallbackName name>
  void Native(std::optional<std::string> data) {
    InvokeNativeHandler(name.text, data.value_or(""));
  }
  template <CallbackName name>
  void NativeWithoutData() {
    InvokeNativeHandler(name.text, "");
  }
  void OnFoldScreenChange(const std::string& data);

  rt::OrderedMap<std::string, Handler> m_Handlers;
};

}  // namespace Kestrum::Zaziv::Core3D
