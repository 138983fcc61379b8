#pragma once
#include <string>
#include <vector>

#include "engine/assets/Catalog.h"
#include "engine/core/Object.h"
#include "services/zqv/res/Res.h"

namespace Kestrum::Nimbo::AssetToolkit {

// The catalog to add:  co_await Res::AddIndexerAsync(CatalogLoaderInfo{"hall", folder + "/catalog.json"});
struct CatalogLoaderInfo {
  RT_RECORD(CatalogLoaderInfo)
  std::string id;  // the app's
  std::string catalogPath;
  std::string language;  // empty for the app's main catalog, else the identifier of a further one
  std::vector<std::string> resPaths;
};

// A catalog that was added.
class ResourceLocatorWrapper : public rt::Object, public ZQV::Res::IResIndexer {
  RT_OBJECT(ResourceLocatorWrapper)
  ResourceLocatorWrapper(std::string id, const rt::Ref<rt::Catalog>& locator)
      : _id(std::move(id)), _locator(locator), _useBinary(locator->IsBinary()) {}
  const std::string& GetId() const { return _id; }
  const rt::Ref<rt::Catalog>& GetLocator() const { return _locator; }
  bool GetUseBinary() const override { return _useBinary; }

 private:
  const std::string _id;
  const rt::Ref<rt::Catalog> _locator;
  const bool _useBinary;
};

}  // namespace Kestrum::Nimbo::AssetToolkit
