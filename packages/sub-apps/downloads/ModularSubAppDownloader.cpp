#include "sub-apps/downloads/ModularSubAppDownloader.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/text/Guid.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/CoreToken.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/downloads/SubAppSuperDownloadException.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using ::Kestrum::Nimbo::SubAppSys::SubAppMan;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;
using ::Kestrum::Zaziv::Core3D::CoreToken;
using ::ZQV::DL;
using ErrorType = SubAppSuperDownloadException::ErrorType;

ModularSubAppDownloader::ModularSubAppDownloader(std::string appId, std::string lang, rt::Ref<DownloadOptions> options)
    : _appId(std::move(appId)),
      _lang(lang.empty() ? ::ZQV::Sys::GetInfo()->GetLanguage() : std::move(lang)),
      _options(std::move(options)) {
  if (rt::IsBlank(_appId)) throw rt::ArgumentNullException("appId");
}

void ModularSubAppDownloader::AddModule(const Module& module) {
  if (_status != DL::DownloadStatus::Ready) throw rt::InvalidOperationException("下载期间不允许调用本方法");
  if (!module) throw rt::ArgumentNullException("module");
  if (std::ranges::find(_modules, module) == _modules.end()) _modules.push_back(module);
}

void ModularSubAppDownloader::StartDownload(rt::CancelToken token) {
  if (_status != DL::DownloadStatus::Ready) return;
  _isInterrupted = false;
  _startTime = rt::DateTime::Now();
  _stage = "prepare";
  _status = DL::DownloadStatus::Running;
  Run(std::move(token)).Forget();
}

void ModularSubAppDownloader::Stop() {
  if (rt::Ref<rt::CancelSource> source = _tokenSrc) source->Cancel();
}

const std::string& ModularSubAppDownloader::GetKey() const { return _key = rt::Guid::New().ToText(); }

float ModularSubAppDownloader::GetProgress() const {
  float progress = 0;
  for (size_t i = 0; i < _moduleProgress.size(); ++i)
    progress += _moduleProgress[i] * _modules[i]->GetTotalProgressShare() * _progressRatio;
  return progress;
}

void ModularSubAppDownloader::Report(float progress) {
  auto place = std::ranges::find(_modules, _currentModule);
  if (place == _modules.end()) return;
  _moduleProgress[place - _modules.begin()] = progress;
  _onProgress.Raise(GetProgress());
}

rt::Task<> ModularSubAppDownloader::Run(rt::CancelToken token) {
  rt::Task<> download = Download(std::move(token));
  co_await download.End();
  if (rt::Ref<rt::CancelSource> source = std::exchange(_tokenSrc, nullptr)) source->Dispose();
  if (download.GetError()) {
    Fail(download.GetError());
    co_return;
  }
  if (_filesCount > 0) SendRecord();
  End();
}

rt::Task<> ModularSubAppDownloader::Download(rt::CancelToken callersToken) {
  _tokenSrc = CoreToken::Create({callersToken});
  rt::CancelToken token = _tokenSrc->GetToken();
  if (_modules.empty()) throw SubAppSuperDownloadException(ErrorType::NoModules);
  _stage = "wait4Data";
  if (!forceGAD && !SubAppDataService::Current->HasData()) co_await WaitForServerData(token);

  SubAppMan::Data data = SubAppMan::GetData(_appId, true);
  _moduleProgress.assign(_modules.size(), 0);
  float shares = 0;
  for (const Module& module : _modules) shares += module->GetTotalProgressShare();
  _progressRatio = 1 / shares;
  for (size_t i = 0; i < _modules.size(); ++i) {
    _currentModule = _modules[i];
    co_await _currentModule->StartDownload(token, {this, &ModularSubAppDownloader::Report});
    _stage = _currentModule->GetStage();
    if (_currentModule->GetNoServerData())
      throw DL::DownloadErrorException(DL::ErrorType::DataEmpty, "服务器找不到可下载的资源");
    _filesCount += _currentModule->GetFileDownloaded();
    _bytes += _currentModule->GetSizeTotal();
  }
  _stage = "finalize";
  bool isDelivered = _filesCount > 0 || data->GetExists();
  for (const Module& module : _modules) isDelivered = isDelivered && co_await module->CheckDelivered(token);
  if (!isDelivered)
    throw DL::DownloadErrorException(
        DL::ErrorType::Confused, _filesCount > 0 ? "下载已完成，但子包内容不可用" : "下载的数据为空，但子包内容不可用");
}

rt::Task<> ModularSubAppDownloader::WaitForServerData(rt::CancelToken token) {
  auto service = SubAppDataService::Current;
  bool hasData = false;
  // Only the sub-app that the app was started for asks the server.
  bool isAskedElsewhere = AppCfg3D::Is3D() && SubAppDataService::IsRootSubApp && !SubAppDataService::IsRootSubApp();
  if (service->HasServerData() || isAskedElsewhere) {
    hasData = service->HasData();
  } else {
    rt::TaskSource<bool> answer(rt::Continuations::NextTurn);
    rt::Ref<rt::CancelSource> timeout = CoreToken::Create({token});
    timeout->CancelAfter(DL::defaultRequestTimeout);
    timeout->GetToken().Register([answer] { answer.TrySetCancelled(); });
    rt::Action<bool> onStopped = [answer](bool isThere) { answer.TrySetResult(isThere); };
    SubAppDataService::OnServiceStopped.Add(onStopped);
    SubAppDataService::StartService();
    rt::Task<bool> wait = answer.GetTask();
    co_await wait.End();
    SubAppDataService::OnServiceStopped.Remove(onStopped);
    timeout->Dispose();
    hasData = wait.GetStatus() == rt::TaskStatus::Done && !token.IsCancelled() && wait.GetResult();
  }
  if (!hasData) throw SubAppSuperDownloadException(ErrorType::NoServerData);
}

void ModularSubAppDownloader::Fail(const std::exception_ptr& error) {
  _exception = error;
  if (!rt::IsError<DL::DownloadErrorException>(error) && !rt::IsError<SubAppSuperDownloadException>(error) &&
      !rt::IsError<rt::OperationCanceledException>(error))
    ::ZQV::Log::Error(::ZQV::LoggedError{error});
  _status = DL::DownloadStatus::Failed;
  // The last word of a transfer that the app's end has cancelled comes when the statistics are gone as well.
  if (!_isInterrupted && SubAppDataService::Current) SendRecord();
  End();
}

RT_CLASS(ModularSubAppDownloader, RT_BASES(Kestrum::Nimbo::SubAppSys::ISubAppDownloadDetail,
                                           Kestrum::Nimbo::SubAppSys::SuperDownload::ISubAppSuperDownloader));

}  // namespace App::Main
