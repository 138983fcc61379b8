#include "engine/scene/internal/SceneLoading.h"

#include <algorithm>
#include <deque>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/ContentText.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Time.h"

namespace rt {

RT_CLASS(SceneOperation, RT_BASES(AsyncOperation), RT_PROPERTY(AllowActivation));

namespace {

class SceneUnload : public AsyncOperation {
  RT_LOCAL_OBJECT(SceneUnload, AsyncOperation)
  explicit SceneUnload(const Ref<Scene>& scene) : scene(scene) {}
  using AsyncOperation::Complete;
  Ref<Scene> scene;
};

std::deque<Ref<SceneOperation>> operations;
std::vector<Ref<SceneUnload>> unloads;

const MainLoop::OwnStep loopStep{MainLoop::kEarlyUpdate, "Input", {"Scenes", &SceneLoading::Step}};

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
  if (!first->_isLoaded && !first->_content) Begin(*first);
  if (first->_isLoaded ? !first->_allowActivation : !first->_content.IsCompleted()) return false;
  GoOn(first);
  return true;
}

void SceneLoading::FinishNow(const Ref<SceneOperation>& operation) {
  operations.push_back(operation);
  FinishUpTo(operation);
}

void SceneLoading::FinishUpTo(const Ref<SceneOperation>& last) {
  // One that is being loaded right now, and whose objects ask for this, goes on behind the call.
  auto canGoOn = [](const Ref<SceneOperation>& each) { return !each->_isBeingLoaded; };
  while (IsAdded(*last) && canGoOn(last)) {
    Ref<SceneOperation> next = *std::ranges::find_if(operations, canGoOn);
    if (next == last && next->_isLoaded && !next->_allowActivation) return;
    GoOn(next);
  }
}

void SceneOperation::WaitForCompletion() { SceneLoading::FinishUpTo(Ref(this)); }
void SceneOperation::Cancel() { SceneLoading::Cancel(Ref(this)); }

void SceneLoading::Cancel(const Ref<SceneOperation>& operation) {
  if (std::erase(operations, operation) == 0) return;
  DestroyRoots(*operation);
  End(*operation, std::make_exception_ptr(OperationCanceledException("The scene is not wanted any more")));
}

bool SceneLoading::IsAdded(const SceneOperation& operation) {
  return std::ranges::find(operations, &operation, &Ref<SceneOperation>::Get) != operations.end();
}

void SceneLoading::GoOn(const Ref<SceneOperation>& operation) {
  try {
    if (!operation->_isLoaded) return Load(*operation);
    std::erase(operations, operation);
    Activate(*operation);
  } catch (...) {
    std::erase(operations, operation);
    Fail(*operation, std::current_exception());
  }
}

void SceneLoading::Load(SceneOperation& operation) {
  operation._isBeingLoaded = true;
  const bool isRead = operation._content && operation._content.IsCompleted();
  std::shared_ptr<ContentText> content = isRead ? operation._content.GetResult() : Parse(operation._source);
  operation._roots = SceneReader(*content, operation._source.assets).ReadObjects();
  operation._content = nullptr;
  operation._isBeingLoaded = false;
  // What the objects do as they are made may have cancelled it.
  if (!IsAdded(operation)) return DestroyRoots(operation);
  const SceneSource& source = operation._source;
  operation._scene = New<Scene>(source.name, PathOf(source), source.owner);
  operation._isLoaded = true;
  operation.SetProgress(0.9f);
  operation._loaded.TrySetResult();
}

void SceneLoading::DestroyRoots(SceneOperation& operation) {
  for (const Ref<SceneObject>& root : std::exchange(operation._roots, {})) DestroyImmediate(root);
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
  std::exchange(unloads, {});
  for (const Ref<SceneOperation>& operation : std::exchange(operations, {})) DestroyRoots(*operation);
}

}  // namespace rt
