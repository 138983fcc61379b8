#pragma once
#include "engine/core/Event.h"
#include "engine/device/Device.h"

namespace Kestrum::Modules::Localization {

// The languages of 2D games by their codes. Traditional Chinese is "zht" here, and "zh-Hant" in the labels of assets.
class SystemLanguageConverter {
 public:
  // The languages that the games offer.
  static const std::vector<std::string> AvailableCodes;

  // Returns an empty code for a language that the engine does not know.
  static std::string GetSystemLanguageCultureCode(rt::SystemLanguage language);
  static std::string FormatCultureCode(const std::string& code);
  // Returns "French (fr)" for "fr".
  static std::string GetLocaleName(const std::string& code);
};

// The language that the running game has chosen. Main thread only.
class LocalizationHelper {
 public:
  RT_RECORD(LocalizationHelper)
  static constexpr char k_Separator = '_';  // between an asset's name and its language
  static constexpr const char* k_AssetLabelPrefix = "Locale-";

  // Setting it tells nobody; see SetSelectedCode.
  static inline std::string Code;
  // Raised with the code at each selection, also when it is the one before.
  static inline rt::Event<const std::string&> OnSelectedLocaleChanged;

  // Selects the language in which the game was launched, whatever the argument.
  static void InitGameLanguage(const std::optional<std::string>& language);
  static void SetSelectedCode(const std::string& code);
  static void SetSelectedCode(rt::SystemLanguage language);
  // Returns the language in which the game was launched until another is selected.
  static const std::string& GetSelectedCode();

  static std::string GetSystemLanguageCultureCode(rt::SystemLanguage language);
  // These two turn "zh-Hant" into "zht" and back, and leave all else as it is.
  static std::string FormatCode(const std::string& code);
  static std::string UnFormatCode(const std::string& code) { return code == "zht" ? "zh-Hant" : code; }

  // Returns the folders at any depth below a folder of the app's package, without that folder's own path.
  static std::vector<std::string> GetAssetsPathFiles(const std::string& path);
};

}  // namespace Kestrum::Modules::Localization
