#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Enum.h"

namespace Kestrum::Nimbo::AppStarter {

// The languages of content; the names are their codes.
enum class Languages : int32_t { NONE, AR, DE, EN, ES, FR, IT, HI, ID, JA, KO, MS, PL, PT, RU, TH, TR, VI, ZH, ZHT };
RT_ENUM(Languages, NONE, AR, DE, EN, ES, FR, IT, HI, ID, JA, KO, MS, PL, PT, RU, TH, TR, VI, ZH, ZHT)

class AppLanguages {
 public:
  // The code, in lower case if wanted, with a text behind it.
  static std::string ToText(Languages language, bool lower, std::string_view append = {});
  // Returns the ToText of every language but NONE, in the order of the languages.
  static std::vector<std::string> ToList(bool lower, std::string_view append = {});
  static std::vector<std::string> ToArray(bool lower, std::string_view append = {}) { return ToList(lower, append); }

  // "英语", or "英语(EN)" as full name; "" for NONE and what is no language. A code counts in upper case alone.
  static std::string GetDesc(Languages language, bool fullname);
  static std::string GetDesc(std::string_view language, bool fullname);
  // By code in any case; NONE for all others.
  static Languages ToEnum(std::string_view language);
};

}  // namespace Kestrum::Nimbo::AppStarter
