#include "world/simworld/swmp/NimboLibrarySettings.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/text/Json.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(SWMP::NimboLibraryManifest, RT_FIELD(groups));
RT_CLASS(Nimbo::NimboLibrarySettings, RT_BASES(SWMP::ILibrarySettings));

}  // namespace Kestrum::Nimbo::SimWorld

namespace Kestrum::Nimbo::SimWorld::Nimbo {
namespace {

constexpr size_t kMaxLength = 512;

std::string Checked(std::string path) {
  if (rt::LengthInUnits(path) > kMaxLength) throw rt::ArgumentOutOfRangeException("groupId");
  return path;
}

// Returns the position of the first slash, none where there is none or the text begins with it.
size_t FindFolderEnd(std::string_view path) {
  size_t slash = path.find('/');
  return slash == 0 ? path.npos : slash;
}

}  // namespace

NimboLibrarySettings::NimboLibrarySettings(const std::string& subAppId) {
  if (!subAppId.empty()) _resourceManager = ZQV::Res::GetOrNewManager(subAppId, subAppId);
  _sd = SubAppSys::SubAppMan::GetData(subAppId, true);
  std::string path = _sd->GetExistingFilePath(MANIFEST_PATH).value_or("");
  if (path.empty() || !ZQV::FiDi::Exists(path)) {
    ZQV::Log::Info("NimboLibraryManifest 文件不存在：" + path);
    return;
  }
  _manifest = rt::FromJson<SWMP::NimboLibraryManifest>(ZQV::FiDi::ReadAllText(path));
  ZQV::Log::Info("NimboLibraryManifest Loaded");
}

std::string NimboLibrarySettings::GetGroupId(std::string_view key) {
  if (key.empty()) return std::string(DEFAULT_GROUP_ID);
  size_t mark = key.find('#');
  return std::string(mark == 0 ? key : key.substr(0, mark));
}

std::string NimboLibrarySettings::ExtractGroupId(std::string_view assetPath) {
  if (assetPath.size() < ASSET_BASE_PATH.size())
    throw rt::IndexOutOfRangeException(fmt::format("资源路径必须以\"{}\"开头", ASSET_BASE_PATH));
  std::string_view path = assetPath.substr(ASSET_BASE_PATH.size());
  size_t folderEnd = FindFolderEnd(path);
  if (folderEnd == path.npos) return std::string(DEFAULT_GROUP_ID);
  std::string_view rest = path.substr(folderEnd + 1);
  size_t segmentEnd = FindFolderEnd(rest);
  bool isSegment = segmentEnd != rest.npos && rest.substr(0, segmentEnd).ends_with(".seg");
  return std::string(path.substr(0, isSegment ? folderEnd + 1 + segmentEnd : folderEnd));
}

std::string NimboLibrarySettings::GetGroupFileName(std::string_view groupId, bool isPlaying,
                                                   std::string_view customBasePath) {
  size_t folderEnd = FindFolderEnd(groupId);
  bool isSegment = folderEnd != groupId.npos;
  if (!isPlaying) {
    std::string base(customBasePath.empty() ? ASSET_BASE_PATH : customBasePath);
    if (!base.ends_with('/') && !base.ends_with('\\')) base += '/';
    return Checked(fmt::format("{}{}/{}{}", base, groupId, isSegment ? MIDDLE_FOLDER : DEFAULT_MIDDLE_FOLDER,
                               SWMP::LibrarySettings::ARCHIVE_NAME));
  }
  if (auto known = _filePathCache.find(groupId); known != _filePathCache.end()) return known->second;
  std::string_view mark = rt::EqualsIgnoringCase(groupId.substr(0, folderEnd), DEFAULT_GROUP_ID) ? "" : "$";
  std::string place = isSegment ? fmt::format("{}/{}", groupId.substr(folderEnd + 1), MIDDLE_FOLDER)
                                : std::string(DEFAULT_MIDDLE_FOLDER);
  std::string address = Checked(fmt::format("{}{}{}", mark, rt::ToLower(place), SWMP::LibrarySettings::ARCHIVE_NAME));
  if (!_resourceManager) throw rt::NullReferenceException("ResourceManager");
  std::string path = _resourceManager->GetStaticAssetPath(address);
  if (!path.empty()) _filePathCache.emplace(groupId, path);
  return path;
}

bool NimboLibrarySettings::CanPrewarm() const {
  if (!_manifest) ZQV::Log::Info("NimboLibraryManifest 未加载");
  if (_manifest && !_resourceManager) ZQV::Log::Info("ResourceManager 未赋值");
  return _manifest && _resourceManager;
}

void NimboLibrarySettings::PrewarmLibraries() {
  if (!CanPrewarm()) return;
  for (const std::string& group : _manifest->groups)
    _sd->GetBetterPerfFilePathSync(GetGroupFileName(group, true, {}));
  ZQV::Log::Info("NimboLibrarySettings 预热完成");
}

rt::Task<> NimboLibrarySettings::PrewarmLibrariesAsync(rt::CancelToken token) {
  if (!CanPrewarm()) co_return;
  for (const std::string& group : std::vector(_manifest->groups))
    co_await _sd->GetBetterPerfFilePathAsync(GetGroupFileName(group, true, {}), token);
  ZQV::Log::Info("NimboLibrarySettings 预热完成");
}

}  // namespace Kestrum::Nimbo::SimWorld::Nimbo
