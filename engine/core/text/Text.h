#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Texts are UTF-8. Where lengths and positions are the system's own they count 16-bit units, as do escapes in JSON.
// Half a pair of such units may stand alone: it keeps its value, as three bytes, through every conversion here.
namespace rt {

bool IsWhiteSpace(char32_t c);
std::string_view Trim(std::string_view text);
std::string_view TrimStart(std::string_view text);
std::string_view TrimEnd(std::string_view text);
// Empty or nothing but white space.
inline bool IsBlank(std::string_view text) { return TrimStart(text).empty(); }

// Letter by letter, in any script, with no regard to language.
std::string ToLower(std::string_view text);
std::string ToUpper(std::string_view text);
bool EqualsIgnoringCase(std::string_view a, std::string_view b);
bool StartsWithIgnoringCase(std::string_view text, std::string_view start);
bool EndsWithIgnoringCase(std::string_view text, std::string_view end);

std::vector<std::string> Split(std::string_view text, std::string_view separator, bool dropEmpty = false);
// Lines end in "\n", "\r\n" or "\r"; the last one may do without.
std::vector<std::string> SplitLines(std::string_view text);
std::string Join(std::string_view separator, std::span<const std::string> parts);
std::string Replace(std::string_view text, std::string_view what, std::string_view with);

// "True" and "False" in any case, with white space around.
std::optional<bool> TryParseBool(std::string_view text);

// For a part of an address: every byte but letters, digits and - . _ ~ as "%" and two digits, unless it is among
// `keep`.
std::string EscapeUrl(std::string_view text, std::string_view keep = {});
std::string UnescapeUrl(std::string_view text);

// One character, moving `at` behind it. A byte that starts none gives U+FFFD.
char32_t NextCharacter(const char*& at, const char* end);
void AppendCharacter(std::string& text, char32_t c);
// One 16-bit unit: the second half of a pair joins the first when that ends the text.
void AppendUnit(std::string& text, char16_t unit);

std::u16string ToUtf16(std::string_view text);
std::string ToUtf8(std::u16string_view text);

size_t LengthInUnits(std::string_view text);
// Cut at 16-bit units; a cut through a pair leaves its half. Positions past the end count as the end.
std::string SliceUnits(std::string_view text, size_t start, size_t length = std::string::npos);

// The text of a file's bytes: UTF-8, or what its byte-order mark says (UTF-8, UTF-16 or UTF-32). The mark is dropped.
std::string DecodeText(std::string bytes);
std::string DecodeText(std::span<const uint8_t> bytes);

}  // namespace rt
