#pragma once
#include <map>

#include "engine/fonts/FontFace.h"
#include "engine/graphics/Texture2D.h"

namespace rt {

// Where a drawn glyph lies: in a texture with many others, and around the pen, in pixels of its size.
struct AtlasGlyph {
  Ref<Texture2D> page;  // none for what has no shape, like a space
  Rect uv;
  Rect area;
};

// Glyphs are drawn once for each size, side by side into a few textures.
class GlyphAtlas {
 public:
  // Fields are drawn in one size and serve all others.
  static constexpr int kFieldSize = 48;

  static GlyphAtlas& Get();
  const AtlasGlyph& Find(const FontFace& face, uint32_t glyph, int pixelSize, FontStyle style, bool asField);
  size_t GetPageCount() const { return _pages.size(); }

 private:
  static constexpr int kPageSize = 1024;
  static constexpr size_t kMostPages = 8;
  struct Key {
    int face;
    uint32_t glyph;
    int size;  // 0: a field
    FontStyle style;
    auto operator<=>(const Key&) const = default;
  };
  // Filled in rows from the bottom.
  struct Page {
    Ref<Texture2D> texture;
    int x = 0, y = 0, rowHeight = 0;
  };
  // The lower left pixel of that much room on the last page.
  Vector2Int MakeRoom(int width, int height);

  std::map<Key, AtlasGlyph> _glyphs;
  std::vector<Page> _pages;
};

}  // namespace rt
