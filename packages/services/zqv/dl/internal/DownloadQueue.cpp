#include "services/zqv/dl/internal/DownloadQueue.h"

#include "engine/files/Directory.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/WhenAll.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "services/zqv/dl/common/BasicDownloadDetail.h"
#include "services/zqv/dl/common/DownloadTokens.h"
#include "services/zqv/dl/common/QueueSteps.h"
#include "services/zqv/dl/internal/HttpDownloader.h"
#include "services/zqv/dl/internal/WebRequestDownloadDetail.h"

namespace ZQV::Impl::DL {

using ErrorType = ::ZQV::DL::ErrorType;

namespace {

rt::Task<> UntilDone(rt::Ref<::ZQV::DL::IDownloadDetail> detail) { co_await detail; }

}  // namespace

class DownloadQueue : public BasicDownloadDetail, public ::ZQV::DL::IDownloadQueue {
  RT_LOCAL_OBJECT(DownloadQueue, BasicDownloadDetail, ::ZQV::DL::IDownloadQueue)
  using QueueItem = ::ZQV::DL::QueueItem;
  using ComplexDownloadOptions = ::ZQV::DL::ComplexDownloadOptions;

  DownloadQueue(std::vector<QueueItem> items, std::string destDirectory, rt::Ref<ComplexDownloadOptions> defaultOptions)
      : _items(std::move(items)),
        _destDir(std::move(destDirectory)),
        _defaultOptions(defaultOptions ? std::move(defaultOptions) : rt::New<ComplexDownloadOptions>()) {}

  // Ends with the queue.
  rt::Task<> Start() {
    if (_items.empty()) {
      Done(MakeDownloadError(ErrorType::DataEmpty, "下载队列为空"));
      co_return;
    }
    rt::Ref<DownloadTokens> tokens = _tokens = rt::New<DownloadTokens>();
    std::exception_ptr failure;
    try {
      co_await Run(tokens);
    } catch (...) {
      failure = std::current_exception();
    }
    if (rt::IsError<rt::OperationCanceledException>(failure)) {
      failure = tokens->IsTimedout() ? MakeDownloadError(ErrorType::Timeout, "请求超时")
                                     : MakeDownloadError(ErrorType::Cancelled, "下载被取消");
    } else if (failure && !rt::IsError<::ZQV::DL::DownloadErrorException>(failure)) {
      rt::LogException(failure);
      failure = MakeDownloadError(ErrorType::InternalError, rt::MessageOf(failure));
    }
    tokens->Dispose();
    Done(failure);
  }

  const std::vector<QueueItem>& GetItems() const override { return _items; }
  int GetCurrentIndex() const override { return _currentIndex; }
  rt::Ref<::ZQV::DL::IDownloadDetail> GetCurrentDetail() const override { return _currentDetail; }

  // Returns the URL of the first item, or an empty string for an empty queue.
  std::string GetUrl() const override { return _items.empty() ? "" : _items.front().Url; }
  std::string GetDestinationPath() const override { return _destDir; }
  rt::Ref<ComplexDownloadOptions> GetOptions() const override { return _defaultOptions; }
  float GetProgress() const override { return _progress; }
  int GetHttpCode() const override { return _currentDetail ? _currentDetail->GetHttpCode() : 0; }
  void Stop() override { End(true); }
  void Dispose() override { End(false); }

 private:
  rt::Task<> Run(rt::Ref<DownloadTokens> tokens) {
    rt::Directory::Create(_destDir);
    co_await MeasureItems(tokens);
    TriggerProgress(rt::Ref(this));
    for (size_t i = 0; i < _items.size(); ++i) {
      tokens->ThrowIfCancellationRequested();
      _currentIndex = static_cast<int>(i);
      co_await DownloadItem(_items[i], tokens);
      ++_currentIndex;
    }
  }
  // Fills the sizes when all of them can be had.
  rt::Task<> MeasureItems(rt::Ref<DownloadTokens> tokens) {
    for (const QueueItem& item : _items) {
      int64_t size = co_await HttpDownloader::HeadSizeAsync(item.Url, tokens->GetToken());
      tokens->ThrowIfCancellationRequested();
      tokens->ResetTimeout();
      if (size < 1) {
        _bytes.clear();
        co_return;
      }
      _bytes.push_back(static_cast<double>(size));
    }
  }
  rt::Task<> DownloadItem(QueueItem item, rt::Ref<DownloadTokens> tokens) {
    std::string path = GetQueueItemPath(_destDir, item.Url, item.FileName);
    rt::Ref<ComplexDownloadOptions> options = _defaultOptions;
    if (auto& own = item.Options)
      options = rt::New<ComplexDownloadOptions>(own->ChecksumType, own->Checksum, own->Resumable, own->ThreadCount);
    auto detail = rt::New<WebRequestDownloadDetail>(item.Url, path, options);
    _currentDetail = detail;
    // The file has a time-out of its own, which only silence lets run out.
    tokens->SuspendTimeout();
    detail->Start(tokens->GetOperatorToken());
    while (!detail->IsDone()) {
      UpdateProgress(detail->GetProgress());
      co_await rt::WhenAny(UntilDone(detail), rt::Delay(0.1, rt::Clock::Unscaled));
      if (_isDone) detail->Dispose();
      tokens->ThrowIfCancellationRequested();
    }
    if (detail->GetException()) std::rethrow_exception(detail->GetException());
    UpdateProgress(1);
  }
  void UpdateProgress(float itemProgress) {
    if (_currentIndex < 0) return;
    _progress = GetQueueProgress(_bytes, _items.size(), static_cast<size_t>(_currentIndex), itemProgress);
    _callbacks.ReportProgress(_progress);
    TriggerProgress(rt::Ref(this));
  }
  void End(bool manually) {
    _stopped = manually;
    if (_tokens) _tokens->Cancel();
    Done(MakeDownloadError(ErrorType::Cancelled, "下载被主动取消"));
    _currentIndex = -1;
  }
  void Done(std::exception_ptr exception) {
    if (std::exchange(_isDone, true)) return;
    _exception = std::move(exception);
    rt::Ref<::ZQV::DL::IDownloadDetail> self(this);
    _complete.Raise();
    _complete.Clear();
    TriggerDone(self);
    if (_callbacks.HasLivingOwner()) _callbacks.ReportDone(!_exception);
    _callbacks.Drop();
  }

  const std::vector<QueueItem> _items;
  const std::string _destDir;
  const rt::Ref<ComplexDownloadOptions> _defaultOptions;
  std::vector<double> _bytes;  // empty when a size is unknown
  rt::Ref<DownloadTokens> _tokens;
  rt::Ref<::ZQV::DL::IDownloadDetail> _currentDetail;
  int _currentIndex = -1;
  float _progress = 0;
};

rt::Ref<::ZQV::DL::IDownloadQueue> StartDownloadQueue(std::vector<::ZQV::DL::QueueItem> items,
                                                      std::string destDirectory,
                                                      rt::Ref<::ZQV::DL::ComplexDownloadOptions> defaultOptions) {
  auto queue = rt::New<DownloadQueue>(std::move(items), std::move(destDirectory), std::move(defaultOptions));
  queue->Start().Forget();
  return queue;
}

}  // namespace ZQV::Impl::DL
