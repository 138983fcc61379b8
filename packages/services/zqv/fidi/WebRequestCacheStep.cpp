/*
 * Fetches a package file with a web request and passes the work to a PackageReaderCacheStep when
 * that fails or is cancelled. Begin() sends the request and leaves a coroutine to look at it turn
 * by turn, while ForceCompleteSync() polls it on the calling thread. Whoever wants to end the step
 * must win TryClaim() first, so the next step is started once.
 */
#include "services/zqv/fidi/WebRequestCacheStep.h"

#include <thread>

#include "engine/core/Log.h"
#include "engine/tasks/Delay.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "foundation/union/package-reader/PathHelper.h"
#include "services/zqv/fidi/PackageReaderCacheStep.h"

namespace ZQV::Defaults {

using ::Kestrum::Zaziv::PackageReader::PackageAssetsLoader;
using ::Kestrum::Zaziv::PackageReader::PathHelper;

WebRequestCacheStep::WebRequestCacheStep(rt::CancelToken token, std::string relativePath, std::string cachePath)
    : LoaderStep(std::move(token), std::move(relativePath), std::move(cachePath)) {}

void WebRequestCacheStep::Begin() {
  // Outside the try block on purpose of the contract: a file the package lacks throws to the
  // caller, as the package reader could not find it either.
  std::string address = PathHelper::ToWebRequestUrl(PackageAssetsLoader::GetInfoOrThrow(_fromPath).readPath);
  if (_token.IsCancelled()) {
    if (_end.TryClaim()) FallBack(std::make_exception_ptr(rt::OperationCanceledException(_token)));
    return;
  }
  try {
    _webRequest = rt::New<rt::WebRequest>(address, "GET", rt::New<rt::DownloadFile>(_toPath));
    _webRequest->Send();
  } catch (...) {
    LogRequestFailure();
    if (_end.TryClaim()) FallBack(std::current_exception());
    return;
  }
  WaitWebRequestComplete().Forget();
}

rt::Task<> WebRequestCacheStep::WaitWebRequestComplete() {
  try {
    _token.ThrowIfCancelled();
    while (!IsDone() && !_webRequest->IsDone()) co_await rt::NextTurn(rt::LoopPoint::Update, _token);
    // Also reached when ForceCompleteSync() has ended the step meanwhile; the claim then fails and
    // nothing happens.
    OnStepComplete();
  } catch (...) {
    if (_end.TryClaim()) FallBack(std::current_exception());
  }
}

void WebRequestCacheStep::ForceCompleteSync() {
  while (!IsDone()) {
    if (_webRequest->IsDone()) {
      OnStepComplete();
      _end.Await();
    } else if (_token.IsCancelled() && _end.TryClaim()) {
      FallBack(std::make_exception_ptr(rt::OperationCanceledException(_token)));
    } else {
      // The request is still running, or another thread has claimed the end and is about to
      // publish it.
      std::this_thread::sleep_for(std::chrono::microseconds(100));
    }
  }
}

void WebRequestCacheStep::OnStepComplete() {
  if (!_end.TryClaim()) return;
  if (!_webRequest->GetError().empty()) {
    LogRequestFailure();
    // No exception is published here, since the next step decides how the copy ends. It is running
    // already when listeners hear of it.
    return Publish(nullptr, PackageReaderCacheStep::Start(_token, _fromPath, _toPath));
  }
  Publish(nullptr);
}

void WebRequestCacheStep::FallBack(std::exception_ptr exception) {
  rt::LogError("无法使用WebRequest拷贝StreamingAssets:" + _fromPath + ", to: " + _toPath);
  // Stopped before the next step starts, because both write to `_toPath`. There is no request when
  // the token was cancelled before Begin() made one.
  if (_webRequest) _webRequest->Abort();
  Publish(exception, PackageReaderCacheStep::Start(_token, _fromPath, _toPath));
}

void WebRequestCacheStep::LogRequestFailure() {
  rt::LogError("无法使用WebRequest拷贝StreamingAssets:" + _fromPath + "\n" +
               (_webRequest ? _webRequest->GetUrl() : "") + "\n" + (_webRequest ? _webRequest->GetError() : ""));
}

}  // namespace ZQV::Defaults
