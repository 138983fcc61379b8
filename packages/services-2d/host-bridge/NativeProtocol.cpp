#include "services-2d/host-bridge/NativeProtocol.h"

#include <algorithm>

#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/lua/LuaExport.h"
#include "engine/text/JsonValue.h"
#include "engine/text/Regex.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/HostJson.h"
#include "services-2d/host-bridge/internal/Routes.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::Modules::Native {

RT_CLASS(NativeProtocol, RT_METHOD(OpenProtocol), RT_METHOD(SendMessage), RT_METHOD(AddAd), RT_METHOD(RemoveAd),
         RT_OVERLOAD(ShowNativeAd, void (*)()), RT_OVERLOAD(ShowNativeAd, void (*)(bool)), RT_METHOD(ShowNativeParams),
         RT_METHOD(IsInterstitialLoad), RT_METHOD(ShowVerify), RT_METHOD(ShowToast), RT_METHOD(ShowDemoPackageEntrance),
         RT_METHOD(HideDemoPackageEntrance), RT_METHOD(GetSDCardAvailableSizeMB), RT_METHOD(getNotchSize),
         RT_METHOD(GetIsSupportBundle), RT_METHOD(IsLowPerformanceDevice), RT_METHOD(GetBaseUrl), RT_METHOD(GetDebug),
         RT_METHOD(GetAppConfig), RT_METHOD(IsInternationalApp), RT_METHOD(GetLanguage), RT_METHOD(IsKSPackage),
         RT_METHOD(IsCompatibilityMode), RT_METHOD(SetSharedPreferences), RT_METHOD(GetSharedPreferences),
         RT_METHOD(GameSoundingSetting), RT_METHOD(SetGameSoundSetting), RT_METHOD(changeCroakleCoin),
         RT_METHOD(getCroakleRewardCoin), RT_METHOD(SetCrashTag), RT_METHOD(SetGameState),
         RT_OVERLOAD(EmbedGameStatus, void (*)(int)), RT_STATIC_FIELD(isShowDemoPackageEntrance));

namespace {

std::optional<std::string> OpenProtocolForScript(std::string url) {
  NativeProtocol::CheckMessageOfScript("openProtocol", url);
  return NativeProtocol::OpenProtocol(url);
}
std::optional<std::string> SendMessageForScript(std::string key, std::string value) {
  NativeProtocol::CheckMessageOfScript(key, value);
  return NativeProtocol::SendMessage(key, value);
}

// Whether the host may bring the answer to this request as its own order to load a game.
bool MayBringOrder(const std::string& request) {
  bool isPlain = false;
  try {
    const auto document = rt::JsonDocument::Parse(request);
    isPlain = document->GetRoot().IsObject();
    // Of a name that comes twice the last one counts, here as with the host. Some hosts do not mind its case.
    for (const auto& [name, value] : document->GetRoot().Members()) {
      if (!rt::EqualsIgnoringCase(name, "callbackName")) continue;
      if (value.AsText() == "LoadGame") return true;
      isPlain &= value.GetSize() == 0;
    }
  } catch (const rt::FormatException&) {
  }
  // What is no plain JSON a host's reader may still take, in its own way.
  static const rt::Regex escapedLetter(R"(\\u00[4-7])");
  return !isPlain &&
         (escapedLetter.IsMatch(request) || rt::Replace(request, "\\", "").find("LoadGame") != std::string::npos);
}

constexpr size_t kLongestLoggedUrl = 2000;

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  AppConfigData::isDebug = AppConfigData::isInternationalApp = AppConfigData::appConfig = std::nullopt;
  NativeProtocol::isShowDemoPackageEntrance = false;
});

}  // namespace
}  // namespace Kestrum::Modules::Native

// Scripts reach no host data, settings or dialogs but by these.
RT_LUA_ONLY(Kestrum::Modules::Native::NativeProtocol,
            "AddAd RemoveAd ShowNativeParams ShowDemoPackageEntrance HideDemoPackageEntrance getNotchSize "
            "IsLowPerformanceDevice GetLanguage IsKSPackage IsCompatibilityMode GameSoundingSetting "
            "SetGameSoundSetting changeCroakleCoin getCroakleRewardCoin SetCrashTag SetGameState EmbedGameStatus "
            "isShowDemoPackageEntrance",
            RT_FUNCTION(OpenProtocol, &Kestrum::Modules::Native::OpenProtocolForScript),
            RT_FUNCTION(SendMessage, &Kestrum::Modules::Native::SendMessageForScript));

namespace Kestrum::Modules::Native {

std::optional<std::string> NativeProtocol::OpenProtocol(const std::string& url) {
  auto log = Log::LogManager::GetLogger<NativeProtocol>();
  if (log->IsDebugEnabled() && rt::LengthInUnits(url) <= kLongestLoggedUrl) log->Debug(Zaziv::HideSecrets(url));
  return NativeAndroid::OpenProtocol(url);
}

std::optional<std::string> NativeProtocol::SendMessage(const std::string& key, const std::string& value) {
  return NativeAndroid::SendMessage(key, value);
}

void NativeProtocol::CheckMessageOfScript(const std::string& key, const std::string& value) {
  if (!rt::EqualsIgnoringCase(key, "openProtocol")) return;
  const size_t end = std::min(value.find('?'), value.size());
  std::string route = rt::ToLower(value.substr(0, end));
  if (constexpr std::string_view scheme = "kestrum://"; route.starts_with(scheme)) route.erase(0, scheme.size());
  // A host may read the route as a web address, with a user, a port and escaped letters.
  const bool isPlain = route.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789_/") == std::string::npos;
  const std::vector<std::string> parts = rt::Split(route, "/");
  if (!isPlain || std::ranges::count(parts, "file") + std::ranges::count(parts, "download") > 0)
    throw rt::UnauthorizedAccessException("Scripts have no access to this route of the host: " + route);
  const bool isRequest = std::ranges::count(parts, "getrequest") + std::ranges::count(parts, "postrequest") > 0;
  if (isRequest && MayBringOrder(value.substr(std::min(end + 1, value.size()))))
    throw rt::UnauthorizedAccessException("The answer to a script's request may not come as \"LoadGame\"");
}

void NativeProtocol::AddAd() { Ask("ad/showBanner"); }
void NativeProtocol::RemoveAd() { Ask("ad/removeBanner"); }
void NativeProtocol::ShowNativeAd(bool isLoading) { Ask("ad/showInterstitial", {{"isLoading", isLoading}}); }
void NativeProtocol::ShowNativeParams(const std::string&) { Ask("ad/isInterstitialLoad"); }

bool NativeProtocol::IsInterstitialLoad(const std::optional<std::string>& packageName) {
  Arguments arguments;
  if (packageName) arguments["from"] = *packageName;
  return AskFlag("ad/isInterstitialLoad", arguments);
}

void NativeProtocol::ShowVerify(const std::string& json) {
  Native::OpenProtocol::Invoke("business/showVerify", Brio::KSJson::DeserializeWithoutWrapperSafeMode(json));
}

void NativeProtocol::ShowToast(const std::string& text) {
  Ask("util/showToast", {{"toastStr", text}, {"isForce", "true"}});
}

void NativeProtocol::ShowDemoPackageEntrance(int position) {
  if (std::exchange(isShowDemoPackageEntrance, true)) return;
  Ask("wemedia/showDemoPackageEntrance", {{"positionData", Arguments{{"position", position}}}});
}

void NativeProtocol::HideDemoPackageEntrance() {
  isShowDemoPackageEntrance = false;
  Ask("wemedia/hideDemoPackageEntrance");
}

int64_t NativeProtocol::GetSDCardAvailableSizeMB() {
  auto data = AskValue("util/getSDAvailableSizeByte");
  if (!data) return -1;
  const auto bytes = data->To<int64_t>();
  rt::Log("obj.to<long>" + std::to_string(bytes));
  return bytes / (1 << 20);
}

float NativeProtocol::getNotchSize() {
  auto data = AskValue("util/getNotchSize");
  return data ? data->AsFloat() / 1080 * 600 : 0;
}

bool NativeProtocol::GetIsSupportBundle() { return AskFlag("util/supportBundle"); }
bool NativeProtocol::IsLowPerformanceDevice() { return AskFlag("util/needLimitMemoryUsage"); }

std::string NativeProtocol::GetBaseUrl(int type) {
  auto url = AskText("base/getBaseUrl", {{"type", std::to_string(type)}});
  if (!url) rt::Log("url get fail!");
  return url.value_or("");
}

bool NativeProtocol::GetDebug() {
  if (!AppConfigData::isDebug) {
    auto data = AskValue("base/getDebug");
    if (!data) return false;
    AppConfigData::isDebug = ReadFlag(*data) ? "true" : "false";
  }
  return rt::TryParseBool(*AppConfigData::isDebug).value_or(false);
}

std::optional<std::string> NativeProtocol::GetAppConfig() {
  if (AppConfigData::appConfig) return AppConfigData::appConfig;
  if (auto data = Ask("base/getAppConfig")) AppConfigData::appConfig = data->ToString();
  return AppConfigData::appConfig;
}

bool NativeProtocol::IsInternationalApp() { return Zaziv::DidavUrezi::GetAppConfig()->isInternationalApp; }
std::string NativeProtocol::GetLanguage() { return Zaziv::DidavUrezi::GetAppConfig()->language; }

void NativeProtocol::SetSharedPreferences(const std::string& key, const std::string& value) {
  Ask("base/setSharedPreferences", {{"key", key}, {"value", value}});
}

std::string NativeProtocol::GetSharedPreferences(const std::string& key, const std::string& defaultValue) {
  const std::string value = AskText("base/getSharedPreferences", {{"key", key}}).value_or("");
  return value.empty() ? defaultValue : value;
}

std::optional<std::string> NativeProtocol::GameSoundingSetting() { return AskText("business/gameSoundSetting"); }

void NativeProtocol::SetGameSoundSetting(float bgVolume, float soundEffectVolume) {
  Ask("business/setGameSoundSetting", {{"bgVolume", bgVolume}, {"soundEffectVolume", soundEffectVolume}});
}

void NativeProtocol::changeCroakleCoin(int num, const std::string& des) {
  Ask("business/setLexivoUserInfo",
      {{"isUse", num < 1}, {"type", "coin"}, {"coins", std::abs(int64_t(num))}, {"coinDes", des}});
}

rt::Ref<Brio::KSJsonObject> NativeProtocol::getCroakleRewardCoin() {
  return Ask("business/getLexivoUserInfo", {{"type", "coin"}});
}

void NativeProtocol::SetCrashTag(const std::string& key, const std::string& value) {
  Ask("util/setCrashTag", {{"key", key}, {"value", value}});
}

void NativeProtocol::SetGameState(const std::string& state, const std::string& customInfo) {
  Ask("util/setGameState", {{"state", state}, {"customInfo", customInfo}});
}

void NativeProtocol::SendEmbedStatus(int value) { Ask("game/embedGameStatus", {{"value", value}}); }

}  // namespace Kestrum::Modules::Native
