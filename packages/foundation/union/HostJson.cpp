/*
 * Reads the JSON texts that host answers hold and blanks out private data in texts meant for logs.
 * UnwrapHostJson offers candidate texts, and ReadHostJson and ReadScreenSize parse one.
 * HideSecrets does not parse: it searches for field names, lets FindValue measure the value behind
 * each by counting backslashes and brackets, and puts "***" there, which also works on text that
 * is cut off. Last it hides the folder name that SetSecretFolder stored, shared by threads under a
 * lock.
 */
#include "foundation/union/HostJson.h"

#include <mutex>

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/text/Json.h"
#include "foundation/ksjson/KSJsonObject.h"

namespace Kestrum::Zaziv {

std::string TrimQuotes(std::string_view text) {
  while (text.starts_with('"')) text.remove_prefix(1);
  while (text.ends_with('"')) text.remove_suffix(1);
  return std::string(text);
}

std::vector<std::string> UnwrapHostJson(const std::string& answer) {
  std::vector<std::string> texts;
  // A quoted answer is parsed as a JSON string first: "{\"a\":1}" yields {"a":1}. With bare inner
  // quotes, as in "{"a":1}", parsing throws and the text cleaned by hand is the one candidate
  // left.
  if (rt::Trim(answer).starts_with('"')) {
    try {
      texts.emplace_back(rt::JsonDocument::Parse(answer)->GetRoot().AsText());
    } catch (const rt::FormatException&) {
      // Quotes were put around it without escaping what is inside.
    }
  } else {
    texts.push_back(answer);
  }
  // This removes backslashes inside values too: {"a":"x\ny"} turns into {"a":"xny"}. Hence it
  // comes after the faithful candidate.
  texts.push_back(TrimQuotes(rt::Replace(answer, "\\", "")));
  return texts;
}

rt::Ref<Brio::KSJsonObject> ReadHostJson(const std::string& json) {
  auto document = rt::JsonDocument::Parse(json);
  return rt::New<Brio::KSJsonObject>(document, document->GetRoot(), nullptr);
}

std::optional<rt::Vector2Int> ReadScreenSize(const std::string& json) {
  auto document = rt::JsonDocument::Parse(json);
  if (!document->GetRoot().IsObject()) throw rt::FormatException("no JSON object: " + json);
  const rt::JsonValue &width = document->GetRoot()["screenWidth"], &height = document->GetRoot()["screenHeight"];
  // A size in quotes, such as "1080", counts as missing, and one bad side drops both.
  if (width.GetKind() != rt::JsonKind::Integer || height.GetKind() != rt::JsonKind::Integer) return {};
  return rt::Vector2Int{int(width.AsInteger()), int(height.AsInteger())};
}

// JSON within JSON escapes its quotes: they stand behind 0, 1, 3 or 7 backslashes, by how deep they lie. A text that is
// cut off ends its last value.
namespace {

constexpr const char* kHidden = "***";

// Any thread logs, also while the process ends.
struct SecretFolder {
  std::mutex lock;
  std::string inPath;
};
SecretFolder& GetSecretFolder() {
  // Never deleted, so the lock and the name are still there for threads that log during static
  // destruction.
  static auto* folder = new SecretFolder;
  return *folder;
}

size_t SkipBackslashes(std::string_view text, size_t at) {
  return std::min(text.find_first_not_of('\\', at), text.size());
}
bool IsOneOf(std::string_view text, size_t at, std::string_view letters) {
  return at < text.size() && letters.find(text[at]) != letters.npos;
}

size_t SkipSpace(std::string_view text, size_t at) {
  while (true) {
    const size_t letter = SkipBackslashes(text, at);
    // Whitespace may be raw or spelled out as backslashes and a letter; a bare n is no space. The
    // position returned lies before the backslashes of what follows, so callers can count them.
    if (!IsOneOf(text, letter, letter == at ? " \t\r\n" : "trn")) return at;
    at = letter + 1;
  }
}

// Where the closing quote begins, with its backslashes, of a text whose opening quote had so many.
size_t EndOfText(std::string_view text, size_t at, size_t escapes) {
  while (at < text.size()) {
    const size_t letter = SkipBackslashes(text, at);
    // With 1 backslash on the opening quote the remainder is taken by 4: a run of 1 closes, 3
    // belongs to a quote nested deeper, and 5 is an escaped backslash followed by the closing
    // quote.
    if (IsOneOf(text, letter, "\"") && (letter - at) % (2 * escapes + 2) == escapes) return letter - escapes;
    at = letter + 1;
  }
  return text.size();
}

size_t EndOfContainer(std::string_view text, size_t at) {
  for (int depth = 0; at < text.size();) {
    const size_t letter = SkipBackslashes(text, at), escapes = letter - at;
    // Strings are stepped over whole, so a bracket inside one does not count: {"a":"}"} ends at 9,
    // behind the outer brace.
    at = IsOneOf(text, letter, "\"") ? EndOfText(text, letter + 1, escapes) + escapes + 1 : letter + 1;
    if (IsOneOf(text, letter, "{[")) ++depth;
    if (IsOneOf(text, letter, "}]") && --depth == 0) return at;
  }
  return text.size();
}

size_t EndOfWord(std::string_view text, size_t at, std::string_view ends) {
  while (at < text.size() && !IsOneOf(text, SkipBackslashes(text, at), ends)) at = SkipBackslashes(text, at) + 1;
  // A text that ends in backslashes takes the walk one past its end.
  return std::min(at, text.size());
}

// From where to where the value lies that follows a name; nothing where the name is only a word.
std::pair<size_t, size_t> FindValue(std::string_view text, size_t at) {
  if (IsOneOf(text, at, "=")) return {at + 1, EndOfWord(text, at + 1, "\"&# \n")};
  if (const size_t quote = SkipBackslashes(text, at); IsOneOf(text, quote, "\"")) at = quote + 1;
  at = SkipSpace(text, at);
  if (!IsOneOf(text, at, ":")) return {at, at};
  at = SkipSpace(text, at + 1);
  if (const size_t quote = SkipBackslashes(text, at); IsOneOf(text, quote, "\""))
    return {quote + 1, EndOfText(text, quote + 1, quote - at)};
  return {at, IsOneOf(text, at, "{[") ? EndOfContainer(text, at) : EndOfWord(text, at, "\",}\n")};
}

// Wherever it is a whole name in a path, the last one too.
void HideSecretFolder(std::string& text) {
  std::lock_guard guard(GetSecretFolder().lock);
  const std::string& folder = GetSecretFolder().inPath;
  if (folder.empty()) return;
  for (size_t at = 0; (at = text.find(folder, at)) != text.npos; ++at) {
    const size_t end = at + folder.size();
    if (end == text.size() || IsOneOf(text, end, "/\\\"' \r\n:,)")) text.replace(at + 1, folder.size() - 1, kHidden);
  }
}

}  // namespace

void SetSecretFolder(const std::string& name) {
  std::lock_guard guard(GetSecretFolder().lock);
  GetSecretFolder().inPath = name.empty() ? "" : "/" + name;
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
  // Matches inside longer words as well, so "OnLoginCallback" also makes HideSecrets hide
  // "params".
  return std::ranges::any_of(kNames, [&](std::string_view name) { return text.find(name) != std::string_view::npos; });
}

std::string HideSecrets(std::string_view text) {
  std::string result(text);
  std::vector<std::string_view> names = {"babyID", "headers", "post_params", "get_params"};
  if (NamesAccountCallback(text)) names.push_back("params");
  for (std::string_view name : names) {
    for (size_t at = 0; (at = result.find(name, at)) != std::string::npos;) {
      const auto [begin, end] = FindValue(result, at + name.size());
      if (end > begin) result.replace(begin, end - begin, kHidden);
      // The value begins behind the name, so each round moves on even if nothing was replaced. In
      // {"babyID":"42"} the name is at 2 and the range is 11 to 13, which leaves {"babyID":"***"}.
      at = begin;
    }
  }
  HideSecretFolder(result);
  return result;
}

}  // namespace Kestrum::Zaziv
