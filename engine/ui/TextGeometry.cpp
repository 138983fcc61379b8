/*
 * Turns a finished layout into textured quads, one for each visible glyph. It first drops lines
 * that do not fit, then places the block by its anchor, and then looks up each glyph in the atlas
 * and adds its quad to the part of that atlas page. Y grows upwards, so the text starts at the
 * rectangle's upper edge and goes down.
 */
#include "engine/ui/TextGeometry.h"

#include "engine/fonts/GlyphAtlas.h"
#include "engine/fonts/TextSettings.h"

namespace rt {

// In pixels. Larger letters are stretched: the atlas has no room for their pictures.
static constexpr float kLargestGlyph = 256;

void AddText(UIGeometry& geometry, const TextLayout& layout, const TextPlacement& placement) {
  const Rect& rect = placement.rect;
  float pixels = placement.pixelsPerUnit;
  // The anchors are numbered row by row: MiddleRight is 5, so row 1 and column 2.
  int row = int(placement.alignment) / 3, column = int(placement.alignment) % 3;
  std::span<const TextLayout::Line> lines = layout.GetLines();
  // Line tops go down from zero: a last line with top -20 and height 10 makes a block 30 high.
  auto getHeight = [&] { return lines.empty() ? 0 : lines.back().height - lines.back().top; };
  while (placement.isTruncated && getHeight() > rect.height + 0.01f) lines = lines.first(lines.size() - 1);
  // Row 0 takes none of the spare height, row 1 half and row 2 all. Text that is too high has
  // negative spare height and sticks out evenly when in the middle.
  float top = rect.Max().y - (rect.height - getHeight()) * float(row) / 2;
  // Pictures are drawn pixel for pixel and blur between pixels; fields can stand anywhere.
  auto wholePixel = [&](float at) { return placement.asField ? at : std::round(at * pixels) / pixels; };
  for (const TextLayout::Line& line : lines) {
    bool isMoved = column == 0 && line.isRightToLeft && TextSettings::Get().isRightAlignedForArabic;
    float left = rect.x + (rect.width - line.width) * (isMoved ? 1 : float(column) / 2);
    for (size_t i = line.firstGlyph; i < line.firstGlyph + line.glyphCount; ++i) {
      const TextLayout::Glyph& glyph = layout.GetGlyphs()[i];
      // Skipped only after the layout is done, so revealing more letters never moves those already
      // shown.
      if (int64_t(glyph.unit) >= placement.visibleUnits) continue;
      float wanted = glyph.style.size * pixels;
      if (!(wanted > 0)) continue;
      int size = int(std::lround(std::clamp(wanted, 1.0f, kLargestGlyph)));
      const AtlasGlyph& drawn =
          GlyphAtlas::Get().Find(*glyph.face, glyph.glyph, size, glyph.style.style, placement.asField);
      if (!drawn.page) continue;
      // Units for each atlas pixel. A letter of 512 pixels is fetched at 256 and each of its
      // pixels is drawn 2 wide.
      float unit = placement.asField ? glyph.style.size / GlyphAtlas::kFieldSize
                                     : std::max(wanted / kLargestGlyph, 1.0f) / pixels;
      Rect area{wholePixel(left + glyph.x) + drawn.area.x * unit, wholePixel(top + glyph.y) + drawn.area.y * unit,
                drawn.area.width * unit, drawn.area.height * unit};
      Color color = placement.color;
      if (glyph.style.color) {
        color = Color::From32(*glyph.style.color);
        // A colour from a tag replaces the text's own but still fades with its alpha.
        color.a *= placement.color.a;
      }
      AddQuad(geometry.Use(drawn.page), area, drawn.uv, color.To32());
    }
  }
}

}  // namespace rt
