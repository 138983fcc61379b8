/*
 * Pins down how values become text and how text becomes numbers. Tables pair a format and a value
 * with the exact text expected, so a change in rounding, padding or grouping shows up as a failing
 * row. Parsing is checked from the other side, with results, refusals and the kind of exception.
 * Pseudo-random bit patterns then tie writer and reader together, and the decimal tests cover
 * digits that a double cannot hold.
 */
#include "engine/core/Enum.h"
#include "engine/core/Exception.h"
#include "engine/core/text/Decimal.h"
#include "engine/core/text/Format.h"
#include "engine/text/DateTime.h"

namespace text_test {
using namespace rt;

// Fast is 12 rather than 1, so that its name, its number and its hexadecimal form 0000000C cannot
// be mistaken for its position.
enum class Speed { Slow, Fast = 12 };
RT_ENUM(Speed, Slow, Fast)

TEST(Format, WritesValuesByTheirFormats) {
  // The type of the boxed value is part of a case: int16_t(-1) gives FFFF because the hexadecimal
  // form has the width of its type.
  struct Case {
    const char* format;
    Box value;
    const char* expected;
  };
  // Widths count characters and not bytes: "é" takes two bytes in UTF-8 and still gets three
  // spaces in a field of 4. A text longer than its field is kept whole. For the rounding rows, the
  // double nearest to 2.675 lies a little below it and gives 2.67, while 0.125 is held exactly, is
  // a true half and gives 0.13.
  const Case cases[] = {
      {"a{{{0}}}b", 5, "a{5}b"},
      {"[{0,4}]", "é", "[   é]"},
      {"[{0,-4}]", "é", "[é   ]"},
      {"[{0,2}]", "long", "[long]"},
      {"{0,7:F2}", 3.14159, "   3.14"},
      {"{0}", Box(), ""},
      {"{0}", true, "True"},
      {"{0}", u'字', "字"},
      {"{0} {0:D} {0:X}", Speed::Fast, "Fast 12 0000000C"},
      {"{0:D4}", 7, "0007"},
      {"{0:D04}", -7, "-0007"},
      {"{0:D}", INT64_MIN, "-9223372036854775808"},
      {"{0:X}", 255, "FF"},
      {"{0:x4}", uint8_t(171), "00ab"},
      {"{0:X}", int16_t(-1), "FFFF"},
      // Shortest text that reads back, for each width.
      {"{0}", 0.1f, "0.1"},
      {"{0}", double(0.1f), "0.10000000149011612"},
      {"{0}", 1.0 / 3, "0.3333333333333333"},
      {"{0}", 100000.0, "100000"},
      {"{0}", 1e15, "1E+15"},
      {"{0}", 1e7f, "1E+07"},
      {"{0}", 0.0001, "0.0001"},
      {"{0}", 1.5e-5, "1.5E-05"},
      {"{0}", -0.0, "-0"},
      {"{0}", std::nan(""), "NaN"},
      {"{0:F2}", -INFINITY, "-Infinity"},
      {"{0:G3}", 1234.5, "1.23E+03"},
      {"{0:G3}", 0.125, "0.125"},
      // The exact value decides; true halves go away from zero.
      {"{0:F2}", 2.675, "2.67"},
      {"{0:F2}", 0.125, "0.13"},
      {"{0:F0}", 2.5f, "3"},
      {"{0:F1}", 0.25f, "0.3"},
      {"{0:F0}", 0.5, "1"},
      {"{0:F2}", -0.001, "0.00"},
      {"{0:F1}", 9.96, "10.0"},
      {"{0:F3}", 1e22, "10000000000000000000000.000"},
      {"{0:F2}", 1e14, "100000000000000.00"},
      {"{0:F0}", 4057562982647903.0, "4057562982647903"},
      {"{0:F6}", 41092857245190.4921875, "41092857245190.492188"},
      {"{0:F}", 12, "12.00"},
      {"{0:N}", 1234567.891, "1,234,567.89"},
      {"{0:N0}", 999, "999"},
      {"{0:P1}", 0.1255, "12.6 %"},
      {"{0:P0}", 1, "100 %"},
      // Patterns.
      {"{0:0.###}", 1.5, "1.5"},
      {"{0:0.###}", 2.0, "2"},
      {"{0:0.###}", 0.12351, "0.124"},
      {"{0:0.###}", 0.1 + 0.2, "0.3"},
      {"{0:0.00}", -3, "-3.00"},
      {"{0:00}", 5, "05"},
      {"{0:00}", 123, "123"},
      {"{0:#}", 0, ""},
      {"{0:#.##}", 0.5, ".5"},
      {"{0:#,##0.0}", 1234567, "1,234,567.0"},
      {"{0:0,0}", 1234, "1,234"},
      {"{0:000-00}", 12345, "123-45"},
      {"{0:0.0%}", 0.256, "25.6%"},
      {"{0:0 'd'\\0}", 7, "7 d0"},
      {"{0:0;(0);none}", -5, "(5)"},
      {"{0:0;(0);none}", 0.2, "none"},
      {"{0:F1}", Decimal::Parse("2.25"), "2.3"},
      {"{0}", TimeSpan::FromSeconds(93784.5), "1.02:03:04.5000000"},
      {"{0:hh\\:mm}", TimeSpan(5, 6, 7), "05:06"},
      {"{0:yyyyMMdd_HHmmss}", DateTime(2008, 3, 9, 16, 5, 7), "20080309_160507"},
  };
  for (const Case& c : cases) EXPECT_EQ(Format(c.format, c.value), c.expected) << c.format;
}

TEST(Format, RefusesMalformedFormats) {
  // The argument is a plain 1, so the format alone is to blame: {1} asks for a second argument
  // that is not there, and {99999999999} has an index beyond 32 bits.
  for (const char* format :
       {"{", "}", "{0", "{a}", "{1}", "{-1}", "{0,}", "{0 x}", "{0:D2000}", "{0:Q}", "{99999999999}"})
    EXPECT_THROW(Format(format, 1), FormatException) << format;
  // D is for whole numbers; a real is refused and not rounded.
  EXPECT_THROW(Format("{0:D2}", 1.5), FormatException);
}

template <class T>
static std::string Shown(std::optional<T> value) {
  // Comparing texts tells apart what == cannot: -0.0 equals 0.0, and NaN does not even equal
  // itself.
  return value ? ToText(*value) : "none";
}

TEST(Number, IsReadAsLenientlyAsAsked) {
  EXPECT_EQ(TryParse<int>(" -12\t"), -12);
  EXPECT_EQ(TryParse<int>("+7"), 7);
  EXPECT_EQ(TryParse<int>("1,5"), std::nullopt);
  // With kReal a comma is a group sign and is skipped, even before a group of one digit, so this
  // is 15 and not one and a half.
  EXPECT_EQ(TryParse<int>("1,5", kReal), 15);
  // What counts is the value, not the spelling: 1.20e1 is exactly 12 and fits an int, while 1.5
  // leaves a fraction and gives nothing.
  EXPECT_EQ(TryParse<int>("1.20e1", kReal), 12);
  EXPECT_EQ(TryParse<int>("1.5", kReal), std::nullopt);
  // Flags of 0 take away the leave for surrounding spaces that the default gives.
  EXPECT_EQ(TryParse<int>("12", 0), 12);
  EXPECT_EQ(TryParse<int>(" 12", 0), std::nullopt);
  for (const char* text : {"", " ", "-", "+-1", "1 2", "0x1", "1e", "--1", "."})
    EXPECT_EQ(Shown(TryParse<double>(text)), "none") << text;
  EXPECT_EQ(TryParse<double>("1,234.5e-1"), 123.45);
  EXPECT_EQ(TryParse<double>(".5"), 0.5);
  EXPECT_EQ(TryParse<double>("5."), 5);
  EXPECT_EQ(Shown(TryParse<double>("-0")), "-0");
  // A real out of range is no failure: it becomes infinity or zero, even when the exponent itself
  // would not fit an int.
  EXPECT_EQ(Shown(TryParse<double>("-1e999")), "-Infinity");
  EXPECT_EQ(Shown(TryParse<float>("1e-999999999999")), "0");
  EXPECT_EQ(Shown(TryParse<float>("nan")), "NaN");

  // Parse tells two failures apart: a well-formed number outside the type's range overflows, while
  // text that is no number is a format error. "-0" fits an unsigned type because its value is 0.
  EXPECT_EQ(Parse<uint64_t>("18446744073709551615"), UINT64_MAX);
  EXPECT_EQ(Parse<int8_t>("-128"), -128);
  EXPECT_EQ(Parse<uint8_t>("-0"), 0);
  EXPECT_THROW(Parse<int8_t>("128"), OverflowException);
  EXPECT_THROW(Parse<uint32_t>("-1"), OverflowException);
  EXPECT_THROW(Parse<int64_t>("99999999999999999999999"), OverflowException);
  EXPECT_THROW(Parse<int>("abc"), FormatException);
}

TEST(Number, TextOfARealReadsBackToTheSame) {
  // A fixed seed gives the same 20000 values on each run, so a failure can be repeated. It must
  // not be 0, since shifts and xors would then yield 0 for good.
  uint64_t state = 88172645463325252;
  for (int i = 0; i < 20000; ++i) {
    state ^= state << 13, state ^= state >> 7, state ^= state << 17;
    // Taking the bits as they are reaches very large, very small and subnormal values, which a
    // random range would hardly meet.
    double value = std::bit_cast<double>(state);
    float small = std::bit_cast<float>(static_cast<uint32_t>(state));
    if (std::isfinite(value)) ASSERT_EQ(Parse<double>(ToText(value)), value);
    if (std::isfinite(small)) ASSERT_EQ(Parse<float>(ToText(small)), small);
  }
}

TEST(Decimal, KeepsWhatADoubleLoses) {
  EXPECT_EQ(Decimal::Parse("0.1"), Decimal(0.1));
  // The double sum is written as 0.30000000000000004; the conversion to Decimal rounds that last
  // noise away.
  EXPECT_EQ(Decimal(0.1 + 0.2).ToText(), "0.3");
  EXPECT_EQ(Decimal(1.1f).ToText(), "1.1");
  // These 28 digits are far more than the 17 or so that a double can keep.
  EXPECT_EQ(Decimal::Parse("-1234567890123456789012345.678").ToText(), "-1234567890123456789012345.678");
  EXPECT_EQ(Decimal(INT64_MIN).ToText(), "-9223372036854775808");
  EXPECT_EQ(Decimal(0.1).ToDouble(), 0.1);
  EXPECT_EQ(Decimal::Parse("1.50"), Decimal::Parse("1.5"));
  // The list ascends, so comparing two indexes gives the expected order of each pair, equality
  // included. 9 before 10 would fail if texts were compared.
  const char* ordered[] = {"-100", "-99.5", "-0.01", "0", "0.002", "0.01", "9", "10", "10.5"};
  for (size_t i = 0; i < std::size(ordered); ++i)
    for (size_t k = 0; k < std::size(ordered); ++k)
      EXPECT_EQ(Decimal::Parse(ordered[i]) <=> Decimal::Parse(ordered[k]), i <=> k) << ordered[i] << " " << ordered[k];
  EXPECT_THROW(Decimal::Parse("1e29"), OverflowException);
  EXPECT_THROW(Decimal(std::nan("")), OverflowException);
}

}  // namespace text_test
