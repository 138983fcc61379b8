/*
 * Replaces and looks up header lines by name, ignoring case.
 */
#include "engine/net/HttpHeaders.h"

#include "engine/core/text/Text.h"

namespace rt {

// Removes every line of that name and adds the new one at the end, so its place may change.
void HttpHeaders::Set(std::string name, std::string value) {
  std::erase_if(_lines, [&](auto& line) { return EqualsIgnoringCase(line.first, name); });
  Add(std::move(name), std::move(value));
}

// Lines with "a" and "b" give "a, b". No line gives no value, which differs from a line with an
// empty one.
std::optional<std::string> HttpHeaders::Get(std::string_view name) const {
  std::optional<std::string> value;
  for (auto& line : _lines) {
    if (!EqualsIgnoringCase(line.first, name)) continue;
    if (value)
      value->append(", ").append(line.second);
    else
      value = line.second;
  }
  return value;
}

}  // namespace rt
