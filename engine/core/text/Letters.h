#pragma once
#include <string>
#include <string_view>

namespace rt {

// Tells letters and decimal digits of any script from all else.
bool IsLetterOrDigit(char32_t c);

// Equal for names of one file on storage that ignores letter case, as phones have it: that passes over letters without
// a shape too.
std::string FoldFileName(std::string_view name);

}  // namespace rt
