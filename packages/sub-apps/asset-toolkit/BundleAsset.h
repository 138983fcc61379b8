#pragma once
#include "engine/assets/AssetHandle.h"
#include "engine/scene/Scene.h"
#include "services/zqv/res/Res.h"
#include "sub-apps/asset-toolkit/IAsset.h"

namespace Kestrum::Nimbo::AssetToolkit {

// An asset that an AssetKit has loaded. All who ask for the same asset share the record.
class BundleAsset : public rt::Object, public IAsset, public ZQV::Res::IRes, public rt::IDisposable {
  RT_OBJECT(BundleAsset)
  BundleAsset(const rt::Ref<IAssetKit>& assetKit, std::string fullName, std::string appId)
      : _appId(std::move(appId)), _fullName(std::move(fullName)), _assetKit(assetKit) {}
  // The record of a load that failed.
  static rt::Ref<BundleAsset> Empty(const rt::Ref<IAssetKit>& assetKit, std::string fullName, std::string appId,
                                    std::exception_ptr ex);

  const std::string& GetAppId() const override { return _appId; }
  // The key under which the kit keeps it.
  const std::string& GetFullName() const override { return _fullName; }
  const std::string& GetScenePath() const override;
  const rt::Ref<rt::Scene>& GetScene() const { return _scene; }
  void SetScene(rt::Ref<rt::Scene> scene) { _scene = std::move(scene); }
  bool IsDone() const override { return _isDone; }
  void SetIsDone(bool isDone) { _isDone = isDone; }
  bool IsReleased() const override { return _isReleased; }
  LoadType GetLoadType() const override { return _loadType; }
  void SetLoadType(LoadType loadType) override { _loadType = loadType; }
  const rt::Ref<rt::AssetHandle>& GetHandle() const { return _handle; }
  // An earlier one is released.
  void SetHandle(const rt::Ref<rt::AssetHandle>& handle);
  void Cleanup() override;
  void Release() override;
  std::exception_ptr GetException() const override;

  // Returns the loaded object. Returns null and logs an error once the asset is released.
  rt::Ref<rt::Object> GetAsset() const;
  const std::string& GetAssetName() const override { return _fullName; }
  bool IsLoaded() const override { return _isDone; }
  using IRes::GetResult;
  rt::Ref<rt::Object> GetResult() const override { return GetAsset(); }
  void Dispose() override { Release(); }

 private:
  const std::string _appId;
  const std::string _fullName;
  rt::Ref<rt::Scene> _scene;  // which it follows
  bool _isDone = false;
  bool _isReleased = false;
  LoadType _loadType = LoadType::Follow;
  rt::Ref<rt::AssetHandle> _handle;
  std::exception_ptr _otherException;
  rt::WeakRef<IAssetKit> _assetKit;
};

}  // namespace Kestrum::Nimbo::AssetToolkit
