#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/scene/KeepForApp.h"
#include "engine/scene/SceneManager.h"

namespace Kestrum::Framework::Base::Singleton {

namespace detail {
// Puts the object under "Boot", which is made where there is none.
void PlaceUnderBoot(const rt::Ref<rt::SceneObject>& object);
}  // namespace detail

// The base of components of which there is one. Its object survives scene loads. Descriptions of derived classes name
// rt::Behaviour as their base.
//
//   class Hub : public MonoSingleton<Hub> { RT_OBJECT(Hub) ... };   Hub::GetInstance()->...
template <class T>
class MonoSingleton : public rt::Behaviour {
 public:
  // Returns the one in the scenes, or a new one on an object named after T, under "Boot".
  static rt::Ref<T> GetInstance() {
    rt::Ref<T> instance = mInstance.Lock();
    if (!instance) instance = rt::SceneManager::FindComponent<T>();
    if (!instance) {
      auto object = rt::New<rt::SceneObject>(std::string(T::StaticType().GetName()));
      instance = object->template AddComponent<T>();
      detail::PlaceUnderBoot(object);
    }
    mInstance = instance;
    return instance;
  }
  static bool HasInstance() { return bool(mInstance.Lock()); }

  // The set-up that takes time, which callers await.
  virtual rt::Task<> Startup() { return rt::Task<>::Completed(); }
  virtual void Dispose() {}
  // Disposes it, forgets the instance and destroys its scene object.
  void DestroySelf() {
    rt::Ref<rt::SceneObject> object = GetSceneObject();
    Dispose();
    mInstance = nullptr;
    rt::Destroy(object);
    // It lives until the frame ends, and GetInstance must not find it again meanwhile.
    if (object) object->SetActive(false);
  }

 protected:
  // Runs once for every instance, when it wakes.
  virtual void Init() {}

  void OnCreated() override {
    if (!HasInstance()) mInstance = rt::Cast<T>(this);
    if (!GetTransform()->GetParent()) rt::KeepForApp(*this);
    Init();
  }

 private:
  static inline rt::WeakRef<T> mInstance;
};

}  // namespace Kestrum::Framework::Base::Singleton
