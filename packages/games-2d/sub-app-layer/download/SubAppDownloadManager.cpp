/*
 * Downloads modules one at a time and tells a script callback of each outcome. A request goes from
 * DownloadVertify, which may put a question to the parent, through the lookup in the server's list
 * to DownloadDetail, which begins it or queues it behind the current one; a worker then reports
 * back through the callbacks of GetDownloadParams to Complete. The callback may call back into the
 * manager at any report, so state is settled before reporting, and InOneStep holds back the next
 * download until the outermost step has ended. The counters _stops and _beginnings let code that
 * has waited or reported notice that it was overtaken.
 */
#include "games-2d/sub-app-layer/download/SubAppDownloadManager.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/Path.h"
#include "engine/lua/LuaExport.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/NativeMessage.h"
#include "games-2d/framework/DataStatisticsUtilities.h"
#include "games-2d/sub-app-layer/SubAppSysUtility.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/AppUtil.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/download/DL.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"
#include "services-2d/sub-app-store/data/BundleSubAppData.h"
#include "services-2d/sub-app-store/downloaders/BundleSubAppDownloaderNative.h"
#include "services-2d/util/ScriptCallback.h"

using Kestrum::Modules::SubAppSys::SubAppDownloadManager;

namespace Kestrum::Modules::SubAppSys {

RT_CLASS(DownLoadState, RT_METHOD(Reset), RT_FIELD(actionId), RT_FIELD(message), RT_FIELD(moduleId),
         RT_FIELD(errorCode), RT_FIELD(progress), RT_FIELD(success), RT_FIELD(downloadArray));
RT_CLASS(SubAppDownloadRequest, RT_FIELD(PackageName), RT_FIELD(ResourceType), RT_FIELD(Version), RT_FIELD(RequestType),
         RT_METHOD(Clear), RT_METHOD(IsValid));
// What scripts may do.
RT_CLASS(SubAppDownloadManager, RT_METHOD(GetInstance), RT_STATIC_FIELD(IsPausedEnable), RT_METHOD(Init),
         RT_METHOD(RegisterCallback), RT_METHOD(LogoutCallback), RT_METHOD(SetDownloadRequest),
         RT_METHOD(RequestAsyncForLua), RT_METHOD(ClearDownloadRequest), RT_METHOD(DownloadVertify),
         RT_METHOD(DownloadDetail), RT_METHOD(AddToDownloadQueue), RT_METHOD(RemoveDownloadItem),
         RT_METHOD(RemoveDownloadQueue), RT_METHOD(GetQueueLength), RT_GETTER(DownloadQueue), RT_METHOD(IsDownloading),
         RT_METHOD(GetDownloadStatus), RT_METHOD(StopDownload), RT_METHOD(StopCurrentDownload),
         RT_METHOD(RemoveFileDownload), RT_METHOD(ClearState), RT_PROPERTY(IsPaused), RT_PROPERTY(PercentStep),
         RT_PROPERTY(TimeStep), RT_METHOD(Download), RT_METHOD(DeleteCache), RT_METHOD(CheckMD5), RT_METHOD(IsNative),
         RT_METHOD(NoNetWork), RT_METHOD(IsUnEnough), RT_METHOD(DownloadingTip),
         RT_OVERLOAD(OpenModule, void (Self::*)(const std::string&, const std::string&)),
         RT_OVERLOAD(OpenModule,
                     void (Self::*)(const std::string&, std::string, std::string, std::string, std::string)),
         RT_METHOD(AddCacheModules), RT_METHOD(RemoveCacheModules), RT_METHOD(GetCacheModuleData),
         RT_METHOD(CheckCopyFromCacheAssetsAsync), RT_METHOD(EnableAutoSyncCacheModules), RT_FIELD(SubAppDownloadTips),
         RT_FIELD(IsReportCancelDownLoad), RT_FIELD(IsSilentMode), RT_FIELD(IsRequestAsync), RT_FIELD(LastIntertStatus),
         RT_FIELD(downloadDetail), RT_FIELD(currentResKey), RT_FIELD(IsWifiVertify));

}  // namespace Kestrum::Modules::SubAppSys
RT_LUA_ENUM(Kestrum::Modules::SubAppSys::DownLoadAction);
RT_LUA(Kestrum::Modules::SubAppSys::DownLoadState);
RT_LUA(Kestrum::Modules::SubAppSys::SubAppDownloadManager);
// What these give to scripts.
RT_LUA(Kestrum::App::BundleSubAppDataModel::SubAppModel);
RT_LUA(Kestrum::SubAppSys::ISubAppDownloadDetail);
RT_LUA(Kestrum::SubAppSys::SubAppVersionInfo);

namespace Kestrum::Modules::SubAppSys {
namespace {

using App::AppUtil;
using App::BundleSubAppData;
using App::CacheModulesCtrl;
using Brio::KSJson;
using DownLoad::DL;
using Framework::Utilities::DataStatisticsUtilities;
using Native::NativeProtocol;
using Files = App::SubAppManageUtil;
using System = ::Kestrum::SubAppSys::SubAppSystem;
using Records = SubAppSysUtility::Texts;

// 300 << 20 is 314,572,800 bytes, that is 300 MiB. A float holds this number exactly.
constexpr float kLeastRoom = 300 << 20;
constexpr const char* kBase = App::KeyResourceModel::kBase;

// The events of the statistics, for a module itself and for its other parts.
struct Statistic {
  const char *id, *name, *partId, *partName;
  void Send(const std::string& key, const std::string& text, const std::string& more) const {
    // The key of the part being downloaded decides which pair of id and name is sent: kBase takes
    // the first pair, any other key the second.
    const bool isBase = key == kBase;
    DataStatisticsUtilities::SendDataStatistics(isBase ? id : partId, isBase ? name : partName, text, more);
  }
};
constexpr Statistic kStepStart{"1AFC685F-143D-956B-B0FD-2A9824ECDE01", "公共统计-超级app-子包开始下载",
                               "12221981-9738-EB5A-2FEF-C5B7B11BCDAD", "公共统计-超级app-语音包开始下载"};
constexpr Statistic kStepDone{"015CBAEA-1B28-D06F-703D-97776FA074D6", "公共统计-超级app-子包下载成功",
                              "5892BAAC-D4F3-3B2E-2B07-532369AE7B33", "公共统计-超级app-语音包下载成功"};
constexpr Statistic kFailure{"CCF94059-717D-D50F-CD50-A94FA8D1B496", "公共统计-超级app-子包下载失败 ",
                             "9529EB8E-2D94-F7D9-F735-40DC95CB3946", "公共统计-超级app-语音包下载失败"};

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<SubAppDownloadManager>(); }

auto Find(const std::vector<SubAppDownloadManager::Model>& queue, const std::string& id) {
  return std::ranges::find_if(queue, [&](const auto& model) { return model->Id == id; });
}

// False for a null model, so callers may pass downingItem without a check of their own.
bool Is(const SubAppDownloadManager::Model& model, const std::string& id) { return model && model->Id == id; }

void NoteMilestone(const char* tag, const char* state, const std::string& id) {
  NativeProtocol::SetCrashTag("Custom", tag + id);
  NativeProtocol::SetGameState(state, id);
}

// The parental gate answers "1" for yes: alone, or in the parameters of the host's message.
bool IsYes(const std::optional<std::string>& answer) {
  bool isYes = answer == "1";
  // The result is assigned only after parsing has succeeded, so a text that does not parse leaves
  // it at no. An answer of "0", or none at all, is a no as well.
  if (!isYes && answer && answer->starts_with('{'))
    rt::Guarded([&] { isYes = KSJson::Deserialize<Zaziv::NativeMessage>(*answer).params == "1"; });
  return isYes;
}

bool HasTooLittleRoom() {
  // The host gives -1 when it does not tell. That counts as enough room, so that such a host does
  // not block every download.
  const float room = SubAppSysUtility::GetSDAvailableSizeByte();
  return room >= 0 && room < kLeastRoom;
}

}  // namespace

void SubAppDownloadRequest::Clear() {
  PackageName = Version = "";
  ResourceType = "x2";
  RequestType = 0;
}

// ---- Set-up

bool SubAppDownloadManager::Init() {
  try {
    MoveOldModuleToNewPath();
  } catch (const rt::Exception&) {
    Logger()->Warn("cannot take over the modules of an older version", std::current_exception());
  }
  // True even when the move has failed: the manager works without the old modules, and a later
  // call can try again as long as the old folder is there.
  return true;
}

void SubAppDownloadManager::RegisterCallback(Callback callback) {
  App::Util::SetScriptCallback(this, luaCallBack, std::move(callback));
}

void SubAppDownloadManager::MoveOldModuleToNewPath() {
  const std::string& root = Files::PersistantDataPath;
  const std::string old = rt::Path::Combine(root, Files::OLD_SUB_APP_FOLDER_NAME);
  const std::string now = rt::Path::Combine(root, Files::SUB_APP_FOLDER_NAME);
  // Without an old folder there is nothing to take over, so later calls end here.
  if (root.empty() || !rt::Directory::Exists(old)) return;
  rt::Directory::Create(now);
  for (const std::string& folder : rt::Directory::GetDirectories(old)) {
    const std::string target = rt::Path::Combine(now, rt::Path::GetFileName(folder));
    // A module that already has a folder at the new place keeps it. The old one is not moved over
    // it.
    if (!rt::Directory::Exists(target)) rt::Directory::Move(folder, target);
  }
  // The host's list holds paths into the old folder. They are rewritten once the modules have
  // moved and before the old folder is deleted, so a failure on the way leaves that folder for
  // another try.
  const std::string list = SubAppSysUtility::GetSharedPreferences("child_package_list", "[]");
  // An unchanged list may be the default for one that could not be had.
  if (const std::string moved = rt::Replace(list, old, now); moved != list)
    SubAppSysUtility::SetSharedPreferences("child_package_list", moved);
  rt::Directory::Delete(old);
}

// ---- The server's list

void SubAppDownloadManager::SetDownloadRequest(const std::string& packageName, const std::string& resourceType,
                                               const std::string& version, int requestType) {
  // These values stay for later requests too: RetrieveDownloadInfoAsync asks again with whatever
  // was set last.
  _request->PackageName = packageName;
  _request->ResourceType = resourceType;
  _request->Version = version;
  _request->RequestType = requestType;
}

rt::Task<bool> SubAppDownloadManager::RequestAsync(rt::Action<bool> callback) {
  bool isGood = false;
  try {
    isGood = co_await BundleSubAppData::RequestAsync(_request->PackageName, _request->ResourceType, _request->Version,
                                                     _request->RequestType);
    if (isGood) {
      // Set on success alone. After a failed request the list still counts as never fetched, and
      // the next lookup asks the server first.
      IsRequestAsync = true;
      Records infos;
      for (const Model& model : BundleSubAppData::GetServerData()->SubApps) {
        // Picks the modules that CheckMD5 does not find up to date, and passes over ids that
        // cannot be a plain file name. The records are collected and written to the host's list in
        // one go.
        if (rt::Path::IsFileName(model->Id) && !CheckMD5(model->Id, false)) infos[model->Id] = R"({"isOpen":"1"})";
      }
      SubAppSysUtility::SetSubModuleInfos(infos);
    }
  } catch (const rt::Exception&) {
    Logger()->Error("the request for the list of modules has failed", std::current_exception());
  }
  // Called after success and failure alike, and outside the try, so that an error of the callback
  // is not logged as a failed request.
  if (callback) callback(isGood);
  co_return isGood;
}

void SubAppDownloadManager::RequestAsyncForLua(const std::string& packageName, const std::string& resourceType,
                                               const std::string& version, int requestType, rt::Action<bool> callback) {
  SetDownloadRequest(packageName, resourceType, version, requestType);
  RequestAsync(std::move(callback)).Forget();
}

SubAppDownloadManager::Model SubAppDownloadManager::GetDownloadInfo(const std::string& id) const {
  return BundleSubAppData::GetSubAppData(id);
}

rt::Task<SubAppDownloadManager::Model> SubAppDownloadManager::RetrieveDownloadInfoAsync(std::string id) {
  // Makes one request at most. With no list yet, it asks once and returns what that gives, even
  // nothing. With a list, it looks there first and asks again only for an id that is missing,
  // which the server may have added since.
  const bool isFirst = !IsRequestAsync;
  if (isFirst) co_await RequestAsync();
  if (const Model info = GetDownloadInfo(id); info || isFirst) co_return info;
  co_await RequestAsync();
  co_return GetDownloadInfo(id);
}

// ---- The parent's agreement

void SubAppDownloadManager::DownloadVertify(const std::string& id, bool isOnQueue) {
  if (id.empty()) return;
  Logger()->Info("WifiVertify begin: " + id);
  // An earlier question about the module counts no more: its answer may never come.
  std::erase_if(_questions, [&](const Question& question) { return question.id == id; });
  // Must come first, so that the two questions below are answered for the network of this moment.
  AppUtil::FreshNetworkType();
  // Wi-Fi needs no agreement. Mobile data does, and with neither there is nothing to ask about.
  if (AppUtil::IsWifiEnabled()) return LookUpAndDownload(id).Forget();
  if (!AppUtil::IsMobileNet()) return HandleNoNetwork(id);
  SubAppDownloadTips->StopTipAllSound();
  IsWifiVertify = true;
  // One answer serves all who have asked by then.
  _questions.push_back({id, isOnQueue});
  SubAppSysUtility::ShowVerify(3, "0", {rt::WeakRef(this), &SubAppDownloadManager::OnVertified}, 1);
}

void SubAppDownloadManager::OnVertified(const EventData& answer) {
  // The host may answer twice, or after the game's exit.
  if (!std::exchange(IsWifiVertify, false)) return;
  // The agreement is worked out once and applied to each waiting question.
  const bool isAgreed = IsYes(answer);
  InOneStep([&] {
    const int stops = _stops;
    // The list is emptied before the loop, so a question that the script raises during a report
    // waits for its own answer instead of changing the list being walked.
    for (const Question& question : std::exchange(_questions, {})) {
      downLoadState->downloadArray = downloadQueue;
      Report(DownLoadAction::WifiVertify, question.id, isAgreed);
      if (stops != _stops) return;  // the script wants none of them any more
      if (isAgreed) {
        // A question whose download was stopped while the parent was thinking is reported as
        // stopped, even after a yes.
        question.isStopped ? ReportStopped(question.id) : LookUpAndDownload(question.id).Forget();
      } else if (question.isOnQueue) {
        // A refusal for an item taken from the queue ends the whole queue, and the questions that
        // remain in this loop are dropped with it. A refusal for a single request, below, drops
        // that module alone and lets the queue go on.
        return StopDownload("");
      } else {
        RemoveDownloadItem(question.id);
        _isNextDue = true;
      }
    }
  });
}

void SubAppDownloadManager::HandleNoNetwork(const std::string& id) {
  downLoadState->downloadArray = downloadQueue;
  Report(DownLoadAction::Error, id);
  Logger()->Debug("没有网络: " + id);
  NoNetWork();
}

void SubAppDownloadManager::ReportStopped(const std::string& id) {
  // The same code that OnEnd gives for a cancelled download.
  downLoadState->errorCode = 2;
  Report(DownLoadAction::Error, id);
}

rt::Task<> SubAppDownloadManager::LookUpAndDownload(std::string id) {
  // Token and stop count are taken before the wait. Taken after it, they would already include an
  // exit or a stop that happened meanwhile, and the checks below would see no change.
  const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  const int stops = _stops;
  const Model info = co_await RetrieveDownloadInfoAsync(id);
  // The next game has not asked for it.
  if (gameExit.IsCancelled()) co_return;
  if (stops != _stops) co_return ReportStopped(id);
  if (info) {
    Logger()->Debug("子包开始下载: " + id);
    // While paused the module only joins the queue, where SetIsPaused(false) finds it.
    if (_isPaused) {
      AddToDownloadQueue(id);
    } else {
      DownloadDetail(id);
    }
    co_return;
  }
  Logger()->Debug("子包开始下载失败: " + id);
  // The script hears of the failure and the tip is given before the queue goes on, since the next
  // download waits for the end of the step.
  InOneStep([&] {
    Report(DownLoadAction::Error, id);
    DownfailTip();
    _isNextDue = true;
  });
}

// ---- The queue

template <class F>
void SubAppDownloadManager::InOneStep(F steps) {
  // Keeps the manager alive in case a script lets go of it during the steps.
  const rt::Ref self(this);
  ++_steps;
  rt::Guarded(steps);
  // Steps can nest: a worker that fails inside DownloadDetail runs Complete in a second step. Its
  // end takes _steps from 2 to 1 and starts nothing; the outer end takes it to 0 and starts the
  // next download once, however often it was marked as due. The mark is cleared first, so that it
  // can be set afresh by what starts now.
  if (--_steps == 0 && std::exchange(_isNextDue, false)) DownloadNext();
}

int SubAppDownloadManager::DownloadDetail(const std::string& id) {
  if (id.empty()) return -1;
  const Model info = GetDownloadInfo(id);
  // Already running or waiting for the parent's answer: counts as begun, and is not begun twice.
  if (Is(downingItem, id) || IsAskedAbout(id)) return 1;
  // One download at a time. While A runs, a first call for B queues it and returns 2, and a second
  // call finds it in the queue and returns 0.
  if (info && downingItem) return AddToDownloadQueue(id) ? 2 : 0;
  if (!info) Logger()->Info("信息位空");
  // -1 means that nothing was begun: an empty or unknown id, a paused manager, or a script that
  // intervened at the Start report.
  if (!info || _isPaused) return -1;

  int result = 1;
  InOneStep([&] {
    try {
      result = Begin(info);
    } catch (const rt::Exception& error) {
      // An error while beginning takes the same way as a failed worker, with code 1. The result
      // stays 1, and the script learns of the failure from the Error report.
      Complete(id, 1, error.GetMessage());
    }
  });
  return result;
}

int SubAppDownloadManager::Begin(const Model& info) {
  const std::string id = info->Id;
  // Leaves the queue as it becomes the current one. Otherwise it would be downloaded a second
  // time.
  RemoveDownloadItem(id);
  downingItem = info;
  // Tells this beginning from later ones. If the script stops the module in the Start report and
  // begins it again, downingItem is set once more but _beginnings has moved on, say from 5 to 6,
  // and this older call must give up.
  const int number = ++_beginnings;
  NoteMilestone("Download_Module_Begin_", "DonwnloadModuleBegin", id);
  downLoadState->downloadArray = downloadQueue;
  Report(DownLoadAction::Start, id);
  // The script may have stopped it, or paused.
  if (!downingItem || number != _beginnings) return -1;
  // Up to date already. No worker starts and no Success report follows; the caller gets 3 and the
  // queue goes on.
  if (CheckMD5(id, true)) {
    Logger()->Info("无需更新!");
    downingItem = nullptr;
    _isNextDue = true;
    return 3;
  }
  // The empty id stands for the current module. Its temporary data is deleted so that the worker
  // does not meet leftovers of an earlier try.
  RemoveFileDownload("");
  DownloadModule(id);
  return 1;
}

bool SubAppDownloadManager::AddToDownloadQueue(const std::string& id) {
  const Model info = GetDownloadInfo(id);
  // False for a module that the server's list does not have, and for one that is queued already.
  // The queue thus holds an id once at most.
  if (!info || Find(downloadQueue, id) != downloadQueue.end()) return false;
  downloadQueue.push_back(info);
  return true;
}

bool SubAppDownloadManager::RemoveDownloadItem(const std::string& id) {
  const auto found = Find(downloadQueue, id);
  if (found == downloadQueue.end()) return false;
  downloadQueue.erase(found);
  return true;
}

int SubAppDownloadManager::GetDownloadStatus(const std::string& id) const {
  // The order decides where several are true: a module that is queued and also being asked about
  // counts as queued, 2, not as 3.
  if (Is(downingItem, id)) return 1;
  if (Find(downloadQueue, id) != downloadQueue.end()) return 2;
  return IsAskedAbout(id) ? 3 : 0;
}

bool SubAppDownloadManager::IsAskedAbout(const std::string& id) const {
  return std::ranges::count(_questions, id, &Question::id) > 0;
}

void SubAppDownloadManager::DownloadNext() {
  // Inside a step only the mark is set. InOneStep calls again when the outermost one ends.
  if (_steps > 0) {
    _isNextDue = true;
    return;
  }
  // A callback may have started another one. Its end goes on with the queue.
  if (_isPaused || downingItem) return;
  const Model next = PopDownloadQueue();
  if (!next) return;
  // After a change of network the item has to pass DownloadVertify again. It is marked as coming
  // from the queue, so a refusal ends the rest too.
  if (IsChangeInternet()) {
    DownloadVertify(next->Id, true);
  } else {
    DownloadDetail(next->Id);
  }
}

SubAppDownloadManager::Model SubAppDownloadManager::PopDownloadQueue() {
  // What a parent is being asked about may be in the queue too. It alone waits for the answer.
  const auto next = std::ranges::find_if(downloadQueue, [&](const Model& model) { return !IsAskedAbout(model->Id); });
  // Null for an empty queue, and also when the parent is being asked about everything in it.
  if (next == downloadQueue.end()) return nullptr;
  const Model model = *next;
  downloadQueue.erase(next);
  return model;
}

void SubAppDownloadManager::SetIsPaused(bool value) {
  // Setting the same value again does nothing. A second pause would otherwise stop and requeue
  // once more.
  if (std::exchange(_isPaused, value) == value) return;
  if (!value) {
    Logger()->Info("暂停恢复, 正在重启下载");
    return DownloadNext();
  }
  if (downingItem) {
    // The interrupted module goes to the front, so that it is the first to go on: with A running
    // and B, C waiting, the queue becomes A, B, C. Removing it beforehand keeps it from standing
    // there twice.
    RemoveDownloadItem(downingItem->Id);
    downloadQueue.insert(downloadQueue.begin(), downingItem);
  }
  Logger()->DebugFormat("下载暂停,当前队列等待个数：{0}", downloadQueue.size());
  // _isPaused is already true here, so the end of this stop starts nothing from the queue.
  StopCurrentDownload();
}

// ---- Stopping

void SubAppDownloadManager::CancelDownload() {
  // The worker reports its end inside the call. By then it must no longer be the current one. There may be none yet.
  downingItem = nullptr;
  // Callers run inside a step, whose end acts on this mark.
  _isNextDue = true;
  if (const Worker worker = std::exchange(downloadDetail, nullptr)) worker->Dispose();
}

void SubAppDownloadManager::DeleteStopped(const std::string& id) {
  // The script that heard of the stop may have begun the same download anew.
  if (!id.empty() && !Is(downingItem, id)) DeleteCache(id);
}

void SubAppDownloadManager::StopDownload(const std::string& id) {
  InOneStep([&] {
    // Lookups and answers under way compare this count with the one they started with, and give up
    // when it has grown.
    ++_stops;
    // Read before CancelDownload clears the current one. The running download and the queue end
    // whatever the id is; the id chooses whose temporary data is deleted and which questions are
    // marked. An empty one stands for the current module and for all questions.
    const std::string stopped = id.empty() && downingItem ? downingItem->Id : id;
    downloadQueue.clear();
    // The answer may come with that to a later question.
    for (Question& question : _questions) question.isStopped |= id.empty() || question.id == id;
    CancelDownload();
    DeleteStopped(stopped);
  });
}

void SubAppDownloadManager::StopCurrentDownload() {
  InOneStep([&] {
    // Unlike StopDownload this leaves the queue and _stops alone, so the next module starts when
    // the step ends, unless the manager is paused.
    const std::string stopped = downingItem ? downingItem->Id : "";
    CancelDownload();
    DeleteStopped(stopped);
  });
}

void SubAppDownloadManager::RemoveFileDownload(const std::string& id) {
  if (!id.empty()) return DeleteCache(id);
  if (downingItem) DeleteCache(downingItem->Id);
}

void SubAppDownloadManager::DeleteCache(const std::string& id) { System::DeleteTemp(id); }

void SubAppDownloadManager::ClearState() {
  Logger()->Debug("ClearState - 开始清除下载管理器状态");
  StopDownload("");
  // With the questions gone and IsWifiVertify false, an answer that still arrives is ignored by
  // OnVertified.
  _questions.clear();
  _request->Clear();
  IsRequestAsync = IsWifiVertify = _isPaused = false;
  currentResKey = "";
  LastIntertStatus = 0;
  downLoadState = rt::New<DownLoadState>();
}

void SubAppDownloadManager::Dispose() {
  ClearState();
  LogoutCallback();
  SubAppDownloadTips->StopTipAllSound();
  SubAppDownloadTips->Dispose();
  // ClearState leaves these settings as scripts have set them. They go back to their defaults
  // here, so that they do not carry over into later use of the manager.
  IsSilentMode = false;
  IsReportCancelDownLoad = true;
  percentStep = 1;
  timeStep = 100;
}

// ---- Workers

void SubAppDownloadManager::SetPercentStep(int value) {
  // Takes whole percents from 1 to 99. Anything else is ignored and the old step stays.
  if (value > 0 && value < 100) percentStep = value;
}

void SubAppDownloadManager::SetTimeStep(int value) {
  if (value > 0) timeStep = value;
}

SubAppDownloadManager::Worker SubAppDownloadManager::Download(const std::string& id, bool isNative) {
  std::string root = GetSubAppResourceRoot(id);
  // Nothing can be installed in the package.
  const bool isPackaged = Files::IsStreamingAssetPath(root);
  // Registered first, so that the lookup below can give the module a place outside the package.
  if (isPackaged) CacheModulesCtrl::AddCacheModule(id);
  const auto cached = CacheModulesCtrl::GetCacheModule(id);
  // An update waits while games may use the old files. What a broken installation has left is of no use to any.
  if (cached && (isPackaged || System::IsInstalled(id))) root = cached->GetTempResourceRoot();
  Worker worker;
  if (isNative) {
    worker = rt::New<App::BundleSubAppDownloaderAndroid>(id, root);
  } else {
    worker = rt::New<App::BundleSubAppDownloaderSingle>(id, root);
  }
  // The worker wants a fraction: a step of 5 becomes 0.05. Without the cast the whole-number
  // division would give 0.
  worker->SetPercentStep(float(percentStep) / 100);
  worker->SetTimeStep(timeStep);
  return worker;
}

void SubAppDownloadManager::DownloadModuleSilent(const std::string& id, const Parameter& parameter) {
  if (id.empty()) return;
  downLoadState->moduleId = id;
  parameter.OnStart();
  // Ends with code 4 before a worker exists, so there is none to dispose.
  if (HasTooLittleRoom()) return parameter.OnComplete(4, "空间不足");
  SubAppSysUtility::SetSubModuleInfo(id, R"({"timestamp":"0"})");
  const Worker worker = Download(id, false);
  // The worker lets go of the callbacks when it is disposed.
  const rt::WeakRef weak(worker);
  worker->SetCallbacks(parameter.OnProgress, [self = rt::Ref(this), id, weak, parameter](bool isGood) {
    // The worker may be gone by then. OnEnd takes a null one and reports a plain failure.
    self->OnEnd(id, weak.Lock(), isGood, parameter);
  });
  worker->SetCustomCallBack(parameter.OnCustomCallBack);
  worker->SetSetpCallbacks(parameter.OnStartStep, parameter.OnCompleteStep);
  // Stored before the start, because a download that ends at once must find itself here to be
  // cleared or disposed.
  downloadDetail = worker;
  worker->StartDownload().Forget();
}

void SubAppDownloadManager::OnEnd(const std::string& id, const Worker& worker, bool isGood,
                                  const Parameter& parameter) {
  if (isGood) return parameter.OnComplete(0, "下载成功");
  auto type = DL::ErrorType::UnKown;
  std::string message;
  try {
    // Thrown again so that the catch clauses can sort it by type. Without a worker or a stored
    // error nothing is thrown, and the end counts as failure 1 with an empty message.
    if (const auto error = worker ? worker->GetException() : nullptr) std::rethrow_exception(error);
  } catch (const DL::DownloadErrorException& error) {
    type = error.GetErrorType();
    message = error.GetMessage();
  } catch (const rt::Exception& error) {
    message = error.GetMessage();
  }
  // 2 for cancelled, 3 for timed out and 1 for all other failures. Complete acts on these numbers,
  // on 0 for success and on 4 for too little room.
  const int code = type == DL::ErrorType::Cancelled ? 2 : type == DL::ErrorType::Timeout ? 3 : 1;
  parameter.OnComplete(code, message);
}

SubAppDownloadManager::Parameter SubAppDownloadManager::GetDownloadParams(const std::string& id) {
  // Each callback holds this reference, so the manager lives as long as a worker can still report
  // to it.
  const rt::Ref self(this);
  Parameter parameter;
  parameter.ModuleId = id;
  parameter.OnStart = [self] { self->UpdateIntertStatus(); };
  parameter.OnProgress = [self, id](float value) {
    // Progress reports carry an empty list in place of the queue, which other reports may have
    // left there.
    self->downLoadState->downloadArray.emplace();
    self->downLoadState->progress = value;
    self->Report(DownLoadAction::Progress, id);
  };
  parameter.OnStartStep = [self, id](const std::string& key) {
    kStepStart.Send(key, self->IsSilentMode ? "JMXZ" : "SDXZ", id);
    // Remembered so that Complete can tell which part a failure belongs to in the statistics.
    self->currentResKey = key;
  };
  parameter.OnCompleteStep = [self, id](const std::string& key) {
    kStepDone.Send(key, self->IsSilentMode ? "JMXZ" : "SDXZ", id);
  };
  parameter.OnCustomCallBack = [self, id](int type, const std::string& text) {
    // The other kinds of callback are not passed on to scripts.
    if (type != int(::Kestrum::SubAppSys::BundleDownloaderCallbackType::WeakNetWork)) return;
    self->downLoadState->message = text;
    self->Report(DownLoadAction::WeakNetWork, id, self->downLoadState->success);
  };
  parameter.OnComplete = [self, id](int code, const std::string& message) {
    // The next download waits until the outcome has been reported and counted. Started earlier, it
    // could overwrite the shared state in between.
    self->InOneStep([&] { self->Complete(id, code, message); });
  };
  return parameter;
}

// ---- Outcomes

void SubAppDownloadManager::Complete(const std::string& id, int code, const std::string& message) {
  // A copy, since the script may start another download or clear the state during the reports
  // below, which changes currentResKey before the statistics are sent.
  const std::string key = currentResKey;
  if (code == 0) DownloadSuccess(id);
  if (code == 1 || code == 2) DownloadError(id, code);
  if (code == 3) DownloadTimeout(id);
  if (code == 4) DownloadUnEnough(id);

  if (code == 1) kFailure.Send(key, id, message);
  // A cancelled download counts as a failure only while IsReportCancelDownLoad is set. Too little
  // room, code 4, sends no event.
  if (code == 2 && IsReportCancelDownLoad) kFailure.Send(key, id, "取消下载");
  if (code == 3) kFailure.Send(key, id, "下载超时");
}

void SubAppDownloadManager::DownloadSuccess(const std::string& id) {
  Logger()->Info("下载成功!");
  // The server's list serves when the module is no longer the current one. If it is not there
  // either, the record gets an empty name and the icon in the module's folder.
  const Model info = Is(downingItem, id) ? downingItem : GetDownloadInfo(id);
  const std::string root = GetSubAppResourceRoot(id);
  std::string icon = rt::Path::Combine(root, "icon.png");
  // The cover's address replaces the icon file only if there is one and the app's configuration
  // asks for it.
  const bool isUrl = info && !info->CoverImageUrl.empty() && App::AppConfig::GetApp()->GetBoolean("isUrlIconPath");
  if (isUrl) icon = info->CoverImageUrl;
  const Records record{
      {"name", info ? info->Name : ""}, {"subpkgPath", root}, {"subsoundPath", root}, {"iconPath", icon}};
  SubAppSysUtility::SetSubModuleInfo(id, KSJson::Serialize(record));
  NoteMilestone("Download_Module_Success_", "DonwnloadModuleSuccess", id);
  // Cleared before the Success report, so that the script may begin another download from its
  // callback. The host's record is already written by then.
  downloadDetail = nullptr;
  downingItem = nullptr;
  _isNextDue = true;
  Report(DownLoadAction::Success, id, true);
}

void SubAppDownloadManager::DownloadError(const std::string& id, int code) {
  // Comes before the reports, so that the script finds no current download and may begin a new
  // one.
  CancelDownload();
  if (code != 2) DownfailTip();
  downLoadState->errorCode = code;
  Report(DownLoadAction::Error, id);
  // When the network is gone or has changed, the rest of the queue would fail in the same way. The
  // script then hears Suspend after Error, and the queue is emptied.
  if (GetIntertStatus() == 0 || IsChangeInternet()) DownloadSuspend(id, true);
}

void SubAppDownloadManager::DownloadTimeout(const std::string& id) {
  NoNetWork();
  // Only the current download ends. After a timeout the queue goes on with the next module.
  StopCurrentDownload();
  Report(DownLoadAction::TimeOut, id);
}

void SubAppDownloadManager::DownloadUnEnough(const std::string& id) {
  Logger()->Info("下载空间不足！");
  if (!IsSilentMode) Tip(SubAppDownloadTips->UnEnoughWord(""), SubAppDownloadTips->UnEnoughSndPath(""));
  // Too little room ends the whole queue, not just this module.
  StopDownload("");
  Report(DownLoadAction::UnEnough, id);
}

void SubAppDownloadManager::DownloadSuspend(const std::string& id, bool justSuspend) {
  Logger()->Info("下载中断!");
  if (!justSuspend) NoNetWork();
  // Copied before StopDownload empties the queue, so that the script can still see what was
  // waiting.
  downLoadState->downloadArray = downloadQueue;
  StopDownload(id);
  Report(DownLoadAction::Suspend, id);
}

void SubAppDownloadManager::Report(DownLoadAction action, const std::string& id, bool isGood) {
  // One state object serves all reports. Fields that are not set here, such as errorCode and
  // message, keep the values of an earlier report unless the caller has set them.
  downLoadState->moduleId = id;
  downLoadState->actionId = int(action);
  downLoadState->success = isGood;
  TryLuaCallBack(id, downLoadState);
}

void SubAppDownloadManager::TryLuaCallBack(const std::string& id, const rt::Ref<DownLoadState>& state) {
  // A copy, because the script may replace or remove the callback while it runs, which would
  // otherwise destroy the function being called.
  const Callback callback = luaCallBack;
  if (!callback) return;
  try {
    callback(id, state);
  } catch (const rt::Exception&) {
    // An error in the script must not break off the step that reports, or the queue would be left
    // half updated.
    Logger()->Warn("the script's callback has failed", std::current_exception());
  }
}

// ---- Tips

void SubAppDownloadManager::Tip(const std::string& text, const std::string& sound) {
  // While the same sound is still playing, text and sound are both skipped, so that failures in
  // quick succession give one tip.
  if (SubAppDownloadTips->IsSoundPlaying(sound)) return;
  ShowToast(text);
  SubAppDownloadTips->PlayTipSound(sound);
}

void SubAppDownloadManager::NoNetWork() {
  Tip(SubAppDownloadTips->NoNetWorkWord(""), SubAppDownloadTips->NoNetWorkSndPath(""));
}

void SubAppDownloadManager::DownfailTip() {
  Logger()->Info("下载失败");
  if (!IsSilentMode) Tip(SubAppDownloadTips->DownloadFailWord(""), SubAppDownloadTips->DownloadFailSndPath(""));
}

bool SubAppDownloadManager::IsUnEnough() {
  // A host that does not tell its free room is taken to have enough.
  if (!HasTooLittleRoom()) return false;
  if (!IsSilentMode) Tip(SubAppDownloadTips->UnEnoughWord(""), SubAppDownloadTips->UnEnoughSndPath(""));
  return true;
}

void SubAppDownloadManager::DownloadingTip() {
  if (!IsSilentMode) Tip(SubAppDownloadTips->DownloadingWord(""), SubAppDownloadTips->DownloadingSndPath(""));
}

void SubAppDownloadManager::ShowToast(const std::string& text) {
  if (!IsSilentMode) SubAppSysUtility::ShowToast(text);
}

// ---- Facts about modules

bool SubAppDownloadManager::CheckMD5(const std::string& id, bool isToast) const {
  return System::CheckMD5(id, isToast);
}

std::string SubAppDownloadManager::GetSubAppResourceRoot(const std::string& id) const {
  return System::GetSubAppResourceRoot(id).value_or("");
}

int SubAppDownloadManager::GetIntertStatus() const { return App::BundleSubAppDownloaderBase::GetIntertStatus(); }

static rt::Task<> Open(SubAppSysUtility::Texts game) {
  // The texts are held by value, as this goes on after OpenModule has returned.
  const std::string id = game["ident"];
  std::string root = System::GetSubAppResourceRoot(id).value_or("");
  // The host opens no folder inside the application package.
  if (App::SubAppManageUtil::IsStreamingAssetPath(root)) {
    const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
    // Without a usable copy, or once the game has ended, nothing is opened.
    if (!co_await SubAppSysUtility::CopyBuildInModule(id) || gameExit.IsCancelled()) co_return;
    root = App::BuildInModulesCtrl::GetInstallRoot(id);
  }
  const std::string inner = rt::Path::Combine(root, id);
  // Paths given by the caller are kept, and only empty ones are filled in. A module "abc" whose
  // root contains a folder "abc" is opened from that inner folder, others from the root itself;
  // the sounds are taken from the root in both cases.
  if (game["subpkgPath"].empty()) game["subpkgPath"] = rt::Directory::Exists(inner) ? inner : root;
  if (game["subsoundPath"].empty()) game["subsoundPath"] = root;
  SubAppSysUtility::OpenCocosData(game);
}

void SubAppDownloadManager::OpenModule(const std::string& id, std::string scene, std::string subpkgPath,
                                       std::string subsoundPath, std::string first) {
  if (scene.empty()) {
    // Taken from the list already fetched, without asking the server. For an unknown module the
    // scene stays empty.
    if (const Model info = GetDownloadInfo(id)) scene = info->Scene;
  }
  // An empty first is sent as "1". Paths that are still empty are settled by Open.
  Open({{"ident", id},
        {"subpkgPath", std::move(subpkgPath)},
        {"subsoundPath", std::move(subsoundPath)},
        {"scene", std::move(scene)},
        {"first", first.empty() ? "1" : std::move(first)}})
      .Forget();
}

void SubAppDownloadManager::AddCacheModules(const Texts& ids) { CacheModulesCtrl::AddCacheModules(ids); }
void SubAppDownloadManager::RemoveCacheModules(const Texts& ids) { CacheModulesCtrl::RemoveCacheModules(ids); }

rt::Ref<::Kestrum::SubAppSys::SubAppVersionInfo> SubAppDownloadManager::GetCacheModuleData(const std::string& id) {
  const auto module = CacheModulesCtrl::GetCacheModule(id);
  // Null for a module that has no cache entry.
  return module ? module->GetMergeBundlesSubAppDat() : nullptr;
}

void SubAppDownloadManager::CheckCopyFromCacheAssetsAsync() {
  CacheModulesCtrl::CheckCopyFromCacheAssetsAsync().Forget();
}

void SubAppDownloadManager::EnableAutoSyncCacheModules(bool isEnabled) {
  CacheModulesCtrl::EnableAutoSyncCacheModules = isEnabled;
}

// A static field outlives the manager, and Dispose does not touch it, so it is reset here.
static const rt::StateReset reset([] { SubAppDownloadManager::IsPausedEnable = false; });

}  // namespace Kestrum::Modules::SubAppSys
