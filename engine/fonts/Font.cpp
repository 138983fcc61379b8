#include "engine/fonts/Font.h"

#include "engine/core/Describe.h"
#include "engine/files/File.h"

RT_CLASS(rt::Font, RT_BASES(rt::EngineObject), RT_FIELD(fallbacks));

namespace rt {

Ref<Font> Font::FromBytes(std::span<const uint8_t> bytes, const std::string& name) {
  auto font = New<Font>(std::make_shared<const FontFace>(bytes, name));
  font->SetName(name);
  return font;
}

Ref<Font> Font::FromFile(const std::string& path) { return FromBytes(File::ReadAllBytes(path), path); }

const Ref<Font>& Font::GetBuiltIn() {
  static const Ref<Font> font = [] {
    Ref<Font> latin = FromFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
    // Not the "full" one of the same package, which lacks Korean.
    latin->fallbacks = {FromFile("/usr/share/fonts-droid-fallback/truetype/DroidSansFallback.ttf"),
                        FromFile("/usr/share/fonts/truetype/tlwg/Loma.ttf")};
    return latin;
  }();
  return font;
}

const FontFace* Font::FindOwnFace(char32_t character) const {
  if (_face->Has(character)) return _face.get();
  for (const Ref<Font>& font : fallbacks) {
    if (font && font->_face->Has(character)) return font->_face.get();
  }
  return nullptr;
}
const FontFace& Font::FindFace(char32_t character) const {
  const FontFace* found = FindOwnFace(character);
  if (!found) found = GetBuiltIn()->FindOwnFace(character);
  return found ? *found : *_face;
}

}  // namespace rt
