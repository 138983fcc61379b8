#pragma once
#include <string>

namespace rt {
class WebRequest;
}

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

// A network that wants a login answers every address with its page. It does not tell about the file.
bool IsPageInPlaceOfFile(const rt::WebRequest& request, const std::string& filePath);
bool IsOffline();

}  // namespace Kestrum::Nimbo::Caching
