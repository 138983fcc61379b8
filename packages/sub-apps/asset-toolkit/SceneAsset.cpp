#include "sub-apps/asset-toolkit/SceneAsset.h"

#include "engine/core/Describe.h"
#include "sub-apps/asset-toolkit/AssetKit.h"

namespace Kestrum::Nimbo::AssetToolkit {

RT_CLASS(SceneAsset, RT_BASES(IAsset, ZQV::Res::ISceneRes, ZQV::Res::IRes, rt::IDisposable));

SceneAsset::SceneAsset(std::string fullName, std::string appId, const rt::Ref<rt::SceneHandle>& handle,
                       bool activateOnLoad, bool additive, LoadType loadType)
    : _appId(std::move(appId)),
      _fullName(std::move(fullName)),
      _scenePath(handle->GetScene()->GetPath()),
      _isDone(true),
      _activateOnLoad(activateOnLoad),
      _additive(additive),
      _loadType(loadType),
      _handle(handle) {}

rt::Ref<SceneAsset> SceneAsset::Empty(std::string fullName, std::string appId, std::exception_ptr ex) {
  auto asset = rt::New<SceneAsset>(std::move(fullName), std::move(appId));
  asset->_isReleased = true;
  asset->_otherException = std::move(ex);
  return asset;
}

void SceneAsset::Cleanup() {
  _isDone = false;
  if (_isReleased || !_handle || !_handle->IsValid()) return;
  AssetKit::LogInfo("释放AB资源: " + _scenePath);
  _isReleased = true;
  _handle->Unload();
}

std::exception_ptr SceneAsset::GetException() const {
  return _otherException || !_handle ? _otherException : _handle->GetError();
}

void SceneAsset::Activate() {
  if (_isDone && !GetException()) _handle->Activate();
}

rt::Task<> SceneAsset::ActivateAsync() {
  if (!_isDone || GetException()) co_return;
  if (rt::Ref<rt::AsyncOperation> activation = _handle->Activate()) co_await activation;
}

rt::Ref<rt::Scene> SceneAsset::GetScene() const {
  rt::Ref<rt::Scene> scene = _handle ? _handle->GetScene() : nullptr;
  if (!scene) throw rt::InvalidOperationException("There is no scene " + _fullName);
  return scene;
}

}  // namespace Kestrum::Nimbo::AssetToolkit
