#include "engine/device/Device.h"

#include "engine/core/StateReset.h"

#include <malloc.h>
#include <unistd.h>

#include <fstream>

namespace rt {

Device& Device::Get() {
  static Device device;
  return device;
}

MemoryUse GetMemoryUse() {
  if (Device::Get().memoryUse) return *Device::Get().memoryUse;
  std::ifstream file("/proc/self/statm");
  int64_t total = 0, resident = 0, shared = 0, code = 0, unused = 0, data = 0;
  file >> total >> resident >> shared >> code >> unused >> data;
  int64_t page = sysconf(_SC_PAGESIZE);
  struct mallinfo2 heap = mallinfo2();
  return {data * page, (resident - shared) * page, int64_t(heap.uordblks + heap.hblkhd)};
}

static const StateReset reset(Until::ProcessEnds, [] { Device::Get() = {}; });

}  // namespace rt
