#include "services-2d/host-bridge/NativeMessageCallback.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/host/HostApp.h"
#include "engine/text/Json.h"
#include "foundation/union/HostJson.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/log/LogManager.h"

#define EVENT(kind, name) RT_METHOD(kind<name>).As(name)

namespace Kestrum::Modules::Native {

RT_CLASS(NativeMessageCallback, RT_BASES(rt::Behaviour), RT_MARK(rt::HearsHost), RT_METHOD(FOLD_SCREEN_CHANGE),
         RT_METHOD(NciCallBack), RT_METHOD(WithData<"LOGIN_CALLBACK">).As("LoginCallback"),
         RT_METHOD(WithData<"KSServerDataRequestCallback">).As("SERVER_DATA_EXCHANGE_CALLBACK"),
         EVENT(WithData, "PLAY_MOVIE_CALLBACK"), EVENT(WithData, "PLAY_LOCAL_VIDEO_RESULT"),
         EVENT(WithData, "VERIFY_CALLBACK"), EVENT(WithData, "COURSE_NET_REQUEST_CALLBACK"),
         EVENT(WithData, "REQUEST_PERMISSIONS_CALLBACK"), EVENT(WithData, "BANNER_SHOW_STATE"),
         EVENT(WithData, "WELCOME_AUDIO_PLAY_EXIT_CALLBACK"), EVENT(WithData, "REWARD_INCENTIVE_VIDEO_BACK"),
         EVENT(WithData, "SAVE_ALBUM_CALLBACK"), EVENT(WithData, "PARENT_CENTER_CALLBACK"),
         EVENT(WithData, "LoginStateChange"), EVENT(WithData, "CUSTOM_AUDIO_PLAY_EXIT_CALLBACK"),
         EVENT(WithData, "CUSTOM_VIDEO_EXIT_CALLBACK"), EVENT(WithData, "WELCOME_ACTIVITY_CALLBACK"),
         EVENT(WithData, "ON_TARGET_PAGE_FINISH"), EVENT(WithData, "PY_INIT_LOGIC_DONE"),
         EVENT(WithData, "PY_USER_AVATAR_PATH_REFRESH"), EVENT(WithData, "PY_USER_AVATAR_UPDATE"),
         EVENT(WithData, "BABY_INDEX_CHANGE"), EVENT(WithData, "PY_REFRESH_USER_INFO"),
         EVENT(WithData, "PY_LOGIN_REFRESH_IOS"), EVENT(WithData, "PY_USER_SELF_LOGOUT"),
         EVENT(WithData, "WEB_VIEW_CALLBACK"), EVENT(WithData, "PY_CLOSE_REST"),
         EVENT(WithData, "PY_RESET_USER_RECORD"), EVENT(WithData, "SOUNDEVALUATION_CALLBACK_ONREADY"),
         EVENT(WithData, "SOUNDEVALUATION_CALLBACK_ONBEGIN"),
         EVENT(WithData, "SOUNDEVALUATION_CALLBACK_ONBACKVADTIMEOUT"),
         EVENT(WithData, "SOUNDEVALUATION_CALLBACK_ONFRONTVADTIMEOUT"),
         EVENT(WithData, "SOUNDEVALUATION_CALLBACK_ONRECORDSTOP"), EVENT(WithData, "SOUNDEVALUATION_CALLBACK_ONEND"),
         EVENT(WithData, "SOUNDEVALUATION_CALLBACK_ONRESULT"),
         EVENT(WithData, "SOUNDEVALUATION_CALLBACK_ONUPDATEVOLUME"),
         EVENT(WithData, "SOUNDEVALUATION_CALLBACK_ONAUDIOERROR"),
         EVENT(WithData, "SOUNDEVALUATION_CALLBACK_REQUESTPERMISSION"),
         EVENT(WithData, "SOUNDEVALUATION_CALLBACK_ONRETURNREQUESTID"),
         EVENT(WithData, "SOUNDEVALUATION_CALLBACK_ONREALTIMEEVAL"),
         EVENT(WithData, "SOUNDEVALUATION_CALLBACK_ONRESULTFILENAME"), EVENT(WithData, "E2D_POST_REQUEST_CALLBACK"),
         EVENT(WithoutData, "AUDIO_FOCUS"), EVENT(WithoutData, "AUDIO_UNFOCUS"),
         EVENT(WithoutData, "ON_FROM_COCOS_TO_ENGINE"), EVENT(WithoutData, "GO_HOME"),
         EVENT(WithoutData, "CONTINUE_PLAY"));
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
