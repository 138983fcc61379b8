/*
 * Turns float colours into bytes and hex text and back, and single channels between gamma and
 * linear light. Text passes through Color32 both ways: To32 clamps and rounds for output, and
 * parsed digits become bytes that From32 divides by 255. So text carries 8 bits a channel.
 */
#include "engine/math/Color.h"

#include "engine/core/Describe.h"

namespace rt {

// Clamping comes first, since a value past 255 would not fit the cast. 0.5 gives 127.5 and so 128.
static uint8_t ToByte(float value) { return static_cast<uint8_t>(RoundToInt(Clamp01(value) * 255)); }
Color32 Color::To32() const { return {ToByte(r), ToByte(g), ToByte(b), ToByte(a)}; }
Color Color::From32(Color32 c) { return {c.r / 255.0f, c.g / 255.0f, c.b / 255.0f, c.a / 255.0f}; }

std::string Color::ToHtmlRGB() const { return ToHtmlRGBA().substr(0, 6); }
std::string Color::ToHtmlRGBA() const {
  Color32 c = To32();
  return fmt::format("{:02X}{:02X}{:02X}{:02X}", c.r, c.g, c.b, c.a);
}

std::optional<Color> Color::Parse(std::string_view text) {
  if (text.starts_with('#')) {
    text.remove_prefix(1);
    bool isShort = text.size() == 3 || text.size() == 4;
    if (!isShort && text.size() != 6 && text.size() != 8) return {};
    // Alpha stays 255 when the text has no digits for it.
    uint8_t parts[4] = {0, 0, 0, 255};
    size_t digits = isShort ? 1 : 2;
    for (size_t i = 0; i < text.size(); ++i) {
      char c = text[i];
      int digit = c >= '0' && c <= '9' ? c - '0' : (c | 32) >= 'a' && (c | 32) <= 'f' ? (c | 32) - 'a' + 10 : -1;
      if (digit < 0) return {};
      uint8_t& part = parts[i / digits];
      // Times 17 doubles a short digit, so 8 becomes 0x88. In the long form the first digit of a
      // pair overwrites the part, preset alpha included, and the second adds to it: A5 gives 160,
      // then 165.
      part = static_cast<uint8_t>(isShort ? digit * 17 : i % 2 == 0 ? digit * 16 : part + digit);
    }
    return From32({parts[0], parts[1], parts[2], parts[3]});
  }
  static const std::pair<std::string_view, uint32_t> names[] = {
      {"red", 0xFF0000},    {"cyan", 0x00FFFF},  {"blue", 0x0000FF},    {"darkblue", 0x0000A0}, {"lightblue", 0xADD8E6},
      {"purple", 0x800080}, {"yellow", 0xFFFF00}, {"lime", 0x00FF00},   {"fuchsia", 0xFF00FF},  {"magenta", 0xFF00FF},
      {"white", 0xFFFFFF},  {"silver", 0xC0C0C0}, {"grey", 0x808080},   {"gray", 0x808080},     {"black", 0x000000},
      {"orange", 0xFFA500}, {"brown", 0xA52A2A},  {"maroon", 0x800000}, {"green", 0x008000},    {"olive", 0x808000},
      {"navy", 0x000080},   {"teal", 0x008080},   {"aqua", 0x00FFFF}};
  for (auto& [name, value] : names) {
    // Only the text is put in lower case here, so names in the table must be lower case already.
    if (std::ranges::equal(name, text, {}, {}, [](unsigned char c) { return std::tolower(c); }))
      return From32({uint8_t(value >> 16), uint8_t(value >> 8), uint8_t(value), 255});
  }
  return {};
}

// The sRGB curve below 1, a plain power of 2.2 from there on. Negative input stays negative, on
// the straight part.
float GammaToLinear(float v) {
  return v <= 0.04045f ? v / 12.92f : v < 1 ? std::pow((v + 0.055f) / 1.055f, 2.4f) : std::pow(v, 2.2f);
}
// The way back from GammaToLinear, except that negative input gives 0.
float LinearToGamma(float v) {
  return v <= 0 ? 0 : v <= 0.0031308f ? v * 12.92f : v < 1 ? 1.055f * std::pow(v, 1 / 2.4f) - 0.055f : std::pow(v, 1 / 2.2f);
}

RT_CLASS(Color, RT_FIELD(r), RT_FIELD(g), RT_FIELD(b), RT_FIELD(a));
RT_CLASS(Color32, RT_FIELD(r), RT_FIELD(g), RT_FIELD(b), RT_FIELD(a));

}  // namespace rt
