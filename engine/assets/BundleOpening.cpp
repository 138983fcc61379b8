#include "engine/assets/BundleOpening.h"

#include "engine/assets/BundleFile.h"
#include "engine/assets/ContentFolder.h"
#include "engine/core/Log.h"
#include "engine/crypto/Hash.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"

namespace rt {
namespace {

using Content = BundleOpening::Content;

Content OpenFile(const std::string& address, uint32_t crc) {
  if (ContentFolder::Exists(address)) return std::make_shared<ContentFolder>(address);
  return std::make_shared<BundleFile>(address, ByteSource::Open(address), crc);
}

std::string GetDownloadFolder() { return Path::Combine(AppFolders::GetTemporaryCache(), "bundles"); }

// One that was downloaded before, if it is still the same.
Content FindDownloaded(const std::string& file, const std::string& url, uint32_t crc) {
  if (crc == 0 || !File::Exists(file)) return nullptr;
  try {
    return std::make_shared<BundleFile>(url, ByteSource::Open(file), crc);
  } catch (const std::exception&) {
    return nullptr;
  }
}

// Every asset is read once: what is kept is never fetched again, so damage must show now.
Content KeepDownloaded(FileReplacement& next, const std::string& url, uint32_t crc) {
  try {
    auto content = std::make_shared<BundleFile>(url, ByteSource::Open(next.GetPath()), crc);
    Bytes buffer;
    for (const AssetEntry& entry : content->GetEntries()) content->Read(entry, buffer);
    next.Commit();
    return content;
  } catch (...) {
    File::Delete(next.GetPath());
    throw;
  }
}

Ref<BundleOpening> Download(const std::string& url, uint32_t crc) {
  std::string file = Path::Combine(GetDownloadFolder(), ToHex(Hash::Of(HashKind::Sha1, url)));
  if (Content known = FindDownloaded(file, url, crc)) {
    auto request = New<BundleOpening>(url, [known] { return known; });
    request->Start();
    return request;
  }
  auto next = std::make_shared<FileReplacement>(file);
  auto request = New<BundleOpening>(url, [=] { return KeepDownloaded(*next, url, crc); });
  request->Start(New<WebRequest>(url, "GET", New<DownloadFile>(next->GetPath()))->Send());
  return request;
}

}  // namespace

bool IsOnline(const std::string& address) { return address.starts_with("http://") || address.starts_with("https://"); }

void BundleOpening::Start(const Ref<WebRequest>& download) {
  _download = download;
  Follow().Forget();
}

void BundleOpening::BeginOpening() {
  if (_content) return;
  _content = RunOnWorker([download = _download, open = _open] {
    if (download && download->GetResult() != WebResult::Success) throw IOException(download->GetError());
    return open();
  });
}

Task<> BundleOpening::Follow() {
  if (_download) co_await _download;
  BeginOpening();
  co_await LastUpdate();
  co_await _content.End();
  Finish();
}

void BundleOpening::WaitForCompletion() {
  if (IsDone()) return;
  if (_download) _download->SleepUntilDone();
  BeginOpening();
  _content.Wait();
  Finish();
}

void BundleOpening::Finish() {
  if (IsDone()) return;
  try {
    _bundle = AssetBundle::Open(_content.GetResult());
  } catch (...) {
    LogError("The bundle " + _name + " cannot be opened: " + MessageOf(std::current_exception()));
    return Fail(std::current_exception());
  }
  Complete();
}

Ref<AssetBundle> BundleOpening::GetAssetBundle() {
  WaitForCompletion();
  return _bundle;
}

Ref<BundleRequest> AssetBundle::LoadAsync(const std::string& address, uint32_t crc) {
  if (IsOnline(address)) return Download(address, crc);
  auto request = New<BundleOpening>(address, [=] { return OpenFile(address, crc); });
  request->Start();
  return request;
}

Ref<BundleRequest> AssetBundle::LoadAsync(const Ref<Stream>& stream, uint32_t crc) {
  if (!stream) throw ArgumentNullException("stream");
  const Ref<FileStream> file = Cast<FileStream>(stream);
  const std::string name = file ? file->GetPath() : "from a stream";
  auto request = New<BundleOpening>(
      name, [=]() -> Content { return std::make_shared<BundleFile>(name, ByteSource::Of(stream), crc); });
  request->Start();
  return request;
}

Ref<AssetBundle> AssetBundle::Load(const std::string& address, uint32_t crc) {
  return LoadAsync(address, crc)->GetAssetBundle();
}
Ref<AssetBundle> AssetBundle::Load(const Ref<Stream>& stream, uint32_t crc) {
  return LoadAsync(stream, crc)->GetAssetBundle();
}

void AssetBundle::ClearDownloads() { Directory::Delete(GetDownloadFolder()); }

}  // namespace rt
