#pragma once
#include "engine/tasks/CancelToken.h"
#include "services-2d/download/DL.h"

namespace Kestrum::DownLoad::Default {

// Small files into memory, and the sizes of files. A server may be silent for DL::defaultRequestTimeout.
class HttpDownloader {
 public:
  // Blocks until the body is there. Returns none for any failure.
  static std::optional<DL::Bytes> Get(const std::string& url);
  // Blocks until the size is known. Returns -1 for any failure.
  static int64_t HeadSize(const std::string& url);

  // These give none for any failure, and when they are cancelled.
  static rt::Task<std::optional<DL::Bytes>> GetAsync(std::string url);
  static rt::Task<std::optional<DL::Bytes>> GetAsync(std::string url, rt::CancelToken token);
  // Gives 0 for the status of a failure and when no size is stated. Without an answer the task fails.
  static rt::Task<int64_t> HeadSizeAsync(std::string url, rt::CancelToken token = {});
};

}  // namespace Kestrum::DownLoad::Default
