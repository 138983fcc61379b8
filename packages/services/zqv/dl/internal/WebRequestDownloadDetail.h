#pragma once
#include "engine/core/OrderedMap.h"
#include "engine/tasks/Turn.h"
#include "engine/text/DateTime.h"
#include "services/zqv/dl/common/BasicDownloadDetail.h"
#include "services/zqv/dl/common/DownloadTokens.h"
#include "services/zqv/dl/common/RemoteFile.h"
#include "services/zqv/dl/internal/transfer/IWebRequestDownloader.h"

namespace ZQV::Impl::DL {

// The download of one file to disk: asks the server what it has and allows, waits for its turn at the destination, has
// a downloader bring the file, and tells everybody how it went. Once, whatever happens, it ends and reports the
// download to the analytics.
class WebRequestDownloadDetail : public BasicDownloadDetail {
  RT_OBJECT(WebRequestDownloadDetail)
  WebRequestDownloadDetail(std::string url, std::string destinationPath,
                           rt::Ref<::ZQV::DL::ComplexDownloadOptions> options)
      : _url(std::move(url)), _destinationPath(std::move(destinationPath)), _options(std::move(options)) {}

  void Start(rt::CancelToken cancellationToken = {});

  std::string GetUrl() const override { return _url; }
  std::string GetDestinationPath() const override { return _destinationPath; }
  rt::Ref<::ZQV::DL::ComplexDownloadOptions> GetOptions() const override { return _options; }
  float GetProgress() const override;
  // Returns the HTTP status with which the download failed, or -1 when there is none.
  int GetHttpCode() const override { return _httpCode; }
  void Stop() override;
  void Dispose() override { Stop(); }

 private:
  using ErrorType = ::ZQV::DL::ErrorType;

  rt::Task<> Run(rt::Ref<DownloadTokens> tokens);
  rt::Task<> Download(rt::Ref<DownloadTokens> tokens);
  // What the server says of the file. Throws when it cannot be had.
  rt::Task<RemoteFile> Probe(rt::Ref<DownloadTokens> tokens);
  rt::Task<rt::Turn> TakeTurn(rt::Ref<DownloadTokens> tokens);
  // Brings that version of the file. When the server sends one of another size instead, it fails and returns which.
  rt::Task<std::optional<RemoteFile>> Fetch(RemoteFile file, rt::Ref<DownloadTokens> tokens);
  // Leaves its failure as the exception.
  rt::Task<> Transfer(rt::Ref<IWebRequestDownloader> downloader, RemoteFile file, rt::Ref<DownloadTokens> tokens);
  rt::Task<> WatchDownloader(rt::Task<> work, rt::Ref<DownloadTokens> tokens);
  bool IsTooSlow(double seconds) const;
  void RaiseProgress();

  std::exception_ptr Explain(const std::exception_ptr& failure, const DownloadTokens& tokens) const;
  // These do nothing when it is done.
  void Fail(ErrorType type, const std::string& message);
  void Done();
  void DisposeDownloader();
  void CollectDownloadInfo(const std::string& message);

  const std::string _url;
  const std::string _destinationPath;
  const rt::Ref<::ZQV::DL::ComplexDownloadOptions> _options;
  rt::Ref<IWebRequestDownloader> _downloader;
  rt::Ref<DownloadTokens> _downloadToken;
  int _httpCode = -1;

  // These are kept for the analytics.
  rt::DateTime _infoStartTime;
  int64_t _infoContentLength = 0;
  double _infoTransferred = 0;  // the share of the file that this download has brought
  int _infoResponseCode = 0;
  rt::OrderedMap<std::string, std::string> _infoHeader;
  bool _infoCollected = false;
};

}  // namespace ZQV::Impl::DL
