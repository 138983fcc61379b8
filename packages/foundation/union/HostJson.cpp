#include "foundation/union/HostJson.h"

#include "engine/core/Exception.h"
#include "engine/text/Json.h"
#include "engine/text/Text.h"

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

std::string HideSecrets(std::string_view text) {
  static constexpr std::string_view kSecrets[] = {"babyID", "headers"};
  std::string result(text);
  for (std::string_view name : kSecrets) {
    for (size_t at = 0; (at = result.find(name, at)) != std::string::npos;) {
      at += name.size();
      // Back over the quote, which JSON within JSON escapes, to the colon and the value.
      size_t value = result.find_first_not_of("\\\" ", at);
      if (value == std::string::npos || result[value] != ':') continue;
      value = result.find_first_not_of(": ", value);
      if (value == std::string::npos) break;
      size_t end = value;
      if (result[value] == '{') {
        for (int depth = 0; end < result.size(); ++end) {
          depth += result[end] == '{' ? 1 : result[end] == '}' ? -1 : 0;
          if (depth == 0) break;
        }
        ++end;
      } else {
        value = result.find_first_not_of("\\\"", value);
        if (value == std::string::npos) break;
        end = result.find_first_of("\\\",}", value);
      }
      end = std::min(end, result.size());
      if (end > value) result.replace(value, end - value, "***");
      at = value;
    }
  }
  return result;
}

}  // namespace Kestrum::Zaziv
