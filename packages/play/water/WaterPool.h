#pragma once
#include <fmt/format.h>

#include "engine/scene/content/Copy.h"
#include "play/water/Water.h"

namespace Kestrum::Nimbo::Water2D {

// Keeps a few items that are not needed for now.
template <class T>
class Pool {
 public:
  explicit Pool(std::string tempParentName = "tempPool") : _tempParentName(std::move(tempParentName)) {}
  virtual ~Pool() = default;

  // Returns the item that was pushed last, else a new one.
  rt::Ref<T> Pop() {
    while (!_pool.empty()) {
      rt::Ref<T> item = std::move(_pool.back());
      _pool.pop_back();
      if (item) return item;
    }
    return CreatorFun();
  }
  // Keeps the item, or destroys it when the pool is full.
  void Push(const rt::Ref<T>& item) {
    if (std::ssize(_pool) >= _maxCount) return DestroyFun(item);
    PushFun(item);
    _pool.push_back(item);
  }
  // Forgets the items without destroying them.
  void Clear() { _pool.clear(); }
  // Returns the inactive object that pooled items can be put under.
  rt::Ref<rt::Transform> GetTempParent() {
    if (!_tempParent) {
      _tempParent = rt::New<rt::SceneObject>();
      _tempParent->SetName(fmt::format("{}_{}", _tempParentName, _tempParent->GetInstanceID()));
      _tempParent->SetActive(false);
    }
    return _tempParent->GetTransform();
  }

 protected:
  virtual rt::Ref<T> CreatorFun() = 0;
  virtual void DestroyFun(const rt::Ref<T>& item) = 0;
  virtual void PushFun(const rt::Ref<T>& item) = 0;

  rt::Ref<rt::SceneObject> _tempParent;

 private:
  std::vector<rt::Ref<T>> _pool;
  int _maxCount = 10;
  std::string _tempParentName;
};

class WaterPool : public Pool<Water> {
 public:
  explicit WaterPool(rt::Ref<rt::SceneObject> pfb) : Pool("water_tempPool"), _pfb(std::move(pfb)) {}
  // Destroys the holder, and the pooled particles with it.
  void Destroy() {
    Clear();
    rt::Destroy(_tempParent);
  }

 protected:
  rt::Ref<Water> CreatorFun() override {
    rt::Ref<Water> water = rt::Copy(_pfb)->GetOrAddComponent<Water>();
    water->Inital();
    return water;
  }
  void DestroyFun(const rt::Ref<Water>& item) override { rt::Destroy(item->GetSceneObject()); }
  void PushFun(const rt::Ref<Water>& item) override { item->GetTransform()->SetParent(GetTempParent(), false); }

 private:
  rt::Ref<rt::SceneObject> _pfb;
};

}  // namespace Kestrum::Nimbo::Water2D
