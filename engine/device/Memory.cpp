#include "engine/device/Memory.h"

#include <malloc.h>
#include <unistd.h>

#include <fstream>

namespace rt {

MemoryUse MemoryUse::Measure() {
  int64_t size = 0, residentPages = 0;
  std::ifstream("/proc/self/statm") >> size >> residentPages;
  const auto heap = mallinfo2();
  return {residentPages * sysconf(_SC_PAGESIZE), int64_t(heap.arena + heap.hblkhd),
          int64_t(heap.uordblks + heap.hblkhd)};
}

}  // namespace rt
