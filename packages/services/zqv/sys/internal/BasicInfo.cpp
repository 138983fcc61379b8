/*
 * Answers questions about the app, its language, its channel and the device, mostly by asking the
 * host or the engine. The constructor settles the language once, saves it for the next run and
 * shares it through SubAppInfo. Channel answers combine a host route with a fallback, and disk
 * space goes through a short-lived cache. Debug lines are turned into getters and passed on to the
 * debug console.
 */
#include "services/zqv/sys/internal/BasicInfo.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/device/Preferences.h"
#include "engine/device/Screen.h"
#include "engine/tasks/Time.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/SubAppInfo.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "services/zqv/sys/internal/ApplicationMetadata.h"

namespace ZQV::Impl::Sys::Info::Basic {

RT_CLASS(BasicChannelInfo, RT_BASES(ZQV::Sys::IChannelInfo));
RT_CLASS(BasicInfo, RT_BASES(ZQV::Sys::IInfo));

using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;
using ::Kestrum::Zaziv::Core3D::DebugConsoleHelper;
using ::Kestrum::Zaziv::Core3D::SubAppInfo;
using ::Kestrum::Zaziv::Natives::RoutingProtocol;

// The answer is found once and then kept. The host is asked first; only if it does not answer does
// the manifest's "IS_GOOGLE" decide, and a missing entry there counts as false.
bool BasicChannelInfo::IsForeignChannel() {
  if (!IsAndroidInternationalApp) {
    bool isInternational;
    if (!RoutingProtocol::Route("kestrum://base/isInternationalApp", isInternational))
      isInternational = ApplicationMetadata::GetBoolean("IS_GOOGLE");
    IsAndroidInternationalApp = isInternational;
  }
  return *IsAndroidInternationalApp;
}

namespace {
// A domestic app that is used abroad.
bool IsUsedAbroad() {
  bool isInternational;
  if (RoutingProtocol::Route("kestrum://business/isDomesticChannelInternationalApp", isInternational))
    return isInternational;
  // Without an answer from the host the language decides, and "zh" alone counts as home: "en"
  // means abroad, and so does "zht". This goes through the system service, so it must be
  // initialized by then.
  return ::ZQV::Sys::GetInfo()->GetLanguage() != "zh";
}
}  // namespace

// A foreign channel makes both of these false. Otherwise IsUsedAbroad picks one of the two.
bool BasicChannelInfo::IsMainlandChannel() { return !IsForeignChannel() && !IsUsedAbroad(); }
bool BasicChannelInfo::IsMainlandChannelOversea() { return !IsForeignChannel() && IsUsedAbroad(); }

BasicInfo::BasicInfo() : _ch(DidavUrezi::GetAppConfig()->channel) {
  static const std::vector<std::string> hostLanguages = {"ar", "de", "en", "es", "fr", "it", "id", "ja", "ko",
                                                         "pl", "pt", "ru", "th", "tr", "vi", "zh", "zht"};
  // Inside Dozari the fixed list applies, elsewhere the app's own configuration.
  const std::vector<std::string>& languages = AppCfg3D::IsDozari() ? hostLanguages : AppCfg3D::Default->languages;
  auto isSupported = [&](const std::string& language) {
    return std::find(languages.begin(), languages.end(), language) != languages.end();
  };

  _lang = DidavUrezi::GetAppConfig()->language;
  rt::Log("[3D] ZQV. Native Language: " + _lang);
  // A language that is not on the list becomes "en", or "zh" if the list lacks "en" too.
  if (!isSupported(_lang)) _lang = isSupported("en") ? "en" : "zh";
  // This has to be read before the new language is saved below, or the previous run's language
  // would be lost. On a first run nothing is stored, and the language chosen so far stands in for
  // it.
  _lastLang = rt::Preferences::GetString("_lastLang");
  if (_lastLang.empty()) _lastLang = _lang;
  // Inside Dozari a language set by the host wins over the choice above. It comes before the save,
  // so the next run finds this one as its last language.
  if (AppCfg3D::IsDozari() && !rt::IsBlank(DidavUrezi::Language)) _lang = DidavUrezi::Language;
  rt::Preferences::SetString("_lastLang", _lang);
  SubAppInfo::Language = _lang;
  rt::Log("[3D] ZQV. Updated Language: " + _lang);
}

std::string BasicInfo::GetRegion() { return DidavUrezi::GetAppConfig()->country; }
bool BasicInfo::IsDebugBuild() { return rt::Application::Get().isDebugBuild; }
std::string BasicInfo::GetBundleId() { return rt::Application::Get().identifier; }
bool BasicInfo::IsHarmonyOS() { return DidavUrezi::IsHarmony(); }
bool BasicInfo::IsAndroidPlatform() { return DidavUrezi::IsAndroid(); }
bool BasicInfo::IsIOSPlatform() { return DidavUrezi::IsIphone(); }
bool BasicInfo::IsEditor() { return rt::Application::Get().isEditor; }
bool BasicInfo::IsPreviewMode() { return DidavUrezi::IsPreview; }
// The pointer size tells about the running process, not the processor: a 32-bit build gives false
// on a 64-bit phone too.
bool BasicInfo::GetSupport64Bit() { return sizeof(void*) == 8; }
int32_t BasicInfo::GetFreeMemoryMB() { return SubAppInfo::GetFreeMemoryMB(); }

bool BasicInfo::IsPortrait() {
  rt::ScreenOrientation orientation = rt::Screen::Get().orientation;
  return orientation == rt::ScreenOrientation::Portrait || orientation == rt::ScreenOrientation::PortraitUpsideDown;
}

::ZQV::Sys::NetworkInfoValue BasicInfo::GetNetworkInfo() {
  // The cast keeps the number, so the engine's reachability values must match Disconnected 0,
  // Cellular 1 and Local 2.
  return ::ZQV::Sys::NetworkInfoValue(rt::Device::Get().reachability);
}

// Free and total space each have their own cache. An answer found at 10.0 still serves a call at
// 11.9, and a call at 12.0 asks the host again. The time is noted before asking, so the fallback
// of 10000 is kept just as long as a real answer.
int32_t BasicInfo::DiskSpace::Get(const char* route, int32_t (*parse)(const std::string&)) {
  double now = rt::Time::GetRealTime();
  if (_lastCheck && now - *_lastCheck < 2) return _lastValue;
  _lastCheck = now;
  std::optional<std::string> answer;
  bool answered = RoutingProtocol::Route(route, answer);
  _lastValue = answered && answer ? parse(*answer) : 10000;
  return _lastValue;
}

namespace {
constexpr int64_t kMegabyte = 1'000'000;

// Clamping comes before the cast, since converting a double that does not fit into int32_t is
// undefined.
int32_t ToMegabytes(double amount) { return int32_t(std::clamp(amount, 0.0, double(INT32_MAX))); }

// The last 100 MB are the phone's own: below them there is no space, and nothing is downloaded.
int32_t ParseFreeSpace(const std::string& answer) {
  // 5250000000 bytes give 5250 - 100 = 5150, and 60000000 give -40, which becomes 0. Text that is
  // not a number counts as 10000 MB and so gives 9900.
  int64_t bytes = rt::TryParse<int64_t>(answer).value_or(10'000 * kMegabyte);
  return ToMegabytes(double(bytes / kMegabyte - 100));
}

// "64 GB", "512mb".
int32_t ParseTotalSpace(const std::string& answer) {
  // Spaces and case are removed first, so "64 gb" becomes "64GB" and gives 64000.
  std::string text = rt::Replace(rt::ToUpper(answer), " ", "");
  auto number = [&](size_t unitLength) { return std::string_view(text).substr(0, text.size() - unitLength); };
  if (text.ends_with("GB")) return ToMegabytes(rt::Parse<float>(number(2)) * 1000);
  if (text.ends_with("MB")) return ToMegabytes(rt::Parse<float>(number(2)));
  if (text.ends_with("TB")) return ToMegabytes(rt::Parse<float>(number(2)) * 1'000'000);
  if (text.ends_with("KB")) return ToMegabytes(rt::Parse<double>(number(2)) / 1000);
  // The plain "B" must be tested last, because the other units end in it as well.
  if (text.ends_with("B")) return ToMegabytes(rt::Parse<double>(number(1)) / kMegabyte);
  return 10000;
}
}  // namespace

int32_t BasicInfo::GetFreeDiskSpace() { return _free.Get("kestrum://util/getSDAvailableSizeByte", ParseFreeSpace); }
int32_t BasicInfo::GetTotalDiskSpace() { return _total.Get("kestrum://base/getSDTotalSize", ParseTotalSpace); }

namespace {
std::string CategoryOr(const std::string& category) { return rt::IsBlank(category) ? "Other" : category; }
// The console takes getters that return a Box, so the text getter is wrapped. It is moved into the
// new delegate, which then owns it.
rt::Delegate<rt::Box()> Boxed(rt::Delegate<std::string()> getter) {
  return [getter = std::move(getter)] { return rt::Box(getter()); };
}
}  // namespace

void BasicInfo::AddDebugInfo(const std::string& name, const std::string& data, const std::string& category) {
  // The lambda keeps its own copy of the text, so it does not depend on the caller's string.
  AddDebugInfo(name, rt::Delegate<std::string()>([data] { return data; }), category);
}
void BasicInfo::AddDebugInfo(const std::string& name, rt::Delegate<std::string()> getter, const std::string& category) {
  DebugConsoleHelper::AddSystemInfo(CategoryOr(category), name, Boxed(std::move(getter)), false);
}
void BasicInfo::InsertDebugInfo(const std::string& name, const std::string& data, int32_t index,
                                const std::string& category) {
  InsertDebugInfo(name, rt::Delegate<std::string()>([data] { return data; }), index, category);
}
void BasicInfo::InsertDebugInfo(const std::string& name, rt::Delegate<std::string()> dataGetter, int32_t index,
                                const std::string& category) {
  DebugConsoleHelper::InsertSystemInfo(CategoryOr(category), index, name, Boxed(std::move(dataGetter)), false);
}
void BasicInfo::RemoveDebugInfo(const std::string& category) { DebugConsoleHelper::RemoveSystemInfo(category); }
void BasicInfo::RemoveDebugInfo(const std::string& category, const std::string& name) {
  DebugConsoleHelper::RemoveSystemInfo(category, name);
}

}  // namespace ZQV::Impl::Sys::Info::Basic
