/*
 * Makes time spans from fractional amounts and writes them as text. Both directions work on the
 * whole count of ticks, and ToText takes it apart once for the standard form and for patterns
 * alike.
 */
#include "engine/text/TimeSpan.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/text/DatePattern.h"

namespace rt {

TimeSpan TimeSpan::From(double amount, int64_t unit) {
  double ticks = std::round(amount * static_cast<double>(unit));
  // Must come before the range check, since comparisons with NaN are false.
  if (std::isnan(ticks)) throw ArgumentException("a time span cannot be made of NaN");
  // 2^63 is the first double beyond int64_t, and casting it would be undefined.
  if (std::abs(ticks) >= 0x1p63) throw OverflowException("the time span is too long");
  return TimeSpan(static_cast<int64_t>(ticks));
}

std::string TimeSpan::ToText(std::string_view format) const {
  // Negating as unsigned also works for the smallest int64_t, which has no positive counterpart.
  uint64_t ticks = _ticks < 0 ? 0 - static_cast<uint64_t>(_ticks) : _ticks;
  int days = static_cast<int>(ticks / kDay), hours = ticks / kHour % 24, minutes = ticks / kMinute % 60,
      seconds = ticks / kSecond % 60, fraction = ticks % kSecond;
  if (format.empty() || format == "c") {
    std::string text = _ticks < 0 ? "-" : "";
    if (days) text += std::to_string(days) + ".";
    text += fmt::format("{:02}:{:02}:{:02}", hours, minutes, seconds);
    return fraction ? text + fmt::format(".{:07}", fraction) : text;
  }
  std::string text;
  DatePattern pattern(format);
  while (auto token = pattern.Next()) {
    switch (token->letter) {
      case 'd':
        text += fmt::format("{:0{}}", days, token->count);
        break;
      case 'h':
        text += fmt::format("{:0{}}", hours, token->count);
        break;
      case 'm':
        text += fmt::format("{:0{}}", minutes, token->count);
        break;
      case 's':
        text += fmt::format("{:0{}}", seconds, token->count);
        break;
      case 'f':
        // Pads to seven digits before cutting, so 7 ms is "0070000" and "fff" gives "007"; further
        // digits are dropped, not rounded.
        text += fmt::format("{:07}", fraction).substr(0, token->count);
        break;
      case 0:
        text += token->text;
        break;
      default:
        throw FormatException("a time span has no \"" + std::string(token->count, token->letter) + "\"");
    }
  }
  return text;
}

RT_CLASS(TimeSpan, RT_FIELD(_ticks).Hidden());

}  // namespace rt
