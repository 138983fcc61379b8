#include "services-2d/sub-app-store/downloaders/SubAppDownloadRun.h"

#include "engine/core/Describe.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Turn.h"
#include "engine/unpacking/ArchiveUnpacker.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/sub-app-store/data/BundleSubAppData.h"
#include "services-2d/sub-app-store/data/MissingArchives.h"
#include "services-2d/sub-app-store/downloaders/internal/Address.h"

namespace Kestrum::App {

RT_CLASS(SubAppDownloadRun, RT_BASES(SubAppSys::ISubAppDownloadDetail));

using DownLoad::DL;
using SubAppSys::SubAppVersionInfo;
using Files = SubAppManageUtil;

namespace {

constexpr float kRequestTimeout = 10;

rt::Ref<Log::ILog> Logger(const rt::Object* run) { return Log::LogManager::GetLogger(run->GetType()); }

bool IsWaitingFolder(const std::string& subAppId, const std::string& folder) {
  const auto cached = CacheModulesCtrl::GetCacheModule(subAppId);
  return cached && rt::Path::GetFullPath(cached->GetTempResourceRoot() + "/") == rt::Path::GetFullPath(folder + "/");
}

bool IsBase(const SubAppDownloadRun::Archive& archive) { return archive->Key == KeyResourceModel::kBase; }

void TakeVersion(SubAppVersionInfo& record, const SubAppModel& offered) {
  record.DimensionID = offered.DimensionID.value_or("");
  record.VersionCode = offered.VersionCode;
  record.LowestMainVersion = offered.LowestMainVersion.value_or("");
  if (offered.DimensionID == "1") record.Revision = offered.DefaultResource->FileHash;
}

}  // namespace

std::string GetFolderOfId(const std::string& root, const std::string& subAppId) {
  if (!rt::Path::IsFileName(subAppId)) throw rt::ArgumentException("'" + subAppId + "' is no id of a sub-app");
  return rt::Path::Combine(root, subAppId);
}

SubAppDownloadRun::SubAppDownloadRun(std::string subAppId, std::string resRoot)
    : _subAppId(std::move(subAppId)), _resRoot(std::move(resRoot)) {
  if (Files::IsStreamingAssetPath(_resRoot)) return;
  rt::Directory::Create(_resRoot);
}

rt::Task<> SubAppDownloadRun::StartDownload() {
  if (std::exchange(_hasStarted, true)) {
    co_await Util::GetAwaiter(this);
    co_return;
  }
  std::optional<rt::Turn> turn;
  try {
    turn = co_await rt::Turn::Take(BuildInModulesCtrl::GetInstallRoot(_subAppId));
    if (!_isDone) co_await RunInTurn();
  } catch (...) {
    WarnAndFail(std::current_exception());
  }
  _next.reset();
}

rt::Task<> SubAppDownloadRun::RunInTurn() {
  DL::defaultRequestTimeout = kRequestTimeout;
  // The caller may set its callbacks after the start.
  co_await rt::NextTurn();
  _isWaiting = IsWaitingFolder(_subAppId, _resRoot);
  Plan();
  if (_downFileInfos.empty()) {
    co_await rt::Delay(0.1, rt::Clock::Real);
    co_return ReportNothingToDownload();
  }
  if (_isDone || !co_await Run() || _isDone) co_return;
  PublishFolder();
  // Of a module that is served from the package no game uses the installed folder, and whoever opens it next needs
  // that.
  if (_isWaiting && Files::IsStreamingAssetPath(BuildInModulesCtrl::GetResourceRoot(_subAppId)))
    co_await rt::New<CacheModule>(_subAppId, _subAppId)->Merge();
  if (_isDone) co_return;
  if (auto module = BuildInModulesCtrl::GetBuildInModule(_subAppId)) module->UpdateVersion();
  _downPercent = _unzipPercent = 100;
  DL::defaultRequestTimeout = GetTimeoutAfterwards();
  End(nullptr);
}

void SubAppDownloadRun::Plan() {
  if (Files::IsStreamingAssetPath(_resRoot))
    throw rt::IOException("Nothing can be installed in the package: " + _resRoot);
  _subAppModel = BundleSubAppData::GetSubAppData(_subAppId);
  // The record of a folder that has lost its sub-app is not believed.
  const Files::VersionInfo own = _isWaiting || Files::IsValid(_resRoot, false) ? Files::TryReadData(_resRoot) : nullptr;
  // An update that waits needs only what the copy in use lacks too. But what it has of a part will be laid over that.
  const Files::VersionInfo current = _isWaiting ? ReadMergedRecord(_subAppId, _resRoot) : own;
  auto isMissing = [&](const Archive& archive) {
    const bool isOwn = own && std::ranges::count(own->KeyHashs, archive->Key, &SubAppVersionInfo::KeyHash::Key) > 0;
    const Files::VersionInfo& record = isOwn ? own : current;
    return !record || record->GetMD5(archive->Key) != archive->FileHash;
  };
  const auto offered = FindMissingArchives(_subAppModel, nullptr);
  _bringsBase = std::ranges::any_of(offered, [&](const Archive& each) { return IsBase(each) && isMissing(each); });
  if (_bringsBase) _next.emplace(_resRoot);
  for (const Archive& archive : offered) {
    // What the old folder has goes with it.
    const bool isLost = _bringsBase && own && !own->GetMD5(archive->Key).empty();
    if (isMissing(archive) || isLost) _downFileInfos.push_back(archive);
  }
  _totalSize = SumSizes({_downFileInfos.begin(), _downFileInfos.end()});
}

void SubAppDownloadRun::Stop() {
  const rt::Ref self(this);
  Cancel();
  Error(ErrorType::Cancelled, "下载被主动取消");
}

void SubAppDownloadRun::Dispose() {
  const rt::Ref self(this);
  Stop();
  SetCallbacks(nullptr, nullptr);
}

void SubAppDownloadRun::Error(std::exception_ptr error) {
  if (!_isDone) return End(std::move(error));
  if (_exception) _exception = std::move(error);
}

void SubAppDownloadRun::Error(const std::string& text) { Error(std::make_exception_ptr(rt::Exception(text))); }

void SubAppDownloadRun::Error(ErrorType type, const std::string& message) {
  Error(std::make_exception_ptr(DL::DownloadErrorException(type, message)));
}

void SubAppDownloadRun::WarnAndFail(std::exception_ptr error) {
  Logger(this)->Warn(rt::ToText(error));
  Error(std::move(error));
}

void SubAppDownloadRun::End(std::exception_ptr error) {
  const rt::Ref self(this);
  _isDone = true;
  _exception = error;
  // Whoever awaits the end may dispose of the run at once.
  const auto onComplete = _onComplete;
  CompleteAction();
  if (onComplete) rt::Guarded([&] { onComplete(!error); });
}

void SubAppDownloadRun::SetCallbacks(rt::Action<float> onProgress, rt::Action<bool> onComplete) {
  _onProgress = std::move(onProgress);
  _onComplete = std::move(onComplete);
}

float SubAppDownloadRun::GetProgress() const {
  return std::clamp(float(_downPercent * 4 + _unzipPercent) / 500, 0.0f, 1.0f);
}

void SubAppDownloadRun::ReportProgress() {
  if (auto onProgress = _onProgress) rt::Guarded([&] { onProgress(GetProgress()); });
}

void SubAppDownloadRun::ReportGainedProgress() {
  if (GetProgress() - LastProgress <= _percentStep) return;
  LastProgress = GetProgress();
  SubAppDownloadRun::ReportProgress();
}

bool SubAppDownloadRun::MayGoOn() {
  if (IsCancel()) Error("下载被取消");
  return !_isDone;
}

bool SubAppDownloadRun::HasAddress(const Archive& archive) {
  if (archive->DownloadUrls.empty()) Error(ErrorType::DataEmpty, "The archive " + archive->Key + " has no address");
  return !archive->DownloadUrls.empty();
}

std::string SubAppDownloadRun::GetDownloadFile(const std::string& url) const {
  std::string file = rt::Path::Combine(GetFolderOfId(Files::GetDownloadPath(), _subAppId), Address(url).fileName);
  // Two archives of one run may have the same name in different folders of the server.
  while (std::ranges::count(_zipFiles, file) > 0) file += "_";
  return file;
}

rt::Task<bool> SubAppDownloadRun::FetchThroughFacade(Archive archive, double pollSeconds) {
  if (!HasAddress(archive)) co_return false;
  const int64_t size = SumSizes({archive});
  std::exception_ptr failure;
  for (const std::string& url : std::vector(archive->DownloadUrls)) {
    const std::string target = GetDownloadFile(url);
    auto options = rt::New<DL::ComplexDownloadOptions>("md5", archive->FileHash);
    options->RequestTimeout = kRequestTimeout;
    options->ListedSize = size;
    const auto detail = DL::DownloadFile(url, target, options);
    Logger(this)->Debug("down url: " + url + "  " + target);
    co_await Follow(detail, size, pollSeconds);
    if (_isDone) co_return false;
    failure = detail->GetException();
    if (!failure) {
      _zipFiles.push_back(target);
      _finishedSize += size;
      co_return true;
    }
    Logger(this)->WarnFormat("down url: {0} {1}", url, rt::ToText(failure));
    Logger(this)->WarnFormat("{0}", detail->GetHttpCode());
  }
  Error(failure);
  co_return false;
}

rt::Task<> SubAppDownloadRun::Follow(rt::Ref<DL::IDownloadDetail> detail, int64_t size, double pollSeconds) {
  while (!detail->IsDone()) {
    co_await rt::Delay(pollSeconds, rt::Clock::Real);
    if (!MayGoOn()) co_return detail->Dispose();
    if (!detail->GetException() && _totalSize > 0) {
      const int64_t received = _finishedSize + int64_t(double(detail->GetProgress()) * double(size));
      // It does not fall when the next address begins anew.
      _downPercent = std::max(_downPercent, int(received * 100 / _totalSize));
    }
    ReportProgress();
  }
}

rt::Task<bool> SubAppDownloadRun::UnzipFile(std::string filePath, std::string dir, int /*zipCount*/,
                                            std::optional<std::string> keyword) {
  const auto log = Logger(this);
  log->Debug("unzip file: " + filePath);
  const std::string record = rt::Path::GetFullPath(rt::Path::Combine(dir, Files::FILE_NAME_VERSION));
  auto place = [=](std::string name) -> std::string {
    if (keyword && name.starts_with(*keyword + "/")) name.erase(0, keyword->size() + 1);
    if (name.empty() || IsDirectory(name) || rt::ScriptFiles::IsCode(name)) return "";
    const std::string target = rt::Path::Combine(dir, name);
    if (rt::Path::StaysInside(name)) return rt::Path::GetFullPath(target) == record ? "" : name;
    log->Warn("恶意ZIP文件：尝试解压到目标目录之外的位置: " + target);
    return "";
  };
  try {
    rt::Directory::Create(dir);
    const auto archive = co_await rt::RunOnWorker([filePath] { return rt::Archive::Open(filePath); });
    co_await rt::New<rt::ArchiveUnpacker>(archive, dir, place)->Run(_cancellation->GetToken());
    rt::File::Delete(filePath);
    co_return true;
  } catch (const rt::OperationCanceledException&) {
    if (!_isDone) Error("下载被取消");
  } catch (...) {
    WarnAndFail(std::current_exception());
  }
  co_return false;
}

bool SubAppDownloadRun::SaveMD5(const std::string& resRoot, const std::string& key, const std::string& hash,
                                bool isDownloadDone) try {
  const Files::VersionInfo before = Files::TryReadData(resRoot);
  const Files::VersionInfo record = before ? before->Copy() : rt::New<SubAppVersionInfo>();
  // A new version need not have a new main archive.
  const bool isOfVersion = key == KeyResourceModel::kBase || isDownloadDone;
  if (isOfVersion && _subAppModel && _subAppModel->DefaultResource) TakeVersion(*record, *_subAppModel);
  record->SetMD5(key, hash);
  // A part that is added to a whole sub-app leaves that whole.
  if (isDownloadDone || _bringsBase || _isWaiting) record->IsDownloadDone = isDownloadDone;
  Files::SaveData(resRoot, record);
  return true;
} catch (...) {
  WarnAndFail(std::current_exception());
  return false;
}

bool SubAppDownloadRun::RecordArchive(const Archive& archive, bool isLast) {
  // An update that waits may be no more than some parts.
  if (isLast && (_bringsBase || !_isWaiting) && !Files::IsValid(GetWorkFolder(), false))
    Error(ErrorType::DataEmpty, "The archives of " + _subAppId + " lack its entry file or its catalog");
  return !_isDone && SaveMD5(GetWorkFolder(), archive->Key, archive->FileHash, isLast);
}

void SubAppDownloadRun::PublishFolder() {
  if (!_next) return;
  _next->Commit();
  _next.reset();
}

}  // namespace Kestrum::App
