#include "engine/net/HttpHeaders.h"

namespace rt {

bool HttpHeaders::SameName(std::string_view a, std::string_view b) {
  auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; };
  return std::ranges::equal(a, b, {}, lower, lower);
}

void HttpHeaders::Set(std::string name, std::string value) {
  std::erase_if(_lines, [&](auto& line) { return SameName(line.first, name); });
  Add(std::move(name), std::move(value));
}

std::optional<std::string> HttpHeaders::Get(std::string_view name) const {
  std::optional<std::string> value;
  for (auto& line : _lines) {
    if (!SameName(line.first, name)) continue;
    if (value)
      value->append(", ").append(line.second);
    else
      value = line.second;
  }
  return value;
}

}  // namespace rt
