#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/fonts/FontFace.h"
#include "engine/math/Color.h"

namespace rt {

// How letters look.
struct LetterStyle {
  float size = 14;
  FontStyle style = FontStyle::Normal;
  std::optional<Color32> color;  // none: that of the whole text
  bool operator==(const LetterStyle&) const = default;
};

// A text without its tags, and the styles that they ask for.
struct StyledText {
  struct Span {
    size_t start;  // in 16-bit units; it ends where the next one begins
    LetterStyle style;
  };
  std::u16string text;
  std::vector<Span> spans;  // one at least
};

// Knows <color=#FF8800> and <color=red>, <size=20>, <b> and <i>, each with its end, as in </b>. What else stands in
// angle brackets is text, as is a tag that ends nothing.
StyledText ReadMarkup(std::string_view text, const LetterStyle& style);

}  // namespace rt
