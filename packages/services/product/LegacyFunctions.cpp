/*
 * Translates the earlier interface into routes of the host, and turns answers that are missing or
 * malformed into plain defaults. Questions are mostly answered with fixed values in the editor,
 * before any route is called. The storage functions build on one another: the total in MB is
 * parsed from the host's text and falls back to the available size, which is derived from the
 * bytes.
 */
#include "services/product/LegacyFunctions.h"

#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/device/Device.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "foundation/union/HostJson.h"
#include "services/zqv/log/Log.h"

namespace Kestrum::Nimbo::Product {

using ::ZQV::Request;

void LegacyFunctions::OpenSettings() {
  ::ZQV::Log::Info("打开设置");
  Request::Route("kestrum://base/jumpToSystemSettingPage");
}

bool LegacyFunctions::IsAppInstalled(const std::string& appkey) {
  if (IsEditor() || appkey.empty()) return false;
  // The route takes a list of keys, so the single one is wrapped.
  const rt::OrderedMap<std::string, std::vector<std::string>> arguments = {{"appKeys", {appkey}}};
  rt::Ref<Brio::KSJsonObject> answer;
  if (!Request::Route("kestrum://apk/isAppInstalled", answer, Request::RouteArguments(arguments)) || !answer)
    return false;
  auto apps = answer->AsDictionary();
  if (!apps) return false;
  auto app = apps->find(appkey);
  // The answer maps each key to a flag; a key that is absent, null or without a boolean counts as
  // not installed.
  return app != apps->end() && app->second && app->second->GetRaw().GetOr(false);
}

void LegacyFunctions::ShowAdView(int) { Request::Route("kestrum://ad/showBanner"); }
void LegacyFunctions::HideAdView() { Request::Route("kestrum://ad/removeBanner"); }
void LegacyFunctions::AddKestrumWebView() { Request::Route("kestrum://business/openWebNavigator"); }

void LegacyFunctions::ShowToast(const std::string& text) {
  Request::Route("kestrum://util/showToast", {{"toastStr", text}, {"isForce", true}});
  rt::Log("TOAST: " + text);
}

std::string LegacyFunctions::GetLanguage() {
  if (IsEditor()) return "zh";
  std::optional<std::string> answer;
  // The result can be ignored, since an answer that stays empty leads to the device's language.
  Request::Route("kestrum://base/getLanguage", answer);
  const std::string language = Zaziv::TrimQuotes(answer.value_or(""));
  return language.empty() ? GetSystemLang() : language;
}

std::string LegacyFunctions::GetSystemLang() {
  const rt::SystemLanguage language = rt::Device::Get().systemLanguage;
  switch (language) {
    case rt::SystemLanguage::Indonesian:
      return "id";
    case rt::SystemLanguage::Portuguese:
      return "pt";
    case rt::SystemLanguage::Spanish:
      return "es";
    case rt::SystemLanguage::ChineseSimplified:
      return "zh";
    case rt::SystemLanguage::ChineseTraditional:
      return "zht";
    default:
      // The first two letters of the enum's name, as in English, "en". The languages above are
      // listed because theirs would give something else: Spanish "sp", Portuguese "po".
      return rt::ToLower(std::string(rt::EnumName(language)).substr(0, 2));
  }
}

void LegacyFunctions::ShowVerify(int kind, const std::string& place) {
  Request::Route("kestrum://business/showVerify", {{"kind", kind}, {"place", place}});
}
void LegacyFunctions::ShowClosingAdvertisement() { Request::Route("kestrum://game/showExitGameDialog"); }
void LegacyFunctions::ShowRest() { Request::Route("kestrum://business/showRest"); }
void LegacyFunctions::ShowParentCenter() { Request::Route("kestrum://business/showParentCenter"); }
bool LegacyFunctions::CheckDownloadMarket() {
  bool canDownload = false;
  return Request::Route("kestrum://apk/checkDownloadMarket", canDownload) && canDownload;
}
void LegacyFunctions::RequestAdList(int adPlace) {
  Request::Route("kestrum://business/requestAdList", {{"type", adPlace}});
}

int LegacyFunctions::GetAppAge() {
  if (IsEditor()) return 5;
  int32_t age = 0;
  // The same 5 as in the editor when the host gives no age.
  if (!Request::Route("kestrum://business/getAppAge", age)) return 5;
  rt::Log(rt::Format("GetAppAge: {0}", age));
  return age;
}

std::string LegacyFunctions::GetSDTotalSize() {
  if (IsEditor()) return "50000000";
  std::optional<std::string> size;
  Request::Route("kestrum://base/getSDTotalSize", size);
  return size.value_or("");
}

int64_t LegacyFunctions::GetSDAvailableSizeByte() {
  if (IsEditor()) return 1000000000;
  int64_t bytes = 0;
  return Request::Route("kestrum://util/getSDAvailableSizeByte", bytes) ? bytes : -1;
}
int LegacyFunctions::GetSDCardAvailableSizeInMB() {
  int64_t bytes = GetSDAvailableSizeByte();
  // Counts whole units of 1,048,576 bytes, so 1,048,575 gives 0. A size of 0 bytes gives -1, like
  // an unknown one.
  return bytes < 1 ? -1 : int(bytes / 1048576);
}

int LegacyFunctions::GetSDTotalSizeInMB() {
  if (IsEditor()) return 50000000;
  const std::string text = GetSDTotalSize();
  // Units are decimal here: "64 GB" gives 64000 and "1.5TB" 1500000. Text with another ending
  // leaves 0 and is not parsed.
  const double unit = text.ends_with("GB") ? 1e3 : text.ends_with("TB") ? 1e6 : 0;
  if (unit != 0) {
    // Both endings have two characters, and trimming removes the space before them. A result has
    // to stay below INT32_MAX to fit the int: "3000 TB" would be 3,000,000,000 and takes the
    // fallback.
    std::optional<double> number = rt::TryParse<double>(rt::Trim(std::string_view(text).substr(0, text.size() - 2)));
    // The small part is for what a product such as 1.001 x 1000 falls short of a whole number.
    if (number && *number >= 0 && *number * unit < INT32_MAX) return int(*number * unit + 1e-6);
  }
  ::ZQV::Log::Error("无法解析SD卡总大小字符串：" + text);
  // The free space stands in for the total, and is -1 when that is unknown too.
  return GetSDCardAvailableSizeInMB();
}

std::string LegacyFunctions::OpenProtocol(const std::string& args) {
  // Gives an empty string in the editor, where CallStatic does not reach the host.
  return CallStatic<std::string>("openProtocol", {args});
}

void LegacyFunctions::WriteShowTime(const std::string&, const std::string&, int) {
  rt::LogError("WriteShowTime is Obsolete");
}
float LegacyFunctions::GetScreenSizeOfDevice() {
  rt::LogError("GetScreenSizeOfDevice is Obsolete");
  return 0;
}

}  // namespace Kestrum::Nimbo::Product
