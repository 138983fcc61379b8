#pragma once
#include "foundation/union/NativeMessage.h"
#include "services-2d/base/MonoSingleton.h"

// The callbacks that become the event of their own name: with their text, and without one.
#define KESTRUM_CALLBACKS_WITH_DATA(X)          \
  X(PLAY_MOVIE_CALLBACK)                        \
  X(PLAY_LOCAL_VIDEO_RESULT)                    \
  X(VERIFY_CALLBACK)                            \
  X(COURSE_NET_REQUEST_CALLBACK)                \
  X(REQUEST_PERMISSIONS_CALLBACK)               \
  X(BANNER_SHOW_STATE)                          \
  X(WELCOME_AUDIO_PLAY_EXIT_CALLBACK)           \
  X(REWARD_INCENTIVE_VIDEO_BACK)                \
  X(SAVE_ALBUM_CALLBACK)                        \
  X(PARENT_CENTER_CALLBACK)                     \
  X(LoginStateChange)                           \
  X(CUSTOM_AUDIO_PLAY_EXIT_CALLBACK)            \
  X(CUSTOM_VIDEO_EXIT_CALLBACK)                 \
  X(WELCOME_ACTIVITY_CALLBACK)                  \
  X(ON_TARGET_PAGE_FINISH)                      \
  X(PY_INIT_LOGIC_DONE)                         \
  X(PY_USER_AVATAR_PATH_REFRESH)                \
  X(PY_USER_AVATAR_UPDATE)                      \
  X(BABY_INDEX_CHANGE)                          \
  X(PY_REFRESH_USER_INFO)                       \
  X(PY_LOGIN_REFRESH_IOS)                       \
  X(PY_USER_SELF_LOGOUT)                        \
  X(WEB_VIEW_CALLBACK)                          \
  X(PY_CLOSE_REST)                              \
  X(PY_RESET_USER_RECORD)                       \
  X(SOUNDEVALUATION_CALLBACK_ONREADY)           \
  X(SOUNDEVALUATION_CALLBACK_ONBEGIN)           \
  X(SOUNDEVALUATION_CALLBACK_ONBACKVADTIMEOUT)  \
  X(SOUNDEVALUATION_CALLBACK_ONFRONTVADTIMEOUT) \
  X(SOUNDEVALUATION_CALLBACK_ONRECORDSTOP)      \
  X(SOUNDEVALUATION_CALLBACK_ONEND)             \
  X(SOUNDEVALUATION_CALLBACK_ONRESULT)          \
  X(SOUNDEVALUATION_CALLBACK_ONUPDATEVOLUME)    \
  X(SOUNDEVALUATION_CALLBACK_ONAUDIOERROR)      \
  X(SOUNDEVALUATION_CALLBACK_REQUESTPERMISSION) \
  X(SOUNDEVALUATION_CALLBACK_ONRETURNREQUESTID) \
  X(SOUNDEVALUATION_CALLBACK_ONREALTIMEEVAL)    \
  X(SOUNDEVALUATION_CALLBACK_ONRESULTFILENAME)  \
  X(E2D_POST_REQUEST_CALLBACK)
#define KESTRUM_CALLBACKS_WITHOUT_DATA(X) \
  X(AUDIO_FOCUS)                          \
  X(AUDIO_UNFOCUS)                        \
  X(ON_FROM_COCOS_TO_ENGINE)              \
  X(GO_HOME)                              \
  X(CONTINUE_PLAY)

namespace Kestrum::Modules::Native {

// Stands on the bridge object, where the host calls its methods by name, and passes each call on to
// CustomEventListener.
class NativeMessageCallback : public rt::Behaviour {
  RT_OBJECT(NativeMessageCallback)
  // Dispatches a message that no handler of the newer bridge took, as its JSON text: to the group of its type, or to
  // "Local" and "Global" when the host sent only a name.
  static void OnFallback(const Zaziv::NativeMessage& message);

#define KESTRUM_WITH_DATA(Name) \
  void Name(const std::string& data) { Dispatch(#Name, data); }
#define KESTRUM_WITHOUT_DATA(Name) \
  void Name() { Dispatch(#Name, ""); }
  KESTRUM_CALLBACKS_WITH_DATA(KESTRUM_WITH_DATA)
  KESTRUM_CALLBACKS_WITHOUT_DATA(KESTRUM_WITHOUT_DATA)
#undef KESTRUM_WITH_DATA
#undef KESTRUM_WITHOUT_DATA

  void LoginCallback(const std::string& data) { Dispatch("LOGIN_CALLBACK", data); }
  void SERVER_DATA_EXCHANGE_CALLBACK(const std::string& data) { Dispatch("KSServerDataRequestCallback", data); }
  // Dispatches {"x":1920,"y":1080} for "1920|1080", and for the same JSON of newer hosts.
  void FOLD_SCREEN_CHANGE(const std::string& data);
  void NciCallBack(const std::string& data) {}

 private:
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
