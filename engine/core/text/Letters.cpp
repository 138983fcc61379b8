#include "engine/core/text/Letters.h"

#include <unicode/uchar.h>
#include <unicode/ustring.h>

#include "engine/core/text/Text.h"

namespace rt {

bool IsLetterOrDigit(char32_t c) { return u_isalnum(UChar32(c)); }

std::string FoldFileName(std::string_view name) {
  std::string visible;
  const char *at = name.data(), *end = at + name.size();
  while (at < end) {
    const char32_t c = NextCharacter(at, end);
    if (!u_hasBinaryProperty(UChar32(c), UCHAR_DEFAULT_IGNORABLE_CODE_POINT)) AppendCharacter(visible, c);
  }
  visible.erase(visible.find_last_not_of(". ") + 1);

  const std::u16string letters = ToUtf16(visible);
  std::u16string folded(letters.size() * 3, 0);  // one letter may become three
  UErrorCode error = U_ZERO_ERROR;
  folded.resize(u_strFoldCase(folded.data(), int32_t(folded.size()), letters.data(), int32_t(letters.size()),
                              U_FOLD_CASE_DEFAULT, &error));
  return ToUtf8(folded);
}

}  // namespace rt
