#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/scene/KeepForApp.h"
#include "engine/scene/SceneManager.h"

namespace Kestrum::Zaziv {

// The base of components of which there is one. Its object survives scene loads.
//
//   class Hub : public MonoSingleton<Hub> { RT_OBJECT(Hub) ... };   Hub::GetInstance()->...
template <class T, auto getName = &rt::Type::GetName>
class MonoSingleton : public rt::Behaviour {
 public:
  // The one in the scene, or a new one on an object named "[T]".
  static rt::Ref<T> GetInstance() {
    if (!s_instance) s_instance = rt::SceneManager::FindComponent<T>();
    if (!s_instance) {
      auto object = rt::New<rt::SceneObject>("[" + std::string((T::StaticType().*getName)()) + "]");
      object->template AddComponent<T>();
    }
    return s_instance;
  }
  virtual void Initialize() {}

 protected:
  void OnCreated() override {
    if (!s_instance) s_instance = rt::Cast<T>(this);
    rt::KeepForApp(*this);
  }

 private:
  static inline rt::Ref<T> s_instance;
};

}  // namespace Kestrum::Zaziv
