#pragma once
#include "engine/assets/AssetHandle.h"
#include "engine/scene/loading/SceneOperation.h"

namespace rt {

// A scene that Assets loads. It is done when the scene is loaded, and active if it was to be activated. Without the
// scene, which another load may end too, the handle releases itself.
class SceneHandle : public AssetHandle {
  RT_OBJECT(SceneHandle)
  SceneHandle(std::string path, LoadSceneMode mode, bool activateOnLoad)
      : _path(std::move(path)), _mode(mode), _activateOnLoad(activateOnLoad) {}

  // Returns the loaded scene, or none until loading has succeeded.
  Ref<Scene> GetScene() const { return GetResult<Scene>(); }
  // Lets a loaded scene begin; await what it gives to see the end of that. None when there is no scene.
  Ref<AsyncOperation> Activate();
  // Ends the scene, and then releases the handle. None when there is no scene, or no other one is left.
  Ref<AsyncOperation> Unload();
  // A scene that is active stays, one that is not goes.
  void Release() override;

 protected:
  void Begin() override;
  void FinishNow() override;

 private:
  friend class Assets;
  Task<> Follow();
  void Finish();
  void OnSceneUnloaded(const Ref<Scene>& scene);

  std::string _path;  // in its bundle
  LoadSceneMode _mode;
  bool _activateOnLoad;
  Ref<SceneOperation> _operation;
};

}  // namespace rt
