#pragma once
#include "engine/scene/Behaviour.h"
#include "services/zqv/aud/Aud.h"

namespace ZQV::Impl::Aud::Master {

using ::ZQV::Aud;

// Keeps idle audio objects as the children of one parent. What is handed back is taken in with the next frame's work.
// Get, Set and Purge throw ObjectDisposedException once it is disposed; Get also when the parent is gone.
class SimpleAudioObjectPool : public rt::Object, public Aud::IAudioObjectPool {
  RT_OBJECT(SimpleAudioObjectPool)
  // Makes a pool with a parent object of its own.
  explicit SimpleAudioObjectPool(const std::string& name, int32_t capacity = 20, int32_t maxCapacity = 50);
  explicit SimpleAudioObjectPool(rt::Ref<rt::SceneObject> parentObj, int32_t capacity = 20, int32_t maxCapacity = 50);

  bool AutoExpand = true;  // keeps more idle objects than Capacity, up to MaxCapacity
  int32_t Capacity;
  int32_t MaxCapacity;

  rt::Ref<rt::SceneObject> Get(const ItemFilter& itemFilter = nullptr) override;
  // An object that is gone or inactive is ignored.
  void Set(const rt::Ref<rt::SceneObject>& object) override;
  // Destroys the idle objects.
  void Purge();
  void Dispose() override;
  void DisposeObject(const rt::Ref<rt::SceneObject>& object) override { rt::Destroy(object); }

 private:
  friend class PoolScript;
  void ThrowIfDisposed() const;
  rt::Ref<rt::SceneObject> FindIdle(const ItemFilter& itemFilter) const;
  void Keep(const rt::Ref<rt::SceneObject>& object);
  void TakeInPending();
  void DestroyPending();

  std::vector<rt::Ref<rt::SceneObject>> _pendingPool;
  const rt::Ref<rt::SceneObject> _parent;
  bool _selfGeneratedParent = false;
  bool disposed = false;
};

// Does a pool's work of each frame, on its parent.
class PoolScript : public rt::Behaviour {
  RT_OBJECT(PoolScript)
  rt::Ref<SimpleAudioObjectPool> objPool;

 protected:
  void OnFrame() override;
  void OnDestroyed() override;
};

}  // namespace ZQV::Impl::Aud::Master
