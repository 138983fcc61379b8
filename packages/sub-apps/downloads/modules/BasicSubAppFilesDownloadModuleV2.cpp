#include "sub-apps/downloads/modules/BasicSubAppFilesDownloadModuleV2.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Hash.h"
#include "engine/files/ClaimFolder.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/files/ZipArchive.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/downloads/modules/BasicSubAppFilesDownloadModule.h"
#include "sub-apps/downloads/modules/internal/ModuleSteps.h"

namespace App::Main {

using ::ZQV::DL;
using ::ZQV::Log;
using namespace ModuleSteps;

namespace {

constexpr int lastMirrorIndex = 99;
// Well below the minute after which the pool's unsafe mode ends.
constexpr double unsafeModeRenewal = 20;

std::string Md5(const std::string& text) { return rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, text)); }

// Begins alike for all archives of a sub-app, so that the rests of older ones can be found.
std::string TemporaryPrefix(const std::string& appId) { return Md5(appId).substr(0, 8) + "-"; }
std::string TemporaryName(const std::string& appId, const std::string& url, const std::string& hash) {
  return TemporaryPrefix(appId) + Md5(url + "\n" + rt::ToLower(hash)) + ".zip";
}

// In MB. A file that is replaced gives its room back.
double MeasureGrowth(const std::vector<rt::Ref<rt::Archive>>& archives, const std::string& folder) {
  double bytes = 0;
  for (const rt::Ref<rt::Archive>& archive : archives)
    for (const rt::ArchiveEntry& entry : archive->GetEntries()) {
      if (entry.isFolder) continue;
      std::string path = rt::Path::CombineInside(folder, entry.name);
      bytes += double(entry.size) - (rt::File::Exists(path) ? double(rt::File::GetSize(path)) : 0);
    }
  return bytes / 1e6;
}

}  // namespace

// While it lives, no other module unpacks for this sub-app.
class BasicSubAppFilesDownloadModuleV2::Unpacking {
 public:
  explicit Unpacking(BasicSubAppFilesDownloadModuleV2* module) : _module(module) {
    StayInUnsafeMode(module->GetSubAppId(), _end->GetToken()).Forget();
  }
  ~Unpacking() {
    _end->Cancel();
    rt::Guarded([&] { _module->OnEndUnzip(); });
    DownloadModulePool::GetIns()->LeaveUnsafeMode(_module->GetSubAppId());
  }
  Unpacking(const Unpacking&) = delete;

 private:
  static rt::Task<> StayInUnsafeMode(std::string appId, rt::CancelToken end) {
    for (;;) {
      DownloadModulePool::GetIns()->EnterUnsafeMode(appId);
      co_await rt::Delay(unsafeModeRenewal, rt::Clock::Real, end);
    }
  }

  BasicSubAppFilesDownloadModuleV2* const _module;
  const rt::Ref<rt::CancelSource> _end = rt::New<rt::CancelSource>();
};

float BasicSubAppFilesDownloadModuleV2::GetProgress() const {
  float downloaded = _sizeTotal ? float(double(_downloadedSize + _curDownSize) / double(_sizeTotal)) : 0;
  float archive = _fileDownloaded ? 1.0f / float(_fileDownloaded) : 0;
  float unpacked = _unzipFilesTotal ? float(_unzippedFiles) / float(_unzipFilesTotal) : 0;
  return std::clamp(0.8f * downloaded + 0.2f * archive * (unpacked + float(_unzipIndex)), 0.0f, 1.0f);
}

rt::Task<> BasicSubAppFilesDownloadModuleV2::StartDownload(rt::CancelToken token, Progress progress) {
  _stage = "getFiles";
  _downloadedFiles.clear();
  _unzippedFileNames.clear();
  _sizeTotal = 0;
  _downloadedSize = _curDownSize = 0;
  _unzipFilesTotal = _unzippedFiles = _unzipIndex = _fileDownloaded = 0;
  Report(progress, 0);

  _noServerData = co_await CheckNoServerData(token);
  Resources files;
  if (!_noServerData) files = co_await GetDownloadFiles(token);
  if (!files.empty()) co_await DownloadAndUnpack(files, progress, token);
  Report(progress, 1);
}

rt::Task<> BasicSubAppFilesDownloadModuleV2::DownloadAndUnpack(Resources files, Progress progress,
                                                               rt::CancelToken token) {
  struct Release {
    std::vector<KeyFilePair>& files;
    ~Release() {
      for (const KeyFilePair& file : files) DownloadModulePool::GetIns()->EndDownload(file.inf);
      files.clear();
    }
  } release{_downloadedFiles};

  _stage = "downloading";
  const Resources distinct = WithoutDuplicates(files);
  for (const auto& file : distinct) _sizeTotal += file->FileSize;
  for (const auto& file : distinct) co_await DownloadFile(file, progress, token);
  if (_downloadedFiles.empty()) co_return;

  _stage = "unzipping";
  _fileDownloaded = int32_t(_downloadedFiles.size());
  co_await WaitUntilNobodyUnpacks(token);
  {
    Unpacking unpacking(this);
    std::vector<OpenedArchive> archives, toUnpack;
    for (const KeyFilePair& file : _downloadedFiles) {
      archives.push_back(co_await Open(file));
      if (archives.back().archive) toUnpack.push_back(archives.back());
    }
    co_await CheckArchives(std::move(toUnpack), token);
    rt::Task<> work = UnpackAll(std::move(archives), files, progress, token);
    co_await work.End();
    rt::WithError<rt::IOException>(work.GetError(), [](const rt::IOException& error) {
      throw DL::DownloadErrorException(DL::ErrorType::StorageIOError, error.what());
    });
    work.GetResult();
    SaveCacheInfo();
  }
  co_await CheckFileCount(GetTargetDirectory(), _unzipFilesTotal);
  _stage = "success";
}

void BasicSubAppFilesDownloadModuleV2::RecordDuplicates(const KeyFilePair& unpacked, const Resources& files) {
  for (const auto& file : files)
    if (!unpacked.hash.empty() && file->FileHash == unpacked.hash && KeyOf(*file) != unpacked.key)
      OnUnzippedElsewhere({KeyOf(*file), unpacked.inf, unpacked.hash});
}

rt::Task<> BasicSubAppFilesDownloadModuleV2::WaitUntilNobodyUnpacks(rt::CancelToken token) const {
  while (DownloadModulePool::GetIns()->IsInUnsafeMode(GetSubAppId())) co_await rt::NextFrame(token);
}

rt::Task<OpenedArchive> BasicSubAppFilesDownloadModuleV2::Open(KeyFilePair file) const {
  OpenedArchive opened{file};
  if (file.inf->IsHandledProperly(GetTargetDirectory())) {
    if (IsStillUnpacked(file)) co_return opened;
    if (!file.inf->ForgetHandled(GetTargetDirectory()))
      throw DL::DownloadErrorException(DL::ErrorType::ContentIncomplete, "解压后的文件已被删除，需要重新下载");
  }
  opened.archive = co_await rt::RunOnWorker(
      [path = file.inf->Detail->GetDestinationPath()] { return rt::Ref<rt::Archive>(rt::New<rt::ZipArchive>(path)); });
  co_return opened;
}

rt::Task<> BasicSubAppFilesDownloadModuleV2::CheckArchives(std::vector<OpenedArchive> archives, rt::CancelToken token) {
  std::vector<rt::Ref<rt::Archive>> contents;
  for (const OpenedArchive& opened : archives) contents.push_back(opened.archive);
  double needed =
      co_await rt::RunOnWorker([contents, folder = GetTargetDirectory()] { return MeasureGrowth(contents, folder); });
  token.ThrowIfCancelled();
  if (needed > ::ZQV::Sys::GetInfo()->GetFreeDiskSpace())
    throw DL::DownloadErrorException(DL::ErrorType::StorageIOError, "设备空间不足，无法解压");
}

rt::Task<> BasicSubAppFilesDownloadModuleV2::UnpackAll(std::vector<OpenedArchive> archives, Resources files,
                                                       Progress progress, rt::CancelToken token) {
  co_await RemoveIntegrityFiles(token);
  for (; !archives.empty(); archives.pop_back(), ++_unzipIndex) {
    co_await UnpackDownloaded(archives.back(), progress, token);
    RecordDuplicates(archives.back().file, files);
  }
  co_await WriteIntegrityFiles(token);
}

void BasicSubAppFilesDownloadModuleV2::DeleteTemporaryFiles(const Resources& kept) const {
  const std::string prefix = TemporaryPrefix(GetSubAppId());
  std::vector<std::string> names;
  for (const auto& file : kept)
    for (const std::string& url : file->DownloadUrls)
      names.push_back(TemporaryName(GetSubAppId(), url, file->FileHash));
  for (const std::string& path : ::ZQV::FiDi::GetFiles(TemporaryFolder())) {
    const std::string name = rt::Path::GetFileName(path);
    // Some have an ending behind that of the archive.
    const std::string archive = name.substr(0, name.find(".zip")) + ".zip";
    if (name.starts_with(prefix) && std::ranges::find(names, archive) == names.end() &&
        !DownloadModulePool::GetIns()->IsInUse(rt::Path::Combine(TemporaryFolder(), archive)))
      rt::File::Delete(path);
  }
}

void BasicSubAppFilesDownloadModuleV2::BeginArchive(const OpenedArchive& opened) {
  _unzipFilesTotal = int32_t(std::ranges::count(opened.archive->GetEntries(), false, &rt::ArchiveEntry::isFolder));
  _unzippedFiles = 0;
  _unzippedFileNames.clear();
  Log::Info("unzipping key: " + opened.file.key + " file: " + opened.archive->GetPath());
}

rt::Task<> BasicSubAppFilesDownloadModuleV2::UnpackTo(std::string folder, OpenedArchive opened, Progress progress,
                                                      rt::CancelToken token) {
  BeginArchive(opened);
  co_await BasicSubAppFilesDownloadModuleV2::UnzipFile(opened.archive, opened.file, folder, progress, token);
  ++_unzipIndex;
}

rt::Task<> BasicSubAppFilesDownloadModuleV2::UnpackDownloaded(OpenedArchive opened, Progress progress,
                                                              rt::CancelToken token) {
  const auto& [file, archive] = opened;
  struct Handle {
    const KeyFilePair& file;
    const std::string folder;
    const rt::Ref<rt::Object> module;
    ~Handle() { file.inf->GiveUpHandle(folder, module); }
  } handle{file, GetTargetDirectory(), this};

  while (!file.inf->IsHandledProperly(handle.folder)) {
    co_await file.inf->WaitForChance(handle.folder, token);
    if (!file.inf->BeginHandle(handle.folder, this, token)) continue;
    BeginArchive(opened);
    co_await UnzipFile(archive, file, handle.folder, progress, token);
    file.inf->EndHandle(handle.folder, this);
    co_return;
  }
  OnUnzippedElsewhere(file);
}

rt::Task<> BasicSubAppFilesDownloadModuleV2::DownloadFile(rt::Ref<KeyResourceModel> file, Progress progress,
                                                          rt::CancelToken token) {
  if (!file) throw rt::ArgumentNullException("file");
  if (file->DownloadUrls.empty()) co_return;
  // What cannot be checked is never run.
  if (file->Key == "code" && file->FileHash.empty())
    throw DL::DownloadErrorException(DL::ErrorType::DataEmpty, "代码资源没有校验码，拒绝下载");

  std::string saveFolder = TemporaryFolder();
  rt::ClaimFolder(saveFolder);
  int32_t count = int32_t(file->DownloadUrls.size());
  int32_t start = downloadStartIndex % count;
  std::exception_ptr error;
  for (int32_t index = start; index <= lastMirrorIndex && (index == start || index % count != start); ++index) {
    Report(progress, GetProgress());
    const bool isLast = index == lastMirrorIndex || (index + 1) % count == start;
    error = co_await DownloadUrl(file->DownloadUrls[index % count], saveFolder, file, isLast, progress, token);
    if (!error) co_return;
    token.ThrowIfCancelled();
  }
  if (error) std::rethrow_exception(error);
  throw DL::DownloadErrorException(DL::ErrorType::NetworkError, "无法下载目标资源：" + KeyOf(*file));
}

rt::Task<std::exception_ptr> BasicSubAppFilesDownloadModuleV2::DownloadUrl(std::string url, std::string saveFolder,
                                                                           rt::Ref<KeyResourceModel> file, bool isLast,
                                                                           Progress progress, rt::CancelToken token) {
  _curDownSize = 0;
  std::string destination = rt::Path::Combine(saveFolder, TemporaryName(GetSubAppId(), url, file->FileHash));
  std::string key = KeyOf(*file);
  const std::string& hash = file->FileHash;
  Log::Info("downloading " + key + ", from: " + url + " to " + destination + (hash.empty() ? "" : " hash: " + hash));
  auto options = hash.empty() ? rt::New<DL::ComplexDownloadOptions>(true)
                              : rt::New<DL::ComplexDownloadOptions>("md5", hash, true, 1);
  options->ListedSize = GetListedSize(*file);
  options->MayBeSlow = isLast;

  auto pool = DownloadModulePool::GetIns();
  rt::Ref<DownloadModulePool::DownloadInfo> info;
  std::exception_ptr error;
  try {
    info = pool->BeginDownload(url, destination, GetTargetDirectory(), options);
    const auto& detail = info->Detail;
    while (!detail->IsDone()) {
      co_await rt::NextFrame(token);
      if (!HasNetwork()) throw DL::DownloadErrorException(DL::ErrorType::NetworkError, "网络被关闭");
      if (detail->GetException()) continue;
      _curDownSize = detail->GetProgress() * float(file->FileSize);
      Report(progress, GetProgress());
    }
    error = detail->GetException();
    if (error) {
      Log::Error(rt::Format("down url error: {0}, {1}, {2}, {3}", key, url, detail->GetHttpCode(), rt::ToText(error)));
    } else {
      _downloadedSize += float(file->FileSize);
      _downloadedFiles.push_back({key, info, hash});
    }
  } catch (...) {
    error = std::current_exception();
  }
  if (error) {
    TryChangeDownloadStartIndex(error);
    if (info) pool->EndDownload(info);
  }
  _curDownSize = 0;
  Report(progress, GetProgress());
  co_return error;
}

void BasicSubAppFilesDownloadModuleV2::TryChangeDownloadStartIndex(const std::exception_ptr& error) {
  using enum DL::ErrorType;
  const auto type = ::ZQV::GetDownloadErrorType(error);
  if (type != Timeout && type != HttpError && type != NetworkError && type != TooSlow) return;
  if (!HasNetwork()) return;
  static const rt::StateReset reset(rt::Until::ProcessEnds, [] { downloadStartIndex = 0; });
  ++downloadStartIndex;
  Log::Info("修改默认下载索引,当前值为：" + std::to_string(downloadStartIndex));
}

rt::Task<> BasicSubAppFilesDownloadModuleV2::UnzipFile(rt::Ref<rt::Archive> archive, KeyFilePair file,
                                                       std::string targetDir, Progress progress,
                                                       rt::CancelToken token) {
  _stage = "unzipping";
  co_await rt::NextFrame(token);
  auto unpacker = rt::New<rt::ArchiveUnpacker>(archive, targetDir);
  rt::Task<> work = unpacker->Run(token);
  while (!work.IsCompleted()) {
    co_await rt::NextFrame();
    _unzippedFiles = unpacker->GetUnpackedCount();
    Report(progress, GetProgress());
  }
  work.GetResult();
  _unzippedFileNames = unpacker->GetFiles();
}

RT_CLASS(ISubAppDownloadModule);
RT_CLASS(BasicSubAppFilesDownloadModuleV2, RT_BASES(ISubAppDownloadModule));
RT_CLASS(BasicSubAppFilesDownloadModule, RT_BASES(BasicSubAppFilesDownloadModuleV2));

}  // namespace App::Main
