#include "sub-apps/asset-toolkit/BundleAsset.h"

#include "engine/core/Describe.h"
#include "sub-apps/asset-toolkit/AssetKit.h"

namespace Kestrum::Nimbo::AssetToolkit {

RT_CLASS(IAssetKit);
RT_CLASS(IAsset, RT_BASES(ZQV::Res::IRes, rt::IDisposable));
RT_CLASS(BundleAsset, RT_BASES(IAsset));

std::exception_ptr IAsset::GetException() const {
  return _otherException || !_handle ? _otherException : _handle->GetError();
}

void IAsset::Cleanup() {
  _isDone = false;
  if (_isReleased || !_handle || !_handle->IsValid()) return;
  AssetKit::LogInfo("释放AB资源: " + GetAssetName());
  _isReleased = true;
  ReleaseHandle();
}

void IAsset::SetFailed(std::exception_ptr error) {
  _isReleased = true;
  _otherException = std::move(error);
}

rt::Ref<BundleAsset> BundleAsset::Empty(const rt::Ref<IAssetKit>& assetKit, std::string fullName, std::string appId,
                                        std::exception_ptr ex) {
  auto asset = rt::New<BundleAsset>(assetKit, std::move(fullName), std::move(appId));
  asset->SetFailed(std::move(ex));
  return asset;
}

const std::string& BundleAsset::GetScenePath() const {
  static const std::string none;
  return _scene.IsNull() ? none : _scene.Get()->GetPath();
}

void BundleAsset::SetHandle(const rt::Ref<rt::AssetHandle>& handle) {
  rt::Ref<rt::AssetHandle> earlier = std::exchange(_handle, handle);
  if (earlier && !(earlier == handle)) earlier->Release();
}

void BundleAsset::Release() {
  if (auto kit = _assetKit.Lock())
    kit->UnloadAsset(this);
  else
    Cleanup();
}

rt::Ref<rt::Object> BundleAsset::GetAsset() const {
  if (_handle && _handle->IsValid()) return _handle->GetResult();
  AssetKit::LogError("调用无效的资源: " + _fullName);
  return nullptr;
}

}  // namespace Kestrum::Nimbo::AssetToolkit
