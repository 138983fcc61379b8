#include "services/zqv/aud/internal/master/SimpleAudioObjectPool.h"

#include "engine/core/Describe.h"
#include "engine/scene/SceneManager.h"
#include "services/zqv/aud/internal/master/AudioMonitor.h"

namespace ZQV::Impl::Aud::Master {

using SceneObject = rt::Ref<rt::SceneObject>;

SimpleAudioObjectPool::SimpleAudioObjectPool(const std::string& name, int32_t capacity, int32_t maxCapacity)
    : SimpleAudioObjectPool(rt::New<rt::SceneObject>("[SimpleAudioObjectPool(" + name + ")]"), capacity, maxCapacity) {
  _selfGeneratedParent = true;
}

SimpleAudioObjectPool::SimpleAudioObjectPool(SceneObject parentObj, int32_t capacity, int32_t maxCapacity)
    : Capacity(capacity), MaxCapacity(maxCapacity), _parent(std::move(parentObj)) {
  if (!_parent) throw rt::ArgumentNullException("parentObj");
  _parent->AddComponent<PoolScript>()->objPool = this;
}

void SimpleAudioObjectPool::ThrowIfDisposed() const {
  if (disposed) throw rt::ObjectDisposedException(std::string(GetType().GetFullName()));
}

SceneObject SimpleAudioObjectPool::FindIdle(const ItemFilter& itemFilter) const {
  const std::vector<rt::Ref<rt::Transform>> idle = _parent->GetTransform()->GetChildren();
  for (auto child = idle.rbegin(); child != idle.rend(); ++child) {
    if (!itemFilter || itemFilter((*child)->GetSceneObject())) return (*child)->GetSceneObject();
  }
  if (!idle.empty()) rt::LogWarning("无法从池中选中适合的对象，可能需要检查itemFilter参数是否过于苛刻");
  return nullptr;
}

SceneObject SimpleAudioObjectPool::Get(const ItemFilter& itemFilter) {
  if (!_parent) throw rt::ObjectDisposedException("parent SceneObject has been disposed.");
  ThrowIfDisposed();
  const rt::Ref<rt::Scene> scene = rt::SceneManager::GetActiveScene();
  if (!scene || !scene->GetIsLoaded()) return nullptr;
  SceneObject object = FindIdle(itemFilter);
  if (!object) {
    object = rt::New<rt::SceneObject>("Audio");
    object->AddComponent<rt::AudioSource>();
    object->AddComponent<AudioMonitor>();
  }
  object->GetTransform()->SetParent(nullptr, false);
  try {
    rt::SceneManager::MoveToScene(object, scene);
    return object;
  } catch (const rt::ArgumentException& error) {
    rt::LogWarning("无法从音频对象池取出对象，目标场景可能正在卸载：" + scene->GetName() + "。" + error.GetMessage());
  }
  Keep(object);
  return nullptr;
}

void SimpleAudioObjectPool::Set(const SceneObject& object) {
  ThrowIfDisposed();
  if (object && object->GetActiveInHierarchy() && _parent) _pendingPool.push_back(object);
}

void SimpleAudioObjectPool::Keep(const SceneObject& object) {
  object->GetTransform()->SetParent(_parent->GetTransform(), false);
  const auto source = object->GetComponent<rt::AudioSource>();
  if (!source) return;
  source->SetClip(nullptr);
  source->outputGroup = nullptr;
  source->spatialBlend = source->panStereo = 0;
  source->pitch = source->volume = 1;
}

void SimpleAudioObjectPool::TakeInPending() {
  for (const SceneObject& object : std::exchange(_pendingPool, {})) {
    if (!object || !object->GetActiveInHierarchy()) continue;
    const int idle = _parent->GetTransform()->GetChildCount();
    const bool isWanted = idle < Capacity || AutoExpand;
    if (isWanted && idle < MaxCapacity) {
      Keep(object);
      continue;
    }
    if (isWanted) rt::LogError("缓存池溢出!请检查缓存操作是否正确!");
    DisposeObject(object);
  }
}

void SimpleAudioObjectPool::DestroyPending() {
  for (const SceneObject& object : std::exchange(_pendingPool, {})) rt::DestroyImmediate(object);
}

void SimpleAudioObjectPool::Purge() {
  ThrowIfDisposed();
  while (_parent && _parent->GetTransform()->GetChildCount() > 0) {
    const rt::Ref<rt::Transform> last = _parent->GetTransform()->GetChildren().back();
    last->SetParent(nullptr, false);
    DisposeObject(last->GetSceneObject());
  }
}

void SimpleAudioObjectPool::Dispose() {
  if (disposed) return;
  Purge();
  disposed = true;
  if (_selfGeneratedParent) rt::Destroy(_parent);
}

void PoolScript::OnFrame() {
  if (!objPool || objPool->disposed) return rt::Destroy(this);
  objPool->TakeInPending();
}

// Nobody else would take in what was handed back last.
void PoolScript::OnDestroyed() {
  if (auto pool = std::exchange(objPool, nullptr)) pool->DestroyPending();
}

RT_CLASS(SimpleAudioObjectPool, RT_BASES(ZQV::Aud::IAudioObjectPool));
RT_CLASS(PoolScript, RT_BASES(rt::Behaviour));

}  // namespace ZQV::Impl::Aud::Master
