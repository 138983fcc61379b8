#pragma once
#include <compare>
#include <optional>
#include <string>
#include <string_view>

#include "engine/core/Enum.h"
#include "engine/text/TimeSpan.h"

namespace rt {

enum class DateTimeKind : uint8_t { Unspecified = 0, Utc = 1, Local = 2 };
RT_ENUM(DateTimeKind, Unspecified, Utc, Local)

// A moment on the calendar of the years 1 to 9999, in steps of 100 ns since its first day, with a mark that tells
// whether it is meant as UTC or as the device's time. Two are compared by what the clock shows, whatever their marks.
//
//   rt::DateTime::Now().ToText("yyyy_MM_dd_HH_mm_ss")
class DateTime {
 public:
  RT_RECORD(DateTime)
  constexpr DateTime() = default;
  explicit DateTime(int64_t ticks, DateTimeKind kind = DateTimeKind::Unspecified);
  DateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0, int millisecond = 0,
           DateTimeKind kind = DateTimeKind::Unspecified);
  static DateTime Now();
  static DateTime UtcNow();
  static DateTime Today() { return Now().GetDate(); }
  // 1970-01-01 00:00:00 UTC.
  static DateTime UnixEpoch();
  static DateTime FromUnixSeconds(int64_t seconds) { return UnixEpoch() + TimeSpan(seconds * TimeSpan::kSecond); }
  // Whole seconds from the epoch to this moment, the fraction dropped toward the epoch.
  int64_t ToUnixSeconds() const { return (ToUtc() - UnixEpoch()).GetTicks() / TimeSpan::kSecond; }
  int64_t ToUnixMilliseconds() const { return (ToUtc() - UnixEpoch()).GetTicks() / TimeSpan::kMillisecond; }

  int64_t GetTicks() const { return _ticks; }
  DateTimeKind GetKind() const { return _kind; }
  DateTime WithKind(DateTimeKind kind) const { return DateTime(_ticks, kind); }
  // An unmarked moment counts as the device's time here,
  DateTime ToUtc() const;
  // and as UTC here.
  DateTime ToLocal() const;

  int GetYear() const;
  int GetMonth() const;
  int GetDay() const;
  int GetDayOfWeek() const { return static_cast<int>((_ticks / TimeSpan::kDay + 1) % 7); }  // Sunday is 0
  TimeSpan GetTimeOfDay() const { return TimeSpan(_ticks % TimeSpan::kDay); }
  DateTime GetDate() const { return DateTime(_ticks - _ticks % TimeSpan::kDay, _kind); }

  // ArgumentOutOfRangeException for a result outside the calendar.
  DateTime operator+(TimeSpan span) const;
  DateTime operator-(TimeSpan span) const { return *this + -span; }
  TimeSpan operator-(const DateTime& other) const { return TimeSpan(_ticks - other._ticks); }
  bool operator==(const DateTime& other) const { return _ticks == other._ticks; }
  auto operator<=>(const DateTime& other) const { return _ticks <=> other._ticks; }

  // In English, whatever the device's language: "03/09/2008 16:05:07", or by a pattern ("yyyy-MM-dd HH:mm:ss.fff"), or
  // by one letter: s "2008-03-09T16:05:07", u "2008-03-09 16:05:07Z", r "Sun, 09 Mar 2008 16:05:07 GMT", o with
  // fraction and zone, d and D the date, t and T the time, g and G both. The fields are written as they are, never
  // converted.
  std::string ToText(std::string_view format = {}) const;

  // Exactly by a pattern or letter of ToText; FormatException or none for anything else.
  static DateTime ParseExact(std::string_view text, std::string_view format);
  static std::optional<DateTime> TryParseExact(std::string_view text, std::string_view format);

  // Any of the common forms: year first ("2008-03-09T16:05:07.5Z", "2008/3/9"), month first ("03/09/2008 4:05 PM"),
  // with the month's name ("Sun, 09 Mar 2008 16:05:07 GMT"), or a time of today. A text with a zone gives the device's
  // time, or stays UTC where `keepUtc` is set and it is marked so.
  static DateTime Parse(std::string_view text, bool keepUtc = false);
  static std::optional<DateTime> TryParse(std::string_view text, bool keepUtc = false);

  static bool IsLeapYear(int year) { return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0); }
  static int DaysInMonth(int year, int month);

 private:
  int64_t _ticks = 0;
  DateTimeKind _kind = DateTimeKind::Unspecified;
};

}  // namespace rt
