#pragma once
#include "services/zqv/dl/common/ITransferTokens.h"

namespace ZQV::Impl::DL {

// Ends a download: when somebody cancels it, when the app does, or when nothing has arrived for too long. Whoever
// receives something restarts that time. It is made, cancelled and disposed on the main thread.
class DownloadTokens : public rt::Object, public ITransferTokens {
  RT_LOCAL_OBJECT(DownloadTokens, ITransferTokens)
  // The time in milliseconds.
  DownloadTokens(rt::CancelToken parentToken, int requestTimeout);
  explicit DownloadTokens(int requestTimeout) : DownloadTokens({}, requestTimeout) {}
  DownloadTokens();

  rt::CancelToken GetOperatorToken() const override { return _operatorToken; }
  // Returns the token that everything cancels, the time-out too.
  rt::CancelToken GetToken() const { return _timeoutToken; }
  rt::CancelToken GetTimeoutToken() const override { return _timeoutToken; }
  int GetRequestTimeout() const override { return _requestTimeout; }
  void ResetTimeout(int milliseconds = -1) override;
  void Cancel() override;
  void Dispose() override;
  void ThrowIfCancellationRequested() const override;
  // One that ends with this one and may also end alone.
  rt::Ref<DownloadTokens> GetChild();

 private:
  const int _requestTimeout;
  const rt::Ref<rt::CancelSource> _operatorTokenSrc;
  const rt::CancelToken _operatorToken;
  const rt::Ref<rt::CancelSource> _timeoutTokenSrc;
  const rt::CancelToken _timeoutToken;
  std::atomic<bool> _disposed = false;
};

}  // namespace ZQV::Impl::DL
