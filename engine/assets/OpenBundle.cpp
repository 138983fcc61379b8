#include "engine/assets/OpenBundle.h"

#include "engine/assets/AssetBundle.h"
#include "engine/assets/Assets.h"

namespace rt {
namespace {

std::unordered_map<std::string, WeakRef<OpenBundle>> open;  // by app id and internal id

void Close(const Ref<AsyncOperation>& request) {
  if (Ref<AssetBundle> bundle = Cast<BundleRequest>(request)->GetAssetBundle()) bundle->Close();
}

}  // namespace

Ref<OpenBundle> OpenBundle::Use(const Ref<AssetLocation>& location) {
  std::string key = location->GetAppId() + "\n" + location->GetInternalId();
  Ref<OpenBundle> bundle = open[key].Lock();
  // One that failed is tried again, whoever still holds it.
  if (bundle && !bundle->_request->GetError()) return bundle;
  bundle = New<OpenBundle>(key, Assets::OpenBundleFile(location));
  open[key] = bundle;
  // It stays until it is open, whoever gives up: others may be waiting for the same request by then.
  bundle->_request->AddCompleted([bundle](const Ref<AsyncOperation>&) {});
  return bundle;
}

OpenBundle::~OpenBundle() {
  auto found = open.find(_key);
  if (found != open.end() && !found->second.IsAlive()) open.erase(found);
  // At once when it is done.
  if (!_request->GetError()) _request->AddCompleted(&Close);
}

}  // namespace rt
