/*
 * Checks how dates are written, read, computed and moved between device time and UTC, and how time
 * spans show their parts. Results that depend on the device's zone are pinned by a Zone object,
 * which changes the TZ variable of the whole process for as long as it lives.
 */
#include "engine/core/Exception.h"
#include "engine/text/DateTime.h"

namespace text_test {
using namespace rt;

// The device stands in another time zone while it lives.
struct Zone {
  explicit Zone(const char* name) {
    setenv("TZ", name, 1);
    // The C library takes over a changed TZ for certain only after tzset.
    tzset();
  }
  ~Zone() {
    // Removes the variable instead of restoring an earlier value, so Zone objects must not be
    // nested.
    unsetenv("TZ");
    tzset();
  }
};

TEST(DateTime, IsWrittenByPattern) {
  Zone zone("Asia/Kolkata");
  DateTime date(2008, 3, 9, 16, 5, 7, 30);
  // A lone letter such as "s" or "o" names a whole format; the % in "%d" makes it a pattern of one
  // letter. "fff" keeps the zeros of 030, "FFF" drops the last one.
  const std::pair<const char*, const char*> cases[] = {
      {"", "03/09/2008 16:05:07"},
      {"yyyy_MM_dd_HH_mm_ss", "2008_03_09_16_05_07"},
      {"yyyy-MM-dd HH:mm:ss.fff", "2008-03-09 16:05:07.030"},
      {"yyyyMMddHHmmssfff", "20080309160507030"},
      {"yy-M-d h:m:s t", "08-3-9 4:5:7 P"},
      {"dddd, d MMMM 'at' hh tt", "Sunday, 9 March at 04 PM"},
      {"s", "2008-03-09T16:05:07"},
      {"u", "2008-03-09 16:05:07Z"},
      {"r", "Sun, 09 Mar 2008 16:05:07 GMT"},
      {"ss.FFF", "07.03"},
      {"o", "2008-03-09T16:05:07.0300000"},
      {"%d", "9"},
      {"\\d\\dz", "dd+05"},
  };
  for (auto [format, expected] : cases) EXPECT_EQ(date.ToText(format), expected) << format;
  // The kind decides the ending: an offset for local time, Z for UTC, and nothing for the
  // unspecified date in the table.
  EXPECT_EQ(date.WithKind(DateTimeKind::Local).ToText("o"), "2008-03-09T16:05:07.0300000+05:30");
  EXPECT_EQ(date.WithKind(DateTimeKind::Utc).ToText("%K"), "Z");
  EXPECT_THROW(date.ToText("yyyy 'x"), FormatException);
  EXPECT_THROW(date.ToText("q"), FormatException);
}

TEST(DateTime, KnowsTheCalendar) {
  EXPECT_EQ(DateTime().ToText("s"), "0001-01-01T00:00:00");
  DateTime last(9999, 12, 31, 23, 59, 59, 999);
  EXPECT_EQ(last.ToText("yyyy-MM-dd"), "9999-12-31");
  EXPECT_THROW(last + TimeSpan::FromSeconds(1), ArgumentOutOfRangeException);
  // One tick before the first moment is already out of range.
  EXPECT_THROW(DateTime() - TimeSpan(1), ArgumentOutOfRangeException);
  EXPECT_THROW(DateTime(2023, 2, 29), ArgumentOutOfRangeException);
  EXPECT_EQ((DateTime(2024, 2, 28) + TimeSpan::FromDays(1)).GetDay(), 29);
  // Days count from Sunday as 0, so 4 is a Thursday.
  EXPECT_EQ(DateTime(2024, 2, 29).GetDayOfWeek(), 4);
  EXPECT_EQ(DateTime::UnixEpoch().GetTicks(), 621355968000000000);
}

TEST(DateTime, ConvertsBetweenDeviceTimeAndUtc) {
  {
    Zone zone("Asia/Shanghai");
    // A date without a kind counts as device time, here eight hours ahead of UTC.
    EXPECT_EQ(DateTime(1970, 1, 1, 8).ToUnixSeconds(), 0);
    EXPECT_EQ(DateTime::FromUnixSeconds(0).ToLocal(), DateTime(1970, 1, 1, 8));
    // The fraction is cut toward zero: -1.5 becomes -1, not -2.
    EXPECT_EQ((DateTime::UnixEpoch() - TimeSpan::FromSeconds(1.5)).ToUnixSeconds(), -1);
    // Eight hours earlier would lie before year 1, so the first moment stays as it is.
    EXPECT_EQ(DateTime().ToUtc(), DateTime());
    EXPECT_LT(std::abs(DateTime::Now().ToUnixSeconds() - std::time(nullptr)), 2);
    EXPECT_EQ(DateTime::Now().GetKind(), DateTimeKind::Local);
  }
  // Through a year with a spring and an autumn change, each half hour of UTC comes back.
  Zone zone("America/New_York");
  DateTime utc(2024, 1, 1, 0, 0, 0, 0, DateTimeKind::Utc);
  int ambiguous = 0;
  for (int i = 0; i < 366 * 48; ++i, utc = utc + TimeSpan(0, 30, 0)) ambiguous += utc.ToLocal().ToUtc() != utc;
  // When clocks go back, the local times 1:00 and 1:30 occur twice. ToUtc can return only one
  // moment for each, so two of those four half hours do not come back. The hour skipped in spring
  // causes no such loss.
  EXPECT_EQ(ambiguous, 2);
}

TEST(DateTime, IsReadExactlyByPattern) {
  EXPECT_EQ(DateTime::ParseExact("2008_03_09_16_05_07", "yyyy_MM_dd_HH_mm_ss"), DateTime(2008, 3, 9, 16, 5, 7));
  EXPECT_EQ(DateTime::ParseExact("20080309160507", "yyyyMMddHHmmss"), DateTime(2008, 3, 9, 16, 5, 7));
  EXPECT_EQ(DateTime::ParseExact("9 Mar 2008 4:05 PM", "d MMM yyyy h:mm tt"), DateTime(2008, 3, 9, 16, 5));
  for (const char* format : {"s", "u", "r", "yyyy-MM-ddTHH:mm:ss.fffffff", "dddd, dd MMMM yyyy HH:mm:ss"}) {
    // Has no fraction of a second, because most of these formats would lose it.
    DateTime date(1999, 12, 31, 23, 59, 58);
    EXPECT_EQ(DateTime::ParseExact(date.ToText(format), format), date) << format;
  }
  // Wrong in turn: too few digits, a trailing blank, a day not in the calendar, no text, month 13,
  // hour 25, and 13 on a twelve-hour clock.
  const std::pair<const char*, const char*> bad[] = {{"2008-3-09", "yyyy-MM-dd"},
                                                     {"2008-03-09 ", "yyyy-MM-dd"},
                                                     {"2008-02-30", "yyyy-MM-dd"},
                                                     {"", "yyyy"},
                                                     {"2008-13-01", "yyyy-MM-dd"},
                                                     {"25:00", "HH:mm"},
                                                     {"13 PM", "h tt"}};
  for (auto [text, format] : bad) EXPECT_THROW(DateTime::ParseExact(text, format), FormatException) << text;
}

TEST(DateTime, IsReadInAnyCommonForm) {
  Zone zone("Asia/Shanghai");
  DateTime noon(2008, 3, 9, 16, 5, 7);
  // Texts with a zone are converted to device time: 08:05:07 UTC and 03:05:07 at -0500 are both
  // 16:05:07 in Shanghai.
  for (const char* text : {"2008-03-09T16:05:07", "2008/3/9 16:05:07", "03/09/2008 16:05:07", "3/9/2008 4:05:07 PM",
                           "2008-03-09T08:05:07Z", "Sun, 09 Mar 2008 08:05:07 GMT", "2008-03-09T16:05:07.000+08:00",
                           "9 March 2008 16:05:07", " Mar 9, 2008 16:05:07 ", "2008-03-09 03:05:07 -0500"})
    EXPECT_EQ(DateTime::TryParse(text), noon) << text;
  EXPECT_EQ(DateTime::Parse("2008-03-09"), DateTime(2008, 3, 9));
  EXPECT_EQ(DateTime::Parse("12:30"), DateTime::Today() + TimeSpan(12, 30, 0));
  // With true the result stays in UTC instead of becoming device time.
  EXPECT_EQ(DateTime::Parse("2008-03-09T16:05:07Z", true).GetKind(), DateTimeKind::Utc);
  EXPECT_EQ(DateTime::Parse("2008-03-09T16:05:07").GetKind(), DateTimeKind::Unspecified);
  // Only "2008-03-09T", with nothing behind the T, is expected to be read; the others must give no
  // value.
  for (const char* text : {"", "x", "2008-02-30", "12", "1:2:3:4", "2008-03-09T", "1/2/3/4", "24:00",
                           "2008-03-09 10:00 +99:00", "99999999-1-1"})
    EXPECT_EQ(DateTime::TryParse(text).has_value(), std::string(text) == "2008-03-09T") << text;
}

TEST(TimeSpan, HasPartsAndText) {
  // One day, 2 h, 3 min and 4.005 s, negative. The text has one sign in front, while each part
  // carries its own, as C++ remainders keep the sign of the dividend.
  TimeSpan span = TimeSpan::FromMilliseconds(-93784005);
  EXPECT_EQ(span.ToText(), "-1.02:03:04.0050000");
  EXPECT_EQ(span.GetHours(), -2);
  EXPECT_EQ(span.GetTotalMilliseconds(), -93784005);
  EXPECT_EQ(TimeSpan(1, 2, 3).ToText(), "01:02:03");
  EXPECT_THROW(TimeSpan::FromDays(1e20), OverflowException);
  EXPECT_THROW(TimeSpan::FromDays(std::nan("")), ArgumentException);
}

}  // namespace text_test
