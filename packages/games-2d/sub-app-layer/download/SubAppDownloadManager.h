#pragma once
#include "engine/core/Enum.h"
#include "games-2d/sub-app-layer/download/SubAppDownloadTips.h"
#include "services-2d/base/Singleton.h"
#include "services-2d/sub-app-launch/ISubAppServices.h"
#include "services-2d/sub-app-store/data/BundleSubAppDataModel.h"

namespace Kestrum::Modules::SubAppSys {

// What has happened to a download.
enum class DownLoadAction : int32_t {
  Start = 1,  // also comes when the module then proves to be up to date
  Progress,
  Success,
  Error,
  TimeOut,
  Suspend,      // the network has gone, or is a mobile one now; nothing waits any more
  UnEnough,     // there is no room; nothing waits any more
  WifiVertify,  // the parent has answered whether a mobile network may be used
  WeakNetWork
};
RT_ENUM(DownLoadAction, Start, Progress, Success, Error, TimeOut, Suspend, UnEnough, WifiVertify, WeakNetWork)

// What scripts hear with each event. There is one, which changes between the calls: what an event does not set is as
// the one before left it.
class DownLoadState : public rt::Object {
  RT_OBJECT(DownLoadState)
  using Models = std::optional<std::vector<rt::Ref<App::SubAppModel>>>;
  void Reset(const std::string& id) { moduleId = id; }

  int actionId = 1;  // a DownLoadAction
  std::string message;
  std::string moduleId;
  int errorCode = 0;  // 1 for a failure, 2 for a download that was stopped
  float progress = 0;
  bool success = false;
  Models downloadArray;  // the modules that wait
};

// What is asked of the server for its list of modules.
class SubAppDownloadRequest : public rt::Object {
  RT_OBJECT(SubAppDownloadRequest)
  void Clear();
  bool IsValid() const { return !PackageName.empty(); }

  std::string PackageName;
  std::string ResourceType = "x2";
  std::string Version;
  int RequestType = 0;
};

// Brings the modules of 2D games onto the device, one after the other, for the games' scripts. A mobile network is only
// used when a parent agrees.
//
//   local downloads = Kestrum.Modules.SubAppSys.SubAppDownloadManager.Instance
//   downloads:Init()
//   downloads:RegisterCallback(function(id, state) if state.actionId == 3 then downloads:OpenModule(id, "") end end)
//   if downloads:CheckMD5("garden", false) then downloads:OpenModule("garden", "")
//   else downloads:DownloadVertify("garden", false) end
//
// A callback may do anything here, also stop what it hears about. The queue goes on once all is said about the module
// before.
class SubAppDownloadManager : public Framework::Base::Singleton::Singleton<SubAppDownloadManager> {
  RT_OBJECT(SubAppDownloadManager)
  using Model = rt::Ref<App::SubAppModel>;
  using Worker = rt::Ref<::Kestrum::SubAppSys::ISubAppDownloadDetail>;
  using Texts = std::vector<std::string>;
  using Callback = rt::Action<const std::string&, rt::Ref<DownLoadState>>;
  using EventData = std::optional<std::string>;

  // What one worker reports.
  struct Parameter {
    std::string ModuleId;
    rt::Action<> OnStart;
    rt::Action<float> OnProgress;
    rt::Action<int, const std::string&> OnComplete;  // 0 good, 1 failed, 2 stopped, 3 timed out, 4 no room
    rt::Action<const std::string&> OnStartStep;
    rt::Action<const std::string&> OnCompleteStep;
    rt::Action<int, const std::string&> OnCustomCallBack;
  };

  // Advertisements between scenes pause the downloads.
  static inline bool IsPausedEnable = false;

  // Takes over the modules that older versions of the app have installed. It runs with the first use; scripts call it
  // too.
  bool Init() override;
  void RegisterCallback(Callback callback);
  void LogoutCallback() { RegisterCallback(nullptr); }
  // Ends with the game: puts back everything.
  void Dispose() override;

  // ---- The server's list

  const rt::Ref<SubAppDownloadRequest>& GetCurrentRequest() const { return _request; }
  void SetDownloadRequest(const std::string& packageName, const std::string& resourceType, const std::string& version,
                          int requestType);
  // Gives false when the list could not be had. The callback hears the same.
  rt::Task<bool> RequestAsync(rt::Action<bool> callback = {});
  void RequestAsyncForLua(const std::string& packageName, const std::string& resourceType, const std::string& version,
                          int requestType, rt::Action<bool> callback);
  void ClearDownloadRequest() { _request->Clear(); }
  Model GetDownloadInfo(const std::string& id) const;

  // ---- Downloads

  // Starts the module's download or lets it wait, after a parent's agreement where the network is a mobile one. Other
  // modules do not wait for the answer. With `isOnQueue` a refusal ends all that wait.
  void DownloadVertify(const std::string& id, bool isOnQueue);
  // Does so without asking. Returns 1 when it has started or is under way, 2 when it waits now, 0 when it waited
  // already, 3 when it is up to date, and -1 for a module that nobody knows and while paused.
  int DownloadDetail(const std::string& id);
  // Returns false for a module that waits already, and for one that nobody knows.
  bool AddToDownloadQueue(const std::string& id);
  bool RemoveDownloadItem(const std::string& id);
  void RemoveDownloadQueue() { downloadQueue.clear(); }
  int GetQueueLength() const { return int(downloadQueue.size()); }
  const std::vector<Model>& GetDownloadQueue() const { return downloadQueue; }
  bool IsDownloading() const { return bool(downingItem); }
  // Returns 1 for the module that is being downloaded, 2 for one that waits, 3 for one whose download has yet to be
  // agreed to, and 0 for all others.
  int GetDownloadStatus(const std::string& id) const;
  // Stops the download, and forgets those that wait. An empty id stands for the module that is being downloaded: it
  // tells whose archives are deleted.
  void StopDownload(const std::string& id);
  // Stops the download, and goes on with the next.
  void StopCurrentDownload();
  // Deletes what was downloaded and not unpacked.
  void RemoveFileDownload(const std::string& id);
  void DeleteCache(const std::string& id);
  // Puts everything back, but for the callback and the settings.
  void ClearState();
  // While paused nothing is downloaded. What ran begins anew afterwards.
  bool GetIsPaused() const { return _isPaused; }
  void SetIsPaused(bool value);

  // By how many percent a download must have gained to be heard of, from 1 to 99.
  int GetPercentStep() const { return percentStep; }
  void SetPercentStep(int value);
  // The milliseconds between two looks at a download.
  int GetTimeStep() const { return timeStep; }
  void SetTimeStep(int value);

  // Makes a worker that does not run yet.
  Worker Download(const std::string& id, bool isNative);
  void DownloadModule(const std::string& id) { DownloadModuleSilent(id, GetDownloadParams(id)); }
  void DownloadModuleSilent(const std::string& id, const Parameter& parameter);
  Parameter GetDownloadParams(const std::string& id);

  // Tells whether the module is up to date.
  bool CheckMD5(const std::string& id, bool isToast) const;
  std::string GetSubAppResourceRoot(const std::string& id) const;
  // Returns 0 without a network, 2 on Wi-Fi and 1 on any other.
  int GetIntertStatus() const;
  void UpdateIntertStatus() { LastIntertStatus = GetIntertStatus(); }
  // Tells whether the last download began on Wi-Fi, and there is only another network now.
  bool IsChangeInternet() const { return LastIntertStatus == 2 && GetIntertStatus() == 1; }
  bool IsNative() const { return false; }

  // ---- Tips, and other modules

  void NoNetWork();
  void DownfailTip();
  // Returns whether there is no room for a download, and then says so.
  bool IsUnEnough();
  void DownloadingTip();
  void ShowToast(const std::string& text);
  // These ask the host to open a module. What is empty is taken from its folder and from the server's list.
  void OpenModule(const std::string& id, const std::string& scene) { OpenModule(id, scene, "", "", ""); }
  void OpenModule(const std::string& id, std::string scene, std::string subpkgPath, std::string subsoundPath,
                  std::string first);
  void AddCacheModules(const Texts& ids);
  void RemoveCacheModules(const Texts& ids);
  // Returns the record of a module with its waiting update, or null when it has no such updates.
  rt::Ref<::Kestrum::SubAppSys::SubAppVersionInfo> GetCacheModuleData(const std::string& id);
  void CheckCopyFromCacheAssetsAsync();
  void EnableAutoSyncCacheModules(bool isEnabled);

  Callback luaCallBack;
  rt::Ref<DownLoadState> downLoadState = rt::New<DownLoadState>();
  std::vector<Model> downloadQueue;
  Model downingItem;
  rt::Ref<SubAppSys::SubAppDownloadTips> SubAppDownloadTips = rt::New<SubAppSys::SubAppDownloadTips>();
  bool IsReportCancelDownLoad = true;  // stopped downloads count as failures in the statistics
  bool IsSilentMode = false;           // shows and says nothing, but that there is no network
  bool IsRequestAsync = false;         // the server's list was had in this run
  int LastIntertStatus = 0;            // the network with which the last download began
  Worker downloadDetail;
  std::string currentResKey;   // the archive that is being downloaded: "base", or the key of another part
  bool IsWifiVertify = false;  // the parent is being asked

 private:
  // A module whose download a parent has to agree to.
  struct Question {
    std::string id;
    bool isOnQueue;
    bool isStopped = false;
  };
  void MoveOldModuleToNewPath();
  rt::Task<Model> RetrieveDownloadInfoAsync(std::string id);
  void OnVertified(const EventData& answer);
  bool IsAskedAbout(const std::string& id) const;
  void HandleNoNetwork(const std::string& id);
  // Tells the script of a module that was stopped before its download began.
  void ReportStopped(const std::string& id);
  rt::Task<> LookUpAndDownload(std::string id);

  // Runs the steps, and lets the queue go on only after the outermost of them.
  template <class F>
  void InOneStep(F steps);
  int Begin(const Model& info);
  void DownloadNext();
  Model PopDownloadQueue();
  void CancelDownload();
  void DeleteStopped(const std::string& id);
  void OnEnd(const std::string& id, const Worker& worker, bool isGood, const Parameter& parameter);

  void Complete(const std::string& id, int code, const std::string& message);
  void DownloadSuccess(const std::string& id);
  void DownloadError(const std::string& id, int code);
  void DownloadTimeout(const std::string& id);
  void DownloadUnEnough(const std::string& id);
  void DownloadSuspend(const std::string& id, bool justSuspend);

  void Report(DownLoadAction action, const std::string& id, bool isGood = false);
  void TryLuaCallBack(const std::string& id, const rt::Ref<DownLoadState>& state);
  // Shows and says something, unless it is being said already.
  void Tip(const std::string& text, const std::string& sound);

  const rt::Ref<SubAppDownloadRequest> _request = rt::New<SubAppDownloadRequest>();
  std::vector<Question> _questions;
  int percentStep = 1;
  int timeStep = 100;
  bool _isPaused = false;
  int _steps = 0;  // that run within each other
  bool _isNextDue = false;
  int _beginnings = 0;
  int _stops = 0;  // end the downloads whose module is still being looked up
};

}  // namespace Kestrum::Modules::SubAppSys
