#include "sub-apps/asset-toolkit/SceneAsset.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::AssetToolkit {

RT_CLASS(SceneAsset, RT_BASES(IAsset, ZQV::Res::ISceneRes));

SceneAsset::SceneAsset(std::string fullName, std::string appId, const rt::Ref<rt::SceneHandle>& handle,
                       bool activateOnLoad, bool additive, LoadType loadType)
    : IAsset(std::move(fullName), std::move(appId)),
      _scenePath(handle->GetScene()->GetPath()),
      _activateOnLoad(activateOnLoad),
      _additive(additive) {
  _isDone = true;
  _loadType = loadType;
  _handle = handle;
}

rt::Ref<SceneAsset> SceneAsset::Empty(std::string fullName, std::string appId, std::exception_ptr ex) {
  auto asset = rt::New<SceneAsset>(std::move(fullName), std::move(appId));
  asset->SetFailed(std::move(ex));
  return asset;
}

void SceneAsset::Activate() {
  if (_isDone && !GetException()) GetHandle()->Activate();
}

rt::Task<> SceneAsset::ActivateAsync() {
  if (!_isDone || GetException()) co_return;
  if (rt::Ref<rt::AsyncOperation> activation = GetHandle()->Activate()) co_await activation;
}

rt::Ref<rt::Scene> SceneAsset::GetScene() const {
  rt::Ref<rt::Scene> scene = _handle ? _handle->GetResult<rt::Scene>() : nullptr;
  if (!scene) throw rt::InvalidOperationException("There is no scene " + _fullName);
  return scene;
}

}  // namespace Kestrum::Nimbo::AssetToolkit
