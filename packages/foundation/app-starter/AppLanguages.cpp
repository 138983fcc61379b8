/*
 * Turns language values into code texts and Chinese descriptions, and codes back into values. Both
 * directions rest on the enum's names, and the description table is indexed by the enum's numbers.
 * Texts that match no code end as NONE, which has an empty description.
 */
#include "foundation/app-starter/AppLanguages.h"

#include "engine/core/text/Text.h"

namespace Kestrum::Nimbo::AppStarter {
namespace {

// Indexed by the enum value, so the order must follow Languages; the assertion below catches a
// wrong count but not swapped entries.
constexpr const char* kDescriptions[] = {"",       "阿拉伯语", "德语",     "英语",   "西班牙语", "法语",   "意大利语",
                                         "印度语", "印尼语",   "日语",     "韩语",   "马来语",   "波兰语", "葡萄牙语",
                                         "俄语",   "泰语",     "土耳其语", "越南语", "简体",     "繁体"};
constexpr int kLast = static_cast<int>(Languages::ZHT);
static_assert(std::size(kDescriptions) == kLast + 1);

// Case-sensitive: "ZH" is found, "zh" gives NONE.
Languages FindCode(std::string_view code) {
  for (int i = 1; i <= kLast; ++i) {
    if (rt::EnumName(Languages(i)) == code) return Languages(i);
  }
  return Languages::NONE;
}

}  // namespace

std::string AppLanguages::ToText(Languages language, bool lower, std::string_view append) {
  std::string code = rt::EnumName(language);
  return (lower ? rt::ToLower(code) : code).append(append);
}

std::vector<std::string> AppLanguages::ToList(bool lower, std::string_view append) {
  std::vector<std::string> texts;
  for (int i = 1; i <= kLast; ++i) texts.push_back(ToText(Languages(i), lower, append));
  return texts;
}

std::string AppLanguages::GetDesc(Languages language, bool fullname) {
  int index = static_cast<int>(language);
  // Checked before the table is read: with kLast at 19, both 0 and 20 give "".
  if (index < 1 || index > kLast) return "";
  std::string description = kDescriptions[index];
  return fullname ? description + "(" + rt::EnumName(language) + ")" : description;
}
std::string AppLanguages::GetDesc(std::string_view language, bool fullname) {
  return GetDesc(FindCode(language), fullname);
}

Languages AppLanguages::ToEnum(std::string_view language) { return FindCode(rt::ToUpper(language)); }

}  // namespace Kestrum::Nimbo::AppStarter
