#pragma once
#include <chrono>

#include "engine/core/Exception.h"
#include "engine/text/TimeSpan.h"

namespace Plainkit {

// Measures real time from StartNew() on; a plain value of eight bytes.
class ValueStopwatch {
 public:
  static ValueStopwatch StartNew() {
    ValueStopwatch stopwatch;
    stopwatch._startTimestamp = GetTimestamp();
    return stopwatch;
  }
  // Made by default, not by StartNew(); reading the time then throws InvalidOperationException.
  bool IsInvalid() const { return _startTimestamp == 0; }
  // Ticks of 100 ns.
  int64_t GetElapsedTicks() const {
    if (IsInvalid()) {
      throw rt::InvalidOperationException(
          "Detected invalid initialization(use 'default'), only to create from StartNew().");
    }
    return (GetTimestamp() - _startTimestamp) / 100;
  }
  rt::TimeSpan GetElapsed() const { return rt::TimeSpan(GetElapsedTicks()); }

 private:
  static int64_t GetTimestamp() {
    return std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count();
  }

  int64_t _startTimestamp = 0;  // nanoseconds
};

}  // namespace Plainkit
