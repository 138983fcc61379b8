#pragma once
#include "engine/core/text/Text.h"

// Several texts as one, with a separator between them: "a||b". Only where a part holds the separator itself does the
// whole begin with a mark and have its parts escaped, so that texts stored without escapes read as they always did.
namespace Kestrum::Prefs {

inline constexpr char kEscapedMark = '\x1f';

inline std::string JoinParts(std::vector<std::string> parts, char separator) {
  const bool needsEscapes = std::ranges::any_of(parts, [&](const std::string& part) {
    return part.find(separator) != std::string::npos || part.starts_with(kEscapedMark);
  });
  if (needsEscapes) {
    for (std::string& part : parts) part = rt::EscapeUrl(part);
    parts.front().insert(0, 1, kEscapedMark);
  }
  return rt::Join({&separator, 1}, parts);
}

inline std::vector<std::string> SplitParts(std::string_view text, char separator) {
  if (!text.starts_with(kEscapedMark)) return rt::Split(text, {&separator, 1});
  std::vector<std::string> parts = rt::Split(text.substr(1), {&separator, 1});
  for (std::string& part : parts) part = rt::UnescapeUrl(part);
  return parts;
}

}  // namespace Kestrum::Prefs
