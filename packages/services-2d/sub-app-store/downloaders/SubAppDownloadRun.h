#pragma once
#include <deque>

#include "engine/core/Event.h"
#include "engine/files/FolderReplacement.h"
#include "engine/tasks/CancelToken.h"
#include "services-2d/download/DL.h"
#include "services-2d/sub-app-launch/ISubAppServices.h"
#include "services-2d/sub-app-store/data/BundleSubAppDataModel.h"

namespace Kestrum::App {

// Returns the sub-app's own folder below the root. Throws for an id that would name any other.
std::string GetFolderOfId(const std::string& root, const std::string& subAppId);

// What all downloaders of a 2D sub-app share: one run with one report, and the way of archives into the folder.
//
// The folder's record never claims an archive that is not wholly there, whatever fails and whenever the process is
// killed. An archive's hash is blanked before its files are touched, and written after the last of them. A new "base"
// archive begins a new folder beside the old one, into which all other archives go as well.
//
// All that writes to one sub-app has the turn of its installed folder: also a run into the folder of a waiting update,
// and the merge of that.
class SubAppDownloadRun : public rt::Object, public SubAppSys::ISubAppDownloadDetail {
  RT_OBJECT(SubAppDownloadRun)
  using Archive = rt::Ref<KeyResourceModel>;
  using ErrorType = DownLoad::DL::ErrorType;
  using KeyCallback = rt::Action<const std::string&>;

  // Makes the folder when it is missing.
  SubAppDownloadRun(std::string subAppId, std::string resRoot);

  // Ends when the run does nothing any more, which after a stop is later than the report. It never fails: the outcome
  // is reported. A second call waits for the report.
  rt::Task<> StartDownload() override;
  // Reports Cancelled at once. A run that has succeeded keeps its outcome.
  void Stop() override;
  // Stops it, and drops the callbacks of progress and completion.
  void Dispose() override;
  virtual bool IsCancel() const { return _cancellation->IsCancelled(); }
  virtual void Cancel() { _cancellation->Cancel(); }
  // Ends the run with this error. After an earlier failure it only replaces that one's error.
  void Error(std::exception_ptr error);
  void Error(const std::string& text);
  void Error(ErrorType type, const std::string& message);

  std::string GetSubAppId() const override { return _subAppId; }
  bool IsDone() const override { return _isDone; }
  std::exception_ptr GetException() const override { return _exception; }
  // Downloading weighs four fifths, unpacking one.
  float GetProgress() const override;
  float GetPercentStep() const override { return _percentStep; }
  void SetPercentStep(float step) override { _percentStep = step; }
  int GetTimeStep() const override { return _timeStep; }
  void SetTimeStep(int step) override { _timeStep = step; }
  void SetCallbacks(rt::Action<float> onProgress, rt::Action<bool> onComplete) override;
  void AddComplete(rt::Action<> handler) override { _complete.Add(std::move(handler)); }
  void RemoveComplete(const rt::Action<>& handler) override { _complete.Remove(handler); }
  void CompleteAction() { _complete.Raise(); }

  static bool IsDirectory(const std::string& path) { return path.ends_with('/') || path.ends_with('\\'); }
  // These two end the run with what goes wrong, and give false then.
  //
  // Writes one archive's hash into the folder's record. With "base", and with the last archive, the record gets the
  // server's version.
  bool SaveMD5(const std::string& resRoot, const std::string& key, const std::string& hash, bool isDownloadDone);
  // Unpacks the archive and deletes it. Entries below a folder that is named as the keyword go into `dir` itself; those
  // that would lie outside it are left out with a warning, and so are a version record and compiled code.
  rt::Task<bool> UnzipFile(std::string filePath, std::string dir, int zipCount, std::optional<std::string> keyword);

 protected:
  // Fetches and installs the archives of the queue, which is not empty. Gives false after it has reported a failure.
  virtual rt::Task<bool> Run() = 0;
  virtual void ReportNothingToDownload() = 0;
  // Returns the seconds that DL waits for data after a success.
  virtual float GetTimeoutAfterwards() const = 0;

  // Fetches the archive through DL from the first of its addresses that works, and adds it to `_zipFiles`.
  rt::Task<bool> FetchThroughFacade(Archive archive, double pollSeconds);
  // It is asked at every poll of that, and returns false after it has ended the run.
  virtual bool MayGoOn();
  virtual void ReportProgress();
  // Reports the progress only when it has gained more than the percent step since it was last reported so.
  void ReportGainedProgress();
  // Returns the file into which the address is downloaded, and throws for one that names none.
  std::string GetDownloadFile(const std::string& url) const;
  // Ends the run when the archive has no address.
  bool HasAddress(const Archive& archive);

  // Returns the folder into which archives go now.
  const std::string& GetWorkFolder() const { return _next ? _next->GetPath() : _resRoot; }
  // Records an archive that is unpacked. After the last one the folder must be a valid one.
  bool RecordArchive(const Archive& archive, bool isLast);
  // Puts the new folder, if there is one, in the place of the old.
  void PublishFolder();
  void WarnAndFail(std::exception_ptr error);

  const std::string _subAppId;
  const std::string _resRoot;
  rt::Ref<SubAppModel> _subAppModel;   // as it was when the run began
  std::deque<Archive> _downFileInfos;  // the current archive and those after it
  std::vector<std::string> _zipFiles;  // downloaded, and not yet unpacked
  int _downPercent = 0;
  int _unzipPercent = 0;
  float LastProgress = 0;

 private:
  rt::Task<> RunInTurn();
  void Plan();
  rt::Task<> Follow(rt::Ref<DownLoad::DL::IDownloadDetail> detail, int64_t size, double pollSeconds);
  void End(std::exception_ptr error);

  const rt::Ref<rt::CancelSource> _cancellation = rt::New<rt::CancelSource>();
  std::optional<rt::FolderReplacement> _next;
  bool _hasStarted = false;
  bool _isWaiting = false;  // the folder is that of an update which is merged later
  bool _bringsBase = false;
  bool _isDone = false;
  std::exception_ptr _exception;
  int64_t _totalSize = 0;
  int64_t _finishedSize = 0;
  float _percentStep = 0;
  int _timeStep = 0;  // in milliseconds
  rt::Action<float> _onProgress;
  rt::Action<bool> _onComplete;
  rt::Event<> _complete;
};

}  // namespace Kestrum::App
