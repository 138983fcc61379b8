#include "foundation/union/HostJson.h"

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/text/Json.h"

namespace Kestrum::Zaziv {

std::string TrimQuotes(std::string_view text) {
  while (text.starts_with('"')) text.remove_prefix(1);
  while (text.ends_with('"')) text.remove_suffix(1);
  return std::string(text);
}

std::vector<std::string> UnwrapHostJson(const std::string& answer) {
  std::vector<std::string> texts;
  if (rt::Trim(answer).starts_with('"')) {
    try {
      texts.emplace_back(rt::JsonDocument::Parse(answer)->GetRoot().AsText());
    } catch (const rt::FormatException&) {
      // Quotes were put around it without escaping what is inside.
    }
  } else {
    texts.push_back(answer);
  }
  texts.push_back(TrimQuotes(rt::Replace(answer, "\\", "")));
  return texts;
}

std::optional<rt::Vector2Int> ReadScreenSize(const std::string& json) {
  auto document = rt::JsonDocument::Parse(json);
  if (!document->GetRoot().IsObject()) throw rt::FormatException("no JSON object: " + json);
  const rt::JsonValue &width = document->GetRoot()["screenWidth"], &height = document->GetRoot()["screenHeight"];
  if (width.GetKind() != rt::JsonKind::Integer || height.GetKind() != rt::JsonKind::Integer) return {};
  return rt::Vector2Int{int(width.AsInteger()), int(height.AsInteger())};
}

// Where the value that begins there ends.
static size_t EndOfValue(std::string_view text, size_t value) {
  if (value == text.size() || text[value] != '{') return std::min(text.find_first_of("\\\",}", value), text.size());
  int depth = 0;
  for (size_t i = value; i < text.size(); ++i) {
    depth += text[i] == '{' ? 1 : text[i] == '}' ? -1 : 0;
    if (depth == 0) return i + 1;
  }
  return text.size();
}

std::string HideSecrets(std::string_view text) {
  std::string result(text);
  for (std::string_view name : {"babyID", "headers"}) {
    for (size_t at = 0; (at = result.find(name, at)) != std::string::npos;) {
      at += name.size();
      // Over the quotes, which JSON within JSON escapes, to the colon and the value.
      size_t colon = result.find_first_not_of("\\\" ", at);
      if (colon == std::string::npos || result[colon] != ':') continue;
      at = std::min(result.find_first_not_of(": \\\"", colon), result.size());
      size_t end = EndOfValue(result, at);
      if (end > at) result.replace(at, end - at, "***");
    }
  }
  return result;
}

}  // namespace Kestrum::Zaziv
