/*
 * Converts date-times to counts since the Unix epoch and back, in seconds or milliseconds. The
 * text versions only parse or print and leave the rest to the numeric ones, so both share the same
 * range checks.
 */
#include "foundation/plainkit/TimeUtil.h"

#include "engine/core/Exception.h"
#include "engine/core/text/Number.h"

namespace Plainkit {

// The cast keeps the low 32 bits: one second before the epoch, -1, becomes 4294967295.
uint32_t TimeUtil::ToTimeStamp(const rt::DateTime& dt) { return static_cast<uint32_t>(dt.ToUnixSeconds()); }
uint64_t TimeUtil::ToTimeStampMill(const rt::DateTime& dt) { return static_cast<uint64_t>(dt.ToUnixMilliseconds()); }

rt::DateTime TimeUtil::FromTimeStamp(uint32_t timeStamp) { return rt::DateTime::FromUnixSeconds(timeStamp).ToLocal(); }
rt::DateTime TimeUtil::FromTimeStampMill(uint64_t timeStamp) {
  constexpr uint64_t kMost = std::numeric_limits<int64_t>::max() / rt::TimeSpan::kMillisecond;
  // Must come before the multiplication, whose signed product would otherwise overflow.
  if (timeStamp > kMost) throw rt::ArgumentOutOfRangeException("timeStamp");
  rt::TimeSpan sinceEpoch(static_cast<int64_t>(timeStamp) * rt::TimeSpan::kMillisecond);
  return (rt::DateTime::UnixEpoch() + sinceEpoch).ToLocal();
}

std::string TimeUtil::TimeStampToString(const rt::DateTime& dt) { return std::to_string(ToTimeStamp(dt)); }
std::string TimeUtil::TimeStampToStringMill(const rt::DateTime& dt) { return std::to_string(ToTimeStampMill(dt)); }
rt::DateTime TimeUtil::TimeStampFromString(std::string_view timeStamp) {
  return FromTimeStamp(rt::Parse<uint32_t>(timeStamp));
}
rt::DateTime TimeUtil::TimeStampFromStringMill(std::string_view timeStamp) {
  return FromTimeStampMill(rt::Parse<uint64_t>(timeStamp));
}

}  // namespace Plainkit
