#pragma once
#include "app-3d/hotfix-core/table/BaseSheet.h"

namespace Hotfix::Table {

// A row with one text for each language of the app.
class LanguageRow : public BaseSheet {
  RT_OBJECT(LanguageRow)
 public:
  std::string ZH, ZHT, EN, JA, FR, RU, KO, AR, PT, ES, VI, ID, TH, DE, HI, IT, MS, PL, TR;

  int32_t GetPropertyCount() const override { return 20; }
  // Returns the text for a language code such as "zht", or null for an unknown code.
  const std::string* Find(const std::string& language) const;
};

class BaseLocalization : public LanguageRow {
  RT_OBJECT(BaseLocalization)
 public:
  uint32_t KEY = 0;
  int32_t GetRowCount() const override { return 20; }
  void SetValues(const std::vector<std::string>& cells) override;
};

// What voices say. Its columns begin in another order.
class BaseVoice : public LanguageRow {
  RT_OBJECT(BaseVoice)
 public:
  std::string KEY;
  void SetValues(const std::vector<std::string>& cells) override;
};

class BaseSound : public BaseSheet {
  RT_OBJECT(BaseSound)
 public:
  std::string KEY;
  int32_t GetPropertyCount() const override { return 1; }
  void SetValues(const std::vector<std::string>& cells) override { KEY = cells[0]; }
};

}  // namespace Hotfix::Table
