/*
 * Checks the language codes, their descriptions and the start state. The expected lists are
 * written out in full, so a reordered or added language makes them fail.
 */
#include "foundation/app-starter/AppLanguages.h"
#include "foundation/app-starter/AppStartupSystem.h"

namespace app_starter_test {
using namespace Kestrum::Nimbo::AppStarter;

TEST(AppLanguages, ListTheirCodesInOrder) {
  EXPECT_EQ(AppLanguages::ToList(true),
            (std::vector<std::string>{"ar", "de", "en", "es", "fr", "it", "hi", "id", "ja", "ko", "ms", "pl", "pt",
                                      "ru", "th", "tr", "vi", "zh", "zht"}));
  auto files = AppLanguages::ToArray(false, ".json");
  EXPECT_EQ(files.front(), "AR.json");
  EXPECT_EQ(files.back(), "ZHT.json");
  // A value without a name becomes its number, and the suffix is still added.
  EXPECT_EQ(AppLanguages::ToText(Languages(42), true, "!"), "42!");
}

TEST(AppLanguages, AreFoundByCodeAndDescribed) {
  EXPECT_EQ(AppLanguages::ToEnum("zht"), Languages::ZHT);
  // "none" names an enum member yet is no language; "3" shows that numbers are not read as values.
  for (const char* text : {"xx", "", "3", "none"}) EXPECT_EQ(AppLanguages::ToEnum(text), Languages::NONE) << text;
  EXPECT_EQ(AppLanguages::GetDesc("ZH", true), "简体(ZH)");
  EXPECT_EQ(AppLanguages::GetDesc("PT", false), "葡萄牙语");
  EXPECT_EQ(AppLanguages::GetDesc(Languages::VI, true), "越南语(VI)");
  EXPECT_EQ(AppLanguages::GetDesc("zh", true), "");
  // 20 is the first value past ZHT, which is 19.
  for (int none : {0, -1, 20}) EXPECT_EQ(AppLanguages::GetDesc(Languages(none), true), "");
}

TEST(AppStartupSystem, PlaysFromTheBeginningOfTheStart) {
  EXPECT_FALSE(AppStartupSystem::IsPlaying());
  // Starting already counts as playing, before Started is reached.
  AppStartupSystem::State = AppStartupSystem::StateValue::Starting;
  EXPECT_TRUE(AppStartupSystem::IsPlaying());
  AppStartupSystem::Reset();
  EXPECT_FALSE(AppStartupSystem::IsPlaying());
}

}  // namespace app_starter_test
