#include "sub-apps/downloads/modules/BasicSubAppFilesDownloadModuleV2.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/crypto/Hash.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/Path.h"
#include "engine/files/ZipArchive.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/sys/Sys.h"

namespace App::Main {

using ::ZQV::DL;
using ::ZQV::Log;

namespace {

constexpr int lastMirrorIndex = 99;
// Well below the minute after which the pool's unsafe mode ends.
constexpr double unsafeModeRenewal = 20;

void Report(const ISubAppDownloadModule::Progress& progress, float value) {
  if (progress) progress(value);
}

std::string KeyOf(const KeyResourceModel& file) { return file.Key.empty() ? "_default_" : file.Key; }

bool HasNetwork() { return ::ZQV::Sys::GetInfo()->GetNetworkInfo() != ::ZQV::Sys::NetworkInfoValue::Disconnected; }

// One of its own for each address: archives of different sub-apps have the same names.
std::string TemporaryName(const std::string& url) { return rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, url)) + ".zip"; }

// Of archives with the same hash the first one stays.
Resources WithoutDuplicates(const Resources& files) {
  Resources result;
  for (const auto& file : files) {
    bool known = std::ranges::any_of(result, [&](const auto& other) { return other->FileHash == file->FileHash; });
    if (!known || file->FileHash.empty()) result.push_back(file);
  }
  return result;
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
    try {
      _module->OnEndUnzip();
    } catch (...) {
      rt::LogException(std::current_exception());
    }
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
  if (!files.empty()) co_await DownloadAndUnpack(WithoutDuplicates(files), progress, token);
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
  for (const auto& file : files) _sizeTotal += file->FileSize;
  for (const auto& file : files) co_await DownloadFile(file, progress, token);
  if (_downloadedFiles.empty()) co_return;

  _stage = "unzipping";
  _fileDownloaded = int32_t(_downloadedFiles.size());
  while (DownloadModulePool::GetIns()->IsInUnsafeMode(GetSubAppId())) co_await rt::NextFrame(token);
  {
    Unpacking unpacking(this);
    co_await RemoveIntegrityFiles(token);
    for (size_t i = _downloadedFiles.size(); i-- > 0; ++_unzipIndex)
      co_await UnpackDownloaded(_downloadedFiles[i], progress, token);
    co_await WriteIntegrityFiles(token);
    SaveCacheInfo();
  }
  co_await CheckFileCount();
  _stage = "success";
}

rt::Task<> BasicSubAppFilesDownloadModuleV2::UnpackDownloaded(KeyFilePair file, Progress progress,
                                                              rt::CancelToken token) {
  struct Handle {
    const KeyFilePair& file;
    const std::string folder;
    const rt::Ref<rt::Object> module;
    ~Handle() { file.inf->GiveUpHandle(folder, module); }
  } handle{file, GetTargetDirectory(), this};

  while (!file.inf->IsHandledProperly(handle.folder)) {
    co_await file.inf->WaitForChance(handle.folder, token);
    if (!file.inf->BeginHandle(handle.folder, this, token)) continue;
    std::string path = file.inf->Detail->GetDestinationPath();
    rt::Ref<rt::Archive> archive =
        co_await rt::RunOnWorker([path] { return rt::Ref<rt::Archive>(rt::New<rt::ZipArchive>(path)); });
    _unzipFilesTotal = int32_t(std::ranges::count(archive->GetEntries(), false, &rt::ArchiveEntry::isFolder));
    _unzippedFiles = 0;
    _unzippedFileNames.clear();
    Log::Info("unzipping key: " + file.key + " file: " + path);
    co_await UnzipFile(archive, file, handle.folder, progress, token);
    file.inf->EndHandle(handle.folder, this);
  }
}

rt::Task<> BasicSubAppFilesDownloadModuleV2::CheckFileCount() {
  size_t found = co_await rt::RunOnWorker([folder = GetTargetDirectory()] {
    return rt::Directory::GetFiles(folder, "*", rt::Directory::Search::AllBelow).size();
  });
  if (found < size_t(_unzipFilesTotal))
    throw DL::DownloadErrorException(DL::ErrorType::FileNumberMismatch, "解压后文件数量不匹配");
}

rt::Task<> BasicSubAppFilesDownloadModuleV2::DownloadFile(rt::Ref<KeyResourceModel> file, Progress progress,
                                                          rt::CancelToken token) {
  if (!file) throw rt::ArgumentNullException("file");
  if (file->DownloadUrls.empty()) co_return;
  // What cannot be checked is never run.
  if (file->Key == "code" && file->FileHash.empty())
    throw DL::DownloadErrorException(DL::ErrorType::DataEmpty, "代码资源没有校验码，拒绝下载");

  std::string saveFolder = rt::Path::Combine(rt::AppFolders::GetTemporaryCache(), "dl_temp");
  int32_t count = int32_t(file->DownloadUrls.size());
  int32_t start = downloadStartIndex % count;
  std::exception_ptr error;
  for (int32_t index = start; index <= lastMirrorIndex && (index == start || index % count != start); ++index) {
    Report(progress, GetProgress());
    error = co_await DownloadUrl(file->DownloadUrls[index % count], saveFolder, file, progress, token);
    if (!error) co_return;
  }
  if (error) std::rethrow_exception(error);
  throw DL::DownloadErrorException(DL::ErrorType::NetworkError, "无法下载目标资源：" + KeyOf(*file));
}

rt::Task<std::exception_ptr> BasicSubAppFilesDownloadModuleV2::DownloadUrl(std::string url, std::string saveFolder,
                                                                           rt::Ref<KeyResourceModel> file,
                                                                           Progress progress, rt::CancelToken token) {
  _curDownSize = 0;
  std::string destination = rt::Path::Combine(saveFolder, TemporaryName(url));
  std::string key = KeyOf(*file);
  const std::string& hash = file->FileHash;
  Log::Info("downloading " + key + ", from: " + url + " to " + destination + (hash.empty() ? "" : " hash: " + hash));
  auto options = hash.empty() ? rt::New<DL::ComplexDownloadOptions>(true)
                              : rt::New<DL::ComplexDownloadOptions>("md5", hash, true, 1);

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
  rt::WithError<DL::DownloadErrorException>(error, [](const DL::DownloadErrorException& e) {
    using enum DL::ErrorType;
    DL::ErrorType type = e.GetErrorType();
    if (type != Timeout && type != HttpError && type != NetworkError && type != TooSlow) return;
    if (!HasNetwork()) return;
    ++downloadStartIndex;
    Log::Info("修改默认下载索引,当前值为：" + std::to_string(downloadStartIndex));
  });
}

rt::Task<> BasicSubAppFilesDownloadModuleV2::UnzipFile(rt::Ref<rt::Archive> archive, KeyFilePair file,
                                                       std::string targetDir, Progress progress,
                                                       rt::CancelToken token) {
  _stage = "unzipping";
  co_await rt::NextFrame(token);
  auto unpacker = rt::New<ArchiveUnpacker>(archive, targetDir);
  rt::Task<> work = unpacker->Run(token);
  while (!work.IsCompleted()) {
    co_await rt::NextFrame();
    _unzippedFiles = unpacker->GetUnpackedCount();
    Report(progress, GetProgress());
  }
  work.GetResult();
  _unzippedFileNames = unpacker->GetFiles();
}

}  // namespace App::Main

RT_CLASS(App::Main::ISubAppDownloadModule);
RT_CLASS(App::Main::BasicSubAppFilesDownloadModuleV2, RT_BASES(App::Main::ISubAppDownloadModule));
