#include "services-2d/host-bridge/NativeMessageCallback.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/host/HostApp.h"
#include "engine/text/Json.h"
#include "foundation/union/HostJson.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/log/LogManager.h"

#define AND_METHOD(Name) , RT_METHOD(Name)

namespace Kestrum::Modules::Native {

RT_CLASS(NativeMessageCallback, RT_BASES(rt::Behaviour), RT_MARK(rt::HearsHost), RT_METHOD(LoginCallback),
         RT_METHOD(SERVER_DATA_EXCHANGE_CALLBACK), RT_METHOD(FOLD_SCREEN_CHANGE),
         RT_METHOD(NciCallBack) KESTRUM_CALLBACKS_WITH_DATA(AND_METHOD) KESTRUM_CALLBACKS_WITHOUT_DATA(AND_METHOD));
RT_CLASS(NativePluginEventHandler, RT_BASES(rt::Behaviour), RT_MARK(rt::HearsHost), RT_METHOD(E3D_NCI));

namespace {

using EventListener::CustomEventListener;

template <class T>
std::optional<T> TryRead(const std::string& json) {
  try {
    return rt::FromJson<std::optional<T>>(json);
  } catch (const rt::FormatException&) {
    return std::nullopt;
  }
}

rt::Vector2 ReadSize(const std::string& data) {
  const std::vector<std::string> parts = rt::Split(data, "|");
  if (parts.size() == 2) return {rt::Parse<float>(parts[0]), rt::Parse<float>(parts[1])};
  return TryRead<rt::Vector2>(data).value_or(rt::Vector2());
}

}  // namespace

void NativeMessageCallback::OnFallback(const Zaziv::NativeMessage& message) {
  const std::string text =
      rt::ToJson(message.IsActionNull ? Zaziv::NativeMessage{message.action, "", message.params} : message);
  if (message.IsActionNull)
    CustomEventListener::DispatchEvent(message.action, text);
  else
    CustomEventListener::DispatchEvent(message.actionType, message.action, text);
  auto log = Log::LogManager::GetLogger<NativeMessageCallback>();
  if (log->IsDebugEnabled()) log->Debug("E3D_NCI:\n" + Zaziv::HideSecrets(text));
}

void NativeMessageCallback::FOLD_SCREEN_CHANGE(const std::string& data) {
  const rt::Vector2 size = ReadSize(data);
  Dispatch("FOLD_SCREEN_CHANGE", "{\"x\":" + rt::ToText(size.x) + ",\"y\":" + rt::ToText(size.y) + "}");
}

void NativeMessageCallback::Dispatch(const char* eventName, const std::string& data) {
  CustomEventListener::DispatchEvent(eventName, data);
}

void NativePluginEventHandler::Init() {
  m_nativeMessageCallback = GetSceneObject()->AddComponent<NativeMessageCallback>();
}

void NativePluginEventHandler::E3D_NCI(const std::string& data) {
  if (auto message = TryRead<Zaziv::NativeMessage>(data)) return NativeMessageCallback::OnFallback(*message);
  Log::LogManager::GetLogger<NativePluginEventHandler>()->Error("E3D_NCI:传参无法解析json!");
}

}  // namespace Kestrum::Modules::Native
