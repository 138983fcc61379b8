#pragma once
#include <memory>

#include "engine/core/EngineObject.h"
#include "engine/fonts/FontFace.h"

namespace rt {

// A font as an asset: its own letters, and others' for what it doesn't have.
//
//   Ref<Font> font = Font::FromBytes(bytes, "font/title.ttf");
class Font : public EngineObject {
  RT_OBJECT(Font)
 public:
  explicit Font(std::shared_ptr<const FontFace> face) : _face(std::move(face)) {}
  // TrueType or OpenType. An InvalidDataException names a damaged font, an IOException a missing one.
  static Ref<Font> FromBytes(std::span<const uint8_t> bytes, const std::string& name);
  // The file must stay as it is while the font is used.
  static Ref<Font> FromFile(const std::string& path);
  // For Latin, Greek, Cyrillic, Arabic, Hebrew, Thai, Chinese, Japanese and Korean.
  static const Ref<Font>& GetBuiltIn();

  const FontFace& GetFace() const { return *_face; }
  // Asked in this order for letters that the font doesn't have; the built-in ones come after them.
  std::vector<Ref<Font>> fallbacks;
  // Its own face where nobody has the letter.
  const FontFace& FindFace(char32_t character) const;

 private:
  const FontFace* FindOwnFace(char32_t character) const;
  std::shared_ptr<const FontFace> _face;
};

}  // namespace rt
