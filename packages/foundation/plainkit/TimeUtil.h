#pragma once
#include "engine/text/DateTime.h"

namespace Plainkit {

// Moments as counts since 1970-01-01 00:00:00 UTC, as numbers or as decimal text. Moments before it wrap around. An
// unmarked date-time counts as the device's time; what comes back is the device's time.
class TimeUtil {
 public:
  static uint32_t ToTimeStamp(const rt::DateTime& dt);      // whole seconds
  static uint64_t ToTimeStampMill(const rt::DateTime& dt);  // whole milliseconds
  static rt::DateTime FromTimeStamp(uint32_t timeStamp);
  // ArgumentOutOfRangeException behind the year 9999.
  static rt::DateTime FromTimeStampMill(uint64_t timeStamp);

  static std::string TimeStampToString(const rt::DateTime& dt);
  static std::string TimeStampToStringMill(const rt::DateTime& dt);
  // FormatException for what is no number, OverflowException for one that is too large.
  static rt::DateTime TimeStampFromString(std::string_view timeStamp);
  static rt::DateTime TimeStampFromStringMill(std::string_view timeStamp);
};

}  // namespace Plainkit
