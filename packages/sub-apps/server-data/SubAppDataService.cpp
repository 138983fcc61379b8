/*
 * Asks the installed data service for the server's data again and again, until it has some or has
 * failed too often. SetInstance comes first: it ends the requests of the previous service and
 * makes the cancel source whose token the next loop takes. StartService then starts the loop
 * without waiting for it, and _isRequesting keeps a second one from running beside it. Both
 * regular ends go through Stop, which tells the listeners; a cancelled loop leaves without telling
 * them.
 */
#include "sub-apps/server-data/SubAppDataService.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/tasks/Delay.h"
#include "foundation/core3d/AppCfg3D.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/server-data/SubAppDataHelper.h"

namespace App::Main {

using ::Kestrum::Nimbo::Product::Analytics;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;

void SubAppDataService::SetInstance(rt::Ref<ISubAppDataService> service) {
  SubAppDataHelper::Init();
  CancelRequests();
  Current = std::move(service);
  _source = rt::New<rt::CancelSource>();
}

void SubAppDataService::CancelRequests() {
  _isRequesting = false;
  // Taken out of the field before Cancel, so that code which runs on cancellation and comes back
  // here finds no source to cancel twice.
  rt::Ref<rt::CancelSource> source = std::exchange(_source, nullptr);
  if (!source) return;
  source->Cancel();
  source->Dispose();
}

void SubAppDataService::StartService() {
  if (_isRequesting) return;
  // While IsRootSubApp is not set, a 3D app may start the service from anywhere.
  if (AppCfg3D::Is3D() && IsRootSubApp && !IsRootSubApp()) {
    SubAppDataHelper::GetLogger()->Info("非Root子包，不允许StartService");
    return;
  }
  if (!Current) throw rt::NullReferenceException("Current没有初始化!");
  RequestLoop().Forget();
  rt::Log("SubAppDataService StartService");
}

rt::Task<> SubAppDataService::RequestLoop() {
  if (_isRequesting) co_return;
  _isRequesting = true;
  _retryTimesLeft = RETRY_TIMES;
  // Another service, or none, may be installed meanwhile. Then these requests are over, and the state is not theirs.
  const rt::Ref<ISubAppDataService> service = Current;
  // The loop keeps the token it began with. A later SetInstance makes a new source, which does not
  // revive this loop.
  const rt::CancelToken token = _source ? _source->GetToken() : rt::CancelToken();
  const rt::Ref<ZQV::ILogger> logger = SubAppDataHelper::GetLogger();

  while (_retryTimesLeft > 0) {
    if (ZQV::Sys::GetInfo()->GetNetworkInfo() == ZQV::Sys::NetworkInfoValue::Disconnected) {
      // Being offline is no failure: it gives back all five tries and the loop looks again after
      // each interval.
      _retryTimesLeft = RETRY_TIMES;
      _interval = RETRY_INTERVAL;
      co_await rt::Delay(RETRY_INTERVAL, rt::Clock::Unscaled, token);
      continue;
    }
    logger->Info("Trying Get Data");
    bool hasData = false;
    try {
      hasData = co_await service->RequestAsync(token);
    } catch (const rt::OperationCanceledException&) {
      logger->Info("服务器请求取消或超时");
    } catch (...) {
      logger->Exception(std::current_exception());
    }
    // A cancelled request and one that timed out are both caught above. This tells them apart,
    // before a cancelled loop can touch state that may belong to its successor.
    token.ThrowIfCancelled();
    if (hasData) {
      logger->Info("Got Data, Stopping Daemon.");
      Stop(service, true);
      Analytics::GetZephra()->Event("NIMBO_SA_DATA", "请求成功");
      co_return;
    }
    if (--_retryTimesLeft == 0) break;
    logger->Info("剩余重试请求次数：" + std::to_string(_retryTimesLeft));
    // Starting from 0, the waits after the first four failures are 5, 10, 15 and 20. The fifth
    // failure ends the loop without a wait.
    _interval += RETRY_INTERVAL;
    co_await rt::Delay(_interval, rt::Clock::Unscaled, token);
  }
  logger->Info("请求次数达到上限，停止请求。");
  Stop(service, false);
}

void SubAppDataService::Stop(const rt::Ref<ISubAppDataService>& service, bool hasData) {
  // Whoever hears of it may start the service again.
  _isRequesting = false;
  service->Terminate();
  OnServiceStopped.Raise(hasData);
}

void SubAppDataService::DeleteCache() {
  SubAppDataHelper::GetLogger()->Info("正在强制删除服务器子包数据缓存");
  SubAppDataHelper::DeleteServerData();
}

void SubAppDataService::ResetValues() {
  _retryTimesLeft = RETRY_TIMES;
  _interval = 0;
}

void SubAppDataService::ClearEverything() {
  CancelRequests();
  ResetValues();
  OnServiceStopped.Clear();
  SubAppDataHelper::ClearEverything();
  Current = nullptr;
  LatestData = nullptr;
}

// ClearEverything leaves IsRootSubApp alone, so it is dropped here.
static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  SubAppDataService::ClearEverything();
  SubAppDataService::IsRootSubApp = nullptr;
});

RT_CLASS(ISubAppDataService);

}  // namespace App::Main
