#pragma once
#include "engine/core/OrderedMap.h"
#include "engine/text/DateTime.h"
#include "services/zqv/dl/common/BasicDownloadDetail.h"

namespace rt {
class WebRequest;
}

namespace ZQV::Impl::DL {
class DownloadRun;
struct RemoteFile;

// The download of one file to disk, as DL::DownloadFile and queues make it. It takes the file in whatever way the
// server gives it, gives up when that is too slow, and reports to the analytics how it went.
class WebRequestDownloadDetail : public BasicDownloadDetail {
  RT_OBJECT(WebRequestDownloadDetail)
  WebRequestDownloadDetail(std::string url, std::string destinationPath,
                           rt::Ref<::ZQV::DL::ComplexDownloadOptions> options);
  ~WebRequestDownloadDetail() override;
  // Who asks for the same file at the same place joins the download that runs.
  static rt::Ref<WebRequestDownloadDetail> FindRunning(const std::string& url, const std::string& destinationPath);
  // Once. A second download of the same file to the same place fails.
  void Start(rt::CancelToken cancellationToken = {});

  std::string GetUrl() const override { return _url; }
  std::string GetDestinationPath() const override { return _destinationPath; }
  rt::Ref<::ZQV::DL::ComplexDownloadOptions> GetOptions() const override { return _options; }
  float GetProgress() const override;
  // Returns the HTTP status with which the download failed, or -1 when there is none.
  int GetHttpCode() const override;
  void Stop() override;
  void Dispose() override { Stop(); }

 private:
  rt::Task<> Run();
  void OnFound(const rt::WebRequest& answer, RemoteFile& file);
  void Poll();
  // Looks at the speed once.
  bool IsTooSlow();
  std::exception_ptr Explain(const std::exception_ptr& failure) const;
  // Only the first outcome counts.
  void Done(std::exception_ptr exception);
  void CollectDownloadInfo() const;

  const std::string _url;
  const std::string _destinationPath;
  const rt::Ref<::ZQV::DL::ComplexDownloadOptions> _options;
  rt::Ref<DownloadRun> _run;
  float _speedCheckTime = 0;  // seconds of transfer until the speed is looked at
  std::optional<double> _speedCheckBegun;
  bool _isSpeedChecked = false;
  // These are kept for the analytics.
  rt::DateTime _infoStartTime;
  int _infoResponseCode = 0;
  rt::OrderedMap<std::string, std::string> _infoHeader;
};

}  // namespace ZQV::Impl::DL
