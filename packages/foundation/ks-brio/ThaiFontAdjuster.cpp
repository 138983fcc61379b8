/*
 * Rewrites text in one pass over its UTF-16 units and chooses each replacement by the neighbouring
 * units. The neighbours are read from the input, never from the output, so a mark that has been
 * replaced still counts as what it was for the next one. Variants lie in runs with the order of
 * the plain marks, so an offset finds them, save for three upper signs that are listed singly.
 */
#include "foundation/ks-brio/ThaiFontAdjuster.h"

#include <algorithm>

#include "engine/core/text/Text.h"

namespace {

constexpr char16_t kFirstTone = 0x0E48, kFirstLower = 0x0E38;
constexpr char16_t kAa = 0x0E32, kAm = 0x0E33, kNikhahit = 0x0E4D;  // kAm is drawn as kNikhahit and kAa
constexpr char16_t kLeftNikhahit = 0xF711;
// Where the variants of the five tone marks begin.
constexpr char16_t kLowLeftTones = 0xF705, kLowTones = 0xF70A, kLeftTones = 0xF713;

// The offset within the run is kept: U+0E49 with kLowTones gives U+F70B.
char16_t ToneVariant(char16_t tone, char16_t first) { return first + (tone - kFirstTone); }

char16_t LeftVariant(char16_t upperVowel) {
  switch (upperVowel) {
    case 0x0E31:
      return 0xF710;
    case 0x0E47:
      return 0xF712;
    case kNikhahit:
      return kLeftNikhahit;
    default:
      // Relies on being given upper vowels only, which leaves U+0E34 to U+0E37 here: U+0E36
      // becomes U+F703.
      return 0xF701 + (upperVowel - 0x0E34);
  }
}

}  // namespace

bool ThaiFontAdjuster::IsTop(char16_t c) { return c >= kFirstTone && c <= 0x0E4C; }
bool ThaiFontAdjuster::IsLower(char16_t c) { return c >= kFirstLower && c <= 0x0E3A; }
bool ThaiFontAdjuster::IsBase(char16_t c) { return (c >= 0x0E01 && c <= 0x0E30) || c == 0x0E40 || c == 0x0E41; }
bool ThaiFontAdjuster::IsBaseAsc(char16_t c) { return c == 0x0E1B || c == 0x0E1D || c == 0x0E1F || c == 0x0E2C; }
bool ThaiFontAdjuster::IsBaseDesc(char16_t c) { return c == 0x0E0E || c == 0x0E0F; }
bool ThaiFontAdjuster::IsUpper(char16_t c) {
  return c == 0x0E31 || (c >= 0x0E34 && c <= 0x0E37) || c == 0x0E47 || c == kNikhahit;
}

bool ThaiFontAdjuster::IsThaiString(std::string_view text) {
  std::u16string units = rt::ToUtf16(text);
  return std::any_of(units.begin(), units.end(), [](char16_t c) { return c >= 0x0E00 && c <= 0x0E7F; });
}

std::string ThaiFontAdjuster::Adjust(std::string_view text) {
  const std::u16string in = rt::ToUtf16(text);
  std::u16string out;
  out.reserve(in.size());
  // Zero, which belongs to no class, before the start and behind the end.
  auto at = [&](size_t i) { return i < in.size() ? in[i] : u'\0'; };

  for (size_t i = 0; i < in.size(); ++i) {
    // At the start, i - 1 wraps to the largest size_t, which at() answers with zero like any index
    // behind the end.
    char16_t c = in[i], previous = at(i - 1), next = at(i + 1);
    if (IsTop(c)) {
      // A vowel below takes no room above, so the consonant in front of it decides.
      char16_t base = IsLower(previous) ? at(i - 2) : previous;
      bool beforeNikhahit = next == kAm || next == kNikhahit;
      if (IsBaseAsc(base) && beforeNikhahit) {
        // The circle is written before the tone, and ++i skips the unit it came from, which would
        // otherwise be written twice: U+0E1B U+0E48 U+0E33 becomes U+0E1B U+F711 U+F713 U+0E32.
        out += kLeftNikhahit;
        out += ToneVariant(c, kLeftTones);
        if (next == kAm) out += kAa;
        ++i;
        continue;
      }
      if (IsBase(base)) {
        // With a circle to follow, the mark must stay high to leave room for it.
        if (!beforeNikhahit) c = ToneVariant(c, IsBaseAsc(base) ? kLowLeftTones : kLowTones);
      } else if (IsUpper(previous) && IsBaseAsc(at(i - 2))) {
        c = ToneVariant(c, kLeftTones);
      }
    } else if (IsUpper(c) && IsBaseAsc(previous)) {
      c = LeftVariant(c);
    } else if (IsLower(c) && IsBaseDesc(previous)) {
      c = 0xF718 + (c - kFirstLower);
    } else if (IsLower(next)) {
      // These two lose their tail to the vowel below.
      if (c == 0x0E10) c = 0xF700;
      if (c == 0x0E0D) c = 0xF70F;
    }
    out += c;
  }
  return rt::ToUtf8(out);
}
