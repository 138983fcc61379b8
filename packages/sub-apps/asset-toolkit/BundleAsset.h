#pragma once
#include "engine/scene/Scene.h"
#include "sub-apps/asset-toolkit/IAsset.h"

namespace Kestrum::Nimbo::AssetToolkit {

// An asset that an AssetKit has loaded. All who ask for the same asset share the record.
class BundleAsset : public IAsset {
  RT_OBJECT(BundleAsset)
  BundleAsset(const rt::Ref<IAssetKit>& assetKit, std::string fullName, std::string appId)
      : IAsset(std::move(fullName), std::move(appId)), _assetKit(assetKit) {}
  static rt::Ref<BundleAsset> Empty(const rt::Ref<IAssetKit>& assetKit, std::string fullName, std::string appId,
                                    std::exception_ptr ex);

  const std::string& GetScenePath() const override;
  const rt::Ref<rt::Scene>& GetScene() const { return _scene; }
  void SetScene(rt::Ref<rt::Scene> scene) { _scene = std::move(scene); }
  void SetIsDone(bool isDone) { _isDone = isDone; }
  const rt::Ref<rt::AssetHandle>& GetHandle() const { return _handle; }
  // An earlier one is released.
  void SetHandle(const rt::Ref<rt::AssetHandle>& handle);
  void Release() override;

  // Returns the loaded object. Returns null and logs an error once the asset is released.
  rt::Ref<rt::Object> GetAsset() const;
  const std::string& GetAssetName() const override { return _fullName; }
  using IRes::GetResult;
  rt::Ref<rt::Object> GetResult() const override { return GetAsset(); }

 private:
  rt::Ref<rt::Scene> _scene;  // which it follows
  rt::WeakRef<IAssetKit> _assetKit;
};

}  // namespace Kestrum::Nimbo::AssetToolkit
