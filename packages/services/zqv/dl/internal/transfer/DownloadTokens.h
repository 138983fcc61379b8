#pragma once
#include "engine/core/Disposable.h"
#include "engine/tasks/CancelToken.h"

namespace ZQV::Impl::DL {

// Ends a download: when somebody cancels it, when the app does, or when nothing has arrived for too long. Whoever
// receives something restarts that time. Main thread only.
class DownloadTokens : public rt::Object, public rt::IDisposable {
  RT_LOCAL_OBJECT(DownloadTokens, rt::IDisposable)
  // The time in milliseconds.
  DownloadTokens(rt::CancelToken parentToken, int requestTimeout);
  explicit DownloadTokens(int requestTimeout) : DownloadTokens({}, requestTimeout) {}
  DownloadTokens();

  // Returns the token that is cancelled by everything but the time-out.
  rt::CancelToken GetOperatorToken() const { return _operatorToken; }
  rt::CancelToken GetToken() const { return _timeoutToken; }
  bool IsCancellationRequested() const { return _timeoutToken.IsCancelled() || _operatorToken.IsCancelled(); }
  bool IsTimedout() const { return _timeoutToken.IsCancelled() && !_operatorToken.IsCancelled(); }

  // Starts the time-out anew from now. A negative number stands for the time that the tokens were made with.
  void ResetTimeout(int milliseconds = -1);
  void Cancel();
  void Dispose() override;
  void ThrowIfCancellationRequested() const;
  // One that ends with this one and may also end alone.
  rt::Ref<DownloadTokens> GetChild();

 private:
  const int _requestTimeout;
  const rt::Ref<rt::CancelSource> _operatorTokenSrc;
  const rt::CancelToken _operatorToken;
  const rt::Ref<rt::CancelSource> _timeoutTokenSrc;
  const rt::CancelToken _timeoutToken;
  bool _disposed = false;
};

}  // namespace ZQV::Impl::DL
