#include "sub-apps/asset-toolkit/AssetKitIndexerManager.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Delay.h"
#include "sub-apps/asset-toolkit/CatalogKit.h"
#include "sub-apps/asset-toolkit/CatalogLoaderInfo.h"

namespace Kestrum::Nimbo::AssetToolkit {

RT_CLASS(CatalogLoaderInfo, RT_FIELD(id), RT_FIELD(catalogPath), RT_FIELD(language), RT_FIELD(resPaths));
RT_CLASS(ResourceLocatorWrapper, RT_BASES(ZQV::Res::IResIndexer));
RT_CLASS(AssetKitIndexerManager, RT_BASES(ZQV::Res::IIndexerManager));

AssetKitIndexerManager::Indexer AssetKitIndexerManager::AddIndexer(const rt::Box&) {
  throw rt::NotSupportedException("请使用AddIndexerAsync方法！");
}

rt::Task<AssetKitIndexerManager::Indexer> AssetKitIndexerManager::AddIndexerAsync(rt::Box input) {
  const CatalogLoaderInfo* info = input.TryGet<CatalogLoaderInfo>();
  if (!info) throw rt::ArgumentException("参数input必须是是CatalogLoaderInfo类");
  rt::Task<CatalogKit::Map> loading =
      info->language.empty() ? CatalogKit::LoadCatalogAsync(info->catalogPath, info->id)
                             : CatalogKit::LoadSubCatalogAsync(info->catalogPath, info->id, info->language);
  CatalogKit::Map map = co_await loading;
  co_await rt::LastUpdate();
  if (!map) throw rt::InvalidOperationException("There is no catalog " + info->catalogPath + " to add for " + info->id);
  co_return rt::New<ResourceLocatorWrapper>(info->id, map);
}

void AssetKitIndexerManager::RemoveIndexer(const Indexer& indexer) {
  if (auto wrapper = rt::Cast<ResourceLocatorWrapper>(indexer)) CatalogKit::RemoveCatalog(wrapper->GetId());
}

}  // namespace Kestrum::Nimbo::AssetToolkit
