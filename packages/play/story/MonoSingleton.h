#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/scene/SceneManager.h"

namespace Kestrum::Nimbo::Story {

// The base of components of which a scene has one. They go with their scene, and a second one takes the first's place.
//
//   class Hub : public MonoSingleton<Hub> { RT_OBJECT(Hub) ... };   Hub::GetIns()->...
template <class T>
class MonoSingleton : public rt::Behaviour {
 public:
  // Returns the one that has woken, or else one on an active object, or else a new one on an object named after T.
  static rt::Ref<T> GetIns() {
    if (HasIns()) return _ins.Lock();
    for (const rt::Ref<T>& found : rt::SceneManager::FindComponents<T>(true)) {
      if (!found->GetSceneObject()->GetActiveSelf()) continue;
      _ins = found;
      return found;
    }
    return rt::New<rt::SceneObject>(std::string(T::StaticType().GetName()))->template AddComponent<T>();
  }
  static bool HasIns() { return bool(_ins.Lock()); }
  bool Has() const { return HasIns(); }

 protected:
  virtual void OnAwake() {}
  virtual void OnDestroying() {}

  void OnCreated() final {
    _ins = rt::Cast<T>(this);
    OnAwake();
  }
  void OnDestroyed() final {
    rt::Guarded([this] { OnDestroying(); });
    _ins = {};
  }

 private:
  static inline rt::WeakRef<T> _ins;
};

}  // namespace Kestrum::Nimbo::Story
