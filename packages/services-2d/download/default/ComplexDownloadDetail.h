#pragma once
#include "services-2d/download/default/DownloadDetailBase.h"
#include "services-2d/download/default/DownloadTokens.h"

namespace ZQV::Impl::DL {
class DownloadRun;
}

namespace Kestrum::DownLoad::Default {

// The download of one file to disk, by the mechanism of the newer service. It completes once for each
// run, and can be run again.
class ComplexDownloadDetail : public DownloadDetailBase {
  RT_OBJECT(ComplexDownloadDetail)
  // Without options the file comes in one part and is not checked.
  ComplexDownloadDetail(std::string url, std::string destPath, rt::Ref<DL::ComplexDownloadOptions> options);
  ~ComplexDownloadDetail() override;

  // Returns the task of the run, which never fails, or none when it has been started and not stopped since.
  rt::Task<> Start() { return Start(rt::New<DownloadTokens>(), false); }
  // The caller's tokens are cancelled by a stop, but not disposed.
  virtual rt::Task<> Start(rt::Ref<DownloadTokens> tokens, bool outerTokens = true);
  void Stop() override;

  // These stop it, which a running download reports first, and start it again.
  void Restart() { RestartAsync().Forget(); }
  void Restart(rt::Ref<DownloadTokens> tokens, bool outerTokens = true) { RestartAsync(tokens, outerTokens).Forget(); }
  rt::Task<> RestartAsync() { return RestartAsync(rt::New<DownloadTokens>(), false); }
  rt::Task<> RestartAsync(rt::Ref<DownloadTokens> tokens, bool outerTokens = true);

  float GetProgress() const override;
  // Returns the status with which the server has refused, or 0.
  int GetHttpCode() const override;
  // Whether the server's silence has ended the last run. Its error says Cancelled all the same.
  bool HasTimedOut() const { return _hasTimedOut; }

 private:
  using DownloadRun = ::ZQV::Impl::DL::DownloadRun;
  rt::Task<> Run(rt::Ref<DownloadRun> run, int number);

  const std::string _url;
  const std::string _destPath;
  const rt::Ref<DL::ComplexDownloadOptions> _options;
  rt::Ref<DownloadRun> _run;
  int _runNumber = 0;
  bool _hasTimedOut = false;
};

}  // namespace Kestrum::DownLoad::Default
