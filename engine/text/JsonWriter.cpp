/*
 * Builds JSON text in one growing buffer on the C heap. A method first reserves room for the
 * longest form it can write, then stores through _at without further checks, so a branch that
 * writes more must also reserve more. Growing may move the buffer, so no pointer into it may be
 * kept across a Reserve.
 */
#include "engine/text/JsonWriter.h"

#include <charconv>

#include "engine/core/WithNumber.h"
#include "engine/core/text/Text.h"

namespace rt {

void JsonWriter::Grow(size_t size) {
  size_t used = _at - _start;
  // Doubling keeps the total copying in proportion to the text; a piece too large for that gets
  // what it needs.
  size_t capacity = std::max({static_cast<size_t>(_end - _start) * 2, used + size, size_t{256}});
  // While _start is null, realloc allocates. On failure the members still describe the old block,
  // which the destructor frees.
  char* memory = static_cast<char*>(std::realloc(_start, capacity));
  if (!memory) throw std::bad_alloc();
  _start = memory;
  _at = memory + used;
  _end = memory + capacity;
}

bool JsonWriter::Number(Kind kind, const void* value) {
  if (kind == Kind::Char) return false;
  if (kind == Kind::Bool) return Raw(*static_cast<const bool*>(value) ? "true" : "false"), true;
  return WithNumber(kind, value, [this]<class T>(const T& number) {
    if constexpr (std::is_floating_point_v<T>)
      Real(number);
    else if constexpr (std::is_same_v<T, uint64_t>)
      Unsigned(number);
    else
      Integer(number);
  });
}

void JsonWriter::Integer(int64_t value) {
  // The longest value, -9223372036854775808, takes 20 characters, so to_chars has room enough.
  Reserve(24);
  _at = std::to_chars(_at, _end, value).ptr;
}
void JsonWriter::Unsigned(uint64_t value) {
  Reserve(24);
  _at = std::to_chars(_at, _end, value).ptr;
}
void JsonWriter::Real(double value) { WriteReal(value); }
void JsonWriter::Real(float value) { WriteReal(value); }

template <class T>
void JsonWriter::WriteReal(T value) {
  Reserve(40);
  if (!std::isfinite(value)) return Raw(std::isnan(value) ? "null" : value > 0 ? "1.0e999" : "-1.0e999");
  // The sign bit also tells -0.0 from 0.0, which a comparison with zero would not.
  if (std::signbit(value)) *_at++ = '-';
  T magnitude = std::abs(value);

  // Most numbers have few places after the point. So few digits belong to one number alone: if they give this one back
  // they are the shortest.
  constexpr T kPlaces = std::is_same_v<T, float> ? 1000 : 1'000'000;
  constexpr T kLimit = std::is_same_v<T, float> ? 1000 : 1'000'000'000;
  // A double that passes has at most 15 digits here, a float 6, which the type can tell apart.
  // 0.25 is scaled to 250000 and gives "0.25"; 1e-7 is scaled to 0, fails the comparison and takes
  // the long way.
  if (magnitude < kLimit) {
    uint64_t scaled = static_cast<uint64_t>(magnitude * kPlaces + T(0.5));
    if (static_cast<T>(scaled) / kPlaces == magnitude) {
      constexpr uint64_t kWhole = static_cast<uint64_t>(kPlaces);
      _at = std::to_chars(_at, _end, scaled / kWhole).ptr;
      *_at++ = '.';
      uint64_t rest = scaled % kWhole;
      // Runs at least once, so 3 becomes "3.0", and stops when only zeros would follow.
      do {
        rest *= 10;
        *_at++ = static_cast<char>('0' + rest / kWhole);
        rest %= kWhole;
      } while (rest);
      return;
    }
  }

  char digits[32];
  char* end = std::to_chars(digits, digits + sizeof digits, magnitude, std::chars_format::scientific).ptr;
  char* mark = std::find(digits, end, 'e');
  int exponent = 0;
  std::from_chars(mark + (mark[1] == '+' ? 2 : 1), end, exponent);
  // Takes out the point: "1.25e-07" leaves the digits 125, a count of 3 and an exponent of -7.
  int count = static_cast<int>(mark - digits) - (mark > digits + 1);
  if (count > 1) std::memmove(digits + 1, digits + 2, count - 1);
  auto write = [&](int from, int to) {
    for (int i = from; i < to; ++i) *_at++ = i < count ? digits[i] : '0';
  };
  // 1e20 becomes "1.0e20" and 1.25e-7 "1.25e-7", but 0.0000125, with exponent -5, is written out.
  if (exponent > 16 || exponent < -5) {
    write(0, 1);
    *_at++ = '.';
    write(1, std::max(count, 2));
    *_at++ = 'e';
    _at = std::to_chars(_at, _end, exponent).ptr;
  } else if (exponent >= 0) {
    write(0, exponent + 1);
    *_at++ = '.';
    write(exponent + 1, std::max(count, exponent + 2));
  } else {
    *_at++ = '0';
    *_at++ = '.';
    for (int i = -1; i > exponent; --i) *_at++ = '0';
    write(0, count);
  }
}

void JsonWriter::Text(std::string_view text, bool escapeAll) {
  static constexpr char kHex[] = "0123456789abcdef";
  // The letter behind the backslash, 'u' for a code, 0 for what stays as it is.
  static constexpr auto kEscapes = [] {
    std::array<char, 256> table{};
    for (int i = 0; i < 32; ++i) table[i] = 'u';
    table['\b'] = 'b', table['\t'] = 't', table['\n'] = 'n', table['\f'] = 'f', table['\r'] = 'r';
    table['"'] = '"', table['\\'] = '\\';
    return table;
  }();
  const char *at = text.data(), *end = at + text.size();
  // The worst byte becomes "\u001f".
  Reserve(text.size() + 2);
  *_at++ = '"';
  while (at < end) {
    const char* plain = at;
    constexpr uint64_t kOnes = 0x0101010101010101, kTops = kOnes << 7;
    for (; end - at >= 8; at += 8) {
      uint64_t bytes;
      std::memcpy(&bytes, at, 8);
      uint64_t quote = bytes ^ kOnes * '"', escape = bytes ^ kOnes * '\\';
      uint64_t low = (bytes - kOnes * 0x20) & ~bytes;
      // Subtracting one from a zero byte sets its top bit. A borrow can also mark a byte above a
      // real hit, but that only ends the block loop; the byte loop below finds the exact place.
      uint64_t special = ((quote - kOnes) & ~quote) | ((escape - kOnes) & ~escape) | low;
      // From 0x7F on, when those are escaped: adding one reaches the top bit.
      if (escapeAll) special |= bytes | ((bytes & ~kTops) + kOnes);
      if (special & kTops) break;
    }
    while (at < end && !kEscapes[static_cast<unsigned char>(*at)] &&
           (!escapeAll || static_cast<unsigned char>(*at) < 0x7F))
      ++at;
    // The 16 cover the longest escape, a surrogate pair of 12 bytes.
    Reserve(at - plain + 16);
    std::memcpy(_at, plain, at - plain);
    _at += at - plain;
    if (at == end) break;

    char letter = kEscapes[static_cast<unsigned char>(*at)];
    auto code = [&](char32_t unit) {
      *_at++ = '\\';
      *_at++ = 'u';
      for (int shift = 12; shift >= 0; shift -= 4) *_at++ = kHex[unit >> shift & 15];
    };
    if (letter && letter != 'u') {
      *_at++ = '\\';
      *_at++ = letter;
      ++at;
      continue;
    }
    char32_t c = NextCharacter(at, end);
    if (c >= 0x10000) {
      // The same as 0xD800 + ((c - 0x10000) >> 10): U+1F600 gives d83d and de00.
      code(0xD7C0 + (c >> 10));
      code(0xDC00 | (c & 0x3FF));
    } else {
      code(c);
    }
  }
  Raw('"');
}

}  // namespace rt
