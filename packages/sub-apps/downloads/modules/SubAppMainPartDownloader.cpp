#include "sub-apps/downloads/modules/SubAppMainPartDownloader.h"

#include <algorithm>
#include <array>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "engine/text/Json.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/server-data/SubAppDataModelHelper.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using ::Kestrum::Nimbo::SubAppSys::CheckAccuracy;
using ::Kestrum::Nimbo::SubAppSys::PreparedUpdate;
using ::Kestrum::Nimbo::SubAppSys::SegmentsDownloadPolicy;
using ::Kestrum::Nimbo::SubAppSys::SubAppMan;
using ::Kestrum::Nimbo::SubAppSys::SubAppManUtil;
using ::Kestrum::Nimbo::SubAppSys::SubAppStructInfo;
using ::ZQV::DL;

static const std::string baseKey = "default";
static constexpr int structFileTries = 3;
static constexpr double structFileInterval = 1;

// A mirror may still have the file of the version before. By its hashes every later request would fetch all again.
static bool IsOfOfferedVersion(const SubAppStructInfo& structure, const SubAppModel& model) {
  return std::ranges::all_of(std::array{model.DefaultResource, model.CodeResource}, [&](const auto& part) {
    return !SubAppModel::IsValidResource(part) || structure.CheckHashMatches(part->Key, part->FileHash);
  });
}

bool SubAppMainPartDownloader::CheckPlayable(const Data& data) const {
  return data->CheckPlayable(CheckAccuracy::Medium, SegmentsDownloadPolicy::None);
}

rt::Task<bool> SubAppMainPartDownloader::CheckNoServerData(rt::CancelToken) {
  _managementData->RefreshInfo();
  auto model = FindModel();
  auto isOffered = [](const auto& resource) { return resource && !resource->DownloadUrls.empty(); };
  co_return !model || !isOffered(model->DefaultResource) || !isOffered(model->CodeResource);
}

rt::Task<Resources> SubAppMainPartDownloader::GetDownloadFiles(rt::CancelToken token) {
  if (!_subAppModel) co_return Resources();
  // The list would leave such a part out, and the other one would be installed alone.
  if (SubAppDataModelHelper::CheckServerDataVersionResult(_subAppModel, _managementData) > 0 &&
      !(SubAppModel::IsValidResource(_subAppModel->CodeResource) &&
        SubAppModel::IsValidResource(_subAppModel->DefaultResource)))
    throw DL::DownloadErrorException(DL::ErrorType::DataEmpty, "代码或基础资源没有校验码或大小，拒绝下载");
  Resources files = co_await _subAppModel->GetDownloadFilesSafe(_lang, _managementData, IncludeAllSegments, token);
  if (!CostsOwnLanguage()) co_return files;
  for (const auto& file : co_await _subAppModel->GetDownloadFilesSafe("", _managementData, false, token)) {
    auto isIt = [&](const auto& other) { return other->Key == file->Key; };
    if (std::ranges::none_of(files, isIt)) files.push_back(file);
  }
  co_return files;
}

bool SubAppMainPartDownloader::CostsOwnLanguage() const {
  const std::string own = ::ZQV::Sys::GetInfo()->GetLanguage();
  return _lang != own && SubAppDataModelHelper::CheckServerDataVersionResult(_subAppModel, _managementData) > 0 &&
         (_managementData->GetIntegrityFileHashes().contains(own) || _managementData->IsCurrentInPackage(own));
}

rt::Task<> SubAppMainPartDownloader::CheckArchives(std::vector<OpenedArchive> archives, rt::CancelToken token) {
  co_await SubAppFilesDownloadModuleCommon::CheckArchives(archives, token);
  co_await DownloadStructFile(token);
  if (_structText.empty() && !CanDoWithoutStructFile(archives))
    throw DL::DownloadErrorException(DL::ErrorType::DataEmpty, "服务器没有提供app.struct.json文件");
  if (_structText.empty()) co_return;
  std::vector<std::string> languages = {_lang};
  if (CostsOwnLanguage()) languages.push_back(::ZQV::Sys::GetInfo()->GetLanguage());
  for (const std::string& language : languages)
    if (!WillHaveLanguage(*SubAppStructInfo::TryParse(_structText), language))
      throw DL::DownloadErrorException(DL::ErrorType::DataEmpty, "服务器没有提供新版本的语言资源：" + language);
}

rt::Task<> SubAppMainPartDownloader::DownloadStructFile(rt::CancelToken token) {
  std::string target = rt::Path::Combine(_targetDir, SubAppStructInfo::FILE_NAME);
  std::exception_ptr error;
  _structText.clear();
  for (const std::string& url : _subAppModel->StructFileUrls) {
    ::ZQV::Log::Info("正在下载app.struct.json文件, url:" + url + ", dir:" + target);
    for (int i = 0; i < structFileTries; ++i) {
      auto detail = co_await DL::GetUrlAsync(url);
      token.ThrowIfCancelled();
      error = detail->GetException();
      if (!error) {
        std::string text = ::ZQV::DownloadDetailExtensions::ResultString(detail).value_or("");
        auto structure = SubAppStructInfo::TryParse(text);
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
  if (error) std::rethrow_exception(error);
}

bool SubAppMainPartDownloader::CanDoWithoutStructFile(const std::vector<OpenedArchive>& archives) const {
  auto bringsOne = [](const OpenedArchive& each) {
    return each.archive->Find(SubAppStructInfo::FILE_NAME).has_value();
  };
  if (std::ranges::any_of(archives, bringsOne)) return true;
  const auto& installed = _managementData->GetStructInfo();
  return installed && std::ranges::all_of(GetDownloadedFiles(), [&](const KeyFilePair& file) {
           return installed->CheckHashMatches(file.key, file.hash);
         });
}

bool SubAppMainPartDownloader::WillHaveLanguage(const SubAppStructInfo& next, const std::string& language) const {
  const std::string x2 = next.GetFileHash(language, true), x4 = next.GetFileHash(language, false);
  if (x2.empty() || std::ranges::find(next.languages, language) == next.languages.end()) return true;
  // It may have come with an archive of another name.
  auto isIt = [&](const KeyFilePair& file) { return file.key == language || IsOffered(language, file.hash); };
  if (std::ranges::any_of(GetDownloadedFiles(), isIt)) return true;
  const FileHashes& record = _managementData->GetIntegrityFileHashes();
  if (record.contains(language))
    return next.CheckHashMatches(language, record.at(language)) || IsOffered(language, record.at(language));
  const auto& installed = _managementData->GetStructInfo();
  const auto& package = _managementData->GetEmbededStructInfoFirst();
  return installed && installed->IsPartial() &&
         (package->IsPresetHash(language, x2) || package->IsPresetHash(language, x4));
}

rt::Task<> SubAppMainPartDownloader::UnpackAll(std::vector<OpenedArchive> archives, Resources files, Progress progress,
                                               rt::CancelToken token) {
  const rt::Task<> replacement = Replace(std::move(archives), std::move(files), progress, token);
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
  rt::Task<> preparation = Prepare(update, archives, progress, token);
  co_await preparation.End();
  if (preparation.GetError()) {
    co_await update->Drop();
    preparation.GetResult();
  }
  const bool isReady = update->SetReady(GetChanges(before, *update, files));
  MarkUnfinished(baseKey);
  if (!isReady || !co_await update->Finish()) {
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
  for (; !archives.empty(); archives.pop_back()) {
    const OpenedArchive& opened = archives.back();
    if (!opened.archive) continue;
    if (hasRoom)
      co_await UnpackTo(update->GetFilesFolder(), opened, progress, token);
    else
      co_await UnpackInPlace(opened, progress, token);
    co_await CheckUnpackedFiles();
  }
  SaveStructFile(update->GetFilesFolder());
  co_await WaitForOthers(token);
  token.ThrowIfCancelled();
}

rt::Task<> SubAppMainPartDownloader::UnpackInPlace(OpenedArchive opened, Progress progress, rt::CancelToken token) {
  const std::string& key = opened.file.key;
  MarkUnfinished(key);
  // A further language leaves it playable.
  if (key == "code") MarkUnfinished(baseKey);
  CreateUnsafeMark(opened.file);
  rt::Task<> unpacking = UnpackTo(_targetDir, opened, progress, token);
  co_await unpacking.End();
  RemoveUnsafeMark(opened.file);
  unpacking.GetResult();
}

SubAppFilesDownloadModuleCommon::FileHashes SubAppMainPartDownloader::GetChanges(const FileHashes& original,
                                                                                 const PreparedUpdate& update,
                                                                                 const Resources& files) const {
  const FileHashes before = ReadRecord();
  FileHashes after = ReadOffered();
  // New code that was unpacked in place has marked it, and may have come alone.
  if (original.contains(baseKey)) after[baseKey] = original.at(baseKey);
  for (const KeyFilePair& file : GetDownloadedFiles()) {
    after[file.key] = file.hash;
    // Parts with the same hash have come with it.
    for (const auto& other : files)
      if (!file.hash.empty() && other->FileHash == file.hash) after[other->Key] = file.hash;
  }
  const bool bringsStructure =
      rt::File::Exists(rt::Path::Combine(update.GetFilesFolder(), SubAppStructInfo::FILE_NAME));
  ForgetOutdatedLanguages(after, bringsStructure ? update.GetFilesFolder() : _targetDir);

  FileHashes changes;
  for (const auto& [key, hash] : before)
    if (!after.contains(key)) changes[key] = PreparedUpdate::REMOVED;
  for (const auto& [key, hash] : after)
    if (!before.contains(key) || before.at(key) != hash) changes[key] = hash;
  // While the files change places it says that the sub-app is unfinished.
  changes[baseKey] = after.contains(baseKey) ? after.at(baseKey) : PreparedUpdate::REMOVED;
  return changes;
}

void SubAppMainPartDownloader::MarkUnfinished(const std::string& key) {
  SaveIntegrityForKey({.key = key, .hash = SubAppManUtil::UNFINISHED_HASH});
}

void SubAppMainPartDownloader::SaveStructFile(const std::string& folder) const {
  if (_structText.empty()) return;
  std::string text = _structText;
  // As a normal one it would lack the files of the package, and count as broken.
  if (const auto& installed = _managementData->GetStructInfo(); installed && installed->IsPartial()) {
    rt::Ref<SubAppStructInfo> info = SubAppStructInfo::TryParse(text);
    info->MakePartial();
    text = rt::ToJson(info);
  }
  rt::File::ReplaceAllText(rt::Path::Combine(folder, SubAppStructInfo::FILE_NAME), text);
}

void SubAppMainPartDownloader::ForgetOutdatedLanguages(FileHashes& hashes, const std::string& structureFolder) const {
  rt::Ref<SubAppStructInfo> structure = SubAppManUtil::ReadStructureInfo(structureFolder);
  if (!structure) return;
  for (const std::string& language : structure->languages) {
    if (!hashes.contains(language)) continue;
    const std::string hash = hashes.at(language);
    if (!structure->CheckHashMatches(language, hash) && !IsOffered(language, hash)) Forget(hashes, language);
  }
}

void SubAppMainPartDownloader::SaveCacheInfo() { _managementData->RefreshInfo(); }

bool SubAppMainPartDownloader::IsDelivered() const {
  if (!_managementData->GetExists() || _managementData->IsUnfinished() || _managementData->IsUnfinished(_lang))
    return false;
  // The rest goes by the device's language, which may not be the one that was asked for.
  return _lang != ::ZQV::Sys::GetInfo()->GetLanguage() ||
         _managementData->CheckIsInstalled(CheckAccuracy::Medium, SegmentsDownloadPolicy::None);
}

RT_CLASS(SubAppMainPartDownloader, RT_BASES(SubAppFilesDownloadModuleCommon));

}  // namespace App::Main
