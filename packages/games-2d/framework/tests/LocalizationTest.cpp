#include "engine/core/text/Text.h"
#include "engine/lua/LuaEnvironment.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "games-2d/framework/localization/LocalizationHelper.h"
#include "services-2d/app-data/Info.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Modules::Localization {
namespace {

using App::Info;
using Helper = LocalizationHelper;

TEST(Localization, KnowsTheCodes) {
  for (auto [number, code] :
       {std::pair(0, "af"), {6, "zh"}, {10, "en"}, {31, "hr"}, {39, "vi"}, {40, "zh"}, {41, "zht"}, {42, ""}, {-1, ""}})
    EXPECT_EQ(Helper::GetSystemLanguageCultureCode(rt::SystemLanguage(number)), code);
  EXPECT_EQ(Helper::FormatCode("zh-Hant") + Helper::FormatCode("zh-hant") + Helper::FormatCode("ZH-HANT"),
            "zhtzhtZH-HANT");
  EXPECT_EQ(Helper::UnFormatCode("zht") + Helper::UnFormatCode("zh"), "zh-Hantzh");
  EXPECT_EQ(SystemLanguageConverter::GetLocaleName("fr"), "French (fr)");
  const std::string traditional = SystemLanguageConverter::GetLocaleName("zht");
  EXPECT_TRUE(traditional.starts_with("Chinese (Traditional") && traditional.ends_with(" (zh-Hant)")) << traditional;
}

TEST(Localization, TellsScriptsOfEachSelection) {
  rt::TestLoop loop;
  Info::Lang = "th";
  const auto lua = rt::New<rt::LuaEnvironment>();
  const auto heard = lua->DoString(R"(
    local helper = Kestrum.Modules.Localization.LocalizationHelper
    local heard = helper.GetSelectedCode() .. ' '
    local function hear(code) heard = heard .. code .. ' ' end
    helper.OnSelectedLocaleChanged:Add(hear)
    helper.InitGameLanguage('fr')
    helper.InitGameLanguage()
    helper.SetSelectedCode('de')
    helper.SelectedCode = 'de'
    helper.SetSelectedCode(41)
    helper.SetSelectedCode(99)
    helper.Code = 'it'
    helper.OnSelectedLocaleChanged:Remove(hear)
    helper.SetSelectedCode('ko')
    return heard .. helper.GetSelectedCode())",
                                   "test");
  EXPECT_EQ(heard.at(0).ToString(), "th th th de de zht  ko");
  EXPECT_EQ(Info::Lang, "ko");
}

TEST(Localization, ListsFoldersOfThePackage) {
  test::TempAppFolders app;
  for (const char* file : {"fr/a.txt", "fr/deep/b.txt", "de/c.txt"})
    app.Write(std::string("app/base.apk/assets/E2dApp/voices/") + file, "x");
  Zaziv::DidavUrezi::SetAppConfig(rt::New<Zaziv::AppConfig>());
  Zaziv::PackageReader::PackageAssetsLoader::Initialize();
  std::vector<std::string> folders = Helper::GetAssetsPathFiles("E2dApp/voices");
  std::sort(folders.begin(), folders.end());
  EXPECT_EQ(rt::Join(" ", folders), "de fr fr/deep");
}

}  // namespace
}  // namespace Kestrum::Modules::Localization
