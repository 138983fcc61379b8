#pragma once
#include "engine/core/text/Number.h"
#include "engine/text/DateTime.h"

namespace Kestrum::Framework::Utilities {

// Whole seconds since 1970-01-01, counted on the clock that a date-time shows: nothing is converted between the
// device's time and UTC. Earlier moments wrap around.
class TimeUtilities {
 public:
  static uint32_t GetUtcNowTimeStamp() { return ToTimeStamp(rt::DateTime::UtcNow()); }
  static uint32_t GetTimeStamp() { return ToTimeStamp(rt::DateTime::Now()); }

  static uint32_t ToTimeStamp(const rt::DateTime& time) {
    return static_cast<uint32_t>(time.WithKind(rt::DateTimeKind::Utc).ToUnixSeconds());
  }
  static rt::DateTime FromTimeStamp(uint32_t seconds) {
    return rt::DateTime::FromUnixSeconds(seconds).WithKind(rt::DateTimeKind::Unspecified);
  }

  static std::string TimeStampToString(const rt::DateTime& time) { return std::to_string(ToTimeStamp(time)); }
  // Throws FormatException for what is no number, and OverflowException for one that does not fit.
  static rt::DateTime TimeStampFromString(std::string_view text) { return FromTimeStamp(rt::Parse<uint32_t>(text)); }
};

}  // namespace Kestrum::Framework::Utilities
