#pragma once
#include "engine/tasks/Threads.h"
#include "services/zqv/dl/http/DownloadOrder.h"
#include "services/zqv/dl/internal/transfer/WebRequestDownloadHandler.h"
#include "services/zqv/dl/streams/DownloadStream.h"

namespace ZQV::Impl::DL {

// Brings one file to disk, once, for a DownloadRun. This is what both kinds share: their outcome, and the checks of the
// file.
class WebRequestFileDownloader : public rt::Object {
  RT_LOCAL_OBJECT(WebRequestFileDownloader)

  // The task fails only when it was cancelled; other failures are the downloader's exception.
  rt::Task<> Start(RemoteFile file, rt::Ref<ITransferTokens> downloadToken);
  void Stop();
  bool IsDone() const { return _isDone; }
  std::exception_ptr GetException() const { return _exception; }
  float GetProgress() const;
  // Returns the progress at which the transfer has begun: what was on disk already. Returns none while it has not.
  std::optional<float> GetOriginProgress() const { return _originProgress; }
  // What the server has sent in place of the file, when the download has failed for its size.
  const std::optional<RemoteFile>& GetOtherFile() const { return _otherFile; }
  // Returns the status of the answer that has failed first, or 0.
  int GetHttpCode() const { return _httpCode; }
  // The server has sent something else than the parts that it had promised.
  bool IsRefused() const { return _refused; }

 protected:
  using ErrorType = ::ZQV::DL::ErrorType;
  using DownloadErrorException = ::ZQV::DL::DownloadErrorException;

  explicit WebRequestFileDownloader(DownloadOrder order) : _order(std::move(order)) {}

  // Brings the file to the work path, and ends with Finish().
  virtual rt::Task<> Run(RemoteFile file) = 0;
  // Returns the progress of the running transfer.
  virtual float MeasureProgress() const = 0;
  // Ends the requests and closes the file.
  virtual void Release() = 0;

  // Runs `work` on a worker thread. However long it takes, it is not mistaken for a silent server.
  template <class F>
  auto RunLong(F work) -> rt::Task<std::invoke_result_t<F&>> {
    _tokens->SuspendTimeout();
    auto job = rt::RunOnWorker(std::move(work));
    co_await job.End();
    job.GetError();  // seen: what fails after a stop has lost its file by that
    ThrowIfDone();
    _tokens->ResetTimeout();
    co_return job.GetResult();
  }
  // Sends it and waits for its end. Throws what went wrong.
  rt::Task<> Transfer(rt::Ref<rt::WebRequest> request, rt::Ref<WebRequestDownloadHandler> handler);
  // Completes the file on a worker and checks it. A good one takes the destination's place. A wrong one is deleted:
  // nobody could tell it from a good one later.
  rt::Task<> Finish(rt::Ref<DownloadStream> stream);
  void BeginTransfer(double originProgress) { _originProgress = static_cast<float>(originProgress); }
  // Throws when it was cancelled or stopped meanwhile.
  void ThrowIfDone() const;
  rt::Ref<IChecksumVerifier> MakeVerifier() const {
    return _order.generation->makeVerifier(_order.options->ChecksumType);
  }

  const DownloadOrder _order;
  // The download is written to this path: the destination itself, unless that would cost a file that is there.
  std::string _workPath;
  rt::Ref<ITransferTokens> _tokens;
  bool _refused = false;

 private:
  // Whether the destination holds the wanted file, as only its checksum can tell.
  rt::Task<bool> IsThereAlready(int64_t contentLength);

  std::optional<RemoteFile> _otherFile;
  int _httpCode = 0;
  bool _isDone = false;
  bool _finishing = false;
  float _lastProgress = 0;
  std::optional<float> _originProgress;
  std::exception_ptr _exception;
};

// One request for all that is missing of the file.
rt::Ref<WebRequestFileDownloader> MakeSingleThreadDownloader(const DownloadOrder& order);
// One request for each part of the file, all at the same time.
rt::Ref<WebRequestFileDownloader> MakeMultiThreadDownloader(const DownloadOrder& order);

}  // namespace ZQV::Impl::DL
