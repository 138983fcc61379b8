#include "engine/fonts/GlyphAtlas.h"

namespace rt {

GlyphAtlas& GlyphAtlas::Get() {
  static GlyphAtlas* atlas = new GlyphAtlas;  // its textures are never freed after the device
  return *atlas;
}

Vector2Int GlyphAtlas::MakeRoom(int width, int height) {
  if (!_pages.empty()) {
    Page& page = _pages.back();
    if (page.x + width > kPageSize) page = {page.texture, 0, page.y + page.rowHeight, 0};
    if (page.y + height <= kPageSize) {
      Vector2Int place{page.x, page.y};
      page.x += width;
      page.rowHeight = std::max(page.rowHeight, height);
      return place;
    }
  }
  // The oldest page is forgotten; texts that show it keep it until they are built anew.
  if (_pages.size() == kMostPages) {
    std::erase_if(_glyphs, [&](const auto& entry) { return entry.second.page == _pages.front().texture; });
    _pages.erase(_pages.begin());
  }
  auto texture = New<Texture2D>(kPageSize, kPageSize, TextureFormat::R8);
  texture->SetName("glyphs");
  texture->SetWrapMode(WrapMode::Clamp);
  _pages.push_back({texture});
  return MakeRoom(width, height);
}

const AtlasGlyph& GlyphAtlas::Find(const FontFace& face, uint32_t glyph, int pixelSize, FontStyle style, bool asField) {
  auto [entry, isNew] = _glyphs.try_emplace({face.GetId(), glyph, asField ? 0 : pixelSize, style});
  AtlasGlyph& found = entry->second;
  if (!isNew) return found;
  GlyphPicture picture = face.Draw(glyph, asField ? kFieldSize : pixelSize, style, asField);
  // An empty pixel on each side, so that neighbours do not show through when the glyph is stretched.
  int width = picture.width + 2, height = picture.height + 2;
  if (picture.pixels.empty() || width > kPageSize || height > kPageSize) return found;

  Vector2Int place = MakeRoom(width, height);
  found.page = _pages.back().texture;
  std::vector<Color32> pixels(size_t(width) * height);
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      pixels[size_t(y + 1) * width + x + 1].r = picture.pixels[size_t(y) * picture.width + x];
    }
  }
  found.page->SetPixels({place.x, place.y, width, height}, pixels);
  constexpr float kPixel = 1.0f / kPageSize;
  found.uv = {place.x * kPixel, place.y * kPixel, width * kPixel, height * kPixel};
  found.area = {float(picture.left - 1), float(picture.bottom - 1), float(width), float(height)};
  return found;
}

}  // namespace rt
