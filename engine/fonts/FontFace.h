#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Enum.h"

struct FT_FaceRec_;
struct hb_blob_t;
struct hb_font_t;

namespace rt {

enum class FontStyle { Normal = 0, Bold = 1, Italic = 2, BoldAndItalic = 3 };
RT_ENUM(FontStyle, Normal, Bold, Italic, BoldAndItalic)

// A glyph in its place. Lengths are shares of the font size.
struct ShapedGlyph {
  uint32_t glyph;
  uint32_t unit;  // the 16-bit unit of the text that it begins with
  float advance;
  float x, y;  // from the pen
};

// How much of each pixel a glyph covers or, as a field, how far the pixel lies inside the outline: 128 is on it, and
// kFieldReach pixels are half of the range.
struct GlyphPicture {
  int left = 0, bottom = 0;  // of the lower left pixel, from the pen
  int width = 0, height = 0;
  std::vector<uint8_t> pixels;  // rows from the bottom
};

// An opened font file: where the letters' shapes come from.
class FontFace : public std::enable_shared_from_this<FontFace> {
 public:
  static constexpr int kFieldReach = 8;

  // Takes the bytes over. An InvalidDataException names the font and says what is wrong with it.
  FontFace(hb_blob_t* bytes, std::string name);
  ~FontFace();
  FontFace(const FontFace&) = delete;

  const std::string& GetName() const { return _name; }
  int GetId() const { return _id; }  // no other face of the process gets it
  bool Has(char32_t character) const;
  // Above and below the line that letters stand on, as shares of the font size.
  float GetAscent() const { return _ascent; }
  float GetDescent() const { return _descent; }

  // The glyphs of a part of the text in one script and direction, from left to right.
  std::vector<ShapedGlyph> Shape(std::u16string_view text, size_t start, size_t length, uint32_t script,
                                 bool rightToLeft) const;
  // Draws the picture of one glyph. A damaged glyph gives an empty picture, and the first such glyph logs an error.
  GlyphPicture Draw(uint32_t glyph, int pixelSize, FontStyle style, bool asField) const;

 private:
  void CheckTables(std::span<const uint8_t> bytes) const;
  GlyphPicture ReportDamage(uint32_t glyph) const;

  std::string _name;
  int _id;
  hb_blob_t* _bytes = nullptr;
  hb_font_t* _shaper = nullptr;
  FT_FaceRec_* _face = nullptr;
  float _ascent = 0, _descent = 0;
  mutable bool _isDamageKnown = false;
};

}  // namespace rt
