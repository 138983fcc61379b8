#include "engine/assets/SceneHandle.h"

#include "engine/assets/AssetBundle.h"
#include "engine/core/Describe.h"
#include "engine/scene/SceneManager.h"

namespace rt {

RT_CLASS(SceneHandle, RT_BASES(AssetHandle));

void SceneHandle::Begin() {
  _operation = SceneManager::LoadSceneAsync(GetBundle()->GetScene(_path), _mode);
  _operation->SetAllowActivation(_activateOnLoad);
  Follow().Forget();
}

Task<> SceneHandle::Follow() {
  Ref<SceneOperation> operation = _operation;
  co_await operation->GetLoadedTask();
  if (_activateOnLoad) co_await operation;
  Finish();
}

void SceneHandle::FinishNow() {
  _operation->WaitForCompletion();
  Finish();
}

void SceneHandle::Finish() {
  if (IsDone()) return;
  if (_operation->GetError()) return Fail(_operation->GetError());
  SceneManager::SceneUnloaded.Add({WeakRef(this), &SceneHandle::OnSceneUnloaded});
  Succeed(_operation->GetScene());
  // It may have been replaced as it woke, by a scene that it asked for.
  if (!GetScene()) Release();
}

void SceneHandle::OnSceneUnloaded(const Ref<Scene>& scene) {
  if (_operation && scene.Get() == _operation->GetScene().Get()) Release();
}

Ref<AsyncOperation> SceneHandle::Activate() {
  if (!GetResult()) return nullptr;
  _operation->SetAllowActivation(true);
  return _operation;
}

Ref<AsyncOperation> SceneHandle::Unload() {
  Ref<Scene> scene = GetScene();
  if (!scene) return nullptr;
  if (scene->GetIsLoaded()) return SceneManager::UnloadSceneAsync(scene);
  Release();
  return _operation;
}

void SceneHandle::Release() {
  SceneManager::SceneUnloaded.Remove({WeakRef(this), &SceneHandle::OnSceneUnloaded});
  // It would keep later ones waiting.
  if (_operation) _operation->Cancel();
  AssetHandle::Release();
}

}  // namespace rt
