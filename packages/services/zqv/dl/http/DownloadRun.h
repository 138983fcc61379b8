#pragma once
#include "services/zqv/dl/common/ITransferTokens.h"
#include "services/zqv/dl/common/RemoteFile.h"
#include "services/zqv/dl/http/DownloadOrder.h"

namespace ZQV::Impl::DL {

class WebRequestFileDownloader;

// One attempt at a file. It keeps all that the attempt has, so that one which was stopped ends without touching the
// next. Runs for one destination take turns.
//
//   auto answer = co_await run->Probe();
//   co_await run->Transfer(run->Describe(*answer), onPoll);
class DownloadRun : public rt::Object {
  RT_LOCAL_OBJECT(DownloadRun)
  // Tokens that are not `outerTokens` are disposed when the run is.
  DownloadRun(DownloadOrder order, rt::Ref<ITransferTokens> tokens, bool outerTokens);
  ~DownloadRun() override;

  // Gives the answer to a HEAD. Throws the generation's NetworkError, or a cancellation for a stop and for silence.
  rt::Task<rt::Ref<rt::WebRequest>> Probe();
  // Reads that answer. Throws the generation's error for the status of a failure, and when the options ask for what the
  // server cannot do.
  RemoteFile Describe(const rt::WebRequest& answer);
  // Brings the file, and calls `onPoll` every 100 ms meanwhile. Throws the generation's error, or a cancellation.
  rt::Task<> Transfer(RemoteFile file, rt::Action<> onPoll);

  // Cancels the tokens and disposes the run; its tasks end soon after.
  void Stop();
  // Ends the requests and closes the files.
  void Dispose();

  ITransferTokens& GetTokens() const { return *_tokens; }
  float GetProgress() const;
  // Returns the status with which the server has refused, or 0.
  int GetHttpCode() const { return _httpCode; }

 private:
  [[noreturn]] void Fail(::ZQV::DL::ErrorType type, const std::string& message, std::exception_ptr inner = nullptr);
  // Throws what the callers of this generation are told of the downloader's failure.
  [[noreturn]] void FailLike(const WebRequestFileDownloader& downloader);
  // Has the downloader bring the file, in place of the one before.
  rt::Task<> Use(rt::Ref<WebRequestFileDownloader> downloader, RemoteFile file, rt::Action<> onPoll);
  void CheckStopped() const;

  const DownloadOrder _order;
  const rt::Ref<ITransferTokens> _tokens;
  const bool _outerTokens;
  rt::Ref<WebRequestFileDownloader> _downloader;
  int _httpCode = 0;
};

}  // namespace ZQV::Impl::DL
