#pragma once
#include "engine/text/TimeSpan.h"

namespace Plainkit {

// Measures real time from StartNew() on; a plain value of eight bytes.
class ValueStopwatch {
 public:
  static ValueStopwatch StartNew();
  // Made by default, not by StartNew(); reading the time then throws InvalidOperationException.
  bool IsInvalid() const { return _startTimestamp == 0; }
  int64_t GetElapsedTicks() const;  // of 100 ns
  rt::TimeSpan GetElapsed() const { return rt::TimeSpan(GetElapsedTicks()); }

 private:
  int64_t _startTimestamp = 0;  // nanoseconds
};

}  // namespace Plainkit
