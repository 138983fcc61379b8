#pragma once
#include "games-2d/sub-app-layer/products/IProduct.h"

// The product lines that SubAppInfo::GetProduct chooses from.
namespace Kestrum::Modules::SubAppSys::Products {

#define KESTRUM_PRODUCT(Name, Base)                                        \
  class Name : public Base {                                               \
    RT_OBJECT(Name)                                                        \
    rt::Task<bool> OnUpdateWorldInfos(LoadGameData loadGameData) override; \
  };
KESTRUM_PRODUCT(PxtProduct, IProduct)
KESTRUM_PRODUCT(VyrProduct, IProduct)
KESTRUM_PRODUCT(DlmProduct, IProduct)
KESTRUM_PRODUCT(DlmTestProduct, IProduct)
KESTRUM_PRODUCT(DlmTestOldProduct, DlmTestProduct)

// Games that bring their shared modules along in their own folder, of no line and of the line Vyr.
KESTRUM_PRODUCT(WorldProduct, IProduct)
KESTRUM_PRODUCT(WorldVyrProduct, IProduct)

namespace Recommends {
// A game of the line Vyr that another game recommends. It needs no modules, and its saves belong to no child.
KESTRUM_PRODUCT(VyrRecommend, IProduct)
}  // namespace Recommends
#undef KESTRUM_PRODUCT

}  // namespace Kestrum::Modules::SubAppSys::Products
