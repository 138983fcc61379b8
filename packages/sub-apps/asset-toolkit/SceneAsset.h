#pragma once
#include "engine/assets/SceneHandle.h"
#include "sub-apps/asset-toolkit/IAsset.h"

namespace Kestrum::Nimbo::AssetToolkit {

// A scene that an AssetKit has loaded. It belongs to who asked for it: no kit keeps or unloads it.
class SceneAsset : public IAsset, public ZQV::Res::ISceneRes {
  RT_OBJECT(SceneAsset)
  SceneAsset(std::string fullName, std::string appId) : IAsset(std::move(fullName), std::move(appId)) {}
  SceneAsset(std::string fullName, std::string appId, const rt::Ref<rt::SceneHandle>& handle, bool activateOnLoad,
             bool additive, LoadType loadType);
  static rt::Ref<SceneAsset> Empty(std::string fullName, std::string appId, std::exception_ptr ex);

  const std::string& GetScenePath() const override { return _scenePath; }
  bool GetActivateOnLoad() const { return _activateOnLoad; }
  bool GetAdditive() const { return _additive; }

  // These activate a scene that was loaded without being activated. Nothing happens when there is none.
  void Activate() override;
  rt::Task<> ActivateAsync() override;

  // InvalidOperationException when there is none.
  rt::Ref<rt::Scene> GetScene() const;
  const std::string& GetAssetName() const override { return _scenePath; }
  using IRes::GetResult;
  rt::Ref<rt::Object> GetResult() const override { return GetScene(); }

 private:
  rt::Ref<rt::SceneHandle> GetHandle() const { return rt::Cast<rt::SceneHandle>(_handle); }
  // The scene ends with it.
  void ReleaseHandle() override { GetHandle()->Unload(); }

  std::string _scenePath;
  bool _activateOnLoad = false;
  bool _additive = false;
};

}  // namespace Kestrum::Nimbo::AssetToolkit
