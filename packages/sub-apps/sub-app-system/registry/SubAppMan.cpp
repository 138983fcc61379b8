#include "sub-apps/sub-app-system/registry/SubAppMan.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PathHelper.h"
#include "services/zqv/fidi/FiDi.h"
#include "sub-apps/sub-app-system/integrity-checking/SubAppIntegrityChecker.h"
#include "sub-apps/sub-app-system/registry/FolderChange.h"
#include "sub-apps/sub-app-system/registry/PreparedUpdate.h"
#include "sub-apps/sub-app-system/registry/RegistryLog.h"

namespace Kestrum::Nimbo::SubAppSys {

using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;
using ::Kestrum::Zaziv::PackageReader::PathHelper;
using ZQV::FiDi;

SubAppMan::OptionInfo SubAppMan::Options;

namespace {

constexpr const char* kMainFolder = rt::AppFolders::kMainGame;
constexpr const char* kSubAppFolder = rt::AppFolders::kGames3D;

struct State {
  std::optional<std::vector<SubAppMan::EmbededSubAppInfo>> embeded;  // once the package was looked through
  std::optional<SubAppMan::EmbededSubAppInfo> defaultInfo;           // never in fusion mode
  SubAppMan::Data defaultData;
  rt::OrderedMap<std::string, SubAppMan::Data> data;
  std::vector<SubAppMan::CheckerFactory> checkerFactories;
  rt::Ref<ZQV::ILogger> logger;
  rt::Ref<ISubAppFileLoadingService> fileService;
};
State state;
std::string rootDataFolder;  // else the persistent data folder

const std::vector<SubAppMan::EmbededSubAppInfo>& GetEmbededInfos() {
  if (state.embeded) return *state.embeded;
  state.embeded.emplace();
  for (const std::string& folder :
       FiDi::GetDirectories(PathHelper::Combine({SubAppManUtil::GetStreamingAssetDataPath(), kSubAppFolder}))) {
    RegistryLog::Info(folder);
    state.embeded->push_back({rt::Path::GetFileName(folder), SubAppManUtil::LoadVersion(folder)});
  }
  return *state.embeded;
}
const SubAppMan::EmbededSubAppInfo* FindEmbededInfo(const std::string& appId) {
  if (AppCfg3D::IsDefaultApp(appId)) return state.defaultInfo ? &*state.defaultInfo : nullptr;
  const auto& infos = GetEmbededInfos();
  auto found = std::ranges::find(infos, appId, &SubAppMan::EmbededSubAppInfo::AppId);
  return found == infos.end() ? nullptr : &*found;
}

// A mark that nobody holds any more: whoever wrote it did not come to an end.
bool IsLeftBroken(const std::string& folder) {
  return SubAppManUtil::HasUnsafeMark(folder, false) && !FolderChange::IsGoingOn(folder) &&
         !PreparedUpdate::IsReady(folder);
}

void TryDelete(const char* kind, const std::string& path, void (*work)(const std::string&)) {
  if (DidavUrezi::CheatEnabled) rt::Log(std::string("[SubAppMan] deleting ") + kind + ": " + path);
  try {
    work(path);
  } catch (...) {
    rt::LogError(std::string("[SubAppMan] error deleting ") + kind + ": " + path +
                 rt::ToText(std::current_exception()));
  }
}

}  // namespace

rt::Task<> SubAppMan::Initialize() {
  SubAppManUtil::CheckInit();
  state.logger = nullptr;
  if (!AppCfg3D::IsDozari()) HandleBuiltInMain();
  state.defaultData = GetData(AppCfg3D::Default->GetAppId(), true);
  co_return;
}

void SubAppMan::HandleBuiltInMain() {
  const std::string& appId = AppCfg3D::Default->GetAppId();
  state.defaultInfo = {appId, SubAppManUtil::LoadVersion(GetStreamingFolderForEmbededSubApp(appId))};
  RegistryLog::Info(rt::Format("默认子包版本(在StreamingAsset中): {0}", state.defaultInfo->Version->ToString()));
  CreatePartialSubApp(*state.defaultInfo);
}

void SubAppMan::ClearEverything() {
  std::exchange(state, {});
  CustomDataFolder.clear();
  RelationSubPaths.clear();
  SubAppManUtil::ClearEverything();
  IntegiryChecking::SubAppIntegrityChecker::ClearEverything();
}

const SubAppMan::Data& SubAppMan::GetDefaultSubAppData() { return state.defaultData; }
std::vector<SubAppMan::Data> SubAppMan::GetAllData() {
  std::vector<Data> all;
  for (auto& [appId, data] : state.data) all.push_back(data);
  return all;
}

SubAppMan::Data SubAppMan::GetData(const std::string& id, bool createIfMissing) {
  const std::string& appId = id == "__dev___" ? AppCfg3D::Default->GetAppId() : id;
  auto known = state.data.find(appId);
  if (known != state.data.end()) return known->second;
  if (!createIfMissing) return nullptr;

  Data data = rt::New<SubAppManagementData>(appId, CreateCheckers());
  std::string folder = GetWritableFolder(appId);
  if (!folder.empty()) PreparedUpdate::FinishInterrupted(folder);
  if (IsLeftBroken(folder) && OwnsFolder(appId)) {
    RegistryLog::Info("出现解压验证文件，子包" + appId + "损坏的可能性很大，遂删除该子包。" + folder);
    FolderChange(folder).DeleteFolder();
  }
  data->RefreshInfo();
  state.data[appId] = data;
  if (!AppCfg3D::IsDefaultApp(appId)) UpdateBuiltInInfo(data);
  RemoveAllUnsafeSegments(data);
  return data;
}

std::string SubAppMan::GetRootDataFolder() {
  if (HasCustomDataFolder()) return CustomDataFolder;
  return rootDataFolder.empty() ? rt::Replace(rt::AppFolders::GetPersistentData(), "\\", "/") : rootDataFolder;
}
void SubAppMan::SetRootDataFolder(std::string folder) { rootDataFolder = std::move(folder); }
const std::string& SubAppMan::GetRootCacheFolder() { return rt::AppFolders::GetTemporaryCache(); }

std::string SubAppMan::GetWritableFolder(const std::string& appId) {
  if (AppCfg3D::IsDozari()) {
    auto given = RelationSubPaths.find(appId);
    return given == RelationSubPaths.end() ? GetRootDataFolder() : given->second;
  }
  if (AppCfg3D::IsDefaultApp(appId)) return PathHelper::Combine({GetRootDataFolder(), kMainFolder});
  if (!SubAppManUtil::IsFolderName(appId))
    throw rt::ArgumentException("No folder can have this name: " + appId, "appId");
  return PathHelper::Combine({GetRootDataFolder(), kSubAppFolder, appId});
}

bool SubAppMan::OwnsFolder(const std::string& appId) {
  if (!AppCfg3D::IsDozari() || RelationSubPaths.contains(appId)) return true;
  rt::Ref<SubAppStructInfo> info;
  try {
    info = SubAppManUtil::ReadStructureInfo(GetRootDataFolder());
  } catch (const rt::Exception&) {
    return false;
  }
  std::string owner = info ? info->appId : "";
  return owner == appId || (AppCfg3D::IsDefaultApp(appId) && !state.data.contains(owner));
}

const rt::Ref<ISubAppFileLoadingService>& SubAppMan::GetFileService() { return state.fileService; }
void SubAppMan::SetSubAppFileLoadingService(rt::Ref<ISubAppFileLoadingService> service) {
  state.fileService = std::move(service);
}

void SubAppMan::AddCheckerFactoryMethod(CheckerFactory factory) {
  state.checkerFactories.push_back(std::move(factory));
}
SubAppManagementData::Checkers SubAppMan::CreateCheckers() {
  SubAppManagementData::Checkers checkers;
  for (const CheckerFactory& make : state.checkerFactories) checkers.push_back(make());
  return checkers;
}

bool SubAppMan::IsEmbededSubApp(const std::string& appId) {
  return std::ranges::any_of(GetEmbededInfos(),
                             [&](const auto& info) { return rt::EqualsIgnoringCase(info.AppId, appId); });
}
std::string SubAppMan::GetStreamingFolderForEmbededSubApp(const std::string& appId) {
  const std::string& package = SubAppManUtil::GetStreamingAssetDataPath();
  if (AppCfg3D::IsDefaultApp(appId)) return PathHelper::Combine({package, kMainFolder});
  return PathHelper::Combine({package, kSubAppFolder, appId});
}

void SubAppMan::CreatePartialSubApp(const std::string& appId) {
  if (const EmbededSubAppInfo* info = FindEmbededInfo(appId)) return CreatePartialSubApp(EmbededSubAppInfo(*info));
  rt::LogWarning("未找到内置子包: " + appId);
}

void SubAppMan::CreatePartialSubApp(const EmbededSubAppInfo& info) {
  const std::string& appId = info.AppId;
  Data data = GetData(appId, true);
  if (!OwnsFolder(appId)) return RegistryLog::Warning("内置子包" + appId + "没有自己的目录，无法安装");
  if (!data->IsRead()) return RegistryLog::Warning("内置子包" + appId + "的文件暂时无法读取，保持原样");
  std::string source = GetStreamingFolderForEmbededSubApp(appId);
  if (!FiDi::DirectoryExists(source)) throw rt::DirectoryNotFoundException(source);
  rt::Ref<SubAppStructInfo> builtIn = SubAppManUtil::ReadStructureInfo(source);
  if (!builtIn) {
    builtIn = rt::New<SubAppStructInfo>();
    builtIn->resourceType = "legacy";
  }

  const std::string folder = data->GetWritableFolder();
  const std::string versionFile = PathHelper::Combine({folder, SubAppVersionInfo::FILE_NAME});
  if (data->GetExists()) {
    const rt::Ref<SubAppVersionInfo>& local = data->GetVersionInfo();
    if (!FiDi::FileExists(versionFile) || data->IsUnfinished() || info.Version->GreaterThan(local, true)) {
      RegistryLog::Info(rt::Format("内置子包{0}版本号:{1}高于本地子包版本号:{2}，删除本地缓存", appId,
                                   info.Version->ToString(), local->GetVersion()));
      CleanOldVersionFiles(data, builtIn);
    }
  } else if (!FiDi::GetFiles(folder).empty()) {
    RegistryLog::Info("发现极旧的子包版本，删除旧版本资源文件中");
    FolderChange(folder).DeleteFolder();
  }

  rt::Ref<SubAppStructInfo> local = SubAppManUtil::ReadStructureInfo(folder);
  rt::Ref<SubAppStructInfo> chosen = local ? local : builtIn;
  std::string type = chosen->resourceType;
  chosen->MakePartial();
  bool save = !local || type != chosen->resourceType;
  if (save) {
    SubAppManUtil::SaveStructureInfo(chosen, folder);
    RegistryLog::Info("内置子包" + appId + "的结构文件已更新");
  }
  std::string builtInVersion = PathHelper::Combine({source, SubAppVersionInfo::FILE_NAME});
  if (!FiDi::FileExists(versionFile) && FiDi::FileExists(builtInVersion)) {
    rt::File::ReplaceAllBytes(versionFile, FiDi::ReadAllBytes(builtInVersion));
    RegistryLog::Info("内置子包" + appId + "的版本号文件已拷贝");
    save = true;
  }
  if (save) data->RefreshInfo();
}

void SubAppMan::UpdateBuiltInInfo(const Data& data) {
  const std::string& appId = data->GetAppId();
  const EmbededSubAppInfo* info = FindEmbededInfo(appId);
  if (!info) return RegistryLog::Warning("未找到内置子包: " + appId);
  CreatePartialSubApp(EmbededSubAppInfo(*info));
  if (data->GetExists() || !data->IsRead() || !OwnsFolder(appId)) return;
  RegistryLog::Info("发现子包文件缺失，正在删除子包：" + rt::Path::GetFileName(data->GetWritableFolder()));
  FolderChange(data->GetWritableFolder()).DeleteFolder();
  data->RefreshInfo();
}

// Leaves what a later download can use: the segments, and their hashes in the record.
void SubAppMan::CleanOldVersionFiles(const Data& data, const rt::Ref<SubAppStructInfo>& builtIn) {
  try {
    FiDi::DeleteDirectory(data->GetCacheFolder());
    if (!builtIn->embededSegments.empty()) {
      data->DeleteSegment(SubAppManUtil::COMMON_SEGMENT);
      data->DeleteSegments(builtIn->embededSegments);
    }
    for (const std::string& path : FolderChange::GetContent(data->GetWritableFolder())) {
      std::string name = rt::Path::GetFileName(path);
      if (name == SubAppManUtil::HASH_FILE || name == "segments") continue;
      if (FiDi::DirectoryExists(path))
        TryDelete("folder", path, [](const std::string& folder) { rt::Directory::Delete(folder); });
      else
        TryDelete("file", path, [](const std::string& file) { rt::File::Delete(file); });
    }
    auto& hashes = data->GetIntegrityFileHashes();
    for (const auto& [key, hash] : SubAppManUtil::FileHashes(hashes))
      if (!SegmentKeyInfo::IsValidSegmentFormat(key)) hashes.erase(key);
    data->SaveFileHashes();
  } catch (...) {
    rt::LogException(std::current_exception());
  }
}

void SubAppMan::RemoveAllUnsafeSegments(const Data& data) {
  if (!OwnsFolder(data->GetAppId())) return;
  bool found = false;
  for (const std::string& parent : {data->GetWritableFolder(), data->GetCacheFolder()}) {
    for (const std::string& folder : FiDi::GetDirectories(PathHelper::Combine({parent, "segments"}))) {
      if (!IsLeftBroken(folder)) continue;
      RegistryLog::Info("发现片段文件夹：" + folder + "存在解压验证文件，损坏的概率很大，遂删除。。");
      data->DeleteSegment(rt::Path::GetFileName(folder));
      found = true;
    }
  }
  if (found) data->RefreshInfo();
}

rt::Task<> SubAppMan::DeleteApp(bool onWorker, std::string appId) {
  RegistryLog::Info("正在删除子包：" + appId);
  Data data = GetData(appId, true);
  data->RefreshInfo();  // its folder may be another one by now
  if (data->GetExists() && OwnsFolder(data->GetAppId())) {
    if (onWorker)
      co_await FolderChange::DeleteFolderAsync(data->GetWritableFolder());
    else
      FolderChange(data->GetWritableFolder()).DeleteFolder();
  }
  data->RefreshInfo();
  if (FindEmbededInfo(data->GetAppId())) CreatePartialSubApp(data->GetAppId());
  RegistryLog::Info("子包删除完毕：" + data->GetAppId());
}

rt::Task<> SubAppMan::DeleteApps(bool onWorker) {
  co_await DeleteApp(onWorker, AppCfg3D::Default->GetAppId());
  std::vector<Data> all = GetAllData();
  for (const Data& data : all)
    if (data->GetExists() && !AppCfg3D::IsDefaultApp(data->GetAppId())) co_await DeleteApp(onWorker, data->GetAppId());
}

static SubAppMan::Data FindExisting(const std::string& appId) {
  SubAppMan::Data data = SubAppMan::GetData(appId, false);
  return data && data->GetExists() ? data : nullptr;
}
void SubAppMan::Delete(const std::string& appId, const Segments& segments) {
  if (Data data = FindExisting(appId)) data->DeleteSegments(segments);
}
rt::Task<> SubAppMan::DeleteAsync(std::string appId, std::string segment) {
  return DeleteAsync(std::move(appId), Segments{std::move(segment)});
}
rt::Task<> SubAppMan::DeleteAsync(std::string appId, Segments segments) {
  Data data = FindExisting(appId);
  return data ? data->DeleteSegmentsAsync(std::move(segments)) : rt::Task<>::Completed();
}
void SubAppMan::DeleteAllSegments(const std::string& appId) {
  if (Data data = FindExisting(appId)) data->DeleteAllSegments();
}

rt::Ref<ZQV::ILogger> SubAppMan::GetLogger() {
  if (!state.logger) state.logger = ZQV::Log::GetLogger("SubAppMan");
  return state.logger;
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  SubAppMan::ClearEverything();
  SubAppMan::Options = {};
  rootDataFolder.clear();
});

}  // namespace Kestrum::Nimbo::SubAppSys
