#include "engine/core/text/Letters.h"

#include <unicode/uchar.h>

namespace rt {

bool IsLetterOrDigit(char32_t c) { return u_isalnum(UChar32(c)); }

}  // namespace rt
