#pragma once
#include <cstdint>
#include <string>

namespace Kestrum::Zaziv::Sampler {

// A report on the device, the display, the graphics, the features and the run, for people to read.
class SystemInfo {
 public:
  static std::string GetDetail();
  // "512 B", "1.5 KB", "3 GB".
  static std::string GetBytesReadable(int64_t bytes);
};

}  // namespace Kestrum::Zaziv::Sampler
