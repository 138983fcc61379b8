#include "world/simworld/swmp/Library.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "world/simworld/swmp/LibrarySettings.h"

namespace Kestrum::Nimbo::SimWorld::SWMP {

RT_CLASS(ILibraryKeyGenerator);
RT_CLASS(Library, RT_BASES(Stowbin::SceneObjectFormatting::IStowbinDataLibrary, rt::IDisposable));
RT_CLASS(ILibrarySettings);
RT_CLASS(EmptyLibrarySettings, RT_BASES(ILibrarySettings));

rt::Ref<ILibrarySettings> LibrarySettings::_instance;
const rt::StateReset LibrarySettings::_reset(rt::Until::ProcessEnds, [] { _instance = nullptr; });

void LibrarySettings::SetSettings(rt::Ref<ILibrarySettings> instance) {
  if (!instance) throw rt::ArgumentNullException("instance");
  _instance = std::move(instance);
}

std::string EmptyLibrarySettings::GetGroupFileName(std::string_view groupId, bool, std::string_view customBasePath) {
  std::string_view base = customBasePath.empty() ? ASSET_BASE_PATH : customBasePath;
  return rt::Path::Combine(base, groupId, LibrarySettings::ARCHIVE_NAME);
}

rt::Ref<ILibraryArchive> Library::LoadArchiveRuntime(const std::string& groupId) {
  std::string path = LibrarySettings::GetGroupFileName(groupId);
  if (!rt::File::Exists(path)) {
    throw SWMPLibraryException(
        ExceptionType::ARCHIVE_NOT_FOUND,
        fmt::format("无法加载SWMPLibraryArchive，GroupId:\"{}\"，文件不存在，path：{}", groupId, path));
  }
  return ILibraryArchive::Open(rt::File::OpenRead(path));
}

DataMap Library::GetData(const std::string& key) {
  if (key.empty()) throw rt::ArgumentNullException("key");
  if (!LibrarySettings::GetHasInstance()) {
    throw rt::InvalidOperationException(
        "尚未加载SWMPLibrarySettings,请在SimWorld初始化脚本中执行SWMPLibrarySettings.SetSettings()方法");
  }
  std::string groupId = LibrarySettings::GetGroupId(key);
  auto group = _groups.find(groupId);
  if (group == _groups.end()) group = _groups.emplace(groupId, LoadArchiveRuntime(groupId)).first;
  if (std::optional<DataMap> data = group->second->GetData(key)) return std::move(*data);
  throw SWMPLibraryException(ExceptionType::FAIL_TO_LOAD_DATA, "没有找到key为：" + key + "的数据");
}

void Library::Dispose() {
  for (const auto& [id, archive] : std::exchange(_groups, {})) archive->Dispose();
}

}  // namespace Kestrum::Nimbo::SimWorld::SWMP
