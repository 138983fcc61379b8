#pragma once

namespace rt {

// Tells letters and decimal digits of any script from all else.
bool IsLetterOrDigit(char32_t c);

}  // namespace rt
