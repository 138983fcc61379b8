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

// Where the text that begins there ends: at the next quote that is escaped as often as its opening one.
static size_t EndOfQuoted(std::string_view text, size_t value) {
  auto escapesBefore = [&](size_t quote) { return quote - 1 - text.find_last_not_of('\\', quote - 1); };
  size_t escapes = escapesBefore(value - 1);
  for (size_t at = value; (at = text.find('"', at)) != std::string_view::npos; ++at)
    if (escapesBefore(at) % (2 * escapes + 2) == escapes) return at - escapes;
  return text.size();
}

bool NamesAccountCallback(std::string_view text) {
  static constexpr std::string_view kNames[] = {"LoginCallback",
                                                "LoginStateChange",
                                                "SetupPasswordCallback",
                                                "UpdateBabyInfoData",
                                                "UpdateAccountData",
                                                "AccountDataChange",
                                                "BindAccountCallback",
                                                "BindThirdAccount",
                                                "ChangePhoneCallback",
                                                "PhoneCheckResult",
                                                "PARENT_CENTER_USER_INFO_CHANGE_CALLBACK"};
  return std::ranges::any_of(kNames, [&](std::string_view name) { return text.find(name) != std::string_view::npos; });
}

std::string HideSecrets(std::string_view text) {
  std::string result(text);
  std::vector<std::string_view> names = {"babyID", "headers", "post_params", "get_params"};
  if (NamesAccountCallback(text)) names.push_back("params");
  for (std::string_view name : names) {
    for (size_t at = 0; (at = result.find(name, at)) != std::string::npos;) {
      at += name.size();
      // Over the quotes, which JSON within JSON escapes, to the colon and the value.
      size_t colon = result.find_first_not_of("\\\" ", at);
      if (colon == std::string::npos || result[colon] != ':') continue;
      at = std::min(result.find_first_not_of(": \\\"", colon), result.size());
      size_t end = EndOfValue(result, at);
      bool isQuoted = result[at - 1] == '"' && std::count(&result[colon], &result[at], '"') == 1;
      if (isQuoted) end = std::max(end, EndOfQuoted(result, at));
      if (end > at) result.replace(at, end - at, "***");
    }
  }
  return result;
}

}  // namespace Kestrum::Zaziv
