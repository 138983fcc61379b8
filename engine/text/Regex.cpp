/*
 * Runs ICU regular expressions over UTF-8 text by way of UTF-16 copies. ICU keeps the text and the
 * present match inside the expression object, so each search works on its own clone and the
 * compiled pattern stays as it was. The clone only refers to the UTF-16 string, which must
 * therefore outlive it. ICU calls do nothing once their status has failed, so several can run in a
 * row before one check.
 */
#include "engine/text/Regex.h"

#include <unicode/uregex.h>

#include "engine/core/Exception.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"

namespace rt {

using Handle = std::unique_ptr<URegularExpression, decltype(&uregex_close)>;

Regex::Regex(std::string_view pattern, int options) {
  std::u16string units = ToUtf16(pattern);
  // With UNIX_LINES only \n ends a line for the point, ^ and $; a \r is an ordinary character.
  uint32_t flags = UREGEX_UNIX_LINES | (options & kIgnoreCase ? UREGEX_CASE_INSENSITIVE : 0) |
                   (options & kDotAll ? UREGEX_DOTALL : 0) | (options & kMultiline ? UREGEX_MULTILINE : 0);
  UErrorCode status = U_ZERO_ERROR;
  UParseError where;
  // ICU refuses a length of 0, but takes an empty pattern whose end it has to find.
  int32_t length = units.empty() ? -1 : static_cast<int32_t>(units.size());
  Handle handle(uregex_open(units.c_str(), length, flags, &where, &status), &uregex_close);
  if (U_FAILURE(status))
    throw ArgumentException("the pattern \"" + std::string(pattern) + "\" is malformed at " +
                                std::to_string(where.offset) + ": " + u_errorName(status),
                            "pattern");
  // The shared pointer takes over uregex_close as its deleter, so the header needs no more than
  // the forward declaration.
  _pattern = std::move(handle);
}

static void CheckSearch(UErrorCode status) {
  if (status == U_REGEX_TIME_OUT || status == U_REGEX_STACK_OVERFLOW)
    throw TimeoutException("the regular expression needs too long for this text");
  if (U_FAILURE(status)) throw InvalidOperationException(u_errorName(status));
}

// Searches `units` with a copy of the pattern; absent when nothing matches.
static Handle Search(const URegularExpression* pattern, const std::u16string& units) {
  UErrorCode status = U_ZERO_ERROR;
  Handle search(uregex_clone(pattern, &status), &uregex_close);
  // In steps of about a millisecond.
  uregex_setTimeLimit(search.get(), 1000, &status);
  uregex_setText(search.get(), units.data(), static_cast<int32_t>(units.size()), &status);
  bool found = uregex_find(search.get(), 0, &status);
  CheckSearch(status);
  // A handle that is returned stands on the first match, so callers can read its groups at once or
  // go on with uregex_findNext.
  if (!found) search.reset();
  return search;
}

bool Regex::IsMatch(std::string_view text) const { return Search(_pattern.get(), ToUtf16(text)) != nullptr; }

std::optional<Regex::Found> Regex::Match(std::string_view text) const {
  std::u16string units = ToUtf16(text);
  Handle search = Search(_pattern.get(), units);
  if (!search) return std::nullopt;
  UErrorCode status = U_ZERO_ERROR;
  Found found;
  // Get looks names up through this pointer, so the Regex must outlive what Match returns.
  found._regex = this;
  // ICU does not count the whole match as a group, hence <=; it lands at index 0 and group n at
  // index n.
  for (int i = 0; i <= uregex_groupCount(search.get(), &status); ++i) {
    int start = uregex_start(search.get(), i, &status), end = uregex_end(search.get(), i, &status);
    found.groups.push_back(start < 0 ? std::string() : ToUtf8(std::u16string_view(units).substr(start, end - start)));
  }
  return found;
}

// Returns what a name after a $ stands for in the present match, and none for a name that means nothing.
static std::optional<std::u16string_view> Substitute(URegularExpression* match, std::u16string_view text,
                                                     std::u16string_view name) {
  UErrorCode status = U_ZERO_ERROR;
  if (name == u"$") return name;
  if (name == u"_") return text;
  if (name == u"`") return text.substr(0, uregex_start(match, 0, &status));
  if (name == u"'") return text.substr(uregex_end(match, 0, &status));
  // The braces go before the tests below, so ${1}, ${+} and ${name} work like their bare forms.
  if (name.starts_with(u'{') && name.ends_with(u'}')) name = name.substr(1, name.size() - 2);
  std::optional<int> group = TryParse<int>(ToUtf8(name), 0);
  if (name == u"&") group = 0;
  if (name == u"+") group = uregex_groupCount(match, &status);
  if (!group) group = uregex_groupNumberFromName(match, name.data(), static_cast<int32_t>(name.size()), &status);
  int start = uregex_start(match, *group, &status), end = uregex_end(match, *group, &status);
  // An unknown name or a number beyond the last group has failed by now. The empty result leaves
  // the $ in the text, unlike a group that took no part, which is replaced by nothing.
  if (U_FAILURE(status)) return std::nullopt;
  return start < 0 ? std::u16string_view() : text.substr(start, end - start);
}

// Returns the name at the start of what follows a $: digits, something in braces, or one sign.
static std::u16string_view NameAt(std::u16string_view rest) {
  // Without a closing brace find gives npos, and adding one makes it 0: the name is empty and the
  // $ stands for itself.
  if (rest.starts_with(u'{')) return rest.substr(0, rest.find(u'}') + 1);
  if (rest.find_first_of(u"$_`'&+") == 0) return rest.substr(0, 1);
  // Takes all digits, so $12 means group 12 even if there are only two groups; ${1}2 is group 1
  // followed by a 2.
  return rest.substr(0, rest.find_first_not_of(u"0123456789"));
}

static void AppendReplacement(std::u16string& result, URegularExpression* match, std::u16string_view text,
                              std::u16string_view replacement) {
  for (size_t i = 0; i < replacement.size(); ++i) {
    std::u16string_view name = replacement[i] == u'$' ? NameAt(replacement.substr(i + 1)) : u"";
    auto value = name.empty() ? std::nullopt : Substitute(match, text, name);
    result += value.value_or(replacement.substr(i, 1));
    // Skips the name, while the loop's own step skips the $. Without a value only the $ was
    // copied, and the name follows as ordinary text.
    if (value) i += name.size();
  }
}

std::string Regex::Replace(std::string_view text, std::string_view replacement) const {
  std::u16string units = ToUtf16(text), with = ToUtf16(replacement), result;
  Handle search = Search(_pattern.get(), units);
  // Without a match the text comes back byte for byte, with no way through UTF-16.
  if (!search) return std::string(text);
  UErrorCode status = U_ZERO_ERROR;
  int done = 0;
  do {
    // Copies what lies between the last match and this one. Replacing \d in "a1b2" by "<$&>"
    // appends "a", "<1>", "b" and "<2>".
    result.append(units, done, uregex_start(search.get(), 0, &status) - done);
    AppendReplacement(result, search.get(), units, with);
    done = uregex_end(search.get(), 0, &status);
  } while (uregex_findNext(search.get(), &status));
  // A search that fails midway also ends the loop; without this check the half-replaced text would
  // pass for the result.
  CheckSearch(status);
  return ToUtf8(result.append(units, done));
}

const std::string& Regex::Found::Get(std::string_view name) const {
  UErrorCode status = U_ZERO_ERROR;
  int index = uregex_groupNumberFromCName(_regex->_pattern.get(), name.data(), static_cast<int>(name.size()), &status);
  if (U_FAILURE(status)) throw ArgumentException("the pattern has no group " + std::string(name), "name");
  return groups[index];
}

}  // namespace rt
