#pragma once
#include <string>

namespace Kestrum::Nimbo::Caching {

// Asks servers whether copies are still current, one at a time, and deletes those that are not. A check that fails
// deletes nothing and is not repeated.
class RemoteChecksumJobRunner {
 public:
  // The check starts after that many seconds of scaled time.
  static void Add(std::string url, std::string checksum, std::string filePath, float delay);
  // Drops the checks that have not started.
  static void ClearEverything();
};

bool IsOffline();

}  // namespace Kestrum::Nimbo::Caching
