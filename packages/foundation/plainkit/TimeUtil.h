#pragma once
#include "engine/core/Exception.h"
#include "engine/core/text/Number.h"
#include "engine/text/DateTime.h"

namespace Plainkit {

// Moments as counts since 1970-01-01 00:00:00 UTC, as numbers or as decimal text. Moments before it wrap around. An
// unmarked date-time counts as the device's time; what comes back is the device's time.
class TimeUtil {
 public:
  // Whole seconds and whole milliseconds.
  static uint32_t ToTimeStamp(const rt::DateTime& dt) { return static_cast<uint32_t>(dt.ToUnixSeconds()); }
  static uint64_t ToTimeStampMill(const rt::DateTime& dt) { return static_cast<uint64_t>(dt.ToUnixMilliseconds()); }
  static rt::DateTime FromTimeStamp(uint32_t timeStamp) { return rt::DateTime::FromUnixSeconds(timeStamp).ToLocal(); }
  // ArgumentOutOfRangeException behind the year 9999.
  static rt::DateTime FromTimeStampMill(uint64_t timeStamp) {
    constexpr uint64_t kMost = std::numeric_limits<int64_t>::max() / rt::TimeSpan::kMillisecond;
    if (timeStamp > kMost) throw rt::ArgumentOutOfRangeException("timeStamp");
    rt::TimeSpan sinceEpoch(static_cast<int64_t>(timeStamp) * rt::TimeSpan::kMillisecond);
    return (rt::DateTime::UnixEpoch() + sinceEpoch).ToLocal();
  }

  static std::string TimeStampToString(const rt::DateTime& dt) { return std::to_string(ToTimeStamp(dt)); }
  static std::string TimeStampToStringMill(const rt::DateTime& dt) { return std::to_string(ToTimeStampMill(dt)); }
  // FormatException for what is no number, OverflowException for one that is too large.
  static rt::DateTime TimeStampFromString(std::string_view timeStamp) {
    return FromTimeStamp(rt::Parse<uint32_t>(timeStamp));
  }
  static rt::DateTime TimeStampFromStringMill(std::string_view timeStamp) {
    return FromTimeStampMill(rt::Parse<uint64_t>(timeStamp));
  }
};

}  // namespace Plainkit
