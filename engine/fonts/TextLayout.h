#pragma once
#include <limits>

#include "engine/fonts/Font.h"
#include "engine/fonts/Markup.h"

namespace rt {

struct TextFormat {
  Ref<Font> font;  // none: that of the TextSettings
  LetterStyle letters;
  bool richText = true;  // tags count
  float lineSpacing = 1;
  float width = std::numeric_limits<float>::infinity();  // lines are broken there
  bool operator==(const TextFormat&) const = default;
};

// A text in lines, in any mix of scripts and directions. The first line's upper edge is at y 0, further ones lie below
// it; x counts from the left end of each line, so that whoever draws it can align the lines.
class TextLayout {
 public:
  struct Glyph {
    const FontFace* face;
    uint32_t glyph;
    uint32_t unit;  // of the text without its tags, in 16-bit units
    float x, y;     // of the pen
    LetterStyle style;
  };
  struct Line {
    size_t firstGlyph = 0, glyphCount = 0;
    float width = 0;  // without the spaces at its end
    float top = 0, height = 0;
    bool isRightToLeft = false;
  };

  TextLayout() = default;
  TextLayout(std::string_view text, const TextFormat& format);

  const std::vector<Glyph>& GetGlyphs() const { return _glyphs; }
  const std::vector<Line>& GetLines() const { return _lines; }
  float GetWidth() const;  // of the longest line
  float GetHeight() const;

 private:
  friend class TextComposer;
  Ref<Font> _font;
  std::vector<std::shared_ptr<const FontFace>> _faces;  // those of the glyphs; the font may drop its fallbacks
  std::vector<Glyph> _glyphs;
  std::vector<Line> _lines;
};

}  // namespace rt
