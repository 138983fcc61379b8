#pragma once
#include <string>
#include <vector>

#include "engine/core/Object.h"

namespace Kestrum::Zaziv {

// What the host app tells of itself, once, at start-up.
class AppConfig : public rt::Object {
  RT_OBJECT(AppConfig)
  std::string versionName;
  int versionCode = 0;
  std::string packageName;
  std::string channel;
  int ram = 2048;  // MB
  float cpuMaxFreqKHz = 0;
  int64_t appFirstStartTime = 0;
  int64_t appStartTime = 0;
  bool isDebug = false;
  bool isDebugApp = false;
  int availableProcessors = 0;
  std::vector<std::string> cpuArchitecture;
  std::string abi;
  int cpuCoreNumber = 0;
  std::string deviceModel;
  int64_t lastPackTime = -1;
  std::string productId;
  bool isInternationalApp = false;
  std::string country;
  bool isDomesticChannelInternationalApp = false;
  std::string language;
  bool needLimitMemoryUsage = false;

  // Takes what the text has in the right form, and tells whether the text could be read.
  bool Parse(const std::string& json);
  void Dump() {}
};

}  // namespace Kestrum::Zaziv
