#pragma once
#include "engine/tasks/CancelToken.h"
#include "services/zqv/dl/DL.h"

namespace ZQV::Impl::DL {

// Small files into memory, and the sizes of files. None of these throws, except for a token that is cancelled already.
class HttpDownloader {
 public:
  using Bytes = ::ZQV::DL::Bytes;

  // These two block the calling thread.
  static std::optional<Bytes> Get(const std::string& url);
  // -1 when it is unknown.
  static int64_t HeadSize(const std::string& url);

  static rt::Task<std::optional<Bytes>> GetAsync(std::string url, rt::CancelToken token = {});
  // 0 when it is unknown, also after DL::defaultRequestTimeout without an answer.
  static rt::Task<int64_t> HeadSizeAsync(std::string url, rt::CancelToken token = {});
};

}  // namespace ZQV::Impl::DL
