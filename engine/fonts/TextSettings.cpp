#include "engine/fonts/TextSettings.h"

#include <unicode/ushape.h>

#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"

namespace rt {

TextSettings& TextSettings::Get() {
  static TextSettings settings;
  return settings;
}
void TextSettings::LoadDefaults() {
  Get() = {};
  Font::GetBuiltIn();
}

std::string ShapeArabic(std::string_view text) {
  std::u16string from = ToUtf16(text), to(from.size(), u'\0');
  UErrorCode error = U_ZERO_ERROR;
  int length =
      u_shapeArabic(from.data(), int(from.size()), to.data(), int(to.size()),
                    U_SHAPE_LETTERS_SHAPE | U_SHAPE_LENGTH_GROW_SHRINK | U_SHAPE_TEXT_DIRECTION_LOGICAL, &error);
  if (U_FAILURE(error)) return std::string(text);
  to.resize(length);
  return ToUtf8(to);
}

static const StateReset reset([] { TextSettings::Get() = {}; });

}  // namespace rt
