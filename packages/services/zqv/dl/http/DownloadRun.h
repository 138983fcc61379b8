#pragma once
#include "services/zqv/dl/common/ITransferTokens.h"
#include "services/zqv/dl/common/RemoteFile.h"
#include "services/zqv/dl/http/DownloadOrder.h"

namespace ZQV::Impl::DL {
class WebRequestFileDownloader;

// One attempt at a file. It keeps all that the attempt has, so that one which was stopped ends without touching the
// next. Runs for one destination take turns.
class DownloadRun : public rt::Object {
  RT_LOCAL_OBJECT(DownloadRun)
  // Hears what the server has before its bytes come: once more when the file has changed meanwhile. It may give the
  // file another tag.
  using OnFound = rt::Action<const rt::WebRequest&, RemoteFile&>;

  // Tokens that are not `outerTokens` are disposed when the run is.
  DownloadRun(DownloadOrder order, rt::Ref<ITransferTokens> tokens, bool outerTokens);
  ~DownloadRun() override;

  // Asks for the file, waits for its turn at the destination and brings the file there. It calls `onPoll` every 100 ms
  // of the transfer. Throws the generation's error, or a cancellation for a stop and for silence.
  rt::Task<> Run(OnFound onFound, rt::Action<> onPoll);
  // Cancels the tokens and disposes the run; its task ends soon after.
  void Stop();
  // Ends the requests and closes the files.
  void Dispose();

  ITransferTokens& GetTokens() const { return *_tokens; }
  float GetProgress() const;
  // Returns the share of the file that this run has brought. Returns none before its first transfer.
  std::optional<double> GetTransferred() const;
  // Returns the status with which the server has refused, or 0.
  int GetHttpCode() const { return _httpCode; }

 private:
  [[noreturn]] void Fail(::ZQV::DL::ErrorType type, const std::string& message, std::exception_ptr inner = nullptr);
  // Throws what the callers are told of the downloader's failure.
  [[noreturn]] void FailLike(const WebRequestFileDownloader& downloader);
  // Gives the answer to a HEAD.
  rt::Task<rt::Ref<rt::WebRequest>> Probe();
  // Brings the file that the answer tells of. A failure stays with the downloader.
  rt::Task<> Bring(rt::Ref<rt::WebRequest> answer, OnFound onFound, rt::Action<> onPoll);
  // Has the downloader bring the file, in place of the one before.
  rt::Task<> Use(rt::Ref<WebRequestFileDownloader> downloader, RemoteFile file, rt::Action<> onPoll);

  const DownloadOrder _order;
  const rt::Ref<ITransferTokens> _tokens;
  const bool _outerTokens;
  rt::Ref<WebRequestFileDownloader> _downloader;
  std::optional<double> _transferredBefore;  // by earlier downloaders
  int _httpCode = 0;
};

}  // namespace ZQV::Impl::DL
