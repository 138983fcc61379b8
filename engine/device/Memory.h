#pragma once
#include <cstdint>

namespace rt {

// The process's memory, in bytes.
struct MemoryUse {
  static MemoryUse Measure();
  int64_t reserved = 0;   // all that lies in the device's memory
  int64_t allocated = 0;  // that the heap has taken from the system
  int64_t inUse = 0;      // of the heap
};

}  // namespace rt
