#include "sub-apps/asset-toolkit/AssetKitBootstrapper.h"

#include "services/zqv/ModuleSteps.h"
#include "sub-apps/asset-toolkit/AssetKit.h"
#include "sub-apps/asset-toolkit/AssetKitIndexerManager.h"
#include "sub-apps/asset-toolkit/AssetKitResManager.h"

namespace Kestrum::Nimbo::AssetToolkit {

void AssetKitBootstrapper::Execute() {
  ZQV::Res::SetIndexerManager(rt::New<AssetKitIndexerManager>());
  ZQV::Res::SetManagerFactory(rt::New<AssetKitResManagerFactory>());
}

}  // namespace Kestrum::Nimbo::AssetToolkit

namespace ZQV::Impl::Res2 {

struct Cleaner {
  static void Execute() {
    ::ZQV::Res::ClearEverything();
    ::Kestrum::Nimbo::AssetToolkit::AssetKit::ClearEverything();
  }
};
static const ModuleSteps steps("Res", ::Kestrum::Nimbo::AssetToolkit::AssetKitBootstrapper::Execute, Cleaner::Execute);

}  // namespace ZQV::Impl::Res2
