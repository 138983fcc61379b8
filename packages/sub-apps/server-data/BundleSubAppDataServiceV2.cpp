/*
 * Keeps the server's list of sub-apps in memory, hands single entries to callers and to the
 * registered checkers, and renews the list through a chain of asynchronous steps. The constructor
 * loads local data first, because the steps are made from it, and then informs the checkers. A
 * successful request replaces _serverData and writes it to disk, but the checkers get the new
 * entries only when Terminate runs. _hasNews links the two: it tells Terminate whether the steps
 * can be dropped.
 */
#include "sub-apps/server-data/BundleSubAppDataServiceV2.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/text/Version.h"
#include "foundation/core3d/AppCfg3D.h"
#include "services/zqv/dl/DL.h"
#include "services/zqv/request/KSServerRequestManager.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/server-data/AppMainSubAppInstallUpdateChecker.h"
#include "sub-apps/server-data/SubAppDataHelper.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using ::Kestrum::Nimbo::SubAppSys::SubAppMan;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;

// The list names the newest main sub-app. When the one for the installed version cannot be had, the known one stays.
static rt::Ref<BundleSubAppDataModel> WithKnownMain(const BundleSubAppDataModel& list,
                                                    const rt::Ref<SubAppModel>& known) {
  // A new model is built because the list still belongs to the step that made it. The entries
  // themselves are shared, not copied. With a null `known` the list's own entries stay.
  auto result = rt::New<BundleSubAppDataModel>();
  result->MainVersion = list.MainVersion;
  for (const auto& subApp : list.SubApps) result->SubApps.push_back(known && subApp->Id == known->Id ? known : subApp);
  return result;
}

BundleSubAppDataServiceV2::BundleSubAppDataServiceV2() : _logger(SubAppDataHelper::GetLogger()) {
  LoadLocalData();
  _steps = MakeDataLoadingSteps(_serverData);
  UpdateCheckers();
}

// Only a cached list is tested for age, a preset is taken as it is. Once the cache is deleted, the
// second load turns to the preset, and an empty model stands in when there is none.
void BundleSubAppDataServiceV2::LoadLocalData() {
  SubAppDataHelper::LoadedData loaded = SubAppDataHelper::LoadServerData();
  if (loaded.model && !loaded.isPreset && IsOutdated(*loaded.model)) {
    SubAppDataHelper::DeleteServerData();
    loaded = SubAppDataHelper::LoadServerData();
    if (!loaded.model) loaded.model = rt::New<BundleSubAppDataModel>();
  }
  _serverData = loaded.model;
  _isPresetData = loaded.isPreset;
}

// Compares the main version the data was fetched for with the installed one: data for 1.2.0 is
// outdated once 1.3.0 is installed, while equal or newer data stays. An empty MainVersion counts
// as a default Version.
bool BundleSubAppDataServiceV2::IsOutdated(const BundleSubAppDataModel& data) const {
  if (!data.Find(SubAppDataHelper::GetServerSubAppId(AppCfg3D::Default->GetAppId()))) {
    _logger->Info("获取的服务器数据没有主体子包的数据");
    return false;
  }
  const auto version = SubAppMan::GetDefaultSubAppData()->GetVersionInfo();
  if (!version) return false;  // the start will fail by the missing sub-app
  rt::Version fetchedFor = data.MainVersion.empty() ? rt::Version() : rt::Version::Parse(data.MainVersion);
  rt::Version installed = rt::Version::Parse(version->GetVersion());
  if (fetchedFor >= installed) return false;
  _logger->Error(rt::Format("服务器的默认子包版本号:{0}低于本地安装的版本号：{1}，直接弃用服务器的数据。",
                            fetchedFor.ToText(), installed.ToText()));
  return true;
}

// A checker whose app id is not in the list is given null, so data it held before does not linger.
void BundleSubAppDataServiceV2::UpdateCheckers() {
  SubAppMan::ForeachCheckers<AppMainSubAppInstallUpdateChecker>(
      [&](const std::string& appId, const auto& checker) { checker->UpdateData(GetData(appId)); });
}

rt::Ref<SubAppModel> BundleSubAppDataServiceV2::GetData(const std::string& appId) {
  return _serverData ? _serverData->Find(SubAppDataHelper::GetServerSubAppId(appId)) : nullptr;
}

void BundleSubAppDataServiceV2::Request() { RequestAndLog().Forget(); }
// Nobody awaits the task that Request starts, so exceptions have to be logged here or they would
// go unnoticed.
rt::Task<> BundleSubAppDataServiceV2::RequestAndLog() {
  try {
    co_await RequestAsync();
  } catch (...) {
    ZQV::Log::Exception(std::current_exception());
  }
}

rt::Task<bool> BundleSubAppDataServiceV2::RequestAsync(rt::CancelToken token) {
  if (_isRequesting) throw rt::NotSupportedException("当前正在请求数据，不允许再次调用请求代码");
  // Clears the flag on every way out, exceptions included. It is created after the test above, so
  // a refused second call cannot clear the flag of the running one.
  struct Running {
    bool& flag;
    explicit Running(bool& flag) : flag(flag) { flag = true; }
    ~Running() { flag = false; }
  } running(_isRequesting);
  try {
    // The co_await has to stay inside the try: returning the task itself would let failures of the
    // steps pass the handlers. Exceptions of other types still reach the caller.
    co_return co_await RunSteps(token);
  } catch (const ZQV::DL::DownloadErrorException& error) {
    _logger->Info(error.ToString());
  } catch (const ZQV::Impl::Request::KSServerRequestException& error) {
    _logger->Info(error.ToString());
  }
  co_return false;
}

rt::Task<bool> BundleSubAppDataServiceV2::RunSteps(rt::CancelToken token) {
  if (ZQV::Sys::GetInfo()->GetNetworkInfo() == ZQV::Sys::NetworkInfoValue::Disconnected) co_return false;
  if (_steps.empty()) {
    _logger->Info("请求已完成，不用重新再请求");
    co_return true;
  }
  // The service may be terminated meanwhile.
  const std::vector<rt::Ref<IDataLoadingStep>> steps = _steps;
  // The index moves only after a step returns true. If step 1 returns false or throws, it stays 1,
  // and the next request starts there with the state object of step 0.
  while (_curStepIndex < steps.size()) {
    rt::Ref<IDataLoadingStep> step = steps[_curStepIndex];
    rt::Ref<rt::Object> lastState = _curStepIndex > 0 ? steps[_curStepIndex - 1]->GetSuccessStateObject() : nullptr;
    _logger->Info("正在执行：" + std::string(step->AsObject().GetType().GetName()));
    if (!co_await step->Run(lastState, _logger, token)) break;
    ++_curStepIndex;
  }
  auto data = rt::Cast<BundleSubAppDataModel>(steps.back()->GetSuccessStateObject());
  if (!data) throw rt::NotSupportedException("serverData");
  // An index below the size means that a step returned false. GetData must still read the old
  // _serverData here, so this comes before the assignment below.
  if (_curStepIndex < steps.size()) data = WithKnownMain(*data, GetData(AppCfg3D::Default->GetAppId()));
  _serverData = data;
  _isPresetData = false;
  _hasNews = true;
  SubAppDataHelper::SaveServerData(data);
  co_return true;
}

void BundleSubAppDataServiceV2::Terminate() {
  UpdateCheckers();
  // After a failure the next start of the service asks again.
  if (!_hasNews) return;
  // With no steps left, later requests return true without asking the server, provided that the
  // network is connected.
  _steps.clear();
  _hasServerData = true;
}

RT_CLASS(BundleSubAppDataServiceV2, RT_BASES(ISubAppDataService));

}  // namespace App::Main
