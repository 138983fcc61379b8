#pragma once
#include "engine/core/Disposable.h"
#include "engine/tasks/CancelToken.h"

namespace ZQV::Impl::DL {

// What ends a transfer: its owner, or too long a silence. Reading threads use it too.
class ITransferTokens : public rt::IDisposable {
 public:
  RT_INTERFACE(ITransferTokens)
  // Returns the token that is cancelled by everything but the time-out.
  virtual rt::CancelToken GetOperatorToken() const = 0;
  virtual rt::CancelToken GetTimeoutToken() const = 0;
  // Returns the milliseconds that a silence may last.
  virtual int GetRequestTimeout() const = 0;
  // Starts the time-out anew from now. A negative number stands for GetRequestTimeout().
  virtual void ResetTimeout(int milliseconds = -1) = 0;
  virtual void Cancel() = 0;
  virtual void ThrowIfCancellationRequested() const = 0;

  bool IsCancellationRequested() const { return GetTimeoutToken().IsCancelled() || GetOperatorToken().IsCancelled(); }
  bool IsTimedout() const { return GetTimeoutToken().IsCancelled() && !GetOperatorToken().IsCancelled(); }
  // Holds the time-out off until it is reset, for work that is not to be mistaken for a silent server.
  void SuspendTimeout() { ResetTimeout(std::numeric_limits<int>::max()); }
};

}  // namespace ZQV::Impl::DL
