#pragma once
#include "services/zqv/dl/common/ITransferTokens.h"
#include "services/zqv/dl/http/BodyReader.h"
#include "services/zqv/dl/http/DownloadOrder.h"
#include "services/zqv/dl/streams/DownloadStream.h"

namespace ZQV::Impl::DL {

// Brings one version of a file to disk, once. Its tasks never fail: the first error is kept as its exception.
class IComplexDownloader : public rt::IDisposable {
 public:
  RT_INTERFACE(IComplexDownloader)
  // Ends when nothing more arrives.
  virtual rt::Task<> Start(std::string eTag, int64_t contentLength, rt::Ref<ITransferTokens> tokens) = 0;
  // Ends the requests and their threads. What has arrived stays on disk for the next attempt.
  virtual void Stop() = 0;
  // Checks the length and the checksum of what has arrived, and puts it at the destination.
  virtual rt::Task<> TryFinishDownload() = 0;
  virtual float GetProgress() const = 0;
  // Is true before the start too.
  virtual bool IsDone() const = 0;
  virtual std::exception_ptr GetException() const = 0;
  // Returns the status that the server has refused with, or -1.
  virtual int GetHttpCode() const = 0;
  virtual int GetBufferSize() const = 0;
  virtual void SetBufferSize(int value) = 0;
};

// What the downloader with one connection and the one with several share.
class ComplexDownloader : public rt::Object, public IComplexDownloader {
  RT_LOCAL_OBJECT(ComplexDownloader, IComplexDownloader)
  rt::Task<> Start(std::string eTag, int64_t contentLength, rt::Ref<ITransferTokens> tokens) override;
  void Stop() override;
  void Dispose() override { Stop(); }
  rt::Task<> TryFinishDownload() override;
  float GetProgress() const override;
  bool IsDone() const override { return _isDone; }
  std::exception_ptr GetException() const override { return _exception; }
  int GetHttpCode() const override { return _httpCode; }
  int GetBufferSize() const override { return _order.bufferSize; }
  void SetBufferSize(int value) override { _order.bufferSize = value; }

 protected:
  using ErrorType = ::ZQV::DL::ErrorType;

  // `patience` says how many of the tokens' time-outs one connection may be silent for.
  ComplexDownloader(DownloadOrder order, int patience) : _order(std::move(order)), _patience(patience) {}

  // Opens _fileStream at the work path and fetches what it lacks.
  virtual rt::Task<> Receive() = 0;
  // Completes the file on a worker thread and returns its checksum.
  virtual std::optional<std::string> Complete(DownloadStream& stream) const { return stream.Finish(); }

  // Sends a GET, for the bytes from `first` to the one before `end` when `isRanged`, and gives the answer's head.
  rt::Task<rt::Ref<rt::HttpResponse>> Request(bool isRanged, int64_t first = 0, int64_t end = 0);
  // Whether the answer is a part of the wanted version of the file that begins at `first`.
  bool IsPartFrom(const rt::HttpResponse& response, int64_t first) const;
  // Reads at most `limit` bytes on a thread of their own. Throws for a stop, a time-out and a failed write.
  rt::Task<BodyReader::End> ReadBody(rt::Ref<rt::HttpResponse> response, int64_t limit, BodyReader::Write write);
  // Runs work on the files on a pool thread. A stop meanwhile closes them only afterwards.
  rt::Task<> RunLong(std::function<void()> work);
  // Waits for the step and keeps its failure, which stops all other steps.
  rt::Task<> Attempt(rt::Task<> step);
  // Keeps the error unless there is one already, and throws it.
  [[noreturn]] void Fail(ErrorType type, const std::string& message, int code = -1);
  [[noreturn]] void FailAsRefused(const rt::HttpResponse& response);
  [[noreturn]] void FailAsIncomplete();
  rt::Ref<IChecksumVerifier> MakeVerifier() const;

  DownloadOrder _order;
  std::string _eTag;
  int64_t _size = 0;
  std::string _workPath;
  rt::Ref<DownloadStream> _fileStream;
  // The bytes of the file that are on disk. The reading threads add to it.
  std::atomic<int64_t> _downloadedBytes = 0;

 private:
  rt::Task<> Transfer();
  rt::Task<> Finish();
  void Error(ErrorType type, const std::string& message, int code = -1);
  void CheckStopped() const;
  void ReportTraffic();

  const int _patience;
  rt::Ref<ITransferTokens> _tokens;
  rt::Ref<rt::CancelSource> _abort;  // ends with the tokens and with a stop, and ends the threads
  rt::CancelToken _abortToken;
  std::atomic<int64_t> _lastRead = 0;  // bytes that the statistics have not heard of
  std::exception_ptr _exception;
  int _httpCode = -1;
  bool _isDone = true;
  bool _finishing = false;
  bool _isWorking = false;
  bool _isInPlace = false;
};

}  // namespace ZQV::Impl::DL
