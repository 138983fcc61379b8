#include "sub-apps/asset-toolkit/CatalogKit.h"

#include <memory>
#include <optional>

#include "engine/assets/Assets.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/request/Request.h"
#include "sub-apps/asset-toolkit/AssetKitTelemetry.h"

namespace Kestrum::Nimbo::AssetToolkit {

namespace {

rt::Ref<ZQV::ILogger> _logger;
rt::OrderedMap<std::string, CatalogKit::Maps> _catalogDic;
// Catalogs that are still on their way.
struct Load {
  std::string appId, identifier;
  std::shared_ptr<bool> isRemoved;
};
std::vector<Load> _loads;

std::shared_ptr<bool> BeginLoad(const std::string& appId, const std::string& identifier = {}) {
  std::erase_if(_loads, [](const Load& load) { return load.isRemoved.use_count() == 1; });
  return _loads.emplace_back(appId, identifier, std::make_shared<bool>()).isRemoved;
}
// Those of the app, or only the identified one, are dropped when they come.
void RemoveLoads(const std::string& appId, const std::string& identifier = {}) {
  for (Load& load : _loads)
    if (load.appId == appId && (identifier.empty() || load.identifier == identifier)) *load.isRemoved = true;
}

void LogInfo(const std::string& text) {
  if (_logger) _logger->Info(text);
}

void CheckAppId(const std::string& appId) {
  if (appId == "main") throw rt::ArgumentException("主体子包ID不能为main!");
}
void CheckAppId(const std::string& appId, const std::string& catalogPath) {
  if (appId == "main") throw rt::ArgumentException("主体子包ID不能为main，catalogPath: " + catalogPath);
}

}  // namespace

void CatalogKit::StartUp() {
  _logger = ZQV::Log::GetLogger("CatalogKit", ZQV::LogLevel::Error);
  if (Zaziv::DidavUrezi::IsPreview) return;
  std::optional<std::string> answer;
  bool enabled = ZQV::Request::Route("kestrum://util/supportBundle", answer) && answer && !answer->empty();
  LogInfo(rt::Format("[3D] GoogleBundleEnabled: {0}", enabled));
}

const rt::OrderedMap<std::string, CatalogKit::Maps>& CatalogKit::GetCatalogDic() { return _catalogDic; }

rt::Task<CatalogKit::Map> CatalogKit::LoadCatalogAsync(std::string catalogPath, std::string appId,
                                                       rt::CancelToken token) {
  if (catalogPath.empty()) co_return nullptr;
  CheckAppId(appId, catalogPath);
  if (_catalogDic.contains(appId)) {
    LogError(catalogPath, "添加重复的AppId:" + appId, nullptr);
    co_return nullptr;
  }
  co_return co_await DoLoadCatalogAsync(catalogPath, appId, token, BeginLoad(appId));
}

rt::Task<CatalogKit::Map> CatalogKit::LoadSubCatalogAsync(std::string catalogPath, std::string appId,
                                                          std::string identifier, rt::CancelToken token) {
  if (catalogPath.empty()) co_return nullptr;
  CheckAppId(appId, catalogPath);
  for (const Map& map : _catalogDic[appId]) {
    if (map->GetAppId() != appId || map->GetLocatorId() != identifier) continue;
    if (_logger) _logger->Warning("添加重复的SubAppId: " + appId + "  identifier: " + identifier);
    co_return map;
  }
  co_return co_await DoLoadCatalogAsync(catalogPath, appId, token, BeginLoad(appId, identifier));
}

rt::Task<CatalogKit::Map> CatalogKit::DoLoadCatalogAsync(std::string catalogPath, std::string appId,
                                                         rt::CancelToken token, std::shared_ptr<bool> isRemoved) {
  rt::Ref<rt::AssetHandle> handle = rt::Assets::LoadCatalogAsync(catalogPath);
  co_await handle;
  Map map = handle->GetResult<rt::Catalog>();
  std::exception_ptr error = handle->GetError();
  handle->Release();
  if (token.IsCancelled() || *isRemoved) {
    // Nobody would know of it, and its addresses would still be found.
    if (map) rt::Assets::RemoveCatalog(map);
    LogInfo(rt::OperationCanceledException(token).ToString());
    co_return nullptr;
  }
  if (map) {
    _catalogDic[appId].push_back(map);
  } else {
    LogError(catalogPath, "catalog加载失败", error);
    if (_logger) _logger->Exception(error);
  }
  co_return map;
}

void CatalogKit::LogError(const std::string& key, const std::string& message, const std::exception_ptr& exception) {
  if (_logger) {
    _logger->Error(exception ? rt::Format("{0}: {1}\n{2}", message, key, rt::ToText(exception)) : message + ": " + key);
  }
  AssetKitTelemetry::Report("catalog", key, message, exception);
}

bool CatalogKit::RemoveCatalog(const std::string& appId) {
  CheckAppId(appId);
  RemoveLoads(appId);
  auto found = _catalogDic.find(appId);
  if (found == _catalogDic.end()) return false;
  for (const Map& map : found->second) {
    LogInfo("RemoveCatalog: " + appId + "  => " + map->GetLocatorId());
    rt::Assets::RemoveCatalog(map);
  }
  _catalogDic.erase(found);
  return true;
}

bool CatalogKit::RemoveSubCatalog(const std::string& appId, const std::string& identifier) {
  CheckAppId(appId);
  if (!identifier.empty()) RemoveLoads(appId, identifier);
  auto found = _catalogDic.find(appId);
  if (identifier.empty() || found == _catalogDic.end()) return false;
  std::erase_if(found->second, [&](const Map& map) {
    if (map->GetLocatorId() != identifier || map->GetAppId() != appId) return false;
    LogInfo("RemoveSubCatalog: " + appId + "  => " + identifier);
    rt::Assets::RemoveCatalog(map);
    return true;
  });
  return true;
}

std::vector<rt::Ref<rt::AssetLocation>> CatalogKit::GetAssetBundleLocations(const std::string& appId,
                                                                            const std::string& identifier) {
  CheckAppId(appId);
  std::vector<rt::Ref<rt::AssetLocation>> locations;
  auto found = _catalogDic.find(appId);
  if (found == _catalogDic.end()) return locations;
  for (const Map& map : found->second) {
    if (!identifier.empty() && map->GetLocatorId() != identifier) continue;
    for (const auto& [key, location] : map->GetLocations()) {
      if (!key.ends_with(".bundle")) break;  // they stand in front
      if (std::ranges::find(locations, location) == locations.end()) locations.push_back(location);
    }
  }
  return locations;
}

void CatalogKit::ClearEverything() {
  _logger = nullptr;
  _catalogDic.clear();
  for (Load& load : std::exchange(_loads, {})) *load.isRemoved = true;
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &CatalogKit::ClearEverything);

}  // namespace Kestrum::Nimbo::AssetToolkit
