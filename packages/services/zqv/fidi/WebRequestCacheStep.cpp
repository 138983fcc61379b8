#include "services/zqv/fidi/WebRequestCacheStep.h"

#include <thread>

#include "engine/core/Log.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "foundation/union/package-reader/PathHelper.h"
#include "services/zqv/fidi/PackageReaderCacheStep.h"

namespace ZQV::Defaults {

using ::Kestrum::Zaziv::PackageReader::PackageAssetsLoader;
using ::Kestrum::Zaziv::PackageReader::PathHelper;

WebRequestCacheStep::WebRequestCacheStep(rt::CancelToken token, std::string relativePath, std::string cachePath)
    : LoaderStep(std::move(token), std::move(relativePath), std::move(cachePath)),
      _tmpPath(rt::Path::GetFullPath(_toPath) + ".tmp") {}

void WebRequestCacheStep::Begin() {
  std::string address = PathHelper::ToWebRequestUrl(PackageAssetsLoader::GetInfoOrThrow(_fromPath).readPath);
  try {
    rt::File::Delete(_tmpPath);
    _webRequest = rt::New<rt::WebRequest>(address, "GET", rt::New<rt::DownloadFile>(_tmpPath));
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
      std::this_thread::sleep_for(std::chrono::microseconds(100));
    }
  }
}

void WebRequestCacheStep::OnStepComplete() {
  if (!_end.TryClaim()) return;
  if (!_webRequest->GetError().empty()) {
    LogRequestFailure();
    return Publish(nullptr, PackageReaderCacheStep::Start(_token, _fromPath, _toPath));
  }
  try {
    MoveToCache();
    Publish(nullptr);
  } catch (...) {
    FallBack(std::current_exception());
  }
}

// A copy that somebody else has made meanwhile stays.
void WebRequestCacheStep::MoveToCache() {
  try {
    if (rt::File::Exists(_toPath))
      rt::File::Delete(_tmpPath);
    else
      rt::File::Move(_tmpPath, _toPath);
  } catch (const rt::IOException& error) {
    rt::LogError(error.ToString());
    rt::File::Delete(_tmpPath);
  }
  if (!rt::File::Exists(_toPath)) throw rt::IOException("无法将文件" + _fromPath + "拷贝至" + _toPath);
}

void WebRequestCacheStep::FallBack(std::exception_ptr exception) {
  rt::LogError("无法使用WebRequest拷贝StreamingAssets:" + _fromPath + ", to: " + _toPath);
  if (_webRequest) _webRequest->Abort();
  Publish(exception, PackageReaderCacheStep::Start(_token, _fromPath, _toPath));
}

void WebRequestCacheStep::LogRequestFailure() {
  rt::LogError("无法使用WebRequest拷贝StreamingAssets:" + _fromPath + "\n" +
               (_webRequest ? _webRequest->GetUrl() : "") + "\n" + (_webRequest ? _webRequest->GetError() : ""));
}

}  // namespace ZQV::Defaults
