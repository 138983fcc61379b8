#include "engine/fonts/Font.h"

#include <hb.h>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace rt {

RT_CLASS(Font, RT_BASES(EngineObject), RT_FIELD(fallbacks));

static Ref<Font> Open(hb_blob_t* bytes, const std::string& name) {
  auto font = New<Font>(std::make_shared<const FontFace>(bytes, name));
  font->SetName(name);
  return font;
}

Ref<Font> Font::FromBytes(std::span<const uint8_t> bytes, const std::string& name) {
  auto data = reinterpret_cast<const char*>(bytes.data());
  return Open(hb_blob_create(data, unsigned(bytes.size()), HB_MEMORY_MODE_DUPLICATE, nullptr, nullptr), name);
}

// The file is mapped, so that only the letters in use are ever read: the built-in fonts have megabytes of others.
Ref<Font> Font::FromFile(const std::string& path) {
  hb_blob_t* bytes = hb_blob_create_from_file_or_fail(path.c_str());
  if (!bytes) throw IOException("The font " + path + " cannot be read");
  return Open(bytes, path);
}

const Ref<Font>& Font::GetBuiltIn() {
  static const Ref<Font> font = [] {
    Ref<Font> latin = FromFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
    // Not the "full" one of the same package, which lacks Korean.
    latin->fallbacks = {FromFile("/usr/share/fonts-droid-fallback/truetype/DroidSansFallback.ttf"),
                        FromFile("/usr/share/fonts/truetype/tlwg/Loma.ttf"),
                        FromFile("/usr/share/fonts/truetype/lohit-devanagari/Lohit-Devanagari.ttf")};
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
