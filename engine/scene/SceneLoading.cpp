/*
 * Takes scene loads through one queue in stages: a worker parses the text, then the main loop's
 * step builds the objects, and a further step has the scene manager activate them. Only the front
 * of the queue moves, so a load that may not activate yet holds back those behind it. FinishNow
 * drains the queue on the spot. Unloads wait in a list of their own for the next step.
 */
#include "engine/scene/SceneLoading.h"

#include <deque>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/ContentText.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/SceneReader.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Time.h"

RT_CLASS(rt::SceneOperation, RT_BASES(rt::AsyncOperation), RT_PROPERTY(AllowActivation));

namespace rt {
namespace {

class SceneUnload : public AsyncOperation {
  RT_LOCAL_OBJECT(SceneUnload, AsyncOperation)
  explicit SceneUnload(const Ref<Scene>& scene) : scene(scene) {}
  using AsyncOperation::Complete;
  Ref<Scene> scene;
};

std::deque<Ref<SceneOperation>> operations;
std::vector<Ref<SceneUnload>> unloads;

const MainLoop::OwnStep loopStep{MainLoop::kEarlyUpdate, "Logs", {"Scenes", &SceneLoading::Step}};

std::shared_ptr<ContentText> Parse(const SceneSource& source) {
  return std::make_shared<ContentText>(source.read ? source.read() : std::string(), source.path);
}

}  // namespace

void SceneLoading::Add(const Ref<SceneOperation>& operation) {
  operations.push_back(operation);
  // Others are begun by StepFirst when they come to the front.
  if (operations.size() == 1) Begin(*operation);
}

void SceneLoading::Begin(SceneOperation& operation) {
  operation._content = RunOnWorker([source = operation._source] { return Parse(source); });
}

Ref<AsyncOperation> SceneLoading::AddUnload(const Ref<Scene>& scene) {
  return unloads.emplace_back(New<SceneUnload>(scene));
}

void SceneLoading::Step() {
  // Unloads that callbacks ask for now land in the fresh list and wait for the next step.
  for (const Ref<SceneUnload>& unload : std::exchange(unloads, {})) {
    SceneManager::Unload(unload->scene);
    unload->Complete();
  }
  while (StepFirst() && SceneManager::GetLoadingPriority() == LoadingPriority::High) {
  }
}

// Gives whether a step was done. At Normal priority a load whose text is ready still takes two
// frames, one for Load and one for Activate.
bool SceneLoading::StepFirst() {
  if (operations.empty()) return false;
  Ref<SceneOperation> first = operations.front();
  if (!first->_content && !first->_isLoaded) Begin(*first);
  bool canLoad = !first->_isLoaded && first->_content.IsCompleted();
  if (!canLoad && !(first->_isLoaded && first->_allowActivation)) return false;
  try {
    if (canLoad) {
      Load(*first);
    } else {
      // Taken out first, or a callback that loads a scene at once would activate this operation
      // again through FinishNow.
      operations.pop_front();
      Activate(*first);
    }
  } catch (...) {
    // If Activate failed, the front is already another operation, which must stay.
    if (!operations.empty() && operations.front() == first) operations.pop_front();
    Fail(*first, std::current_exception());
  }
  return true;
}

void SceneLoading::FinishNow(const Ref<SceneOperation>& operation) {
  for (Ref<SceneOperation>& each : std::exchange(operations, {})) FinishNow(each);
  try {
    if (!operation->_isLoaded) {
      // Parses on this thread in place of waiting for the worker.
      if (!operation->_content || !operation->_content.IsCompleted()) {
        operation->_content = Task<std::shared_ptr<ContentText>>::FromResult(Parse(operation->_source));
      }
      Load(*operation);
    }
    Activate(*operation);
  } catch (...) {
    Fail(*operation, std::current_exception());
  }
}

void SceneLoading::Load(SceneOperation& operation) {
  std::shared_ptr<ContentText> content = operation._content.GetResult();
  operation._roots = SceneReader(*content, operation._source.assets).ReadObjects();
  operation._content = nullptr;
  operation._isLoaded = true;
  operation.SetProgress(0.9f);
  operation._loaded.TrySetResult();
}

void SceneLoading::Activate(SceneOperation& operation) {
  operation._scene = SceneManager::Activate(operation._source, std::exchange(operation._roots, {}), operation._mode);
  operation.SetProgress(1);
  operation.Complete();
}

void SceneLoading::Fail(SceneOperation& operation, std::exception_ptr error) {
  LogError("The scene " + operation._source.name + " cannot be loaded: " + ToText(error));
  // The error is set before anyone waiting for either stage goes on.
  operation._error = error;
  operation._loaded.TrySetResult();
  operation.Complete();
}

void SceneLoading::Clear() {
  unloads.clear();
  for (const Ref<SceneOperation>& operation : std::exchange(operations, {})) {
    // Roots already read but not activated would be left over, as the operation that was to place
    // them is dropped.
    for (const Ref<SceneObject>& root : operation->_roots) DestroyImmediate(root);
  }
}

}  // namespace rt
