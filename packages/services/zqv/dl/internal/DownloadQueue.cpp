#include "services/zqv/dl/internal/DownloadQueue.h"

#include "engine/core/Describe.h"
#include "engine/files/Directory.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/WhenAll.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "services/zqv/dl/common/QueueSteps.h"
#include "services/zqv/dl/internal/HttpDownloader.h"
#include "services/zqv/dl/internal/WebRequestDownloadDetail.h"

namespace ZQV::Impl::DL {

RT_CLASS(DownloadQueue, RT_BASES(BasicDownloadDetail, ZQV::DL::IDownloadQueue));

using ErrorType = ::ZQV::DL::ErrorType;

namespace {

rt::Task<> UntilDone(rt::Ref<::ZQV::DL::IDownloadDetail> detail) { co_await detail; }

}  // namespace

DownloadQueue::DownloadQueue(std::vector<QueueItem> items, std::string destDirectory,
                             rt::Ref<ComplexDownloadOptions> defaultOptions)
    : _items(std::move(items)),
      _destDir(std::move(destDirectory)),
      _defaultOptions(defaultOptions ? std::move(defaultOptions) : rt::New<ComplexDownloadOptions>()) {}

rt::Task<> DownloadQueue::Start() {
  if (_items.empty() || _tokens || _isDone) {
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

rt::Task<> DownloadQueue::Run(rt::Ref<DownloadTokens> tokens) {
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

rt::Task<> DownloadQueue::MeasureItems(rt::Ref<DownloadTokens> tokens) {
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

rt::Task<> DownloadQueue::DownloadItem(QueueItem item, rt::Ref<DownloadTokens> tokens) {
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

void DownloadQueue::UpdateProgress(float itemProgress) {
  if (_currentIndex < 0) return;
  _progress = GetQueueProgress(_bytes, _items.size(), static_cast<size_t>(_currentIndex), itemProgress);
  _callbacks.ReportProgress(_progress);
  TriggerProgress(rt::Ref(this));
}

void DownloadQueue::End(bool manually) {
  _stopped = manually;
  if (_tokens) _tokens->Cancel();
  Done(MakeDownloadError(ErrorType::Cancelled, "下载被主动取消"));
  _currentIndex = -1;
}

void DownloadQueue::Done(std::exception_ptr exception) {
  if (std::exchange(_isDone, true)) return;
  _exception = std::move(exception);
  rt::Ref<::ZQV::DL::IDownloadDetail> self(this);
  _complete.Raise();
  _complete.Clear();
  TriggerDone(self);
  if (_callbacks.HasLivingOwner()) _callbacks.ReportDone(!_exception);
  _callbacks.Drop();
}

}  // namespace ZQV::Impl::DL
