#include "games-2d/framework/localization/LocalizationHelper.h"

#include <unicode/uloc.h>

#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/lua/LuaExport.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "services-2d/app-data/Info.h"

RT_CLASS(Kestrum::Modules::Localization::LocalizationHelper, RT_STATIC_FIELD(Code), RT_METHOD(InitGameLanguage),
         RT_OVERLOAD(SetSelectedCode, void (*)(const std::string&)), RT_METHOD(GetSelectedCode), RT_METHOD(FormatCode),
         RT_METHOD(UnFormatCode), RT_METHOD(GetAssetsPathFiles));
// The number of a language may be one that the engine does not know.
RT_LUA(Kestrum::Modules::Localization::LocalizationHelper, RT_LUA_STATIC_EVENT(OnSelectedLocaleChanged),
       RT_FUNCTION(SetSelectedCode, [](int language) { Self::SetSelectedCode(rt::SystemLanguage(language)); }),
       RT_FUNCTION(GetSystemLanguageCultureCode,
                   [](int language) { return Self::GetSystemLanguageCultureCode(rt::SystemLanguage(language)); }));

namespace Kestrum::Modules::Localization {
namespace {

// In the order of the engine's SystemLanguage.
constexpr const char* kCodes[] = {"af", "ar", "eu", "be", "bg", "ca", "zh", "cs", "da", "nl", "en", "et", "fo", "fi",
                                  "fr", "de", "el", "he", "hu", "is", "id", "it", "ja", "ko", "lv", "lt", "no", "pl",
                                  "pt", "ro", "ru", "hr", "sk", "sl", "es", "sv", "th", "tr", "uk", "vi", "zh", "zht"};
static_assert(int(rt::SystemLanguage::ChineseTraditional) + 1 == std::size(kCodes));

const rt::StateReset reset([] {
  LocalizationHelper::Code.clear();
  LocalizationHelper::OnSelectedLocaleChanged.Clear();
});

}  // namespace

const std::vector<std::string> SystemLanguageConverter::AvailableCodes = {
    "ar", "zh", "zht", "fr", "id", "ja", "ko", "pt", "ru", "es", "th", "vi", "tr", "it", "pl", "de", "en"};

std::string SystemLanguageConverter::GetSystemLanguageCultureCode(rt::SystemLanguage language) {
  const auto index = size_t(language);
  return index < std::size(kCodes) ? kCodes[index] : "";
}

std::string SystemLanguageConverter::FormatCultureCode(const std::string& code) {
  return LocalizationHelper::UnFormatCode(code);
}

std::string SystemLanguageConverter::GetLocaleName(const std::string& code) {
  const std::string culture = FormatCultureCode(code);
  char16_t name[128];
  UErrorCode error = U_ZERO_ERROR;
  const int length = uloc_getDisplayName(culture.c_str(), "en", name, std::size(name), &error);
  const bool isNamed = U_SUCCESS(error) && length <= int(std::size(name));
  return (isNamed ? rt::ToUtf8({name, size_t(length)}) : culture) + " (" + culture + ")";
}

void LocalizationHelper::InitGameLanguage(const std::optional<std::string>&) {
  SetSelectedCode(std::string(App::Info::Lang));
}

void LocalizationHelper::SetSelectedCode(const std::string& code) {
  App::Info::Lang = code;
  Code = code;
  OnSelectedLocaleChanged.Raise(std::string(Code));
}

void LocalizationHelper::SetSelectedCode(rt::SystemLanguage language) {
  SetSelectedCode(GetSystemLanguageCultureCode(language));
}

const std::string& LocalizationHelper::GetSelectedCode() { return Code.empty() ? App::Info::Lang : Code; }

std::string LocalizationHelper::GetSystemLanguageCultureCode(rt::SystemLanguage language) {
  return SystemLanguageConverter::GetSystemLanguageCultureCode(language);
}

std::string LocalizationHelper::FormatCode(const std::string& code) {
  return code == "zh-hant" || code == "zh-Hant" ? "zht" : code;
}

std::vector<std::string> LocalizationHelper::GetAssetsPathFiles(const std::string& path) {
  using Package = Zaziv::PackageReader::PackageAssetsLoader;
  std::vector<std::string> folders = Package::GetDirectories(path, "", Package::Search::AllBelow);
  for (std::string& folder : folders) {
    folder = rt::Replace(folder, path + "/", "");
    folder.erase(folder.find_last_not_of('/') + 1);
  }
  return folders;
}

}  // namespace Kestrum::Modules::Localization
