#include "services-2d/download/default/DownloadQueue.h"

#include "engine/core/Describe.h"
#include "engine/files/Directory.h"
#include "services-2d/download/default/HttpDownloader.h"
#include "services/zqv/dl/common/QueueSteps.h"

namespace Kestrum::DownLoad::Default {

RT_CLASS(DownloadQueue, RT_BASES(DownloadDetailBase, DL::IDownloadQueue));

using ErrorType = DL::ErrorType;

DownloadQueue::DownloadQueue(std::vector<DL::QueueItem> items, std::string destDirectory,
                             rt::Ref<DL::ComplexDownloadOptions> defaultOptions)
    : _items(std::move(items)), _destDir(std::move(destDirectory)), _defaultOptions(std::move(defaultOptions)) {}

rt::Task<> DownloadQueue::Start() {
  if (_items.empty()) Done(MakeError(ErrorType::DataEmpty, "下载队列为空"));
  if (_tokens || _isDone) co_return;
  _tokens = rt::New<DownloadTokens>();
  std::exception_ptr failure;
  try {
    co_await Run();
  } catch (const rt::OperationCanceledException&) {
    failure = _tokens->GetOperatorToken().IsCancelled() ? MakeError(ErrorType::Cancelled, "下载被取消")
                                                        : MakeError(ErrorType::Timeout, "请求超时");
    // A stop has been told already, with another text.
    if (_isDone) _exception = failure;
  } catch (...) {
    failure = ToDownloadError(std::current_exception());
  }
  _tokens->Dispose();
  Done(failure);
}

rt::Task<> DownloadQueue::Run() {
  rt::Directory::Create(_destDir);
  co_await MeasureItems();
  for (size_t i = 0; i < _items.size(); ++i) {
    _tokens->ThrowIfCancellationRequested();
    _currentIndex = static_cast<int>(i);
    co_await DownloadItem(_items[i]);
  }
  _tokens->ThrowIfCancellationRequested();
  ++_currentIndex;
}

rt::Task<> DownloadQueue::MeasureItems() {
  for (const DL::QueueItem& item : _items) {
    int64_t size = co_await HttpDownloader::HeadSizeAsync(item.Url, _tokens->GetOperatorToken());
    if (size < 1) co_return _bytes.clear();
    _bytes.push_back(static_cast<double>(size));
  }
}

rt::Task<> DownloadQueue::DownloadItem(DL::QueueItem item) {
  std::string path = ::ZQV::Impl::DL::GetQueueItemPath(_destDir, item.Url, item.FileName);
  auto detail = _currentDetail =
      rt::New<ComplexDownloadDetail>(item.Url, path, item.Options ? item.Options : _defaultOptions);
  detail->SetCallbacks({this, &DownloadQueue::UpdateProgress}, nullptr);
  co_await detail->Start(_tokens->GetChild(), false);
  _httpCode = detail->GetHttpCode();
  detail->Dispose();
  _tokens->ThrowIfCancellationRequested();
  if (detail->HasTimedOut()) throw rt::OperationCanceledException();
  if (detail->GetException()) std::rethrow_exception(detail->GetException());
  UpdateProgress(1);
}

void DownloadQueue::UpdateProgress(float itemProgress) {
  if (_currentIndex < 0) return;
  _progress =
      ::ZQV::Impl::DL::GetQueueProgress(_bytes, _items.size(), static_cast<size_t>(_currentIndex), itemProgress);
  ReportProgress();
}

void DownloadQueue::Stop() {
  rt::Ref<DownloadQueue> self(this);
  if (_tokens) _tokens->Cancel();
  if (_currentDetail) _currentDetail->Dispose();
  Done(MakeError(ErrorType::Cancelled, "下载被主动取消"));
  _currentIndex = -1;
}

}  // namespace Kestrum::DownLoad::Default
