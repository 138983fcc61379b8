#include "engine/fonts/FontFace.h"

#include <ft2build.h>
#include <hb-ot.h>

#include FT_FREETYPE_H
#include FT_MODULE_H
#include FT_OUTLINE_H

#include "engine/core/Exception.h"
#include "engine/core/Log.h"

namespace rt {
namespace {

FT_Library GetLibrary() {
  static FT_Library library = [] {
    FT_Library made = nullptr;
    if (FT_Init_FreeType(&made)) throw InvalidOperationException("The font library does not start");
    FT_Int reach = FontFace::kFieldReach;
    FT_Property_Set(made, "bsdf", "spread", &reach);
    return made;
  }();
  return library;
}

// How much heavier than its regular form bold is, as a share of the font size.
constexpr float kBoldStrength = 1 / 28.0f;
// In font sizes. No sound glyph reaches farther from its pen, and drawing one that does could take gigabytes.
constexpr int kFarthestReach = 16;

uint32_t ReadNumber(const uint8_t* at, int size) {
  uint32_t number = 0;
  for (int i = 0; i < size; ++i) number = number << 8 | at[i];
  return number;
}

}  // namespace

// The library itself opens files that end too early, and then misses letters.
void FontFace::CheckTables(std::span<const uint8_t> bytes) const {
  if (bytes.size() < 12) throw InvalidDataException("The font " + _name + " is damaged: it is too short");
  uint32_t kind = ReadNumber(bytes.data(), 4);
  if (kind != 0x00010000 && kind != 0x4F54544F && kind != 0x74727565) return;  // not of the common build
  uint32_t count = ReadNumber(bytes.data() + 4, 2);
  for (uint32_t i = 0; i < count; ++i) {
    size_t entry = 12 + size_t(i) * 16;
    uint64_t end = bytes.size() + 1;
    if (entry + 16 <= bytes.size()) {
      end = uint64_t(ReadNumber(&bytes[entry + 8], 4)) + ReadNumber(&bytes[entry + 12], 4);
    }
    if (end > bytes.size()) throw InvalidDataException("The font " + _name + " is damaged: it ends too early");
  }
}

FontFace::FontFace(hb_blob_t* bytes, std::string name) : _name(std::move(name)) {
  static int lastId = 0;
  _id = ++lastId;
  std::unique_ptr<hb_blob_t, decltype(&hb_blob_destroy)> owner(bytes, &hb_blob_destroy);
  unsigned length = 0;
  auto data = reinterpret_cast<const FT_Byte*>(hb_blob_get_data(bytes, &length));
  CheckTables({data, length});
  FT_Error error = FT_New_Memory_Face(GetLibrary(), data, FT_Long(length), 0, &_face);
  std::string fault;
  if (error)
    fault = "it is no font that can be read (" + std::to_string(error) + ")";
  else if (!FT_IS_SCALABLE(_face))
    fault = "it has no outlines";
  else if (!_face->units_per_EM || !_face->charmap)
    fault = "it does not say which letters it has";
  if (!fault.empty()) {
    if (!error) FT_Done_Face(_face);
    throw InvalidDataException("The font " + _name + " is damaged: " + fault);
  }
  _bytes = owner.release();
  hb_face_t* face = hb_face_create(_bytes, 0);
  _shaper = hb_font_create(face);
  hb_face_destroy(face);
  _ascent = float(_face->ascender) / _face->units_per_EM;
  _descent = -float(_face->descender) / _face->units_per_EM;
}

FontFace::~FontFace() {
  hb_font_destroy(_shaper);
  FT_Done_Face(_face);
  hb_blob_destroy(_bytes);
}

bool FontFace::Has(char32_t character) const { return FT_Get_Char_Index(_face, character) != 0; }

std::vector<ShapedGlyph> FontFace::Shape(std::u16string_view text, size_t start, size_t length, uint32_t script,
                                         bool rightToLeft) const {
  static hb_buffer_t* buffer = hb_buffer_create();
  hb_buffer_clear_contents(buffer);
  hb_buffer_add_utf16(buffer, reinterpret_cast<const uint16_t*>(text.data()), int(text.size()), unsigned(start),
                      int(length));
  hb_buffer_set_script(buffer, hb_script_t(script));
  hb_buffer_set_direction(buffer, rightToLeft ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
  hb_buffer_set_language(buffer, hb_language_from_string("en", -1));
  hb_shape(_shaper, buffer, nullptr, 0);

  unsigned count = 0;
  const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
  const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, &count);
  float scale = 1.0f / float(_face->units_per_EM);
  std::vector<ShapedGlyph> glyphs(count);
  for (unsigned i = 0; i < count; ++i) {
    glyphs[i] = {infos[i].codepoint, infos[i].cluster, positions[i].x_advance * scale, positions[i].x_offset * scale,
                 positions[i].y_offset * scale};
  }
  return glyphs;
}

GlyphPicture FontFace::ReportDamage(uint32_t glyph) const {
  if (!std::exchange(_isDamageKnown, true))
    LogError(fmt::format("The font {} is damaged: its glyph {} cannot be drawn", _name, glyph));
  return {};
}

GlyphPicture FontFace::Draw(uint32_t glyph, int pixelSize, FontStyle style, bool asField) const {
  GlyphPicture picture;
  FT_Set_Pixel_Sizes(_face, 0, FT_UInt(pixelSize));
  // Heights are fitted to the pixels, widths stay as they were laid out.
  FT_Int32 flags = asField ? FT_LOAD_NO_HINTING : FT_LOAD_FORCE_AUTOHINT | FT_LOAD_TARGET_LIGHT;
  if (FT_Load_Glyph(_face, glyph, flags | FT_LOAD_NO_BITMAP)) return ReportDamage(glyph);
  FT_GlyphSlot slot = _face->glyph;
  if (slot->outline.n_points == 0) return picture;
  FT_BBox box;
  FT_Outline_Get_CBox(&slot->outline, &box);
  if (std::max({-box.xMin, -box.yMin, box.xMax, box.yMax}) > FT_Pos(pixelSize) * 64 * kFarthestReach)
    return ReportDamage(glyph);
  if (int(style) & int(FontStyle::Bold)) {
    auto strength = FT_Pos(kBoldStrength * pixelSize * 64);
    FT_Outline_Embolden(&slot->outline, strength);
    FT_Outline_Translate(&slot->outline, -strength / 2, -strength / 2);
  }
  if (int(style) & int(FontStyle::Italic)) {
    FT_Matrix slant{0x10000, 0x3800, 0, 0x10000};
    FT_Outline_Transform(&slot->outline, &slant);
  }
  // A field is made from the picture: parts of an outline may lie over each other, which leaves holes in a field made
  // from the outline itself.
  if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL)) return ReportDamage(glyph);
  if (asField && FT_Render_Glyph(slot, FT_RENDER_MODE_SDF)) return ReportDamage(glyph);
  const FT_Bitmap& bitmap = slot->bitmap;
  picture.width = int(bitmap.width);
  picture.height = int(bitmap.rows);
  picture.left = slot->bitmap_left;
  picture.bottom = slot->bitmap_top - picture.height;
  picture.pixels.reserve(size_t(picture.width) * picture.height);
  for (int row = picture.height; row-- > 0;) {
    const uint8_t* line = bitmap.buffer + ptrdiff_t(row) * bitmap.pitch;
    picture.pixels.insert(picture.pixels.end(), line, line + picture.width);
  }
  return picture;
}

}  // namespace rt
