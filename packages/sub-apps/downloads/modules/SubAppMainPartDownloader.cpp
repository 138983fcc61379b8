/*
 * Plans, fetches and installs the main parts of a sub-app as one update. GetDownloadFiles makes
 * the plan and fetches the structure file into _structText, which CheckArchives and SaveStructFile
 * rely on later. UnpackAll runs Replace, which has Prepare unpack everything beside the installed
 * files, or in place when room is short, and then either finishes the update or leaves it for the
 * next start. In between, the record on disk marks as unfinished whatever may be half replaced, so
 * the order of marking, replacing and recording matters.
 */
#include "sub-apps/downloads/modules/SubAppMainPartDownloader.h"

#include <algorithm>
#include <array>

#include "engine/core/Describe.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "engine/text/Json.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/server-data/SubAppDataModelHelper.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using namespace ::Kestrum::Nimbo::SubAppSys;
using ::ZQV::DL;

static const std::string baseKey = "default";
// The tries count for each address: with two addresses there are at most six requests.
static constexpr int structFileTries = 3;
static constexpr double structFileInterval = 1;

// A mirror may still have the file of the version before. By its hashes every later request would fetch all again.
static bool IsOfOfferedVersion(const SubAppStructInfo& structure, const SubAppModel& model) {
  // A part without valid data in the model is passed over, as there is nothing to compare it with.
  // If neither has any, every structure is accepted.
  return std::ranges::all_of(std::array{model.DefaultResource, model.CodeResource}, [&](const auto& part) {
    return !SubAppModel::IsValidResource(part) || structure.CheckHashMatches(part->Key, part->FileHash);
  });
}

rt::Task<bool> SubAppMainPartDownloader::CheckNoServerData(rt::CancelToken) {
  // FindModel also picks up a model that came after the constructor had run.
  auto model = FindModel();
  auto isOffered = [](const auto& resource) { return resource && !resource->DownloadUrls.empty(); };
  co_return !model || !isOffered(model->DefaultResource) || !isOffered(model->CodeResource);
}

rt::Task<Resources> SubAppMainPartDownloader::GetDownloadFiles(rt::CancelToken token) {
  co_await WaitForOthers(token);
  _managementData->RefreshInfo();
  if (!_managementData->IsRead())
    throw DL::DownloadErrorException(DL::ErrorType::StorageIOError, "暂时无法读取已安装的子包：" + _subAppId);
  // The text of an earlier run must not stand in for this one, should no structure file be fetched
  // now.
  _structText.clear();
  const FileHashes record = _managementData->GetIntegrityFileHashes();
  // The first plan is made without a structure and only shows whether there is anything to fetch,
  // which saves a request when there is not. The second has the same parts but may add a refusal
  // over a language.
  InstallPlan plan = InstallPlan::Make(GetSituation(record, nullptr));
  if (MustWait() && PreparedUpdate::IsReady(_targetDir)) {
    auto waits = [this](const auto& part) { return PreparedUpdate::Brings(_targetDir, part->Key, part->FileHash); };
    // If the plan wants base content and code and the waiting update brings both, nothing is left
    // to fetch. If it also wants a language that the update lacks, the run fails.
    if (std::ranges::all_of(plan.fetch, waits)) co_return Resources();
    // What waits has been reported as delivered, so nothing may take its place.
    throw DL::DownloadErrorException(DL::ErrorType::StorageIOError, "子包正在运行，已有更新等待下次启动：" + _subAppId);
  }
  if (!plan.fetch.empty()) {
    co_await DownloadStructFile(token);
    plan = InstallPlan::Make(GetSituation(record, SubAppStructInfo::TryParse(_structText)));
  }
  if (!plan.refusal.empty()) throw DL::DownloadErrorException(DL::ErrorType::DataEmpty, plan.refusal);
  co_return plan.fetch;
}

InstallPlan::Situation SubAppMainPartDownloader::GetSituation(FileHashes record, InstallPlan::Structure next) const {
  // The values follow the order of the fields in Situation. The two languages are both plain
  // strings, so swapping them would still compile.
  return {_subAppModel,      _managementData, std::move(record),
          std::move(next),   _lang,           ::ZQV::Sys::GetInfo()->GetLanguage(),
          IncludeAllSegments};
}

rt::Task<> SubAppMainPartDownloader::CheckArchives(std::vector<OpenedArchive> archives, rt::CancelToken token) {
  co_await SubAppFilesDownloadModuleCommon::CheckArchives(archives, token);
  // This is checked before anything is unpacked, so a missing structure file costs no installed
  // file.
  if (_structText.empty() && !CanDoWithoutStructFile(archives))
    throw DL::DownloadErrorException(DL::ErrorType::DataEmpty, "服务器没有提供app.struct.json文件");
}

rt::Task<> SubAppMainPartDownloader::DownloadStructFile(rt::CancelToken token) {
  std::string target = rt::Path::Combine(_targetDir, SubAppStructInfo::FILE_NAME);
  std::exception_ptr error;
  for (const std::string& url : _subAppModel->StructFileUrls) {
    ::ZQV::Log::Info("正在下载app.struct.json文件, url:" + url + ", dir:" + target);
    for (int i = 0; i < structFileTries; ++i) {
      auto detail = co_await DL::GetUrlAsync(url);
      token.ThrowIfCancelled();
      error = detail->GetException();
      if (!error) {
        std::string text = ::ZQV::DownloadDetailExtensions::ResultString(detail).value_or("");
        auto structure = SubAppStructInfo::TryParse(text);
        // A structure of another version counts as a failed try, just like one that cannot be
        // parsed, and is asked for again.
        if (structure && IsOfOfferedVersion(*structure, *_subAppModel)) {
          _structText = std::move(text);
          co_return;
        }
        error = std::make_exception_ptr(
            structure
                ? DL::DownloadErrorException(DL::ErrorType::ChecksumMismatch, "app.struct.json属于其他版本：" + url)
                : DL::DownloadErrorException(DL::ErrorType::ContentIncomplete, "无法解析app.struct.json文件：" + url));
      }
      co_await rt::Delay(structFileInterval, rt::Clock::Unscaled, token);
    }
  }
  // Only the error of the last try is thrown. With no addresses at all there is none, and the
  // method returns with _structText empty, which CheckArchives judges later.
  if (error) std::rethrow_exception(error);
}

bool SubAppMainPartDownloader::CanDoWithoutStructFile(const std::vector<OpenedArchive>& archives) const {
  auto bringsOne = [](const OpenedArchive& each) {
    return each.archive->Find(SubAppStructInfo::FILE_NAME).has_value();
  };
  if (std::ranges::any_of(archives, bringsOne)) return true;
  const auto& installed = _managementData->GetStructInfo();
  // This covers filling a gap in the installed version: a language fetched with the hash that the
  // structure already lists needs no new file. A single part with another hash does.
  return installed && std::ranges::all_of(GetDownloadedFiles(), [&](const KeyFilePair& file) {
           return installed->CheckHashMatches(file.key, file.hash);
         });
}

rt::Task<> SubAppMainPartDownloader::UnpackAll(std::vector<OpenedArchive> archives, Resources files, Progress progress,
                                               rt::CancelToken token) {
  const rt::Task<> replacement = Replace(std::move(archives), std::move(files), progress, token);
  // The error is held back until the sub-app has been made playable again, and thrown by GetResult
  // at the end.
  co_await replacement.End();
  // Whatever became of the update, a sub-app that the app has brought along can be played. After the app's end the
  // registry is empty, or another one's.
  if (SubAppMan::GetData(_subAppId, false) == _managementData && SubAppMan::IsEmbededSubApp(_subAppId)) {
    rt::Guarded([this] {
      _managementData->RefreshInfo();
      SubAppMan::CreatePartialSubApp(_subAppId);
    });
  }
  replacement.GetResult();
}

rt::Task<> SubAppMainPartDownloader::Replace(std::vector<OpenedArchive> archives, Resources files, Progress progress,
                                             rt::CancelToken token) {
  co_await WaitForOthers(token);
  const FileHashes before = ReadRecord();
  auto update = rt::New<PreparedUpdate>(_targetDir);
  // Prepare empties its own copy of the list. The archives are needed once more below, for their
  // handlers.
  rt::Task<> preparation = Prepare(update, archives, progress, token);
  co_await preparation.End();
  if (preparation.GetError()) {
    co_await update->Drop();
    preparation.GetResult();
  }
  // The record is read again, as unpacking in place may have changed it. Suppose "default" was A1
  // and only "code" came: unpacking marked both unfinished, so A1 is put back here, and
  // RecordAfter then sets the new hash of "code".
  const FileHashes now = ReadRecord();
  FileHashes record = now;
  // New code that was unpacked in place has marked it, and may have come alone.
  if (before.contains(baseKey)) record[baseKey] = before.at(baseKey);
  const auto next = SubAppManUtil::ReadStructureInfo(update->GetFilesFolder());
  const bool isReady = update->SetReady(now, InstallPlan::RecordAfter(GetSituation(record, next), files));
  const bool waits = isReady && MustWait();
  // The mark is set before Finish replaces files, so that an end of the app in the middle leaves a
  // sub-app that counts as unfinished. An update that waits touches no installed file and needs no
  // mark.
  if (!waits) MarkUnfinished(baseKey);
  if (!waits && !(isReady && co_await update->Finish())) {
    co_await update->Drop();
    // Files may have come after the deletion.
    MarkUnfinished(baseKey);
    throw DL::DownloadErrorException(DL::ErrorType::Confused, "子包在安装期间被删除");
  }
  for (const OpenedArchive& opened : archives)
    if (opened.archive && opened.file.inf->BeginHandle(_targetDir, this, token))
      opened.file.inf->EndHandle(_targetDir, this);
}

rt::Task<> SubAppMainPartDownloader::Prepare(rt::Ref<PreparedUpdate> update, std::vector<OpenedArchive> archives,
                                             Progress progress, rt::CancelToken token) {
  std::vector<rt::Ref<rt::Archive>> contents;
  for (const OpenedArchive& opened : archives)
    if (opened.archive) contents.push_back(opened.archive);
  const bool hasRoom = PreparedUpdate::HasRoomFor(contents);
  // Unpacking in place would change files that are being played, so for a waiting update lack of
  // room is an error.
  if (!hasRoom && MustWait()) throw DL::DownloadErrorException(DL::ErrorType::StorageIOError, "设备空间不足，无法解压");
  for (; !archives.empty(); archives.pop_back()) {
    const OpenedArchive& opened = archives.back();
    if (!opened.archive) continue;
    if (hasRoom)
      co_await UnpackTo(update->GetFilesFolder(), opened, progress, token);
    else
      co_await UnpackInPlace(opened, progress, token);
    co_await CheckUnpackedFiles();
  }
  // Written after the archives, so that the server's structure file takes the place of one that an
  // archive brought.
  SaveStructFile(update->GetFilesFolder());
  co_await WaitForOthers(token);
  // This is the last look at the token before the installed files are replaced; Finish is not
  // given one.
  token.ThrowIfCancelled();
}

rt::Task<> SubAppMainPartDownloader::UnpackInPlace(OpenedArchive opened, Progress progress, rt::CancelToken token) {
  const std::string& key = opened.file.key;
  // The mark stays even when the archive unpacks well. The real hash comes only with the record
  // that Replace hands to the update.
  MarkUnfinished(key);
  // A further language leaves it playable.
  if (key == "code") MarkUnfinished(baseKey);
  CreateUnsafeMark(opened.file);
  rt::Task<> unpacking = UnpackTo(_targetDir, opened, progress, token);
  co_await unpacking.End();
  RemoveUnsafeMark(opened.file);
  unpacking.GetResult();
}

bool SubAppMainPartDownloader::MustWait() const {
  // Both must hold. Parts of the same version compare as zero and are installed at once, even
  // while the sub-app is played.
  return PreparedUpdate::IsPlayed(_targetDir) &&
         SubAppDataModelHelper::CheckServerDataVersionResult(_subAppModel, _managementData) > 0;
}

void SubAppMainPartDownloader::MarkUnfinished(const std::string& key) {
  SaveIntegrityForKey({.key = key, .hash = SubAppManUtil::UNFINISHED_HASH});
}

void SubAppMainPartDownloader::SaveStructFile(const std::string& folder) const {
  // With no text from the server, a structure file that an archive brought stays as it is.
  if (_structText.empty()) return;
  std::string text = _structText;
  // As a normal one it would lack the files of the package, and count as broken.
  if (const auto& installed = _managementData->GetStructInfo(); installed && installed->IsPartial()) {
    // The text was parsed once before it was kept, so this yields a structure.
    rt::Ref<SubAppStructInfo> info = SubAppStructInfo::TryParse(text);
    info->MakePartial();
    text = rt::ToJson(info);
  }
  rt::File::ReplaceAllText(rt::Path::Combine(folder, SubAppStructInfo::FILE_NAME), text);
}

// All information is read anew, not just the hashes as in the base class, because the structure
// file may have changed too.
void SubAppMainPartDownloader::SaveCacheInfo() { _managementData->RefreshInfo(); }

bool SubAppMainPartDownloader::IsDelivered() const {
  // These conditions hold for any language. With the device on "en", a request for "fr" is judged
  // by them alone, while one for "en" must also pass CheckIsInstalled.
  if (!_managementData->GetExists() || _managementData->IsUnfinished() || _managementData->IsUnfinished(_lang))
    return false;
  // The rest goes by the device's language, which may not be the one that was asked for.
  return _lang != ::ZQV::Sys::GetInfo()->GetLanguage() ||
         _managementData->CheckIsInstalled(CheckAccuracy::Medium, SegmentsDownloadPolicy::None);
}

RT_CLASS(SubAppMainPartDownloader, RT_BASES(SubAppFilesDownloadModuleCommon));

}  // namespace App::Main
