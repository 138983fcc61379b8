#pragma once
#include <compare>
#include <string>

#include "engine/core/Type.h"

namespace rt {

// A length of time in steps of 100 ns.
class TimeSpan {
 public:
  RT_RECORD(TimeSpan)
  static constexpr int64_t kMicrosecond = 10, kMillisecond = 10'000, kSecond = 10'000'000, kMinute = 60 * kSecond,
                           kHour = 60 * kMinute, kDay = 24 * kHour;

  constexpr TimeSpan() = default;
  explicit constexpr TimeSpan(int64_t ticks) : _ticks(ticks) {}
  constexpr TimeSpan(int hours, int minutes, int seconds)
      : _ticks(hours * kHour + minutes * kMinute + seconds * kSecond) {}
  // To the nearest step. OverflowException for what does not fit, ArgumentException for no number.
  static TimeSpan FromDays(double days) { return From(days, kDay); }
  static TimeSpan FromMinutes(double minutes) { return From(minutes, kMinute); }
  static TimeSpan FromSeconds(double seconds) { return From(seconds, kSecond); }
  static TimeSpan FromMilliseconds(double milliseconds) { return From(milliseconds, kMillisecond); }

  constexpr int64_t GetTicks() const { return _ticks; }
  // The parts of "3.04:05:06.007"; all negative for a negative span.
  constexpr int GetHours() const { return static_cast<int>(_ticks / kHour % 24); }
  constexpr int GetMinutes() const { return static_cast<int>(_ticks / kMinute % 60); }
  constexpr int GetSeconds() const { return static_cast<int>(_ticks / kSecond % 60); }
  constexpr int GetMilliseconds() const { return static_cast<int>(_ticks / kMillisecond % 1000); }
  constexpr double GetTotalSeconds() const { return static_cast<double>(_ticks) / kSecond; }
  constexpr double GetTotalMilliseconds() const { return static_cast<double>(_ticks) / kMillisecond; }

  constexpr auto operator<=>(const TimeSpan&) const = default;
  constexpr TimeSpan operator+(TimeSpan other) const { return TimeSpan(_ticks + other._ticks); }
  constexpr TimeSpan operator-(TimeSpan other) const { return TimeSpan(_ticks - other._ticks); }
  constexpr TimeSpan operator-() const { return TimeSpan(-_ticks); }

  // "04:05:06", "3.04:05:06.0070000"; or by a pattern of d, h, m, s, f with quoted or escaped text between.
  std::string ToText(std::string_view format = {}) const;

 private:
  static TimeSpan From(double amount, int64_t unit);
  int64_t _ticks = 0;
};

}  // namespace rt
