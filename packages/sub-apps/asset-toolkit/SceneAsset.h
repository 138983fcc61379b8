#pragma once
#include "engine/assets/SceneHandle.h"
#include "services/zqv/res/Res.h"
#include "sub-apps/asset-toolkit/IAsset.h"

namespace Kestrum::Nimbo::AssetToolkit {

// A scene that an AssetKit has loaded. It belongs to who asked for it: no kit keeps or unloads it.
class SceneAsset : public rt::Object,
                   public IAsset,
                   public ZQV::Res::ISceneRes,
                   public ZQV::Res::IRes,
                   public rt::IDisposable {
  RT_OBJECT(SceneAsset)
  SceneAsset(std::string fullName, std::string appId) : _appId(std::move(appId)), _fullName(std::move(fullName)) {}
  SceneAsset(std::string fullName, std::string appId, const rt::Ref<rt::SceneHandle>& handle, bool activateOnLoad,
             bool additive, LoadType loadType);
  // The record of a load that failed.
  static rt::Ref<SceneAsset> Empty(std::string fullName, std::string appId, std::exception_ptr ex);

  const std::string& GetAppId() const override { return _appId; }
  // The address that led to it.
  const std::string& GetFullName() const override { return _fullName; }
  const std::string& GetScenePath() const override { return _scenePath; }
  bool IsDone() const override { return _isDone; }
  bool IsReleased() const override { return _isReleased; }
  bool GetActivateOnLoad() const { return _activateOnLoad; }
  bool GetAdditive() const { return _additive; }
  LoadType GetLoadType() const override { return _loadType; }
  void SetLoadType(LoadType loadType) override { _loadType = loadType; }
  // All three begin to unload the scene.
  void Cleanup() override;
  void Release() override { Cleanup(); }
  void Dispose() override { Cleanup(); }
  std::exception_ptr GetException() const override;

  // These activate a scene that was loaded without being activated. Nothing happens when there is none.
  void Activate() override;
  rt::Task<> ActivateAsync() override;

  // InvalidOperationException when there is none.
  rt::Ref<rt::Scene> GetScene() const;
  const std::string& GetAssetName() const override { return _scenePath; }
  bool IsLoaded() const override { return _isDone; }
  using IRes::GetResult;
  rt::Ref<rt::Object> GetResult() const override { return GetScene(); }

 private:
  const std::string _appId;
  const std::string _fullName;
  std::string _scenePath;
  bool _isDone = false;
  bool _isReleased = false;
  bool _activateOnLoad = false;
  bool _additive = false;
  LoadType _loadType = LoadType::Follow;
  rt::Ref<rt::SceneHandle> _handle;
  std::exception_ptr _otherException;
};

}  // namespace Kestrum::Nimbo::AssetToolkit
