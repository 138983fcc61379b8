/*
 * Decodes, compares, cuts and converts UTF-8 text. Work on characters runs through NextCharacter,
 * which turns bytes into a code point, and AppendCharacter, which writes one back. Both let a lone
 * surrogate half through as three bytes, and AppendUnit and ToUtf8 join two halves that meet.
 * Split, Replace and the URL functions work on bytes without decoding them. The trimming functions
 * return views into the caller's text, which must outlive them.
 */
#include "engine/core/text/Text.h"

#include <unicode/uchar.h>

#include <charconv>

namespace rt {

static bool IsFirstHalf(char32_t c) { return c >= 0xD800 && c < 0xDC00; }
static bool IsSecondHalf(char32_t c) { return c >= 0xDC00 && c < 0xE000; }
// Expects a checked first and second half, each carrying ten bits: D83D and DE00 give 0x10000 +
// (0x3D << 10) + 0x200 = 0x1F600.
static char32_t Pair(char32_t first, char32_t second) { return 0x10000 + ((first - 0xD800) << 10) + (second - 0xDC00); }

bool IsWhiteSpace(char32_t c) {
  if (c < 0x80) return c == ' ' || (c >= 9 && c <= 13);
  return c == 0x85 || c == 0xA0 || c == 0x1680 || (c >= 0x2000 && c <= 0x200A) || c == 0x2028 || c == 0x2029 ||
         c == 0x202F || c == 0x205F || c == 0x3000;
}

std::string_view TrimStart(std::string_view text) {
  const char *at = text.data(), *end = at + text.size();
  // `next` runs ahead while `at` stays on the character under test, so the first one that is not
  // white space remains in the result.
  for (const char* next = at; next < end; at = next) {
    if (!IsWhiteSpace(NextCharacter(next, end))) break;
  }
  return {at, end};
}

std::string_view TrimEnd(std::string_view text) {
  const char* start = text.data();
  while (!text.empty()) {
    // Steps back over continuation bytes (10xxxxxx) to the lead byte, since NextCharacter only
    // decodes forwards.
    const char* last = start + text.size() - 1;
    while (last > start && (*last & 0xC0) == 0x80) --last;
    const char* at = last;
    if (!IsWhiteSpace(NextCharacter(at, start + text.size()))) break;
    text = {start, last};
  }
  return text;
}

std::string_view Trim(std::string_view text) { return TrimEnd(TrimStart(text)); }

// One character in, one out, so "ß" has no upper case here and stays. Invalid bytes come out as
// U+FFFD.
template <class F>
static std::string Map(std::string_view text, F&& map) {
  std::string result;
  result.reserve(text.size());
  const char *at = text.data(), *end = at + text.size();
  while (at < end) AppendCharacter(result, map(NextCharacter(at, end)));
  return result;
}
std::string ToLower(std::string_view text) {
  return Map(text, [](char32_t c) { return static_cast<char32_t>(u_tolower(c)); });
}
std::string ToUpper(std::string_view text) {
  return Map(text, [](char32_t c) { return static_cast<char32_t>(u_toupper(c)); });
}

// How much of `text` equals `start`, or npos.
static size_t MatchIgnoringCase(std::string_view text, std::string_view start) {
  // The result counts bytes of `text`, not of `start`: the two cases of a letter may differ in
  // length.
  const char *a = text.data(), *aEnd = a + text.size(), *b = start.data(), *bEnd = b + start.size();
  while (b < bEnd) {
    if (a == aEnd) return std::string::npos;
    char32_t x = NextCharacter(a, aEnd), y = NextCharacter(b, bEnd);
    if (x != y && u_toupper(x) != u_toupper(y)) return std::string::npos;
  }
  return a - text.data();
}
// A result below a.size() means that `b` matches only the beginning of `a`.
bool EqualsIgnoringCase(std::string_view a, std::string_view b) { return MatchIgnoringCase(a, b) == a.size(); }
bool StartsWithIgnoringCase(std::string_view text, std::string_view start) {
  return MatchIgnoringCase(text, start) != std::string::npos;
}
bool EndsWithIgnoringCase(std::string_view text, std::string_view end) {
  size_t units = LengthInUnits(text), wanted = LengthInUnits(end);
  return units >= wanted && EqualsIgnoringCase(SliceUnits(text, units - wanted), end);
}

std::vector<std::string> Split(std::string_view text, std::string_view separator, bool dropEmpty) {
  std::vector<std::string> parts;
  // With `<=` a separator at the end still gives a last part: "a," makes "a" and "". Empty text
  // gives one empty part, unless `dropEmpty` is set.
  for (size_t start = 0; start <= text.size();) {
    size_t end = separator.empty() ? text.size() : std::min(text.find(separator, start), text.size());
    if (end > start || !dropEmpty) parts.emplace_back(text.substr(start, end - start));
    // The step of at least 1 ends the loop for an empty separator, which leaves the text in one
    // part.
    start = end + std::max<size_t>(separator.size(), 1);
  }
  return parts;
}

std::vector<std::string> SplitLines(std::string_view text) {
  std::vector<std::string> lines;
  // With `<` a line end that closes the text opens no further line: "a\n" is one line, and empty
  // text has none.
  for (size_t start = 0; start < text.size();) {
    size_t end = std::min(text.find_first_of("\r\n", start), text.size());
    lines.emplace_back(text.substr(start, end - start));
    start = end + (text.substr(end, 2) == "\r\n" ? 2 : 1);
  }
  return lines;
}

std::string Join(std::string_view separator, std::span<const std::string> parts) {
  std::string result;
  for (size_t i = 0; i < parts.size(); ++i) {
    if (i) result += separator;
    result += parts[i];
  }
  return result;
}

std::string Replace(std::string_view text, std::string_view what, std::string_view with) {
  std::string result;
  size_t start = 0;
  // An empty `what` would match without moving on, so it skips the loop. The search resumes behind
  // each match in `text`, so inserted text is not searched again.
  for (size_t found; !what.empty() && (found = text.find(what, start)) != std::string::npos;
       start = found + what.size()) {
    result.append(text, start, found - start);
    result += with;
  }
  return result.append(text.substr(start));
}

std::optional<bool> TryParseBool(std::string_view text) {
  text = Trim(text);
  if (EqualsIgnoringCase(text, "True")) return true;
  return EqualsIgnoringCase(text, "False") ? std::optional(false) : std::nullopt;
}

std::string EscapeUrl(std::string_view text, std::string_view keep) {
  constexpr std::string_view kPlain = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~";
  std::string result;
  for (char c : text) {
    // Goes byte by byte, so "é" becomes "%C3%A9".
    if (kPlain.find(c) != std::string_view::npos || keep.find(c) != std::string_view::npos)
      result += c;
    else
      result += fmt::format("%{:02X}", static_cast<unsigned char>(c));
  }
  return result;
}

std::string UnescapeUrl(std::string_view text) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    unsigned char byte = 0;
    const char* digits = text.data() + i + 1;
    // Both digits must exist and be hexadecimal, or the "%" stays as it is: "%41" gives "A", "%4G"
    // stays "%4G".
    if (text[i] == '%' && i + 2 < text.size() && std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2)
      i += 2;
    else
      byte = text[i];
    result += static_cast<char>(byte);
  }
  return result;
}

// Needs `at < end`, as the first byte is read without a test. A failure moves on by one byte, so
// loops always advance and the next byte gets its own try.
char32_t NextCharacter(const char*& at, const char* end) {
  auto byte = [&](int i) { return static_cast<unsigned char>(at[i]); };
  auto follows = [&](int i) { return at + i < end && (byte(i) & 0xC0) == 0x80; };
  char32_t first = byte(0);
  char32_t c = 0xFFFD;
  int length = 1;
  // Spellings longer than needed are refused: lead bytes C0 and C1, E0 before a byte under A0, and
  // four bytes for a value under 0x10000. Surrogates pass the three-byte case, which keeps lone
  // halves intact.
  if (first < 0x80) {
    c = first;
  } else if (first >= 0xC2 && first < 0xE0 && follows(1)) {
    c = (first & 0x1F) << 6 | (byte(1) & 0x3F);
    length = 2;
  } else if (first >= 0xE0 && first < 0xF0 && follows(1) && follows(2) && (first > 0xE0 || byte(1) >= 0xA0)) {
    // E2 82 AC gives 2 << 12 | 2 << 6 | 0x2C = 0x20AC.
    c = (first & 0x0F) << 12 | (byte(1) & 0x3F) << 6 | (byte(2) & 0x3F);
    length = 3;
  } else if (first >= 0xF0 && first < 0xF5 && follows(1) && follows(2) && follows(3)) {
    char32_t wide = (first & 7) << 18 | (byte(1) & 0x3F) << 12 | (byte(2) & 0x3F) << 6 | (byte(3) & 0x3F);
    if (wide >= 0x10000 && wide < 0x110000) {
      c = wide;
      length = 4;
    }
  }
  at += length;
  return c;
}

// Does not check the range; DecodeUnits replaces values above 0x10FFFF before it calls.
void AppendCharacter(std::string& text, char32_t c) {
  if (c < 0x80) {
    text += static_cast<char>(c);
    return;
  }
  if (c < 0x800) {
    text += static_cast<char>(0xC0 | c >> 6);
  } else {
    if (c < 0x10000) {
      text += static_cast<char>(0xE0 | c >> 12);
    } else {
      text += static_cast<char>(0xF0 | c >> 18);
      text += static_cast<char>(0x80 | (c >> 12 & 0x3F));
    }
    text += static_cast<char>(0x80 | (c >> 6 & 0x3F));
  }
  text += static_cast<char>(0x80 | (c & 0x3F));
}

void AppendUnit(std::string& text, char16_t unit) {
  // A lone first half takes three bytes. If the last three are the tail of a four-byte character,
  // they start with a continuation byte, decode to U+FFFD and are left alone.
  if (IsSecondHalf(unit) && text.size() >= 3) {
    const char* last = text.data() + text.size() - 3;
    char32_t before = NextCharacter(last, text.data() + text.size());
    if (IsFirstHalf(before) && last == text.data() + text.size()) {
      text.resize(text.size() - 3);
      return AppendCharacter(text, Pair(before, unit));
    }
  }
  AppendCharacter(text, unit);
}

std::u16string ToUtf16(std::string_view text) {
  std::u16string result;
  // Enough room, since no sequence gives more units than it has bytes.
  result.reserve(text.size());
  const char *at = text.data(), *end = at + text.size();
  while (at < end) {
    char32_t c = NextCharacter(at, end);
    if (c >= 0x10000) {
      // 0xD7C0 is 0xD800 - (0x10000 >> 10), which takes the offset off in the same step: 0x1F600
      // >> 10 is 0x7D, giving D83D.
      result += static_cast<char16_t>(0xD7C0 + (c >> 10));
      result += static_cast<char16_t>(0xDC00 | (c & 0x3FF));
    } else {
      result += static_cast<char16_t>(c);
    }
  }
  return result;
}

std::string ToUtf8(std::u16string_view text) {
  std::string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    bool pair = IsFirstHalf(text[i]) && i + 1 < text.size() && IsSecondHalf(text[i + 1]);
    AppendCharacter(result, pair ? Pair(text[i], text[i + 1]) : text[i]);
    // Skips the second half, which the pair has used up.
    i += pair;
  }
  return result;
}

size_t LengthInUnits(std::string_view text) {
  size_t units = 0;
  const char *at = text.data(), *end = at + text.size();
  while (at < end) units += NextCharacter(at, end) >= 0x10000 ? 2 : 1;
  return units;
}

std::string SliceUnits(std::string_view text, size_t start, size_t length) {
  std::u16string units = ToUtf16(text);
  // substr throws for a start past the end but shortens an excessive length itself.
  start = std::min(start, units.size());
  return ToUtf8(std::u16string_view(units).substr(start, length));
}

template <int Size>
static std::string DecodeUnits(std::string_view bytes, bool bigEndian) {
  std::string result;
  // Bytes at the end that do not fill a unit are dropped.
  for (size_t i = 0; i + Size <= bytes.size(); i += Size) {
    char32_t c = 0;
    for (int k = 0; k < Size; ++k) c |= static_cast<unsigned char>(bytes[i + k]) << 8 * (bigEndian ? Size - 1 - k : k);
    if (Size == 2)
      AppendUnit(result, static_cast<char16_t>(c));
    else
      AppendCharacter(result, c < 0x110000 ? c : 0xFFFD);
  }
  return result;
}

std::string DecodeText(std::string bytes) {
  using namespace std::string_view_literals;
  const std::string_view view = bytes;
  // The UTF-32 mark has to be tried before the UTF-16 one, which is its first two bytes. The sv
  // suffix keeps the zero bytes in the literals.
  if (view.starts_with("\xFF\xFE\0\0"sv)) return DecodeUnits<4>(view.substr(4), false);
  if (view.starts_with("\0\0\xFE\xFF"sv)) return DecodeUnits<4>(view.substr(4), true);
  if (view.starts_with("\xFF\xFE"sv)) return DecodeUnits<2>(view.substr(2), false);
  if (view.starts_with("\xFE\xFF"sv)) return DecodeUnits<2>(view.substr(2), true);
  if (view.starts_with("\xEF\xBB\xBF"sv)) bytes.erase(0, 3);
  return bytes;
}
std::string DecodeText(std::span<const uint8_t> bytes) {
  return DecodeText(std::string(reinterpret_cast<const char*>(bytes.data()), bytes.size()));
}

}  // namespace rt
