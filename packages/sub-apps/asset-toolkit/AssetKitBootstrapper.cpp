// Puts the asset kit under Res when that is first used.
#include "engine/core/Describe.h"
#include "engine/tasks/Delay.h"
#include "services/zqv/ModuleSteps.h"
#include "sub-apps/asset-toolkit/AssetKitResManager.h"
#include "sub-apps/asset-toolkit/CatalogKit.h"
#include "sub-apps/asset-toolkit/CatalogLoaderInfo.h"

namespace Kestrum::Nimbo::AssetToolkit {

class AssetKitResManagerFactory : public rt::Object, public ZQV::Res::IResourceManagerFactory {
  RT_OBJECT(AssetKitResManagerFactory)
  rt::Ref<ZQV::Res::IResourceManager> Create(const std::string& name, const std::string& appId) override {
    return rt::New<AssetKitResManager>(name, appId);
  }
};

// Loads the catalogs that Res is given, each described by a CatalogLoaderInfo.
class AssetKitIndexerManager : public rt::Object, public ZQV::Res::IIndexerManager {
  RT_OBJECT(AssetKitIndexerManager)
  using Indexer = rt::Ref<ZQV::Res::IResIndexer>;

  // Catalogs take their time.
  Indexer AddIndexer(const rt::Box&) override { throw rt::NotSupportedException("请使用AddIndexerAsync方法！"); }

  // InvalidOperationException when there is no catalog to give.
  rt::Task<Indexer> AddIndexerAsync(rt::Box input) override {
    const CatalogLoaderInfo* info = input.TryGet<CatalogLoaderInfo>();
    if (!info) throw rt::ArgumentException("参数input必须是是CatalogLoaderInfo类");
    rt::Task<CatalogKit::Map> loading =
        info->language.empty() ? CatalogKit::LoadCatalogAsync(info->catalogPath, info->id)
                               : CatalogKit::LoadSubCatalogAsync(info->catalogPath, info->id, info->language);
    CatalogKit::Map map = co_await loading;
    co_await rt::LastUpdate();
    if (!map)
      throw rt::InvalidOperationException("There is no catalog " + info->catalogPath + " to add for " + info->id);
    co_return rt::New<ResourceLocatorWrapper>(info->id, map);
  }

  // Removes the indexer's catalog together with all other catalogs of the app.
  void RemoveIndexer(const Indexer& indexer) override {
    if (auto wrapper = rt::Cast<ResourceLocatorWrapper>(indexer)) CatalogKit::RemoveCatalog(wrapper->GetId());
  }
};

struct AssetKitBootstrapper {
  static void Execute() {
    ZQV::Res::SetIndexerManager(rt::New<AssetKitIndexerManager>());
    ZQV::Res::SetManagerFactory(rt::New<AssetKitResManagerFactory>());
  }
  static void Clear() {
    ZQV::Res::ClearEverything();
    AssetKit::ClearEverything();
  }
};
static const ZQV::Impl::ModuleSteps steps("Res", AssetKitBootstrapper::Execute, AssetKitBootstrapper::Clear);

RT_CLASS(CatalogLoaderInfo, RT_FIELD(id), RT_FIELD(catalogPath), RT_FIELD(language), RT_FIELD(resPaths));
RT_CLASS(ResourceLocatorWrapper, RT_BASES(ZQV::Res::IResIndexer));
RT_CLASS(AssetKitIndexerManager, RT_BASES(ZQV::Res::IIndexerManager));
RT_CLASS(AssetKitResManager, RT_BASES(ZQV::Res::IResourceManager));
RT_CLASS(AssetKitResManagerFactory, RT_BASES(ZQV::Res::IResourceManagerFactory));

}  // namespace Kestrum::Nimbo::AssetToolkit
