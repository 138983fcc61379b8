#include "engine/text/Regex.h"

#include <unicode/uregex.h>

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"

namespace rt {

using Handle = std::unique_ptr<URegularExpression, decltype(&uregex_close)>;

struct Regex::Compiled {
  Handle pattern;
};

Regex::Regex(std::string_view pattern, int options) {
  std::u16string units = ToUtf16(pattern);
  uint32_t flags = UREGEX_UNIX_LINES | (options & kIgnoreCase ? UREGEX_CASE_INSENSITIVE : 0) |
                   (options & kDotAll ? UREGEX_DOTALL : 0) | (options & kMultiline ? UREGEX_MULTILINE : 0);
  UErrorCode status = U_ZERO_ERROR;
  UParseError where;
  Handle handle(uregex_open(units.data(), static_cast<int32_t>(units.size()), flags, &where, &status), &uregex_close);
  if (U_FAILURE(status))
    throw ArgumentException("the pattern \"" + std::string(pattern) + "\" is malformed at " +
                                std::to_string(where.offset) + ": " + u_errorName(status),
                            "pattern");
  _compiled = std::make_unique<Compiled>(Compiled{std::move(handle)});
}
Regex::~Regex() = default;

// Searches `units` with a copy of the pattern; absent when nothing matches.
static Handle Search(const URegularExpression* pattern, const std::u16string& units) {
  UErrorCode status = U_ZERO_ERROR;
  Handle search(uregex_clone(pattern, &status), &uregex_close);
  // In steps of about a millisecond.
  uregex_setTimeLimit(search.get(), 1000, &status);
  uregex_setText(search.get(), units.data(), static_cast<int32_t>(units.size()), &status);
  bool found = uregex_find(search.get(), 0, &status);
  if (status == U_REGEX_TIME_OUT || status == U_REGEX_STACK_OVERFLOW)
    throw TimeoutException("the regular expression needs too long for this text");
  if (U_FAILURE(status)) throw InvalidOperationException(u_errorName(status));
  if (!found) search.reset();
  return search;
}

bool Regex::IsMatch(std::string_view text) const { return Search(_compiled->pattern.get(), ToUtf16(text)) != nullptr; }

std::optional<Regex::Found> Regex::Match(std::string_view text) const {
  std::u16string units = ToUtf16(text);
  Handle search = Search(_compiled->pattern.get(), units);
  if (!search) return std::nullopt;
  UErrorCode status = U_ZERO_ERROR;
  Found found;
  found._regex = this;
  for (int i = 0; i <= uregex_groupCount(search.get(), &status); ++i) {
    int start = uregex_start(search.get(), i, &status), end = uregex_end(search.get(), i, &status);
    found.groups.push_back(start < 0 ? std::string() : ToUtf8(std::u16string_view(units).substr(start, end - start)));
  }
  return found;
}

const std::string& Regex::Found::Get(std::string_view name) const {
  UErrorCode status = U_ZERO_ERROR;
  int index = uregex_groupNumberFromCName(_regex->_compiled->pattern.get(), name.data(), static_cast<int>(name.size()),
                                          &status);
  if (U_FAILURE(status)) throw ArgumentException("the pattern has no group " + std::string(name), "name");
  return groups[index];
}

}  // namespace rt
