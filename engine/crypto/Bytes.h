#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace rt {

using Bytes = std::vector<uint8_t>;

// Bytes to read, given as a text, a vector or any other row of them.
class ByteView : public std::span<const uint8_t> {
 public:
  using span::span;
  ByteView(std::string_view text) : span(reinterpret_cast<const uint8_t*>(text.data()), text.size()) {}
  ByteView(const std::string& text) : ByteView(std::string_view(text)) {}
  ByteView(const char* text) : ByteView(std::string_view(text)) {}
};

// "0a1f", or "0A1F" in upper case. Reading takes both; FormatException for anything else.
std::string ToHex(ByteView bytes, bool upper = false);
Bytes FromHex(std::string_view text);

// With padding. Reading skips white space; FormatException for anything else.
std::string ToBase64(ByteView bytes);
Bytes FromBase64(std::string_view text);

}  // namespace rt
