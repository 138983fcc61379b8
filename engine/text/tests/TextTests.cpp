/*
 * Checks the text helpers on UTF-8 strings whose positions and lengths are counted in UTF-16
 * units. The samples mix characters of one to four bytes, so that a helper working on bytes alone
 * would fail. Damaged input has a fixed result and is no error.
 */
#include "engine/core/text/Text.h"

namespace text_test {
using namespace rt;

TEST(Text, CountsAndCutsIn16BitUnits) {
  // The emoji counts as two units, so the length is 1 + 1 + 2 + 1 = 5 and "é" begins at 4.
  std::string text = "a字😀é";
  EXPECT_EQ(LengthInUnits(text), 5);
  EXPECT_EQ(SliceUnits(text, 1, 3), "字😀");
  EXPECT_EQ(SliceUnits(text, 4), "é");
  EXPECT_EQ(SliceUnits(text, 9), "");
  // Cuts the emoji between its two surrogates. Each half survives the way to UTF-16 and back, and
  // appending the second to the first makes the whole character again.
  std::string first = SliceUnits(text, 2, 1), second = SliceUnits(text, 3, 1);
  EXPECT_EQ(ToUtf16(first), std::u16string(1, 0xD83D));
  EXPECT_EQ(ToUtf8(ToUtf16(first)), first);
  AppendUnit(first, ToUtf16(second)[0]);
  EXPECT_EQ(first, "😀");
}

TEST(Text, TakesBadBytesForReplacementCharacters) {
  // A stray follower, a cut sequence, an overlong slash, a value past the last character.
  for (std::string_view bytes : {"\x80", "\xE5\xAD", "\xC0\xAF", "\xF4\x90\x80\x80", "\xFF"}) {
    std::u16string units = ToUtf16(bytes);
    // One replacement for each bad byte, not for each sequence: E5 AD gives two.
    EXPECT_EQ(units, std::u16string(bytes.size(), 0xFFFD));
  }
}

TEST(Text, TrimsSplitsAndComparesInAnyScript) {
  EXPECT_EQ(Trim("\u3000 \t字 x\u00A0\n"), "字 x");
  EXPECT_EQ(Trim(" \u2003 "), "");
  EXPECT_TRUE(IsBlank("\u3000\r"));
  EXPECT_EQ(Split("a,,b,", ","), (std::vector<std::string>{"a", "", "b", ""}));
  EXPECT_EQ(Split("a,,b,", ",", true), (std::vector<std::string>{"a", "b"}));
  // An empty text still has one piece, the empty one.
  EXPECT_EQ(Split("", ","), std::vector<std::string>{""});
  EXPECT_EQ(Join("|", Split("a::b", "::")), "a|b");
  // Goes from left to right without overlap: the first two letters become "b" and the third is
  // left over.
  EXPECT_EQ(Replace("aaa", "aa", "b"), "ba");
  EXPECT_TRUE(EqualsIgnoringCase("ÄRGER", "ärger"));
  EXPECT_FALSE(EqualsIgnoringCase("abc", "abcd"));
  EXPECT_TRUE(EndsWithIgnoringCase("Bild.PNG", ".png"));
  EXPECT_TRUE(StartsWithIgnoringCase("Éa", "éA"));
  EXPECT_EQ(ToLower("ÀB字"), "àb字");
}

TEST(Text, PassesThroughAddresses) {
  EXPECT_EQ(EscapeUrl("a b&c=é/~#"), "a%20b%26c%3D%C3%A9%2F~%23");
  // The second argument names characters to leave as they are.
  EXPECT_EQ(EscapeUrl("/a b", "/"), "/a%20b");
  EXPECT_EQ(UnescapeUrl(EscapeUrl("100% é\n+")), "100% é\n+");
  // A percent sign without two hexadecimal digits behind it stays as text.
  EXPECT_EQ(UnescapeUrl("%zz%4%"), "%zz%4%");
  EXPECT_EQ(TryParseBool(" TRUE\n"), true);
  EXPECT_EQ(TryParseBool("yes"), std::nullopt);
}

TEST(Text, FollowsTheMarkOfAFile) {
  using namespace std::string_view_literals;
  // The same text without a mark, then marked as UTF-8, UTF-16 in both byte orders, and UTF-32.
  // The UTF-32 mark FF FE 00 00 begins like the UTF-16 mark FF FE, so the longer one must be tried
  // first. The sv suffix keeps the zero bytes inside the literals.
  for (std::string_view bytes : {"é😀"sv, "\xEF\xBB\xBFé😀"sv, "\xFF\xFE\xE9\0\x3D\xD8\0\xDE"sv,
                                 "\xFE\xFF\0\xE9\xD8\x3D\xDE\0"sv, "\xFF\xFE\0\0\xE9\0\0\0\0\xF6\x01\0"sv})
    EXPECT_EQ(DecodeText(std::string(bytes)), "é😀");
}

}  // namespace text_test
