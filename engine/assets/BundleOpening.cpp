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

Ref<AssetBundle> OpenNow(const std::string& name, const Delegate<Content()>& open) {
  try {
    return AssetBundle::Open(open());
  } catch (...) {
    LogError("The bundle " + name + " cannot be opened: " + MessageOf(std::current_exception()));
    return nullptr;
  }
}

Delegate<Content()> FromStream(const Ref<Stream>& stream, std::string& name, uint32_t crc) {
  if (!stream) throw ArgumentNullException("stream");
  auto file = Cast<FileStream>(stream);
  name = file ? file->GetPath() : "from a stream";
  return [=] { return Content(std::make_shared<BundleFile>(name, ByteSource::Of(stream), crc)); };
}

}  // namespace

bool IsOnline(const std::string& address) { return address.starts_with("http://") || address.starts_with("https://"); }

void BundleOpening::Start(const Ref<WebRequest>& download) {
  _download = download;
  Follow().Forget();
}

void BundleOpening::BeginOpening() {
  if (_content) return;
  if (_download && _download->GetResult() != WebResult::Success) {
    _content = Task<Content>::FromError(std::make_exception_ptr(IOException(_download->GetError())));
  } else {
    _content = RunOnWorker([open = _open] { return open(); });
  }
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
  std::string name;
  auto open = FromStream(stream, name, crc);
  auto request = New<BundleOpening>(name, open);
  request->Start();
  return request;
}

Ref<AssetBundle> AssetBundle::Load(const std::string& address, uint32_t crc) {
  if (IsOnline(address)) return Download(address, crc)->GetAssetBundle();
  return OpenNow(address, [=] { return OpenFile(address, crc); });
}

Ref<AssetBundle> AssetBundle::Load(const Ref<Stream>& stream, uint32_t crc) {
  std::string name;
  auto open = FromStream(stream, name, crc);
  return OpenNow(name, open);
}

void AssetBundle::ClearDownloads() { Directory::Delete(GetDownloadFolder()); }

}  // namespace rt
