// How a CocosAppletDownloader unpacks: on worker threads, or through the host app.
#include <algorithm>

#include "engine/core/text/Format.h"
#include "engine/device/Device.h"
#include "engine/files/File.h"
#include "engine/tasks/Abandon.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Time.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/natives/NativeCallbackInterface.h"
#include "services/zqv/save/Save.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/cocos-applets/CocosAppletDownloader.h"
#include "sub-apps/sub-app-system/registry/PreparedUpdate.h"

namespace Kestrum::Nimbo::CocosApplets {

using Zaziv::Core3D::NativeCallbackInterface;

namespace {

using Unpackers = std::vector<rt::Ref<rt::ArchiveUnpacker>>;

rt::Ref<::ZQV::Save::IRegion> GetSettings() { return ::ZQV::Save::GetRegions()->Get(".nimbo", ".nimbo"); }

// The name is the same for every archive and every download of a package, as in
// "CocosAppletUnzip|tiles", so an answer alone does not tell which request it belongs to.
std::string GetActionType(const std::string& packageId) { return "CocosAppletUnzip|" + packageId; }

// Counts files over all archives together: with 21 files in one and 1 in the other, 11 unpacked
// files give 0.5. Without files it is 0, which avoids dividing by zero.
float GetUnpackedShare(const Unpackers& unpackers) {
  int32_t unpacked = 0, total = 0;
  for (const auto& unpacker : unpackers) {
    unpacked += unpacker->GetUnpackedCount();
    total += unpacker->GetFileCount();
  }
  return total > 0 ? float(unpacked) / float(total) : 0;
}

rt::Task<> RunAll(Unpackers unpackers) {
  // One processor is left free, within limits: 1 processor gives 1 thread, 4 give 3, and 12 give
  // 6.
  const int threadCount = std::clamp(rt::Device::Get().processorCount - 1, 1, 6);
  for (const auto& unpacker : unpackers) co_await unpacker->Run({}, threadCount);
}

}  // namespace

// Empty as long as nothing was stored, so the caller can tell "never set" from a stored false.
std::optional<bool> CocosAppletDownloader::ReadUnzipSetting() {
  const auto settings = GetSettings();
  return settings->Has(UNZIP_KEY) ? std::optional(settings->GetValue<bool>(UNZIP_KEY)) : std::nullopt;
}

// With room for two versions, the new one is unpacked into the next folder. Otherwise it goes
// straight over the installed files. The archives are opened and the unpackers made before the
// manifest is deleted, so an error up to there leaves the installed applet as it was.
rt::Task<> CocosAppletDownloader::Unzip(Applet applet, rt::CancelToken token) {
  const std::vector<Archive> archives = _context.downloadedFiles;
  std::vector<rt::Ref<rt::Archive>> contents;
  for (const Archive& archive : archives) contents.push_back(rt::Archive::Open(archive.path));
  const bool hasRoom = SubAppSys::PreparedUpdate::HasRoomFor(contents);
  const std::string folder = hasRoom ? applet->GetNextFolder() : applet->WritableFolder;
  Unpackers unpackers;
  for (const auto& content : contents) unpackers.push_back(rt::New<rt::ArchiveUnpacker>(content, folder));
  if (!hasRoom) {
    // Without its manifest the applet is not installed, whatever is left half done.
    rt::File::Delete(applet->GetManifestPath());
    applet->Exists = false;
  }
  _archivesUnpackedByHost = 0;
  // The applet keeps the task too, because the work can outlast this method: UnzipMultiThread gets
  // no token and goes on unpacking after a cancellation has ended the wait below.
  const rt::Task<> work = applet->FolderWork =
      _unzipOpenProtocol ? UnzipOpenProtocol(archives, folder, token) : UnzipMultiThread(unpackers);
  rt::AllowAbandoning(work);
  while (!work.IsCompleted()) {
    const float share =
        _unzipOpenProtocol ? float(_archivesUnpackedByHost) / float(archives.size()) : GetUnpackedShare(unpackers);
    // Unpacking fills what the download has left of the bar: from 0.8, a share of 0.5 gives 0.9.
    Report(_downloadPercent + (1 - _downloadPercent) * share);
    co_await rt::NextFrame(token);
  }
  work.GetResult();
}

rt::Task<> CocosAppletDownloader::UnzipMultiThread(std::vector<rt::Ref<rt::ArchiveUnpacker>> unpackers) {
  const rt::DateTime start = rt::DateTime::UtcNow();
  const rt::Task<> work = RunAll(std::move(unpackers));
  // Waits without throwing, so that a failure can still be logged and remembered before GetResult
  // throws it at the end.
  co_await work.End();
  if (!Zaziv::Core3D::CoreObject::Ins) co_return;  // the app has ended meanwhile, and the download with it
  const auto milliseconds = int64_t((rt::DateTime::UtcNow() - start).GetTotalSeconds() * 1000);
  ::ZQV::Log::Info(rt::Format("子包资源解压 {0:F2}ms", milliseconds));
  // Trouble with writing is remembered in the settings, where ReadUnzipSetting finds it for later
  // downloads. Other errors, such as those of a broken archive, do not set it.
  if (rt::IsError<rt::IOException>(work.GetError()) || rt::IsError<rt::UnauthorizedAccessException>(work.GetError()))
    GetSettings()->SetValue(UNZIP_KEY, true);
  work.GetResult();
}

rt::Task<> CocosAppletDownloader::UnzipOpenProtocol(std::vector<Archive> archives, std::string folder,
                                                    rt::CancelToken token) {
  for (const Archive& archive : archives) {
    // Cancelling takes effect between archives. Once the host has been asked, its answer is
    // awaited first.
    token.ThrowIfCancelled();
    ListenToHost(true);
    const rt::Task<> unzip = AskHostToUnzip(archive.path, folder);
    co_await unzip.End();
    // The handlers go before GetResult may throw, so a failed archive leaves none behind.
    ListenToHost(false);
    unzip.GetResult();
    ++_archivesUnpackedByHost;
  }
}

// The host app's answer does not name the archive. So a cancelled download waits for it too, or the next download would
// take it for its own.
rt::Task<> CocosAppletDownloader::AskHostToUnzip(std::string archive, std::string folder) {
  // A new source for each archive, set before the request goes out: the old one is already
  // completed, and its answer would pass for that of the next archive.
  _hostUnzip = rt::TaskSource<>();
  const rt::Task<> answer = _hostUnzip.GetTask();
  ::ZQV::Request::Route("kestrum://file/unZip",
                        {{"filePath", archive}, {"desPath", folder}, {"callbackName", GetActionType(_packageId)}});
  // Only time in frames counts: an app in the background does not hear the answer.
  for (double waited = 0; !answer.IsCompleted(); waited += rt::Time::GetUnscaledDeltaTime()) {
    if (!Zaziv::Core3D::CoreObject::Ins) throw rt::OperationCanceledException();
    if (waited > kHostUnzipTimeout) throw rt::TimeoutException("The host app has not unpacked " + archive);
    co_await rt::NextFrame();
  }
  answer.GetResult();
}

rt::Task<> CocosAppletDownloader::DeleteArchives(std::vector<Archive> archives) {
  // Debug builds keep the archives on disk.
  if (::ZQV::Sys::GetInfo()->IsDebugBuild()) co_return;
  co_await rt::RunOnWorker([archives] {
    for (const Archive& archive : archives) rt::File::Delete(archive.path);
  });
}

void CocosAppletDownloader::ListenToHost(bool listen) {
  for (auto [action, method] : {std::pair("UnZip_End", &CocosAppletDownloader::OnUnzipEnd),
                                std::pair("UnZip_Error", &CocosAppletDownloader::OnUnzipError)}) {
    // Removing builds a new handler as well, so it has to be matched by its object and method. The
    // weak reference keeps a registration from holding the downloader alive.
    const NativeCallbackInterface::MessageHandler handler(rt::WeakRef(this), method);
    if (listen)
      NativeCallbackInterface::AddHandlerAOT(GetActionType(_packageId), action, handler);
    else
      NativeCallbackInterface::RemoveHandlerAOT(GetActionType(_packageId), action, handler);
  }
}

// TrySetResult ignores an answer that comes after the task has ended, such as a second one.
void CocosAppletDownloader::OnUnzipEnd(const Zaziv::NativeMessage&) { _hostUnzip.TrySetResult(); }

void CocosAppletDownloader::OnUnzipError(const Zaziv::NativeMessage& message) {
  _hostUnzip.TrySetError(CocosAppletDownloadException("应用层解压错误：" + message.params));
}

}  // namespace Kestrum::Nimbo::CocosApplets
