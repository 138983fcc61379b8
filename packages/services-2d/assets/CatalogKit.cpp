#include "services-2d/assets/CatalogKit.h"

#include <algorithm>
#include <map>

#include "engine/assets/Assets.h"
#include "engine/assets/CatalogContent.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/files/Path.h"
#include "engine/lua/LuaExport.h"
#include "engine/text/Json.h"
#include "engine/text/Regex.h"
#include "foundation/union/DidavUrezi.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/assets/AddressableConfig.h"
#include "services-2d/log/LogManager.h"

RT_CLASS(Kestrum::Modules::Addressable::CatalogKit, RT_BASES(Kestrum::Modules::Addressable::ICustomIdTransormer),
         RT_METHOD(LoadCatalogForLua), RT_STATIC_CALL(LoadCatalogForLua, std::string, std::string),
         RT_METHOD(RemoveCatalog), RT_METHOD(HasCatelog));
RT_LUA(Kestrum::Modules::Addressable::CatalogKit);

namespace Kestrum::Modules::Addressable {

using Catalog = CatalogKit::Catalog;
using Files = App::SubAppManageUtil;

namespace {

std::map<std::string, std::string> _loadPathDic;
rt::OrderedMap<std::string, Catalog> _catalogDic;
std::map<std::string, rt::Task<Catalog>> _awaitingCatalogDic;
bool allowLegacyCode = false;
int clearings = 0;
const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  CatalogKit::ClearEverything();
  allowLegacyCode = false;
});

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<CatalogKit>(); }

bool MayLoad(const std::string& catalogPath, const std::string& subAppId) {
  if (catalogPath.empty()) return false;
  if (!CatalogKit::HasCatelog(subAppId)) return true;
  Logger()->Warn("添加重复的SubAppId: " + subAppId);
  return false;
}

// Older modules list bundles of the framework as their own.
void MoveLegacyBundles(rt::CatalogContent& content) {
  static const rt::Regex legacy("#(?!Framework#)(.*?)#/(framework|modules|e2d_)");
  for (rt::CatalogContent::Bundle& bundle : content.bundles) {
    if (bundle.path.ends_with(".bundle")) bundle.path = legacy.Replace(bundle.path, "#Framework#/$2");
  }
}

void Record(const std::string& subAppId, const Catalog& catalog) {
  // The bundles of any other app are not held to their folder, see Transform.
  if (catalog->GetAppId() != rt::CatalogContent::kModulesApp) {
    rt::Assets::RemoveCatalog(catalog);
    throw rt::UnauthorizedAccessException("The catalog of " + subAppId + " is none of a module");
  }
  _catalogDic[subAppId] = catalog;
  const std::string folder = rt::Path::GetDirectoryName(catalog->GetPath());
  const bool isWhole = folder.find("file:///") != std::string::npos;
  _loadPathDic[subAppId] = isWhole ? folder : rt::Replace(folder, "file:/", "file:///");
}

// A folder stands for a bundle too, and games bring their own catalogs: a bundle that lay anywhere would open every
// folder of the phone to their scripts.
void CheckBundlePath(const std::string& internalId) {
  const std::optional<std::string> id = FindModuleId(internalId);
  const std::string path = id ? internalId.substr(id->size() + 2) : internalId;
  const bool isOnWeb = !id && (path.starts_with("http://") || path.starts_with("https://"));
  if ((isOnWeb || path.starts_with('/')) && rt::Path::StaysInside("./" + path)) return;
  throw rt::UnauthorizedAccessException("The bundle '" + internalId + "' lies outside its module");
}

bool Exists(const std::string& path) { return Files::FileExists(path, Files::IsStreamingAssetPath(path)); }

}  // namespace

// A 3D game that ran meanwhile has cleared the engine's catalogs.
static void ForgetLostCatalogs() {
  const auto catalogs = _catalogDic;
  for (const auto& [id, catalog] : catalogs) {
    if (std::ranges::count(rt::Assets::GetCatalogs(), catalog) == 0) CatalogKit::RemoveCatalog(id);
  }
}

void CatalogKit::Initialize() {
  static const rt::Ref<CatalogKit> transformer = rt::New<CatalogKit>();
  AddressablesIdTransformer::RemoveTransformer(transformer);
  AddressablesIdTransformer::AddTransformer(transformer);
  ForgetLostCatalogs();
  allowLegacyCode = App::AppConfig::GetApp()->GetBoolean("allowLegacyCode");
  rt::Assets::Start(rt::CatalogContent::kModulesApp);
}

void CatalogKit::ClearEverything() {
  _loadPathDic.clear();
  _catalogDic.clear();
  _awaitingCatalogDic.clear();
  RetainCatalogs.clear();
  ++clearings;
}

rt::Task<Catalog> CatalogKit::LoadCatalog(std::string catalogPath, std::string subAppId, bool isStreamingAssets) {
  Logger()->Debug("添加SubAppId: " + subAppId + " path:$" + catalogPath);
  if (!MayLoad(catalogPath, subAppId)) co_return nullptr;
  const std::string text = Files::ReadAllText(catalogPath, isStreamingAssets);
  if (rt::IsBlank(text)) co_return nullptr;
  auto content = rt::FromJson<rt::CatalogContent>(text);
  if (allowLegacyCode) MoveLegacyBundles(content);
  auto catalog = rt::New<rt::Catalog>(content, catalogPath);
  rt::Assets::AddCatalog(catalog);
  Record(subAppId, catalog);
  Logger()->Debug("添加成功: " + subAppId);
  co_return catalog;
}

rt::Task<Catalog> CatalogKit::LoadCatalogAsync(std::string catalogPath, std::string subAppId) {
  if (!MayLoad(catalogPath, subAppId)) co_return nullptr;
  const int began = clearings;
  const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  auto handle = rt::Assets::LoadCatalogAsync(catalogPath);
  co_await handle;
  Catalog catalog = handle->GetResult<rt::Catalog>();
  handle->Release();
  if (!catalog) {
    Logger()->Warn(rt::ToText(handle->GetError()));
    co_return nullptr;
  }
  // The engine has added it, and nobody could remove it later unless it is recorded.
  const bool isLate = began != clearings || gameExit.IsCancelled();
  if (isLate || HasCatelog(subAppId)) {
    rt::Assets::RemoveCatalog(catalog);
    if (isLate) co_return nullptr;
    throw rt::ArgumentException("Another load has given " + subAppId + " its catalog meanwhile");
  }
  Record(subAppId, catalog);
  co_return catalog;
}

rt::Task<Catalog> CatalogKit::LoadCatalogForLua(std::string catalogPath, std::string subAppId, bool async) {
  if (!async) return LoadCatalog(catalogPath, subAppId, Files::IsStreamingAssetPath(catalogPath));
  std::erase_if(_awaitingCatalogDic, [](const auto& load) { return load.second.IsCompleted(); });
  if (auto found = _awaitingCatalogDic.find(subAppId); found != _awaitingCatalogDic.end()) return found->second;
  rt::Task<Catalog> load = LoadCatalogAsync(catalogPath, subAppId);
  return _awaitingCatalogDic[subAppId] = load;
}

bool CatalogKit::RemoveCatalog(std::string subAppId) {
  RetainCatalogs.erase(subAppId);
  if (!HasCatelog(subAppId)) return false;
  rt::Assets::RemoveCatalog(_catalogDic.at(subAppId));
  _catalogDic.erase(subAppId);
  _loadPathDic.erase(subAppId);
  return true;
}

bool CatalogKit::HasCatelog(const std::string& subAppId) { return _catalogDic.contains(subAppId); }
const rt::OrderedMap<std::string, Catalog>& CatalogKit::GetCatalogDic() { return _catalogDic; }

std::string CatalogKit::Transform(const rt::Ref<rt::AssetLocation>& location) {
  if (location->GetProviderId() != rt::AssetLocation::kBundle) return "";
  if (location->GetAppId() == rt::CatalogContent::kModulesApp) CheckBundlePath(location->GetInternalId());
  const std::optional<std::string> id = FindModuleId(location->GetInternalId());
  if (!id || !_loadPathDic.contains(*id)) return "";
  auto pathIn = [&](const std::string& module) {
    return rt::Replace(location->GetInternalId(), "#" + *id + "#", _loadPathDic.at(module));
  };
  const std::string own = pathIn(*id), framework = AddressableConfig::FrameWorkTarget;
  const bool mayHaveMoved =
      allowLegacyCode && id == AddressableConfig::CommonTarget && _loadPathDic.contains(framework);
  return mayHaveMoved && !Exists(own) && Exists(pathIn(framework)) ? pathIn(framework) : own;
}

}  // namespace Kestrum::Modules::Addressable
