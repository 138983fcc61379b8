#pragma once
#include "services/zqv/dl/common/ITransferTokens.h"

namespace Kestrum::DownLoad::Default {

// Ends a download: when its owner cancels it, when all are cancelled, or when nothing has arrived for too long. That
// time does not run until it is first reset, and the two tokens are cancelled apart from each other.
class DownloadTokens : public rt::Object, public ::ZQV::Impl::DL::ITransferTokens {
  RT_LOCAL_OBJECT(DownloadTokens, ::ZQV::Impl::DL::ITransferTokens)
  // The time is in milliseconds. Without a source it makes one.
  DownloadTokens(rt::Ref<rt::CancelSource> operatorTokenSrc, int requestTimeout);
  explicit DownloadTokens(int requestTimeout) : DownloadTokens(nullptr, requestTimeout) {}
  // Takes DL::defaultRequestTimeout.
  DownloadTokens();
  ~DownloadTokens() override { _masterLink.Unregister(); }

  // Cancels every set that has been made until now.
  static void CancelAll();

  rt::CancelToken GetOperatorToken() const override { return _operatorToken; }
  rt::CancelToken GetTimeoutToken() const override { return _timeoutToken; }
  int GetRequestTimeout() const override { return _requestTimeout; }
  // Tells a cancellation by the owner from a time-out, by the token that it carries.
  bool IsActivelyCancelled(const rt::CancelToken& token) const { return token == _operatorToken; }

  // Starts the time-out anew from now; a negative number stands for the set's own time. Throws once it is disposed.
  void ResetRequestTimeout(int milliseconds = -1);
  void Cancel() override;
  // Cancels nothing.
  void Dispose() override;
  void ThrowIfCancellationRequested() const override;
  // Makes a set that is cancelled with this one and may also end alone.
  rt::Ref<DownloadTokens> GetChild();

 private:
  // News of a transfer may come after its end.
  void ResetTimeout(int milliseconds) override {
    if (!_disposed) ResetRequestTimeout(milliseconds);
  }

  const int _requestTimeout;
  const rt::Ref<rt::CancelSource> _operatorTokenSrc;
  const rt::Ref<rt::CancelSource> _timeoutTokenSrc = rt::New<rt::CancelSource>();
  const rt::CancelToken _operatorToken = _operatorTokenSrc->GetToken();
  const rt::CancelToken _timeoutToken = _timeoutTokenSrc->GetToken();
  rt::CancelRegistration _masterLink;
  bool _disposed = false;
};

}  // namespace Kestrum::DownLoad::Default
