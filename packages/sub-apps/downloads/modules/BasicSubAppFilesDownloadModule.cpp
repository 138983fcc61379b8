#include "sub-apps/downloads/modules/BasicSubAppFilesDownloadModule.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/crypto/Hash.h"
#include "engine/files/Path.h"
#include "engine/files/ZipArchive.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "engine/unpacking/ArchiveUnpacker.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/downloads/modules/internal/ModuleSteps.h"

namespace App::Main {

using ::ZQV::DL;
using ::ZQV::Log;
using namespace ModuleSteps;

float BasicSubAppFilesDownloadModule::GetProgress() const {
  float downloaded = _sizeTotal ? float(double(_downloadedSize + _curDownSize) / double(_sizeTotal)) : 0;
  float unpacked = _unzipFilesTotal ? float(_unzippedFiles) / float(_unzipFilesTotal) : 0;
  return std::clamp(0.8f * downloaded + 0.2f * unpacked, 0.0f, 1.0f);
}

rt::Task<> BasicSubAppFilesDownloadModule::StartDownload(rt::CancelToken token, Progress progress) {
  _stage = "getFiles";
  _sizeTotal = 0;
  _downloadedSize = _curDownSize = 0;
  _unzipFilesTotal = _unzippedFiles = _fileDownloaded = 0;
  Report(progress, 0);

  const Resources files = WithoutDuplicates(co_await GetDownloadFiles(token));
  KeyFilePairs downloaded;
  if (!files.empty()) _stage = "downloading";
  for (const auto& file : files) _sizeTotal += file->FileSize;
  for (const auto& file : files)
    for (const KeyFilePair& archive : co_await DownloadFile(file, progress, token)) downloaded.push_back(archive);
  if (!downloaded.empty()) co_await Unpack(downloaded, progress, token);
  Report(progress, 1);
}

rt::Task<> BasicSubAppFilesDownloadModule::Unpack(KeyFilePairs files, Progress progress, rt::CancelToken token) {
  struct Rests {
    const KeyFilePairs& files;
    ~Rests() {
      for (const KeyFilePair& file : files) rt::Guarded([&] { ::ZQV::FiDi::Delete(file.file); });
    }
  } rests{files};
  _fileDownloaded = int32_t(files.size());
  _stage = "unzipping";
  RemoveIntegrityFiles();
  std::vector<rt::Ref<rt::Archive>> archives;
  for (const KeyFilePair& file : files) {
    archives.push_back(
        co_await rt::RunOnWorker([path = file.file] { return rt::Ref<rt::Archive>(rt::New<rt::ZipArchive>(path)); }));
    _unzipFilesTotal += int32_t(std::ranges::count(archives.back()->GetEntries(), false, &rt::ArchiveEntry::isFolder));
  }
  for (size_t i = 0; i < files.size(); ++i) {
    co_await rt::NextFrame(token);
    Log::Info("unzipping key: " + files[i].key + " file: " + files[i].file);
    co_await UnzipFile(archives[i], files[i], GetTargetDirectory(), progress, token);
  }
  co_await CheckFileCount(GetTargetDirectory(), _unzipFilesTotal);
  _stage = "success";
  SaveCacheInfo();
  WriteIntegrityFiles();
}

rt::Task<BasicSubAppFilesDownloadModule::KeyFilePairs> BasicSubAppFilesDownloadModule::DownloadFile(
    rt::Ref<KeyResourceModel> file, Progress progress, rt::CancelToken token) {
  if (!file) throw rt::ArgumentNullException("file");
  // What cannot be checked is never run.
  if (file->Key == "code" && file->FileHash.empty())
    throw DL::DownloadErrorException(DL::ErrorType::DataEmpty, "代码资源没有校验码，拒绝下载");
  std::exception_ptr error;
  for (const std::string& url : file->DownloadUrls) {
    Report(progress, GetProgress());
    const std::string name = rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, url + "\n" + file->FileHash)) + ".zip";
    const std::string destination = rt::Path::Combine(TemporaryFolder(), name);
    error = co_await DownloadUrl(url, destination, file, progress, token);
    if (!error) co_return KeyFilePairs{{KeyOf(*file), destination, file->FileHash}};
  }
  if (error) std::rethrow_exception(error);
  co_return KeyFilePairs();
}

rt::Task<std::exception_ptr> BasicSubAppFilesDownloadModule::DownloadUrl(std::string url, std::string destination,
                                                                         rt::Ref<KeyResourceModel> file,
                                                                         Progress progress, rt::CancelToken token) {
  const std::string key = KeyOf(*file);
  auto options = file->FileHash.empty() ? rt::New<DL::ComplexDownloadOptions>(true)
                                        : rt::New<DL::ComplexDownloadOptions>("md5", file->FileHash, true, 1);
  options->RequestTimeout = 10;
  struct Download {
    rt::Ref<DL::IDownloadDetail> detail;
    float& received;
    ~Download() {
      detail->Dispose();
      received = 0;
    }
  } download{DL::DownloadFile(url, destination, options), _curDownSize};
  while (!download.detail->IsDone()) {
    co_await rt::NextFrame(token);
    if (!HasNetwork()) throw DL::DownloadErrorException(DL::ErrorType::NetworkError, "网络被关闭");
    _curDownSize = download.detail->GetProgress() * float(file->FileSize);
    Report(progress, GetProgress());
  }
  const std::exception_ptr error = download.detail->GetException();
  if (error)
    Log::Error(
        rt::Format("down url error: {0}, {1}, {2}, {3}", key, url, download.detail->GetHttpCode(), rt::ToText(error)));
  else
    _downloadedSize += float(file->FileSize);
  co_return error;
}

rt::Task<> BasicSubAppFilesDownloadModule::UnzipFile(rt::Ref<rt::Archive> archive, KeyFilePair, std::string targetDir,
                                                     Progress progress, rt::CancelToken token) {
  const int32_t before = _unzippedFiles;
  auto unpacker = rt::New<rt::ArchiveUnpacker>(archive, targetDir);
  rt::Task<> work = unpacker->Run(token);
  while (!work.IsCompleted()) {
    co_await rt::NextFrame();
    _unzippedFiles = before + unpacker->GetUnpackedCount();
    Report(progress, GetProgress());
  }
  work.GetResult();
}

RT_CLASS(BasicSubAppFilesDownloadModule, RT_BASES(ISubAppDownloadModule));

}  // namespace App::Main
