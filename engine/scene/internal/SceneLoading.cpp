#include "engine/scene/internal/SceneLoading.h"

#include <deque>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/ContentText.h"
#include "engine/scene/content/SceneReader.h"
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

const std::string& PathOf(const SceneSource& source) { return source.path.empty() ? source.name : source.path; }

std::shared_ptr<ContentText> Parse(const SceneSource& source) {
  auto content = std::make_shared<ContentText>(source.read ? source.read() : std::string(), PathOf(source));
  if (source.prepare) source.prepare(*content);
  return content;
}

}  // namespace

void SceneLoading::Add(const Ref<SceneOperation>& operation) {
  operations.push_back(operation);
  if (operations.size() == 1) Begin(*operation);
}

void SceneLoading::Begin(SceneOperation& operation) {
  operation._content = RunOnWorker([source = operation._source] { return Parse(source); });
}

Ref<AsyncOperation> SceneLoading::AddUnload(const Ref<Scene>& scene) {
  return unloads.emplace_back(New<SceneUnload>(scene));
}

void SceneLoading::Step() {
  for (const Ref<SceneUnload>& unload : std::exchange(unloads, {})) {
    SceneManager::Unload(unload->scene);
    unload->Complete();
  }
  while (StepFirst() && SceneManager::GetLoadingPriority() == LoadingPriority::High) {
  }
}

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
      operations.pop_front();
      Activate(*first);
    }
  } catch (...) {
    if (!operations.empty() && operations.front() == first) operations.pop_front();
    Fail(*first, std::current_exception());
  }
  return true;
}

void SceneLoading::FinishNow(const Ref<SceneOperation>& operation) {
  for (Ref<SceneOperation>& each : std::exchange(operations, {})) FinishNow(each);
  try {
    LoadNow(*operation);
    Activate(*operation);
  } catch (...) {
    Fail(*operation, std::current_exception());
  }
}

void SceneLoading::WaitFor(const Ref<SceneOperation>& operation) {
  while (!operation->IsDone() && !operations.empty() && operations.front() != operation) {
    Ref<SceneOperation> first = operations.front();
    operations.pop_front();
    auto rest = std::exchange(operations, {});
    FinishNow(first);
    operations.insert(operations.begin(), rest.begin(), rest.end());
  }
  if (operation->IsDone() || operations.empty()) return;
  try {
    LoadNow(*operation);
    // Who waited for it to be loaded may have activated or cancelled it.
    if (!operation->_allowActivation || std::erase(operations, operation) == 0) return;
    Activate(*operation);
  } catch (...) {
    if (!operations.empty() && operations.front() == operation) operations.pop_front();
    Fail(*operation, std::current_exception());
  }
}

void SceneOperation::WaitForCompletion() { SceneLoading::WaitFor(Ref(this)); }
void SceneOperation::Cancel() { SceneLoading::Cancel(Ref(this)); }

void SceneLoading::Cancel(const Ref<SceneOperation>& operation) {
  if (std::erase(operations, operation) == 0) return;
  for (const Ref<SceneObject>& root : std::exchange(operation->_roots, {})) DestroyImmediate(root);
  End(*operation, std::make_exception_ptr(OperationCanceledException("The scene is not wanted any more")));
}

void SceneLoading::LoadNow(SceneOperation& operation) {
  if (operation._isLoaded) return;
  if (!operation._content || !operation._content.IsCompleted()) {
    operation._content = Task<std::shared_ptr<ContentText>>::FromResult(Parse(operation._source));
  }
  Load(operation);
}

void SceneLoading::Load(SceneOperation& operation) {
  std::shared_ptr<ContentText> content = operation._content.GetResult();
  operation._roots = SceneReader(*content, operation._source.assets).ReadObjects();
  operation._content = nullptr;
  const SceneSource& source = operation._source;
  operation._scene = New<Scene>(source.name, PathOf(source));
  operation._isLoaded = true;
  operation.SetProgress(0.9f);
  operation._loaded.TrySetResult();
}

void SceneLoading::Activate(SceneOperation& operation) {
  SceneManager::Activate(operation._scene, std::exchange(operation._roots, {}), operation._mode);
  operation.SetProgress(1);
  operation.Complete();
}

void SceneLoading::Fail(SceneOperation& operation, std::exception_ptr error) {
  LogError("The scene " + operation._source.name + " cannot be loaded: " + ToText(error));
  End(operation, error);
}

void SceneLoading::End(SceneOperation& operation, std::exception_ptr error) {
  operation._error = error;
  operation._scene = nullptr;
  operation._loaded.TrySetResult();
  operation.Complete();
}

void SceneLoading::Clear() {
  unloads.clear();
  for (const Ref<SceneOperation>& operation : std::exchange(operations, {})) {
    for (const Ref<SceneObject>& root : operation->_roots) DestroyImmediate(root);
  }
}

}  // namespace rt
