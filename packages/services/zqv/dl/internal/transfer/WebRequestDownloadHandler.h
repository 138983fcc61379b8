#pragma once
#include "engine/net/DownloadHandler.h"
#include "services/zqv/dl/common/ITransferTokens.h"
#include "services/zqv/dl/common/RemoteFile.h"

namespace ZQV::Impl::DL {

// Writes what arrives straight to disk, on the network's thread. The main thread hears how much it was, for the traffic
// statistics and to keep the download's time-out from running out.
class WebRequestDownloadHandler : public rt::DownloadHandler {
  RT_LOCAL_OBJECT(WebRequestDownloadHandler, rt::DownloadHandler)

  // The request that it serves, and who is told on the main thread of the bytes; to be set before that is sent.
  void Serve(const rt::Ref<rt::WebRequest>& request, void (*reportTraffic)(int count)) {
    _request = request;
    _reportTraffic = reportTraffic;
  }
  // The answer was not the one that was asked for, and nothing of it has been written.
  bool IsRefused() const { return _refused; }
  // What the server has sent in place of the file, when that is of another size. Nothing of it has been written.
  const std::optional<RemoteFile>& GetOtherFile() const { return _otherFile; }
  // The first failure. All three can be read once the request is done.
  const std::exception_ptr& GetException() const { return _exception; }

  std::optional<float> GetProgress() const override;
  void Begin(int64_t length) override;
  bool Receive(std::span<const uint8_t> bytes) override;

 protected:
  WebRequestDownloadHandler(int64_t downloaded, int64_t length, rt::Ref<ITransferTokens> downloadToken)
      : _bytesDownloaded(downloaded), _length(length), _downloadToken(std::move(downloadToken)) {}
  virtual int64_t GetFileSize() const = 0;
  // Whether its bytes are those that come next.
  virtual bool Accept(const RemoteFile& answer) = 0;
  virtual void Write(std::span<const uint8_t> bytes) = 0;

  std::atomic<int64_t> _bytesDownloaded;  // of the file or the part, with those of earlier attempts
  const int64_t _length;

 private:
  void ReportTraffic();

  rt::WeakRef<rt::WebRequest> _request;
  void (*_reportTraffic)(int count) = nullptr;
  const rt::Ref<ITransferTokens> _downloadToken;
  std::atomic<int> _unreported{0};
  bool _refused = false;
  std::optional<RemoteFile> _otherFile;
  std::exception_ptr _exception;
};

}  // namespace ZQV::Impl::DL
