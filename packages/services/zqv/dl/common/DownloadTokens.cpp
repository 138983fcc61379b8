/*
 * Chains two cancel sources: the operator's hangs on the parent token, and the time-out's hangs on
 * the operator's. A cancellation therefore reaches both tokens, but a time-out only the second,
 * which is how IsTimedout tells them apart.
 */
#include "services/zqv/dl/common/DownloadTokens.h"

#include "engine/core/Describe.h"
#include "foundation/core3d/CoreToken.h"
#include "services/zqv/dl/DL.h"

namespace ZQV::Impl::DL {

RT_CLASS(ITransferTokens, RT_BASES(rt::IDisposable));

using ::Kestrum::Zaziv::Core3D::CoreToken;

// Each source needs the token before it, so the fields have to stay declared in this order.
DownloadTokens::DownloadTokens(rt::CancelToken parentToken, int requestTimeout)
    : _requestTimeout(requestTimeout),
      _operatorTokenSrc(CoreToken::Create({std::move(parentToken)})),
      _operatorToken(_operatorTokenSrc->GetToken()),
      _timeoutTokenSrc(rt::CancelSource::Linked({_operatorToken})),
      _timeoutToken(_timeoutTokenSrc->GetToken()) {
  ResetTimeout();
}

DownloadTokens::DownloadTokens() : DownloadTokens(static_cast<int>(::ZQV::DL::defaultRequestTimeout * 1000)) {}

void DownloadTokens::ResetTimeout(int milliseconds) {
  if (_disposed || IsCancellationRequested()) return;
  // CancelAfter takes seconds: -1 with a request timeout of 15000 gives 15.0. SuspendTimeout's
  // largest int comes to almost 25 days.
  _timeoutTokenSrc->CancelAfter((milliseconds < 0 ? _requestTimeout : milliseconds) / 1000.0);
}

void DownloadTokens::Cancel() {
  if (!_disposed) _operatorTokenSrc->Cancel();
}

void DownloadTokens::Dispose() {
  // The exchange lets just the first call through.
  if (_disposed.exchange(true)) return;
  _timeoutTokenSrc->Dispose();
  _operatorTokenSrc->Dispose();
}

void DownloadTokens::ThrowIfCancellationRequested() const {
  if (_disposed) throw rt::OperationCanceledException();
  _timeoutToken.ThrowIfCancelled();
}

rt::Ref<DownloadTokens> DownloadTokens::GetChild() {
  return _disposed ? rt::Ref(this) : rt::New<DownloadTokens>(_operatorToken, _requestTimeout);
}

}  // namespace ZQV::Impl::DL
