#include "engine/core/text/Letters.h"

#include <unicode/uchar.h>

#include "engine/core/text/Text.h"

namespace rt {

bool IsLetterOrDigit(char32_t c) { return u_isalnum(UChar32(c)); }

std::string FoldFileName(std::string_view name) {
  std::string folded;
  const char *at = name.data(), *end = at + name.size();
  while (at < end) {
    const auto c = UChar32(NextCharacter(at, end));
    if (!u_hasBinaryProperty(c, UCHAR_DEFAULT_IGNORABLE_CODE_POINT))
      AppendCharacter(folded, char32_t(u_foldCase(c, U_FOLD_CASE_DEFAULT)));
  }
  return folded;
}

}  // namespace rt
