#include "services-2d/download/default/DownloadTokens.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "services-2d/download/DL.h"

namespace Kestrum::DownLoad::Default {

static rt::Ref<rt::CancelSource> _masterTokenSource;
static const rt::StateReset reset(rt::Until::ProcessEnds, [] { _masterTokenSource = nullptr; });

DownloadTokens::DownloadTokens(rt::Ref<rt::CancelSource> operatorTokenSrc, int requestTimeout)
    : _requestTimeout(requestTimeout),
      _operatorTokenSrc(operatorTokenSrc ? std::move(operatorTokenSrc) : rt::New<rt::CancelSource>()) {
  if (!_masterTokenSource) _masterTokenSource = rt::New<rt::CancelSource>();
  _masterLink = _masterTokenSource->GetToken().Register({_operatorTokenSrc, &rt::CancelSource::Cancel});
}

DownloadTokens::DownloadTokens() : DownloadTokens(static_cast<int>(DL::defaultRequestTimeout * 1000)) {}

void DownloadTokens::CancelAll() {
  if (auto master = std::exchange(_masterTokenSource, nullptr)) master->Cancel();
  rt::Log("all downloads are cancelled");
}

void DownloadTokens::ResetRequestTimeout(int milliseconds) {
  _timeoutTokenSrc->CancelAfter((milliseconds < 0 ? _requestTimeout : milliseconds) / 1000.0);
}

void DownloadTokens::Cancel() {
  if (!_disposed) _operatorTokenSrc->Cancel();
}

void DownloadTokens::Dispose() {
  if (std::exchange(_disposed, true)) return;
  _masterLink.Unregister();
  _operatorTokenSrc->Dispose();
  _timeoutTokenSrc->Dispose();
}

void DownloadTokens::ThrowIfCancellationRequested() const {
  if (_disposed) throw rt::OperationCanceledException();
  _operatorToken.ThrowIfCancelled();
  _timeoutToken.ThrowIfCancelled();
}

rt::Ref<DownloadTokens> DownloadTokens::GetChild() {
  if (_disposed) return rt::Ref(this);
  return rt::New<DownloadTokens>(rt::CancelSource::Linked({_operatorToken}), _requestTimeout);
}

}  // namespace Kestrum::DownLoad::Default
