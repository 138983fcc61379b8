#pragma once
#include "engine/scene/Scene.h"
#include "engine/scene/loading/SceneProvider.h"
#include "engine/tasks/AsyncOperation.h"

namespace rt {

class ContentText;

enum class LoadSceneMode { Single, Additive };
RT_ENUM(LoadSceneMode, Single, Additive)

// A scene on its way. It is read in the background, then "loaded", and activated in the next frame that allows it.
//
//   auto load = SceneManager::LoadSceneAsync("hall");
//   load->SetAllowActivation(false);
//   co_await load->GetLoadedTask();  ...  load->SetAllowActivation(true);  co_await load;
class SceneOperation : public AsyncOperation {
  RT_OBJECT(SceneOperation)
  SceneOperation(SceneSource source, LoadSceneMode mode) : _source(std::move(source)), _mode(mode) {}

  // While one that is loaded waits for this, later ones wait behind it.
  bool GetAllowActivation() const { return _allowActivation; }
  void SetAllowActivation(bool allow) { _allowActivation = allow; }
  bool IsLoaded() const { return _isLoaded; }
  // Ends when the scene is loaded, or has failed.
  Task<> GetLoadedTask() const { return _loaded.GetTask(); }
  // Returns the scene, or none before it is loaded. The scene gets its objects when it is activated.
  const Ref<Scene>& GetScene() const { return _scene; }
  // Why there will be no scene. An operation that failed is done.
  std::exception_ptr GetError() const { return _error; }
  LoadSceneMode GetMode() const { return _mode; }
  // Loads it on the spot, and activates it if that is allowed. What was begun before goes first, allowed or not.
  void WaitForCompletion();
  // Ends it with an OperationCanceledException, unless it is activated.
  void Cancel();

 private:
  friend class SceneManager;
  friend class SceneLoading;
  SceneSource _source;
  LoadSceneMode _mode;
  bool _allowActivation = true;
  bool _isBeingLoaded = false;
  bool _isLoaded = false;
  Task<std::shared_ptr<ContentText>> _content;
  std::vector<Ref<SceneObject>> _roots;
  TaskSource<> _loaded;
  Ref<Scene> _scene;
  std::exception_ptr _error;
};

}  // namespace rt
