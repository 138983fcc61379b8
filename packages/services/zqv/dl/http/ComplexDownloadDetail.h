#pragma once
#include "services/zqv/dl/common/BasicDownloadDetail.h"
#include "services/zqv/dl/common/DownloadTokens.h"

namespace ZQV::Impl::DL {

class DownloadRun;

// The download of one file to disk that refuses what the server cannot do. DL::DownloadFile makes another kind; whoever
// wants this one makes and starts it. The first outcome stays.
//
//   auto detail = rt::New<ComplexDownloadDetail>(url, path, options);
//   co_await detail->Start();
class ComplexDownloadDetail : public BasicDownloadDetail {
  RT_OBJECT(ComplexDownloadDetail)
  ComplexDownloadDetail(std::string url, std::string destPath, rt::Ref<::ZQV::DL::ComplexDownloadOptions> options);
  ~ComplexDownloadDetail() override;

  // Returns the task of the download, which never fails, or none when it has been started and not stopped since.
  rt::Task<> Start();
  // The caller's tokens are cancelled by a stop, but not disposed.
  rt::Task<> Start(rt::Ref<DownloadTokens> tokens, bool outerTokens = true);
  void Stop() override { Stop(true); }
  void Dispose() override { Stop(false); }

  std::string GetUrl() const override { return _url; }
  std::string GetDestinationPath() const override { return _destPath; }
  rt::Ref<::ZQV::DL::ComplexDownloadOptions> GetOptions() const override { return _options; }
  float GetProgress() const override;
  // Returns the status with which the server has refused, or 0.
  int GetHttpCode() const override;

 private:
  rt::Task<> Run(rt::Ref<DownloadRun> run);
  void Poll();
  void Stop(bool manually);
  void Done(std::exception_ptr exception);

  const std::string _url;
  const std::string _destPath;
  const rt::Ref<::ZQV::DL::ComplexDownloadOptions> _options;
  rt::Ref<DownloadRun> _run;
};

}  // namespace ZQV::Impl::DL
