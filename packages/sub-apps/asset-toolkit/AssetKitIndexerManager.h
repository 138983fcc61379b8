#pragma once
#include "services/zqv/res/Res.h"

namespace Kestrum::Nimbo::AssetToolkit {

// Loads the catalogs that Res is given, each described by a CatalogLoaderInfo.
class AssetKitIndexerManager : public rt::Object, public ZQV::Res::IIndexerManager {
  RT_OBJECT(AssetKitIndexerManager)
  using Indexer = rt::Ref<ZQV::Res::IResIndexer>;
  // Refused: catalogs take their time.
  Indexer AddIndexer(const rt::Box& input) override;
  // InvalidOperationException when there is no catalog to give.
  rt::Task<Indexer> AddIndexerAsync(rt::Box input) override;
  // Removes the indexer's catalog together with all other catalogs of the app.
  void RemoveIndexer(const Indexer& indexer) override;
};

}  // namespace Kestrum::Nimbo::AssetToolkit
