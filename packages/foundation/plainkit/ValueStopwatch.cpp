/*
 * Measures elapsed time as the difference of two readings of a monotonic clock.
 */
#include "foundation/plainkit/ValueStopwatch.h"

#include <chrono>

#include "engine/core/Exception.h"

namespace Plainkit {
namespace {

// steady_clock never runs backwards, so changes to the system time do not disturb a measurement.
int64_t GetTimestamp() { return std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count(); }

}  // namespace

ValueStopwatch ValueStopwatch::StartNew() {
  ValueStopwatch stopwatch;
  stopwatch._startTimestamp = GetTimestamp();
  return stopwatch;
}

int64_t ValueStopwatch::GetElapsedTicks() const {
  if (IsInvalid()) {
    throw rt::InvalidOperationException(
        "Detected invalid initialization(use 'default'), only to create from StartNew().");
  }
  // Nanoseconds to ticks, rounded down: 250 ns give 2.
  return (GetTimestamp() - _startTimestamp) / 100;
}

}  // namespace Plainkit
