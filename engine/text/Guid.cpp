#include "engine/text/Guid.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/crypto/Cipher.h"

namespace rt {

Guid Guid::New() {
  Guid guid;
  std::ranges::copy(RandomBytes(16), guid._bytes.begin());
  guid._bytes[6] = (guid._bytes[6] & 0x0F) | 0x40;
  guid._bytes[8] = (guid._bytes[8] & 0x3F) | 0x80;
  return guid;
}

static constexpr size_t kDashes[] = {8, 13, 18, 23};

Guid Guid::Parse(std::string_view text) {
  std::string digits(text.size() == 38 && text[0] == '{' && text[37] == '}' ? text.substr(1, 36) : text);
  if (digits.size() == 36 && std::ranges::all_of(kDashes, [&](size_t i) { return digits[i] == '-'; }))
    for (size_t i : {23, 18, 13, 8}) digits.erase(i, 1);
  if (digits.size() != 32) throw FormatException("\"" + std::string(text.substr(0, 100)) + "\" is no GUID");
  Guid guid;
  std::ranges::copy(FromHex(digits), guid._bytes.begin());
  return guid;
}

std::optional<Guid> Guid::TryParse(std::string_view text) {
  try {
    return Parse(text);
  } catch (const FormatException&) {
    return std::nullopt;
  }
}

std::string Guid::ToText(std::string_view format) const {
  std::string text = ToHex(_bytes);
  if (format == "N" || format == "n") return text;
  if (!format.empty() && format != "D" && format != "d")
    throw FormatException("Format specifier was invalid: " + std::string(format));
  for (size_t i : kDashes) text.insert(i, 1, '-');
  return text;
}

RT_CLASS(Guid, RT_FIELD(_bytes).Hidden());

}  // namespace rt
