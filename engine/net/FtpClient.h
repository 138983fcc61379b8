#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "engine/core/Delegate.h"

namespace rt {

// Asks a server for files by addresses of "ftp://" or "ftps://". Each call sleeps until it is done, so it is for worker
// threads. Failures are SocketExceptions.
struct FtpClient {
  std::string userName, password;

  // The names in the folder, as the server writes them.
  std::vector<std::string> GetNames(const std::string& url) const;
  int64_t GetSize(const std::string& url) const;
  // The file is replaced when all has arrived. `onProgress` gets the bytes that have.
  void Download(const std::string& url, const std::string& path, const Action<int64_t>& onProgress) const;
};

}  // namespace rt
