/*
 * Carries one pack from the store to its game folder. Start sets up the tokens and launches Run,
 * which waits for Poll, sorts its outcome and sends the analytics record. Poll clears away a
 * used-up pack, orders a new one, reads the host's state every second and lets Finish move the
 * files. Beside it a frame loop advances the timers, and cancels the polling when progress stalls.
 * Every ending, also one from outside by Stop or Error, goes through End, which raises OnComplete
 * once for a run.
 */
#include "sub-apps/google-gad/GoogleAssetDownloadInfo.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/device/Device.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/math/Vector.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Time.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreTimer.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/core3d/extensions/CancellationTokenSourceExtensions.h"
#include "foundation/ksjson/KSJson.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/request/Request.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/google-gad/GoogleAssetDelivery.h"
#include "sub-apps/sub-app-system/registry/FolderChange.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace Tovu::E3D::GoogleGAD {

using ::Kestrum::Brio::KSJson;
using ::Kestrum::Brio::KSJsonDictionary;
using ::Kestrum::Brio::KSJsonObject;
using namespace ::Kestrum::Nimbo::SubAppSys;
using ::Kestrum::Zaziv::Core3D::CoreObject;
using ::Kestrum::Zaziv::Core3D::CoreTimer;
using ::Kestrum::Zaziv::Core3D::CoreToken;
using ::Kestrum::Zaziv::Core3D::SafeDispose;
using ::ZQV::DL;
using ::ZQV::Log;
using ::ZQV::Request;
using ::ZQV::Sys;

namespace {

constexpr int32_t kNotSupportedCode = -100001, kOwnFailureCode = -10002;

// Host apps wrap their answer into a text, some of them several times.
rt::Ref<KSJsonDictionary> Unwrap(rt::Ref<KSJsonObject> data) {
  // Each round takes off one layer of text, and the limit of six keeps the loop bounded.
  for (int depth = 0; depth < 6 && data && data->GetRaw().Is<std::string>(); ++depth) {
    try {
      data = KSJson::Deserialize(*data->AsString());
    } catch (const rt::Exception&) {
      // Unreadable text counts as no answer, which ReadHostState turns into an error.
      return nullptr;
    }
  }
  return data ? data->AsDictionary() : nullptr;
}

template <class T>
T Read(const KSJsonDictionary& members, const std::string& name, T missing) {
  return members.contains(name) && members.at(name) ? members.at(name)->To<T>() : missing;
}

// The store knows no "#" in names.
rt::Task<> MoveFiles(std::string root, std::string target) {
  const auto files = std::make_shared<std::vector<std::string>>(
      co_await rt::RunOnWorker([root] { return rt::Directory::GetFiles(root, "*", rt::Directory::Search::AllBelow); }));
  // The mark stays behind in the store's folder, so that a move cut short can still be recognised
  // there.
  std::erase(*files, rt::Path::Combine(root, SubAppManUtil::UNSAFE_FILE));
  // The cut includes the slash: for the root "/p/s1_pond" it is 11, so
  // "/p/s1_pond/res_lang_en/b.txt" leaves "res_lang_en/b.txt", which becomes "res#lang_en/b.txt"
  // in the target.
  const size_t start = root.size() + !root.ends_with('/');
  const auto next = std::make_shared<std::atomic<size_t>>(0);
  std::vector<rt::Task<>> workers;
  // One processor is left to the rest of the app: 4 of them give 3 workers, 12 give 6, and a
  // single one still gives 1.
  for (int i = std::clamp(rt::Device::Get().processorCount - 1, 1, 6); i > 0; --i) {
    workers.push_back(rt::RunOnWorker([=] {
      // The shared counter hands each index to one worker only, so no file is moved twice and a
      // worker with small files simply takes more of them.
      for (size_t at; (at = (*next)++) < files->size();) {
        const std::string& file = (*files)[at];
        const std::string to = rt::Path::Combine(target, rt::Replace(file.substr(start), "res_lang_", "res#lang_"));
        // FiDi::Move would only log a failure, and the pack would pass for installed.
        rt::Directory::Create(rt::Path::GetDirectoryName(to));
        rt::File::Move(file, to, true);
      }
    }));
  }
  // All workers are waited for before GetResult may throw. Otherwise the caller could go on after
  // the first failure while other workers are still moving files.
  for (const rt::Task<>& worker : workers) co_await worker.End();
  for (const rt::Task<>& worker : workers) worker.GetResult();
}

// The store calls a pack complete even when files have been moved out of it, so such a pack is marked. Where the moving
// was cut short, the store has to fetch the pack anew.
rt::Task<> DropUsedPack(std::string id, rt::CancelToken token) {
  const std::string root = GoogleAssetDelivery::GetResourceRoot(id);
  if (root.empty()) co_return;
  while (FolderChange::IsGoingOn(root)) co_await rt::NextFrame(token);
  // This is asked only after a move begun by an earlier, stopped download has run out, so a pack
  // isn't judged while it is being emptied.
  if (SubAppManUtil::HasUnsafeMark(root, false)) GoogleAssetDelivery::RemoveAsset(id);
}

}  // namespace

void GoogleAssetDownloadInfo::WaitTimer::StartWaiting(float seconds) {
  // ReadHostState calls this every second while the Wi-Fi is missing. Without the early return the
  // countdown would start over each time and never run out.
  if (std::exchange(_isWaiting, true)) return;
  Log::Info(rt::Format("[{0}]开始倒计时{1}秒", _name, seconds));
  _timer = _baseTime = seconds;
}
void GoogleAssetDownloadInfo::WaitTimer::StopWaiting() {
  if (std::exchange(_isWaiting, false)) Log::Info("[" + _name + "]停止倒计时");
}
void GoogleAssetDownloadInfo::WaitTimer::ResetTimer() {
  const int seconds = rt::RoundToInt(_baseTime);
  // The log is written only when whole seconds have been lost: of 60, a timer at 59.8 resets
  // silently, one at 58.9 does not.
  if (rt::RoundToInt(std::exchange(_timer, _baseTime)) != seconds)
    Log::Info(rt::Format("[{0}]剩余{1}秒", _name, seconds));
}

// The id's store form is made from _id, so _id has to stay declared before _iid.
GoogleAssetDownloadInfo::GoogleAssetDownloadInfo(std::string id)
    : _id(std::move(id)), _iid(GoogleAssetDelivery::ConvertId(_id)) {
  if (_id.empty()) throw rt::ArgumentNullException("id");
  _module = GoogleAssetDeliveryModule::GetModule(_id);
  if (!_module) throw rt::ArgumentException("不支持的子包名称：" + _id);
  _targetDirectory = _module->GetTargetDirectory(_id);
}

rt::Ref<GoogleAssetDownloadInfo> GoogleAssetDownloadInfo::GetError(const std::string& id,
                                                                   std::exception_ptr exception) {
  auto info = rt::New<GoogleAssetDownloadInfo>(id);
  // End turns NotStarted into NotSupported, which makes IsDone true at once. Callers can thus
  // treat this like any other download, though it never ran and sends no record.
  info->Error(std::move(exception), kNotSupportedCode);
  return info;
}

void GoogleAssetDownloadInfo::Start(const rt::CancelToken& token) {
  // A run lasts until Run has wound up, so a second Start on a shared download changes nothing.
  if (_isRunning) return;
  _downloadTokenSrc = CoreToken::Create({token});
  // This source hangs on the one above: the caller's cancel reaches both, a timeout only this one.
  // Run tells the two apart by that.
  _timeoutTokenSrc = CoreToken::Create({_downloadTokenSrc->GetToken()});
  _baseTimer = WaitTimer("timeout");
  _wait4wifiInfo = WaitTimer("wait4wifi");
  _state = NotStarted;
  _exception = nullptr;
  _downloadTime = 0;
  _isRunning = true;
  Run(_timeoutTokenSrc->GetToken()).Forget();
}

void GoogleAssetDownloadInfo::Stop() {
  if (_isRunning && !IsDone())
    End(::ZQV::MakeDownloadError(DL::ErrorType::Cancelled, "The download was stopped."), true);
}

void GoogleAssetDownloadInfo::Error(std::exception_ptr exception, int32_t errorCode) {
  if (errorCode != 0) _errorCode = errorCode;
  // The store goes on by itself when the Wi-Fi is back.
  End(std::move(exception), _state != WaitsForWifi);
}

void GoogleAssetDownloadInfo::End(std::exception_ptr exception, bool pauseTransfer) {
  // A handler of OnComplete may let go of the last reference, so the object holds itself until the
  // end.
  const rt::Ref self(this);
  // This must be read first, because the lines below are what makes IsDone true. On a later call
  // the error is still replaced, but OnComplete isn't raised again.
  const bool wasDone = IsDone();
  _exception = std::move(exception);
  if (_state == NotStarted) _state = NotSupported;
  if (std::exchange(_isDownloading, false) && pauseTransfer) CallCancelDownload();
  if (wasDone) return;
  SafeDispose(std::exchange(_downloadTokenSrc, nullptr));
  if (_isRunning && CoreObject::Ins) CoreTimer::RemoveAll(self);
  OnComplete.Raise();
}

void GoogleAssetDownloadInfo::CallCancelDownload() const {
  Request::Route("kestrum://bundle/pauseDownload", {{"key", _iid}});
}

rt::Task<> GoogleAssetDownloadInfo::Run(rt::CancelToken token) {
  rt::Task<> polling = Poll(token);
  // Waiting for the end doesn't throw. The error is fetched separately, so that one given by Stop
  // or Error can take precedence over the cancellation it causes in Poll.
  co_await polling.End();
  std::exception_ptr error = polling.GetError();
  if (IsDone()) {
    // It was ended from outside.
  } else if (!error) {
    End(nullptr, false);
  } else if (_isDownloading && rt::IsError<rt::OperationCanceledException>(error)) {
    using enum DL::ErrorType;
    // If the caller's side wasn't cancelled, OnTimerStep did it for lack of progress.
    Error(::ZQV::MakeDownloadError(_downloadTokenSrc->IsCancelled() ? Cancelled : Timeout, rt::MessageOf(error)), 0);
  } else {
    // Download errors and the Wi-Fi error keep the host's code, while others, such as an
    // IOException from the module, get our own. A cancel before the order has gone out also ends
    // here, since _isDownloading is still false.
    const bool isTold = ::ZQV::GetDownloadErrorType(error) || rt::IsError<GADErrorException>(error);
    Error(error, isTold ? 0 : kOwnFailureCode);
  }
  // It lives longer than the download source, because Poll uses its token up to this point.
  SafeDispose(std::exchange(_timeoutTokenSrc, nullptr));
  _isRunning = false;
  // Nothing is recorded once the app has ended.
  if (CoreObject::Ins) SendRecord();
}

rt::Task<> GoogleAssetDownloadInfo::Poll(rt::CancelToken token) {
  using enum DL::ErrorType;
  // This has to come before the order, or the store could report an emptied pack as complete.
  co_await DropUsedPack(_id, token);
  // An older transfer of the pack needs a moment to come to rest.
  CallCancelDownload();
  co_await rt::Delay(0.5, rt::Clock::Real, token);
  Request::Route("kestrum://bundle/startDownload", {{"key", _iid}});
  _state = Started;
  _isDownloading = true;
  CoreTimer::AddFrameLoop(this, {rt::WeakRef(this), &GoogleAssetDownloadInfo::OnTimerStep});
  co_await rt::Delay(1, rt::Clock::Real, token);
  _baseTimer.StartWaiting(TIMEOUT_SECONDS);
  while (_state != Completed) {
    co_await rt::Delay(1, rt::Clock::Real, token);
    ReadHostState();
    // The code is checked before the state, as it tells more. An answer without any code was read
    // as -1 and fails here too.
    if (_errorCode != 0) throw DL::DownloadErrorException(InternalError, std::to_string(_errorCode));
    if (_state == NotSupported) throw DL::DownloadErrorException(InternalError, "不支持的下载");
    if (_state == Ended) throw DL::DownloadErrorException(ContentIncomplete, "The store has ended the download.");
    // The state is still WaitsForWifi here, so Error doesn't pause the transfer.
    if (_wait4wifiInfo.IsTimeout()) throw GADErrorException(GADErrorException::ErrorType::WaitForWifi, "等待wifi下载");
  }
  // Moving files brings no progress from the host, so a countdown left running could cancel a
  // large pack near its end.
  _baseTimer.StopWaiting();
  co_await Finish(token);
  // The store's copy goes only after everything has succeeded. After a failure DropUsedPack
  // decides about it on the next try.
  GoogleAssetDelivery::RemoveAsset(_id);
}

void GoogleAssetDownloadInfo::ReadHostState() {
  using enum DL::ErrorType;
  rt::Ref<KSJsonObject> data;
  if (!Request::Route("kestrum://bundle/getFullDownloadInfo", data, {{"key", _iid}}))
    throw DL::DownloadErrorException(InternalError, "下载信息路由请求失败");
  // This comes before the answer is looked at, so that a lost connection is named as such even
  // when the answer is unreadable.
  if (Sys::GetInfo()->GetNetworkInfo() == Sys::NetworkInfoValue::Disconnected)
    throw DL::DownloadErrorException(NetworkError, "网络被关闭");
  const auto answer = Unwrap(data);
  if (!answer) throw DL::DownloadErrorException(InternalError, "无法解析路由数据：" + (data ? data->ToString() : ""));

  // Lower values are raised to NotSupported: a -7 becomes -1. A -2 let through would read as
  // NotStarted, and IsDone would stay false after the failure.
  _state = std::max<int32_t>(Read(*answer, "state", 0), NotSupported);
  const float lastProgress = _progress;
  // The host counts to 100, so 44 becomes 0.44. In other states the last value stands.
  if (_state == Downloading) _progress = std::clamp(Read(*answer, "progress", 0.0f) / 100, 0.0f, 1.0f);
  // Waiting in the store's queue doesn't count as a stall. A progress that stays at 9 resets the
  // countdown once, on its first report, and the download then times out.
  if (_progress != lastProgress || _state == Pending) _baseTimer.ResetTimer();
  if (_state == WaitsForWifi)
    _wait4wifiInfo.StartWaiting(2);
  else
    _wait4wifiInfo.StopWaiting();
  _totalSize = Read<int64_t>(*answer, "totalSize", 0);
  _errorCode = Read(*answer, "errorCode", -1);
}

rt::Task<> GoogleAssetDownloadInfo::Finish(rt::CancelToken token) {
  std::string root = GoogleAssetDelivery::GetResourceRoot(_id);
  if (root.empty()) throw DL::DownloadErrorException(DL::ErrorType::StorageIOError, "GAD下载好的包找不到资源路径");
  // An earlier move has already taken files out, so the remainder would make an incomplete game.
  if (SubAppManUtil::HasUnsafeMark(root, false))
    throw DL::DownloadErrorException(DL::ErrorType::ContentIncomplete, "The store has only the rest of the pack.");
  // Unlike the change below, this one is never finished. If the move fails, the mark stays and the
  // next download has the pack fetched anew.
  const FolderChange emptying(root);  // its mark goes with the pack
  // Some packs hold one folder of their own name, as in "s1_pond/s1_pond/a.txt". Its content is
  // what belongs in the target, not the folder.
  if (auto inner = rt::Directory::GetDirectories(root); inner.size() == 1 && rt::Path::GetFileName(inner[0]) == _iid)
    root = inner[0];
  {
    // Half a pack among the files of an older version must not pass for a game.
    FolderChange change(_targetDirectory);
    // No token is passed on, so a cancel can't break off the move halfway. If it throws, Finish is
    // skipped and the target stays marked.
    co_await MoveFiles(root, _targetDirectory);
    change.Finish();
  }
  if (!CoreObject::Ins) throw rt::OperationCanceledException();  // the app has ended meanwhile
  co_await _module->OnPackageDownloadComplete(_id, token);
}

void GoogleAssetDownloadInfo::OnTimerStep() {
  if (!_isDownloading) return;
  // Unscaled time keeps the countdown independent of the game's speed.
  const float seconds = rt::Time::GetUnscaledDeltaTime();
  _downloadTime += seconds;
  _baseTimer.Advance(seconds);
  _wait4wifiInfo.Advance(seconds);
  if (_baseTimer.IsTimeout()) _timeoutTokenSrc->Cancel();
}

void GoogleAssetDownloadInfo::SendRecord() const {
  const auto info = GoogleAssetDelivery::GetAssetInfo(_id);
  rt::OrderedMap<std::string, rt::Box> record = {{"id", _id},
                                                 {"bundleType", info ? info->Mode : "null"},
                                                 {"totalSize", _totalSize},
                                                 {"duration", int32_t(std::ceil(_downloadTime))}};
  // Added values may replace the four above, but not the event type or the error fields set after
  // them.
  for (const auto& [key, value] : _moreInfo) record[key] = value;
  record["eventType"] = !_exception ? "SUCCESS" : ::ZQV::IsCancelledDownload(_exception) ? "CANCEL" : "ERROR";
  if (_exception) {
    const auto type = ::ZQV::GetDownloadErrorType(_exception);
    record["errorCode"] = _errorCode;
    record["errorType"] = type ? rt::EnumName(*type) : rt::TypeNameOf(_exception);
    // The share becomes whole percent, rounded down: 0.5 gives 50.
    record["progress"] = int32_t(_progress * 100);
  }
  ::Kestrum::Nimbo::Product::Analytics::GetQastel()->Record("NIMBO_GADDL", record);
}

RT_CLASS(GoogleAssetDownloadInfo, RT_BASES(rt::IDisposable));

}  // namespace Tovu::E3D::GoogleGAD
