/*
 * Checks versions, GUIDs and regular expressions, mostly by parsing a text and comparing what is
 * written back or matched. Bad input must end in the exception named here, or in an empty optional
 * from the TryParse forms. The patterns that backtrack without end also pin down that matching
 * gives up by throwing and does not hang.
 */
#include "engine/core/Exception.h"
#include "engine/text/Guid.h"
#include "engine/text/Regex.h"
#include "engine/text/Version.h"

namespace text_test {
using namespace rt;

TEST(Version, RanksAMissingPartBelowAnyOther) {
  // The list ascends. 1.2 stands below 1.2.0 because a missing part is less than 0, and 1.10 comes
  // last because parts compare as numbers. Writing back must not fill in missing parts.
  const char* ordered[] = {"0.9", "1.2", "1.2.0", "1.2.0.0", "1.2.0.1", "1.2.3", "1.10"};
  for (size_t i = 0; i < std::size(ordered); ++i) {
    EXPECT_EQ(Version::Parse(ordered[i]).ToText(), ordered[i]);
    for (size_t k = 0; k < std::size(ordered); ++k)
      EXPECT_EQ(Version::Parse(ordered[i]) <=> Version::Parse(ordered[k]), i <=> k) << ordered[i] << " " << ordered[k];
  }
  for (const char* text : {"", "1", "1.2.3.4.5", "1.x", "1.2-beta", "1.-2", "1..2"})
    EXPECT_THROW(Version::Parse(text), FormatException) << text;
  EXPECT_EQ(Version::TryParse("1.99999999999"), std::nullopt);
}

TEST(Guid, HasTwoForms) {
  const char* text = "0f8fad5b-d9cb-469f-a165-70867728950e";
  Guid guid = Guid::Parse(text);
  EXPECT_EQ(guid.ToText(), text);
  EXPECT_EQ(guid.ToText("N"), "0f8fad5bd9cb469fa16570867728950e");
  EXPECT_EQ(Guid::Parse(guid.ToText("N")), guid);
  EXPECT_EQ(Guid::Parse("{0F8FAD5B-D9CB-469F-A165-70867728950E}"), guid);
  EXPECT_EQ(Guid::TryParse("0f8fad5b-d9cb-469f-a165-7086772895"), std::nullopt);
  EXPECT_NE(Guid::New(), Guid::New());
  // Index 14 is the first digit of the third group, after 8 + 1 + 4 + 1 characters; there a random
  // GUID carries its version, 4.
  EXPECT_EQ(Guid::New().ToText()[14], '4');
}

TEST(Regex, TakesPatternsAsTheyAreWritten) {
  // The host needs at least one part that ends in a dot, which is why localhost fails below.
  Regex url(R"(^(https?|ftp|file|ws)://([\w-]+\.)+[\w-]+(/[\w- ./?%&=]*)?$)");
  EXPECT_TRUE(url.IsMatch("https://a-b.example.com/x y.png?q=1"));
  EXPECT_FALSE(url.IsMatch("https://localhost"));
  // kDotAll lets the dot match line breaks, so the message runs on into the second line.
  Regex error(R"(^(?<errorType>\S+):\s*(?<errorMessage>.*))", Regex::kDotAll);
  auto match = error.Match("字Exception: first\nsecond 😀");
  ASSERT_TRUE(match);
  EXPECT_EQ(match->Get("errorType"), "字Exception");
  EXPECT_EQ(match->Get("errorMessage"), "first\nsecond 😀");
  EXPECT_THROW(match->Get("other"), ArgumentException);
  EXPECT_TRUE(Regex("^sm-[a-c]\\d+", Regex::kIgnoreCase).IsMatch("SM-A500"));
  // Group 0 is the whole match, and a group that took no part is an empty text, so the indexes
  // stay aligned.
  EXPECT_EQ(Regex("(x)|(b)").Match("abc")->groups, (std::vector<std::string>{"b", "", "b"}));
  EXPECT_THROW(Regex("(a"), ArgumentException);
  // The nested repeats can share out 60 letters in exponentially many ways before the match fails.
  EXPECT_THROW(Regex("(a+)+$").IsMatch(std::string(60, 'a') + "b"), TimeoutException);
}

TEST(Regex, ReplacesEveryMatch) {
  // Named groups are numbered along with the others, so key is also group 1. In the third row $`
  // is the text before the match, $' the text after it, $_ the whole input and $$ a dollar sign. A
  // group that exists but did not match gives nothing, while a reference to no group stays as
  // written.
  const char* cases[][4] = {
      {"a1b22", "\\d+", "<$&>", "a<1>b<22>"},
      {"字=😀", "(?<key>.)=(.)", "$2${1}${key}$+", "😀字字😀"},
      {"abc", "b", "$`$'$_$$1", "aacabc$1c"},
      {"b", "(a)?b", "[$1]", "[]"},
      {"a", "(a)", "$2 ${no} ${} ${1 $99999999999 \\1 $", "$2 ${no} ${} ${1 $99999999999 \\1 $"},
      {"ab", "", "-", "-a-b-"},
      {"ab", "x", "-", "ab"},
  };
  for (auto [text, pattern, replacement, result] : cases) EXPECT_EQ(Regex(pattern).Replace(text, replacement), result);
  // The first match succeeds and the search for the next one runs out of time; the half-replaced
  // text must not be returned.
  EXPECT_THROW(Regex("x|(a+)+$").Replace("x" + std::string(60, 'a') + "b", ""), TimeoutException);
}

}  // namespace text_test
