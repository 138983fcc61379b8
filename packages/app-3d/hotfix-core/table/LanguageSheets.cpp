#include "app-3d/hotfix-core/table/LanguageSheets.h"

#include "app-3d/hotfix-core/table/Finder.h"
#include "engine/core/Describe.h"

namespace Hotfix::Table {

RT_CLASS(LanguageRow, RT_BASES(BaseSheet), RT_FIELD(ZH), RT_FIELD(ZHT), RT_FIELD(EN), RT_FIELD(JA), RT_FIELD(FR),
         RT_FIELD(RU), RT_FIELD(KO), RT_FIELD(AR), RT_FIELD(PT), RT_FIELD(ES), RT_FIELD(VI), RT_FIELD(ID), RT_FIELD(TH),
         RT_FIELD(DE), RT_FIELD(HI), RT_FIELD(IT), RT_FIELD(MS), RT_FIELD(PL), RT_FIELD(TR));
RT_CLASS(BaseLocalization, RT_BASES(LanguageRow), RT_FIELD(KEY));
RT_CLASS(BaseVoice, RT_BASES(LanguageRow), RT_FIELD(KEY));
RT_CLASS(BaseSound, RT_BASES(BaseSheet), RT_FIELD(KEY));

namespace {

using Row = LanguageRow;
struct Column {
  const char* language;
  std::string Row::* text;
};
constexpr Column columns[] = {{"zh", &Row::ZH}, {"zht", &Row::ZHT}, {"en", &Row::EN}, {"ja", &Row::JA},
                              {"fr", &Row::FR}, {"ru", &Row::RU},   {"ko", &Row::KO}, {"ar", &Row::AR},
                              {"pt", &Row::PT}, {"es", &Row::ES},   {"vi", &Row::VI}, {"id", &Row::ID},
                              {"th", &Row::TH}, {"de", &Row::DE},   {"hi", &Row::HI}, {"it", &Row::IT},
                              {"ms", &Row::MS}, {"pl", &Row::PL},   {"tr", &Row::TR}};

// The cells behind the key, in the order above.
void Fill(LanguageRow& row, const std::vector<std::string>& cells) {
  for (size_t i = 0; i < std::size(columns); ++i) row.*columns[i].text = cells[i + 1];
}

}  // namespace

const std::string* LanguageRow::Find(const std::string& language) const {
  auto found = std::ranges::find(columns, language, &Column::language);
  return found == std::end(columns) ? nullptr : &(this->*found->text);
}

void BaseLocalization::SetValues(const std::vector<std::string>& cells) {
  KEY = Finder::ToUInt(cells[0]);
  Fill(*this, cells);
}
void BaseVoice::SetValues(const std::vector<std::string>& cells) {
  KEY = cells[0];
  Fill(*this, cells);
  std::swap(ZHT, EN);
}

}  // namespace Hotfix::Table
