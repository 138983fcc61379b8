/*
 * Asks the server which installed applets have updates and where a package can be downloaded.
 * CheckUpdateInfo works in the background and leaves its answers in _updates, from where
 * GetUpdateInfo reads them without a request; GetDownloadInfo hands its answer straight to the
 * caller. Both send through Ask, which repeats failed requests, and both are bound to the
 * service's own token.
 */
#include "sub-apps/cocos-applets/CocosAppletDataService.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Number.h"
#include "engine/tasks/Delay.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/core3d/extensions/CancellationTokenSourceExtensions.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/request/KSServerDataRequest.h"
#include "services/zqv/request/KSServerRequestManager.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/cocos-applets/CocosAppletsMan.h"

namespace Kestrum::Nimbo::CocosApplets {

using Brio::KSJson;
using Product::KSServerDataRequest;
using Zaziv::Core3D::CoreToken;
using ::ZQV::Request;

namespace {

using Values = rt::OrderedMap<std::string, rt::Box>;

constexpr int32_t kEngineVersion = 1000000;
// Counts the repeats after the first try, so a request is sent three times at most.
constexpr int kRetries = 2;
constexpr float kTimeout = 10;
constexpr const char* kNoNumber = "id必须为数字！";

// Takes its arguments by value because the coroutine goes on after the caller's variables are
// gone. It returns the whole response, since Ask looks for an error inside it.
rt::Task<Request::JsonResponse> Get(std::string url, Request::StringMap query) {
  Request::JsonResponse response = Request::KSServerGet(url, query, {}, kTimeout);
  co_await response;
  co_return response;
}

// Nobody awaits the request, so its error would go unnoticed without this. Cancellation is an
// expected end and is not logged. The logger is passed in so that the coroutine does not need the
// service to be alive.
rt::Task<> LogFailure(rt::Task<> request, rt::Ref<::ZQV::ILogger> logger) {
  co_await request.End();
  const std::exception_ptr error = request.GetError();
  if (error && !rt::IsError<rt::OperationCanceledException>(error)) logger->Exception(error);
}

}  // namespace

CocosAppletDataService::CocosAppletDataService()
    : _tokenSrc(CoreToken::Create()), _globalToken(_tokenSrc->GetToken()) {}

// The member is already null when SafeDispose starts, so the same source is not handed over twice.
void CocosAppletDataService::Dispose() { Zaziv::Core3D::SafeDispose(std::exchange(_tokenSrc, nullptr)); }

std::string CocosAppletDataService::GetServerUrl() {
  // Only mode 0 leads to the test host; every other mode goes to the production host.
  const int mode = KSServerDataRequest::GetServerMode();
  return KSServerDataRequest::GetMainstayBaseUrl(mode == 0 ? TestHost : ProductionHost, mode);
}

// Gives a copy, so a later answer does not change what the caller holds. It is empty until the
// server has told of this applet.
std::optional<AppletUpdatePackageInfoResponse> CocosAppletDataService::GetUpdateInfo(const std::string& id) const {
  return _updates.contains(id) ? std::optional(_updates.at(id)) : std::nullopt;
}

rt::Task<CocosAppletDataService::Json> CocosAppletDataService::Ask(std::string operationKey, std::string failure,
                                                                   Send send, rt::CancelToken token) {
  // Attempts run from 0 to 2. After the first failure the wait is 5 * 1 = 5, after the second 5 *
  // 2 = 10, and the third failure is thrown to the caller.
  for (int attempt = 0;; ++attempt) {
    token.ThrowIfCancelled();
    const rt::Task<Request::JsonResponse> request = send();
    co_await request.End();
    // Comes before the error is looked at, so a request that failed because of the cancellation is
    // reported as cancelled and not repeated.
    token.ThrowIfCancelled();
    // A failure can lie in the task or in the response of a task that has ended well, and both
    // count.
    const std::exception_ptr error = request.GetError() ? request.GetError() : request.GetResult()->GetException();
    if (!error) co_return request.GetResult()->GetResult();
    _logger->Info(failure + rt::ToText(error));
    // Only errors of the server request are worth another try. Any other would come back the same
    // way and is thrown at once.
    if (attempt == kRetries || !rt::IsError<::ZQV::Impl::Request::KSServerRequestException>(error))
      std::rethrow_exception(error);
    _logger->Info(rt::Format("{0}: 第{1}次请求开始", operationKey, attempt));
    co_await rt::Delay(5 * (attempt + 1), rt::Clock::Real, token);
  }
}

void CocosAppletDataService::CheckUpdateInfo(const std::vector<std::string>& ids) {
  _logger->Info("正在请求子包更新信息：" + KSJson::Serialize(ids));
  LogFailure(RequestUpdates(ids), _logger).Forget();
}

// One applet with an odd id, or one odd record in the answer, does not keep the others from their updates.
rt::Task<> CocosAppletDataService::RequestUpdates(std::vector<std::string> ids) {
  const std::string language = ::ZQV::Sys::GetInfo()->GetLanguage();
  // The answer names packages by number alone, and this map leads back to the ids.
  std::map<int32_t, std::string> idsByNumber;
  std::vector<rt::Box> items;
  for (const std::string& id : ids) {
    const auto applet = CocosAppletsMan::GetData(id, false);
    if (!applet || !applet->Exists) continue;
    // The number must be unique as well. If "a" and "b" both carry 12, "a" keeps it and "b" is
    // logged and left out, since an answer for 12 could not be told apart.
    const auto number = rt::TryParse<int32_t>(applet->GetNumberId());
    if (!number)
      _logger->Error(std::string(kNoNumber) + " " + id);
    else if (!idsByNumber.emplace(*number, id).second)
      _logger->Error(id + " has the same number as " + idsByNumber[*number]);
    else
      items.push_back(Values{{"PackageID", *number}, {"Lang", language}, {"VerID", applet->GetVersion()}});
  }
  const auto body = Request::RequestBody::Json(Values{{"ResourceTypeCode", Util::GetFidelityString()},
                                                      {"GECocos2DVerID", kEngineVersion},
                                                      {"IsReadDefaultLang", 1},
                                                      {"PackageResultList", items}});
  // The address is worked out anew for each attempt, so a repeat follows a change of server mode.
  // The token is captured by value and this is not captured.
  const Send send = [body, token = _globalToken] {
    return Request::KSServerPostAsync(GetServerUrl() + "PackageData/CheckPackageUpdate", token, {}, body, {}, kTimeout);
  };
  const Json data = co_await Ask("更新信息请求", "更新信息请求失败..\n", send, _globalToken);
  // An answer of the wrong shape ends the request without an exception, and what is known from
  // earlier answers stays.
  if (!data || !data->IsDictionary()) {
    _logger->Info("更新信息请求失败..\n   无返回值");
    co_return;
  }
  const auto answer = data->To<AppletUpdateServerResponse>();
  _logger->Info(KSJson::Serialize(answer));
  for (const AppletUpdatePackageInfoResponse& package : answer.packageInfoList) {
    // Only applets named in the answer are overwritten; the others keep their earlier information.
    if (idsByNumber.contains(package.packageID))
      _updates[idsByNumber[package.packageID]] = package;
    else
      _logger->Error(rt::Format("the server tells of package {0}, which nobody has asked about", package.packageID));
  }
  _logger->Info("更新信息请求成功!");
}

rt::Task<AppletDownloadPackageInfoResponse> CocosAppletDataService::GetDownloadInfo(std::string numberId,
                                                                                    rt::CancelToken token,
                                                                                    int32_t retryCount, int32_t level) {
  // Checked before anything is sent. As this is a coroutine, the caller meets the exception when
  // awaiting the task.
  if (!rt::TryParse<int32_t>(numberId)) throw rt::InvalidOperationException(kNoNumber);
  const Request::StringMap query = {{"PackageID", numberId},
                                    {"ResourceTypeCode", Util::GetFidelityString()},
                                    {"GECocos2DVerID", std::to_string(kEngineVersion)},
                                    {"IsReadDefaultLang", "1"},
                                    {"Lang", ::ZQV::Sys::GetInfo()->GetLanguage()},
                                    {"RetryCount", std::to_string(retryCount)},
                                    {"Level", std::to_string(level)}};
  const Send send = [query] { return Get(GetServerUrl() + "PackageData/GetPackageFileData", query); };
  // Either token ends the request: the caller's own or that of the service.
  const auto linked = CoreToken::Create({token, _globalToken});
  const rt::Task<Json> request =
      Ask("子包" + numberId + "下载请求", "子包" + numberId + "下载信息请求失败..\n", send, linked->GetToken());
  // Waits without throwing, so that linked is disposed of after a failure too. GetResult then
  // passes the failure on.
  co_await request.End();
  linked->Dispose();
  const Json data = request.GetResult();
  // No data, data of another shape and a record without fileDataInfo all end in the same
  // exception.
  const auto info = data && data->IsDictionary() ? data->To<AppletDownloadServerResponse>().fileDataInfo : std::nullopt;
  if (!info) throw rt::Exception("服务端数据无法转为AppletDownloadServerResponse");
  _logger->Info("子包" + numberId + "下载信息请求成功!");
  co_return *info;
}

RT_CLASS(CocosAppletDataService, RT_BASES(rt::IDisposable));

}  // namespace Kestrum::Nimbo::CocosApplets
