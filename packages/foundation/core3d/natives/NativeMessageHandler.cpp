/*
 * Receives the host's callbacks by name and sends each on one of two ways. The table at the end
 * binds a name to a template method, which passes the name and the data on, with an empty text
 * where there is none. The Common kinds become messages in NativeCallbackInterface; the Native
 * kinds go to the one handler in m_Handlers. A change of a folding screen is dealt with here, by
 * setting the resolution.
 */
#include "foundation/core3d/natives/NativeMessageHandler.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "foundation/core3d/natives/NativeCallbackInterface.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/HostJson.h"

namespace Kestrum::Zaziv::Core3D {

void NativeMessageHandler::RegistMessageHandler(const std::string& methodName, Handler handler) {
  rt::Log("[3D] Core3D. Native Register Message: " + methodName + ", " + methodName);
  m_Handlers[methodName] = std::move(handler);
}

void NativeMessageHandler::InvokeCommonCallback(const std::string& key, const std::string& data) {
  // Only the log is masked: wholly for account callbacks, through HideSecrets for the others. The
  // handlers get the data unchanged.
  rt::Log("[3D] Core3D. Native Common Callback. key: " + key +
          ", data: " + (NamesAccountCallback(key) ? "***" : HideSecrets(data)));
  NativeCallbackInterface::InvokeCommonCallback(key, data);
}

void NativeMessageHandler::InvokeNativeHandler(const std::string& methodName, const std::string& data) {
  auto found = m_Handlers.find(methodName);
  // A name without a handler, or with a null one, is passed over without a log line, and its data
  // is lost.
  if (found == m_Handlers.end() || !found->second) return;
  rt::Guarded([&] { found->second(data); });
}

// Newer hosts send {"x": 1920, "y": 1080}, older ones "1920|1080".
static rt::Vector2 ReadSize(const std::string& data) {
  // "1920|1080" splits into two parts and gives 1920 by 1080. Text that gives any other number of
  // parts is read as JSON.
  std::vector<std::string> parts = rt::Split(data, "|");
  if (parts.size() == 2) return {rt::Parse<float>(parts[0]), rt::Parse<float>(parts[1])};
  auto members = Brio::KSJson::Deserialize(data)->AsDictionary();
  return {members->at("x")->AsFloat(), members->at("y")->AsFloat()};
}

void NativeMessageHandler::OnFoldScreenChange(const std::string& data) {
  rt::Vector2 size = ReadSize(data);
  // The size arrives as floats, so 1080.6 becomes 1081.
  DidavUrezi::TrySetResolution(rt::RoundToInt(size.x), rt::RoundToInt(size.y), true, 10);
}

}  // namespace Kestrum::Zaziv::Core3D

// The name is used twice, as the template argument that the method passes on and as the name the
// host calls, so the two cannot drift apart.
#define CALLBACK(kind, name) RT_METHOD(kind<name>).As(name)
// A Common entry such as "LoginCallback" reaches handlers as type "CommonCallback" with the action
// "LoginCallback". A Native entry such as "VERIFY_CALLBACK" needs a handler set under exactly that
// name. The WithoutData kinds are for callbacks that bring no argument.
RT_CLASS(Kestrum::Zaziv::Core3D::NativeMessageHandler, RT_BASES(rt::Component),
         CALLBACK(Common, "REQUEST_PERMISSIONS_CALLBACK"), CALLBACK(Common, "PARENT_CENTER_USER_INFO_CHANGE_CALLBACK"),
         CALLBACK(Common, "UpdateAccountData"), CALLBACK(Common, "SetupPasswordCallback"),
         CALLBACK(Common, "BindAccountCallback"), CALLBACK(Common, "CALLBACK_CUSTOM_SERVICE_SWITCH"),
         CALLBACK(Common, "CALLBACK_CUSTOM_SERVICE_UNREAD_COUNT"), CALLBACK(Common, "CHARACTER_VIDEO_FINISH_CALLBACK"),
         CALLBACK(Common, "LoginCallback"), CALLBACK(Common, "LoginStateChange"),
         CALLBACK(Common, "UpdateBabyInfoData"), CALLBACK(Common, "ChangePhoneCallback"),
         CALLBACK(Common, "AccountDataChange"), CALLBACK(Common, "PhoneCheckResult"),
         CALLBACK(Common, "HEARTBEATCALLBACK"), CALLBACK(Common, "ShareCallback"),
         CALLBACK(Common, "WELCOME_ACTIVITY_CALLBACK"), CALLBACK(CommonWithoutData, "SOUNDEVALUATION_CALLBACK_ONREADY"),
         CALLBACK(CommonWithoutData, "SOUNDEVALUATION_CALLBACK_ONBEGIN"),
         CALLBACK(CommonWithoutData, "SOUNDEVALUATION_CALLBACK_ONRECORDLENGTHOUT"),
         CALLBACK(Common, "SOUNDEVALUATION_CALLBACK_REQUESTPERMISSION"),
         CALLBACK(Common, "SOUNDEVALUATION_CALLBACK_ONRESULT"), CALLBACK(Common, "SOUNDEVALUATION_CALLBACK_ONEND"),
         CALLBACK(Common, "SOUNDEVALUATION_CALLBACK_ONAUDIOERROR"),
         CALLBACK(Common, "SOUNDEVALUATION_CALLBACK_ONRESULTFILENAME"), CALLBACK(Common, "UploadFileCallback"),
         CALLBACK(Common, "IMAGE_CROP_CALLBACK_CROP"), CALLBACK(Common, "BindThirdAccount"),
         CALLBACK(Common, "UnBindThirdAccount"), CALLBACK(CommonWithoutData, "WELCOME_UI_BUS_CALLBACK"),
         CALLBACK(Native, "VERIFY_CALLBACK"), CALLBACK(Native, "REWARD_INCENTIVE_VIDEO_BACK"),
         CALLBACK(Native, "REWARD_CALLBACK_CLOSE_NAME"), CALLBACK(Native, "SERVER_DATA_EXCHANGE_CALLBACK"),
         CALLBACK(NativeWithoutData, "OnBackPress"), RT_METHOD(OnFoldScreenChange).As("FOLD_SCREEN_CHANGE"));
