#pragma once
#include "services/zqv/dl/DL.h"
#include "services/zqv/dl/common/ITransferTokens.h"

namespace ZQV::Impl::DL {

// Brings one file to disk, once, for a download task.
class IWebRequestDownloader : public virtual rt::IDisposable {
 public:
  RT_INTERFACE(IWebRequestDownloader)
  virtual float GetProgress() const = 0;
  // The progress at which the transfer has begun: what was on disk already. None while it has not.
  virtual std::optional<float> GetOriginProgress() const = 0;
  virtual std::exception_ptr GetException() const = 0;
  virtual bool IsDone() const = 0;
  // The task fails only when it was cancelled; other failures are its exception.
  virtual rt::Task<> Start(std::string eTag, int64_t contentLength, bool resumable,
                           rt::Ref<ITransferTokens> downloadToken) = 0;
  virtual void Stop() = 0;
};

}  // namespace ZQV::Impl::DL
