/*
 * Turns bytes into hexadecimal or Base64 text and back. The readers check as they go and throw on
 * the first thing that does not fit, so no partial result gets out. Both Base64 directions draw on
 * the one alphabet in kBase64.
 */
#include "engine/crypto/Bytes.h"

#include "engine/core/Exception.h"

namespace rt {

std::string ToHex(ByteView bytes, bool upper) {
  const char* digits = upper ? "0123456789ABCDEF" : "0123456789abcdef";
  std::string text;
  text.reserve(bytes.size() * 2);
  for (uint8_t byte : bytes) {
    text += digits[byte >> 4];
    text += digits[byte & 15];
  }
  return text;
}

Bytes FromHex(std::string_view text) {
  auto digit = [](char c) {
    if (c >= '0' && c <= '9') return c - '0';
    // Setting bit 32 folds upper case onto lower: 'F' becomes 'f', then 15.
    if ((c | 32) >= 'a' && (c | 32) <= 'f') return (c | 32) - 'a' + 10;
    throw FormatException("the text holds a character that is no hexadecimal digit");
  };
  if (text.size() % 2) throw FormatException("a hexadecimal text needs two digits for each byte");
  Bytes bytes(text.size() / 2);
  for (size_t i = 0; i < bytes.size(); ++i)
    bytes[i] = static_cast<uint8_t>(digit(text[i * 2]) << 4 | digit(text[i * 2 + 1]));
  return bytes;
}

static constexpr char kBase64[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

std::string ToBase64(ByteView bytes) {
  std::string text;
  text.reserve((bytes.size() + 2) / 3 * 4);
  for (size_t i = 0; i < bytes.size(); i += 3) {
    size_t count = std::min<size_t>(3, bytes.size() - i);
    uint32_t bits = bytes[i] << 16 | (count > 1 ? bytes[i + 1] << 8 : 0) | (count > 2 ? bytes[i + 2] : 0);
    // `count` bytes fill count + 1 digits and "=" fills the rest: the single byte 0x41 gives 16,
    // 16 and so "QQ==".
    for (size_t k = 0; k < 4; ++k) text += k <= count ? kBase64[bits >> (18 - 6 * k) & 63] : '=';
  }
  return text;
}

Bytes FromBase64(std::string_view text) {
  static const auto values = [] {
    std::array<int8_t, 256> table;
    table.fill(-1);
    for (int i = 0; i < 64; ++i) table[static_cast<uint8_t>(kBase64[i])] = static_cast<int8_t>(i);
    return table;
  }();
  Bytes bytes;
  bytes.reserve(text.size() / 4 * 3);
  uint32_t bits = 0;
  int digits = 0, padding = 0;
  for (char c : text) {
    if (c == ' ' || (c >= '\t' && c <= '\r')) continue;
    int value = values[static_cast<uint8_t>(c)];
    if (c == '=')
      ++padding;
    else if (value < 0 || padding)
      throw FormatException("the text is not valid Base64");
    // Padding counts as a digit of value 0. Older bits are never cleared; they move above the 24
    // in use, and the cast to a byte cuts them off.
    bits = bits << 6 | (c == '=' ? 0 : value);
    if (++digits % 4) continue;
    if (padding > 2) break;
    for (int k = 0; k < 3 - padding; ++k) bytes.push_back(static_cast<uint8_t>(bits >> (16 - 8 * k)));
  }
  // Refuses an unfinished group of four and more than two "=".
  if (digits % 4 || padding > 2) throw FormatException("the text is not valid Base64");
  return bytes;
}

}  // namespace rt
