#pragma once
#include <string>
#include <string_view>

namespace rt {

// Tells letters and decimal digits of any script from all else.
bool IsLetterOrDigit(char32_t c);

// Equal for names of one file on the most forgiving storage that phones have: that ignores letter case, letters without
// a shape, and dots and blanks at the end. Good for refusing a name; two names that fold alike may be two files.
std::string FoldFileName(std::string_view name);

}  // namespace rt
